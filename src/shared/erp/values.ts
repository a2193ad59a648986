import type { ChequeStatus } from './money';

/** `accounts.a_type` of the accounts that the shop sees. */
export const A_TYPE_BANK = 'bank';
export const A_TYPE_CASH = 'cash';
export const A_TYPE_LOAN = 'loan';
export type AccountType = typeof A_TYPE_BANK | typeof A_TYPE_CASH | typeof A_TYPE_LOAN;

/** The warehouse and the biller of everything that the shop stores. */
export const DEFAULT_WAREHOUSE_ID = 1;
export const DEFAULT_BILLER_ID = 1;

/**
 * `bank_go.type`: what a money entry belongs to, with that row's id in `item_id`. Null is a stand-alone entry or one side
 * of a transfer. Type 1 serves payment rows (of documents, and cheques) and settled loan entries, which `isLoanLeg` tells apart.
 */
export const LOAN_ENTRY_TYPE = 0;
export const MONEY_LEG_TYPE = 1;
export const EXPENSE_LEG_TYPE = 2;
export const DEPOSIT_LEG_TYPE = 3;
export type MoneyLegType = typeof LOAN_ENTRY_TYPE | typeof MONEY_LEG_TYPE | typeof EXPENSE_LEG_TYPE | typeof DEPOSIT_LEG_TYPE | null;

/** `sales.sale_status` and `purchases.status`, which tell the kinds of document in one table apart. */
export const SALE_STATUS = { sale: 'completed', return: 'returned', proforma: 'performa_invoice' } as const;
export const PURCHASE_STATUS = { bill: 'received', return: 'returned' } as const;

/** A stored value as a number: numbers as they are, texts by the number they begin with, anything else the fallback. */
export function num(value: unknown, fallback = 0): number {
  const number = typeof value === 'number' ? value : parseFloat(str(value));
  return Number.isFinite(number) ? number : fallback;
}

/** A stored value as text, empty when there is none. */
export function str(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === null || value === undefined ? '' : String(value);
}

/**
 * A stored word such as a payment method, or the fallback when there is none. A word that only another device or a later
 * version knows stays as it is, so that saving the record again doesn't lose it.
 */
export const word = <Word extends string>(value: unknown, fallback: Word): Word => (str(value) || fallback) as Word;

export const pad2 = (n: number): string => String(n).padStart(2, '0');

/** A stored date as "DD/MM/YYYY": the calendar date as written, in whatever time zone. Text that is no date stays as it is. */
export function dbDateToDisplay(value: unknown): string {
  const text = str(value);
  if (text === '' || text.startsWith('0000')) return '';
  const [year, ...rest] = text.slice(0, 10).split('-');
  const [month = NaN, day = NaN] = rest.map((part) => parseInt(part, 10));
  return year && month >= 0 && day >= 0 ? `${pad2(day)}/${pad2(month)}/${year}` : text;
}

/** A typed date (D/M/YYYY, or one that begins YYYY-MM-DD) as YYYY-MM-DD, or the empty text when it is neither. */
export function displayDateToDb(value: unknown): string {
  const text = str(value).trim();
  const [, day, month, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(text) ?? [];
  if (day && month && year) return `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return /^\d{4}-\d{2}-\d{2}/.test(text) ? text.slice(0, 10) : '';
}

/** Rows by the number in one of their columns, each group in the order given. */
export function groupByFk<Row extends object>(rows: readonly Row[], column: keyof Row): Map<number, Row[]> {
  const groups = new Map<number, Row[]>();
  for (const row of rows) {
    const key = num(row[column]);
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return groups;
}

/** What is left to pay of a total. Less than half a paisa is what sums of fractions leave behind, and counts as nothing. */
export function openBalance(total: number, paid: number): number {
  const balance = total - paid;
  return balance < 0.005 ? 0 : balance;
}

/** The note kept with a money entry: `t` its type label, `r` the reference, `d` the description, `k` the loan kind. */
export interface MoneyNotes {
  t?: string | null;
  r?: string | null;
  d?: string | null;
  k?: string | null;
}

export const encodeMoneyNotes = (notes: MoneyNotes): string => JSON.stringify(notes);

/** Reads a money note's members as texts, empty when missing. A note that isn't in our form is a type label as a whole. */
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
  return shares.filter(isRecord).map((share) => ({ id: num(share.id), amt: num(share.amt) }));
}

export const encodeChequeStatus = (status: ChequeStatus): string => `status:${status}`;

export function parseChequeStatus(note: unknown): ChequeStatus {
  const text = str(note);
  return (['cleared', 'bounced'] as const).find((status) => text.includes(encodeChequeStatus(status))) ?? 'open';
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** The members of a JSON object, none for an array, and null for a text that is neither. */
function jsonObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    if (Array.isArray(value)) return {};
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}
