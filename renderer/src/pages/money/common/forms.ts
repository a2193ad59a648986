import { BANK_ACCOUNTS } from '#data/books';
import { byName } from '#forms/choices';
import { type ActionDialogField, type ActionDialogProps, type FieldValues } from '#kit';
import { daysAhead, readTypedDate, todayStr } from '#shared/rules/dates';
import { moneyProblem } from '#shared/rules/typedFigures';

/** A dialog of these screens as plain data: its texts, its fields, and the write that it waits for. */
export interface MoneyForm extends Omit<ActionDialogProps, 'open' | 'onOpenChange'> {
  fields: readonly ActionDialogField[];
  onSubmit: (values: FieldValues) => Promise<boolean>;
}

export const AMOUNT: ActionDialogField = {
  key: 'amount',
  label: 'Amount',
  type: 'number',
  required: true,
  placeholder: '0',
  prefix: 'Rs',
  problem: moneyProblem,
};

/** Why a text is no amount that can be moved. */
export const movedProblem = (text: string): string | undefined =>
  Number(text) > 0 ? moneyProblem(text) : 'Enter a valid amount greater than 0';

/** An amount that is moved or charged, and so can't be 0. */
export const MOVED_AMOUNT: ActionDialogField = { ...AMOUNT, problem: movedProblem };

/** The day on which something was paid or charged. Dated years ahead, it would be missing from this month's reports. */
export const dateField = (value = todayStr()): ActionDialogField => ({
  key: 'date',
  label: 'Date',
  type: 'date',
  required: true,
  value,
  problem: (typed) =>
    daysAhead(readTypedDate(typed) ?? '') > 366 ? 'This day is years ahead. Check the year.' : undefined,
});

/**
 * The choice of a bank account. It must be made whenever `isNeeded`, or the money would land nowhere. Only an account
 * without a second one beside it is chosen from the start: money never moves through one that nobody picked.
 */
export function bankField(isNeeded: (values: FieldValues) => boolean): ActionDialogField {
  const options = byName(BANK_ACCOUNTS);
  const [placeholder, missing] =
    options.length > 0
      ? ['Select a bank account', 'Bank Account is required']
      : ['No bank account yet', 'There is no bank account yet. Add one under Bank Accounts.'];
  return {
    key: 'bankAccountId',
    label: 'Bank Account',
    type: 'select',
    options,
    placeholder,
    value: options.length === 1 ? options[0]?.value : undefined,
    problem: (chosen, values) => (!chosen && isNeeded(values) ? missing : undefined),
  };
}
