import { Field, Input, makeStyles, type InputProps } from '@fluentui/react-components';
import type { Ref } from 'react';
import type { ItemSettings } from '#data/settings/itemSettings';
import type { FormProblem, ItemFormState, TextField } from './itemForm';
import { DOUBTFUL, DecimalBox } from '#kit';
import { TYPING } from './typing';

/** The open form, as its parts read and change it. */
export interface OpenForm {
  form: ItemFormState;
  change: (change: Partial<ItemFormState>) => void;
  settings: ItemSettings;
  /** What the last Save was refused for, until it is put right. */
  problems: readonly FormProblem[];
}

const problemOf = ({ problems }: OpenForm, field: FormProblem['field']): FormProblem | undefined =>
  problems.find((problem) => problem.field === field);

/** The sentence to show beside a field. */
export const problemAt = (of: OpenForm, field: FormProblem['field']): string | undefined =>
  problemOf(of, field)?.message;

interface FormBoxProps extends Omit<InputProps, 'form' | 'onChange'> {
  of: OpenForm;
  field: TextField;
  label: string;
  hint?: string;
  /** The characters that it takes of a typed text; all of them when absent. */
  takes?: keyof typeof TYPING;
  /** Stores the text, where more follows from it. */
  onType?: (text: string) => void;
  /** The figure may be below zero. */
  isSigned?: boolean;
  ref?: Ref<HTMLInputElement>;
}

const useStyles = makeStyles({
  field: { minWidth: 0, alignContent: 'start', gridTemplateColumns: 'minmax(0, 1fr)' },
});

/** The labelled box of one text of the form. */
export function FormBox({ of, field, label, hint, required, takes, onType, className, ...box }: FormBoxProps) {
  const styles = useStyles();
  const { form, change } = of;
  const { message: problem, isDoubt } = problemOf(of, field) ?? {};
  const store = onType ?? ((text: string) => change({ [field]: text }));
  // Digits are dropped while they are typed: "Tea 250g" becomes "Tea g". The message says why.
  const taught = takes === 'words' && form.hasRefusedInName ? 'Takes the letters A to Z and spaces only' : undefined;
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
        validationState={problem && !isDoubt ? 'error' : (problem ?? taught) ? 'warning' : 'none'}
        validationMessage={problem ?? taught}
      >
        {takes === 'amount' ? (
          <DecimalBox {...shared} onType={(text) => store(TYPING.amount(form[field], text))} />
        ) : (
          <Input
            autoComplete="off"
            {...shared}
            onChange={(_, { value }) => {
              const taken = takes ? TYPING[takes](form[field], value) : value;
              if (takes === 'words')
                change({ hasRefusedInName: taken !== value || (form.hasRefusedInName && value !== '') });
              store(taken);
            }}
          />
        )}
      </Field>
    </div>
  );
}
