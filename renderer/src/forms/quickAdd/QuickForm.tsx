import { Field, Input, makeStyles, tokens } from '@fluentui/react-components';
import { DecimalBox, afterSign, FormDialog, useFreshForm, windowUpTo, type SaveRecord } from '#kit';

/** One box of a `QuickForm`. */
export interface QuickField {
  label: string;
  placeholder: string;
  required?: boolean;
  hint?: string;
  /** The text that the box opens with. */
  start?: string;
  disabled?: boolean;
  /** What the box takes; any text when absent. */
  keeps?: 'amount' | 'number';
  /** Takes the whole row of a form with two columns. */
  wide?: boolean;
  /** Answers the sentence that says what is wrong with a text, if anything is. */
  problem?: (text: string) => string | undefined;
}

interface QuickFormProps<Key extends string> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  saveLabel?: string;
  columns?: 1 | 2;
  fields: Record<Key, QuickField>;
  onSave: SaveRecord<Record<Key, string>>;
}

const useStyles = makeStyles({
  one: { display: 'grid', gap: tokens.spacingHorizontalM },
  two: {
    display: 'grid',
    gridTemplateColumns: '1fr 1fr',
    gap: tokens.spacingHorizontalM,
    [windowUpTo(480)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  wide: { gridColumn: '1 / -1' },
});

/** A small form for something that is missing in the middle of a bill. */
export function QuickForm<Key extends string>({
  open,
  fields,
  columns = 1,
  saveLabel = 'Save',
  onSave,
  ...frame
}: QuickFormProps<Key>) {
  const styles = useStyles();
  const entries = Object.entries<QuickField>(fields) as [Key, QuickField][];
  const [{ texts, problems }, change] = useFreshForm(open, () => ({
    texts: Object.fromEntries(entries.map(([key, { start = '' }]) => [key, start])) as Record<Key, string>,
    problems: {} as Partial<Record<Key, string>>,
  }));

  const save = async (): Promise<boolean> => {
    const found: Partial<Record<Key, string>> = {};
    for (const [key, { problem }] of entries) found[key] = problem?.(texts[key]);
    change({ problems: found });
    return !Object.values(found).some(Boolean) && onSave(texts);
  };

  return (
    <FormDialog
      {...frame}
      open={open}
      maxWidth={columns === 1 ? 380 : 540}
      primaryLabel={saveLabel}
      entered={texts}
      onSubmit={save}
    >
      <div className={columns === 1 ? styles.one : styles.two}>
        {entries.map(([key, field]) => (
          <Field
            key={key}
            label={field.label}
            required={field.required}
            hint={problems[key] ? undefined : field.hint}
            validationMessage={problems[key]}
            className={field.wide ? styles.wide : undefined}
          >
            <QuickBox
              field={field}
              value={texts[key]}
              onType={(text) =>
                change({ texts: { ...texts, [key]: text }, problems: { ...problems, [key]: undefined } })
              }
            />
          </Field>
        ))}
      </div>
    </FormDialog>
  );
}

interface QuickBoxProps {
  field: QuickField;
  value: string;
  onType: (text: string) => void;
}

function QuickBox({ field: { keeps, disabled, placeholder }, value, onType }: QuickBoxProps) {
  const box = { disabled, placeholder, value };
  if (keeps === 'number') return <DecimalBox {...box} isSigned onType={onType} />;
  // A stored balance may be below zero.
  if (keeps === 'amount') return <DecimalBox {...box} {...afterSign('Rs')} isSigned={disabled} onType={onType} />;
  return <Input {...box} autoComplete="off" onChange={(_, { value: text }) => onType(text)} />;
}
