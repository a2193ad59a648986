import { getItemById } from '#data/books';
import { dateProblem } from '#kit/fields/DateBox';
import { num } from '#shared/records/values';
import { goesThroughBank } from '#shared/rules/paymentMethods';
import type { BillKind } from './billKinds';
import { typedDateOf, type BillDraft } from './draft';
import type { CartRow } from './rows';

export const NO_BANK_ACCOUNT = 'Choose which bank account this money moves through';

export const lacksBankAccount = ({ paymentMethod, bankAccountId }: BillDraft): boolean =>
  goesThroughBank(paymentMethod) && bankAccountId === null;

/** Says which row is the first with something in it but no item. */
export function strayRowProblem(rows: readonly CartRow[], isEmpty: (row: CartRow) => boolean): string | undefined {
  const stray = rows.findIndex((row) => row.itemId === null && !isEmpty(row));
  if (stray < 0) return undefined;
  const label = rows[stray]?.item.trim() || 'this line';
  return `Row ${stray + 1}: "${label}" isn't a saved item — pick it from the list or use + Add New Item`;
}

/** A date that was typed and names no day. */
export const billDateProblem = (draft: BillDraft, kind: BillKind): string | undefined =>
  dateProblem('Date', typedDateOf(draft, kind));

export type LineFault = 'gone' | 'quantity' | 'unit' | 'price';

/** Each check goes through all rows before the next one starts. */
const LINE_CHECKS: readonly { fault: LineFault; isWrong: (row: CartRow) => boolean }[] = [
  // A stored document keeps its items, also those that were deleted since.
  { fault: 'gone', isWrong: ({ itemId, priceHeld }) => !priceHeld && !getItemById(itemId) },
  { fault: 'quantity', isWrong: (row) => num(row.qty) <= 0 },
  { fault: 'unit', isWrong: (row) => (row.unit === '' || row.unit === 'None') && needsUnit(row) },
  { fault: 'price', isWrong: (row) => row.price.trim() === '' || Number(row.price) < 0 },
];

/** Services need no unit. Neither does a row that was stored without one, since it has no units to choose from. */
const needsUnit = ({ itemId, priceHeld }: CartRow): boolean => !priceHeld && getItemById(itemId)?.kind !== 'service';

/** The first row whose item can't be billed as it stands, and what it lacks. */
export function findFaultyLine(rows: readonly CartRow[]): { row: CartRow; fault: LineFault } | undefined {
  for (const { fault, isWrong } of LINE_CHECKS) {
    const row = rows.find((one) => one.itemId !== null && isWrong(one));
    if (row) return { row, fault };
  }
  return undefined;
}
