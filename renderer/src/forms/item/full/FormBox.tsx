import { Field, Input, makeStyles, type FieldProps, type InputProps } from '@fluentui/react-components';
import type { Ref } from 'react';
import type { ItemSettings } from '#data/settings/itemSettings';
import type { FormProblem, ItemFormState, TextField } from './itemForm';
import { DOUBTFUL, DecimalBox } from '#kit';

/** The open form, as its parts read and change it. */
export interface OpenForm {
  form: ItemFormState;
  change: (change: Partial<ItemFormState>) => void;
  settings: ItemSettings;
  /** What the last Save was refused for, until it is put right. */
  problems: readonly FormProblem[];
}

/** What the last Save said of a field. */
export const problemOf = ({ problems }: OpenForm, field: FormProblem['field']): FormProblem | undefined =>
  problems.find((problem) => problem.field === field);

/** The sentence to show beside a field. */
export const problemAt = (of: OpenForm, field: FormProblem['field']): string | undefined =>
  problemOf(of, field)?.message;

interface FormBoxProps extends Omit<InputProps, 'form' | 'onChange'> {
  of: OpenForm;
  field: TextField;
  label: string;
  hint?: FieldProps['hint'];
  isAmount?: boolean;
  /** Stores the text, where more follows from it. */
  onType?: (text: string) => void;
  /** The figure may be below zero. */
  isSigned?: boolean;
  sign?: '%';
  ref?: Ref<HTMLInputElement>;
}

const useStyles = makeStyles({
  field: { minWidth: 0, alignContent: 'start', gridTemplateColumns: 'minmax(0, 1fr)' },
});

/** The labelled box of one text of the form. */
export function FormBox({ of, field, label, hint, required, isAmount, onType, sign, className, ...box }: FormBoxProps) {
  const styles = useStyles();
  const { form, change } = of;
  const { message: problem, isDoubt } = problemOf(of, field) ?? {};
  const store = onType ?? ((text: string) => change({ [field]: text }));
  const shared = {
    appearance: box.readOnly ? 'filled-darker' : undefined,
    ...(isDoubt && DOUBTFUL),
    ...box,
    value: form[field],
  } as const;
  return (
    <div className={className}>
      <Field
        label={label}
        hint={problem ? undefined : hint}
        required={required}
        className={styles.field}
        validationState={isDoubt ? 'warning' : undefined}
        validationMessage={problem}
      >
        {isAmount ? (
          <DecimalBox {...shared} sign={sign} onType={store} />
        ) : (
          <Input autoComplete="off" {...shared} onChange={(_, { value }) => store(value)} />
        )}
      </Field>
    </div>
  );
}
