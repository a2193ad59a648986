import { parseJson } from '#basics/parseJson';
import type { ChequeStatus } from '../records/money';
import { num, str } from '../records/values';
import { isPlainObject } from '../settings/merge';

/** The note kept with a money entry: `t` its type label, `r` the reference, `d` the description, `k` the loan kind. */
export interface MoneyNotes {
  t?: string | null;
  r?: string | null;
  d?: string | null;
  k?: string | null;
}

export const encodeMoneyNotes = (notes: MoneyNotes): string => JSON.stringify(notes);

/** Reads a money note's members as texts, empty when missing. Any other note is a type label as a whole. */
export function decodeMoneyNotes(notes: unknown): { t: string; r: string; d: string; k: string } {
  const text = str(notes);
  const members = text === '' ? {} : (jsonObject(text) ?? { t: text });
  const member = (name: string) => (name in members ? str(members[name] || '') : '');
  return { t: member('t'), r: member('r'), d: member('d'), k: member('k') };
}

/** Whether a type 1 money entry settles a loan entry. If not, it belongs to a payment row. */
export const isLoanLeg = (notes: unknown): boolean => decodeMoneyNotes(notes).k !== '';

/** How much of a payment to a supplier went to one purchase. */
export interface PurchaseAllocation {
  id: number;
  amt: number;
}

/** The shares of a payment as its `deposits.note` keeps them. */
export const encodePurchaseAllocations = (allocations: readonly PurchaseAllocation[]): string | null =>
  allocations.length === 0 ? null : JSON.stringify({ alloc: allocations.map(({ id, amt }) => ({ id, amt })) });

export function decodePurchaseAllocations(note: unknown): PurchaseAllocation[] {
  const shares = jsonObject(str(note))?.alloc;
  if (!Array.isArray(shares)) return [];
  return shares.filter(isPlainObject).map((share) => ({ id: num(share.id), amt: num(share.amt) }));
}

/** SQL that joins a payment of `deposits` with each of its shares. */
export const SHARES = `json_each(CASE WHEN json_valid(deposits.note) THEN deposits.note END, '$.alloc') AS share`;

/** A SELECT of the purchases that such a note in a column names, as `atom`. It ends in its WHERE. */
export const purchasesNamedIn = (note: string): string =>
  `SELECT atom FROM json_tree(CASE WHEN json_valid(${note}) THEN ${note} END, '$.alloc') WHERE key = 'id'`;

export const encodeChequeStatus = (status: ChequeStatus): string => `status:${status}`;

export function parseChequeStatus(note: unknown): ChequeStatus {
  const text = str(note);
  return (['cleared', 'bounced'] as const).find((status) => text.includes(encodeChequeStatus(status))) ?? 'open';
}

/** The members of a JSON object, none for an array, and null for a text that is neither. */
function jsonObject(text: string): Record<string, unknown> | null {
  const value = parseJson(text);
  if (Array.isArray(value)) return {};
  return isPlainObject(value) ? value : null;
}
