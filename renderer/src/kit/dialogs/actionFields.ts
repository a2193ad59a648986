import type { Choice } from '../fields/ChoiceBox';
import { dateProblem } from '../fields/DateBox';
import { readTypedDate, type DayOfMonth } from '#shared/rules/dates';

/** A choice: a text that is both stored and shown, or the two apart. */
export type FieldOption = string | Choice;

/** One field of an `ActionDialog`. */
export interface ActionDialogField {
  /** Names the value in what `onSubmit` gets. */
  key: string;
  label: string;
  /** A `message` is written to somebody: Enter makes a new line in it, and sends nothing. */
  type?: 'text' | 'number' | 'textarea' | 'message' | 'select' | 'chips' | 'date' | 'readonly';
  value?: string;
  /** Of a `date`: the day that a typed month stands for, where one may be typed. */
  dayOfMonth?: DayOfMonth;
  required?: boolean;
  /** The sentences for an empty box and for one without a number of 0 or more, where they aren't the usual ones. */
  missing?: string;
  invalid?: string;
  disabled?: boolean;
  placeholder?: string;
  /** A line of help under the field, which may tell of what is typed. Its error replaces it while there is one. */
  hint?: string | ((values: FieldValues) => string);
  /** A `select` with many of them can be searched, and draws only those in view. */
  options?: readonly FieldOption[];
  /** The box refuses a minus sign. */
  noNegative?: boolean;
  maxLength?: number;
  /** 2 takes the whole row. */
  span?: 1 | 2;
  /** Lines of a `textarea`; 3 when absent. */
  rows?: number;
  /** What a `number` counts, which may be typed after it. */
  sign?: '%';
  /** Fixed text before the value, such as a currency mark. */
  prefix?: string;
  /** What a choice here also says, such as that money goes through a bank once its account is chosen. */
  implies?: FieldValues;
  /** What is wrong with the value beside those of the other fields. Asked once the usual checks have passed. */
  problem?: (text: string, values: FieldValues) => string | undefined;
}

export type FieldValues = Record<string, string>;

export const startValues = (fields: readonly ActionDialogField[]): FieldValues =>
  Object.fromEntries(fields.map(({ key, value }) => [key, value ?? '']));

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;

function errorOf(
  { label, type, required, missing, invalid, maxLength, dayOfMonth }: ActionDialogField,
  value: string,
): string | undefined {
  const text = value.trim();
  if (!text) return required ? (missing ?? `${label} is required`) : undefined;
  if (maxLength !== undefined && text.length > maxLength)
    return `${label} cannot be longer than ${maxLength} characters`;
  if (type === 'number') {
    if (!DECIMAL.test(text) || !Number.isFinite(Number(text))) return invalid ?? `${label} must be a valid number`;
    if (Number(text) < 0) return invalid ?? `${label} cannot be negative`;
  }
  return type === 'date' ? dateProblem(label, text, dayOfMonth) : undefined;
}

/** The faults in the values, by field key. Without any, the record is empty. */
export function checkFields(fields: readonly ActionDialogField[], values: FieldValues): Record<string, string> {
  const errors: Record<string, string> = {};
  for (const field of fields) {
    const text = values[field.key] ?? '';
    const error = errorOf(field, text) ?? field.problem?.(text, values);
    if (error && !field.disabled) errors[field.key] = error;
  }
  return errors;
}

/** The values as a form gets them: as typed, but for dates, which all become DD/MM/YYYY. */
export const readValues = (fields: readonly ActionDialogField[], values: FieldValues): FieldValues => ({
  ...values,
  ...Object.fromEntries(
    fields.flatMap(({ key, type, dayOfMonth }) =>
      type === 'date' ? [[key, readTypedDate(values[key] ?? '', dayOfMonth) ?? '']] : [],
    ),
  ),
});
