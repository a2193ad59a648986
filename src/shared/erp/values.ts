/** `accounts.a_type` of the accounts that the shop sees. */
export const A_TYPE_BANK = 'bank';
export const A_TYPE_CASH = 'cash';
export const A_TYPE_LOAN = 'loan';
export type AccountType = typeof A_TYPE_BANK | typeof A_TYPE_CASH | typeof A_TYPE_LOAN;

/** The warehouse and the biller of everything that the shop stores. */
export const DEFAULT_WAREHOUSE_ID = 1;
export const DEFAULT_BILLER_ID = 1;

/**
 * `bank_go.type`: what a money entry belongs to, with that row's id in `item_id`. Null is a stand-alone entry or one
 * side of a transfer. Type 1 serves payment rows (of documents, and cheques) and settled loan entries, which
 * `isLoanLeg` tells apart.
 */
export const LOAN_ENTRY_TYPE = 0;
export const MONEY_LEG_TYPE = 1;
export const EXPENSE_LEG_TYPE = 2;
export const DEPOSIT_LEG_TYPE = 3;
export type MoneyLegType =
  typeof LOAN_ENTRY_TYPE | typeof MONEY_LEG_TYPE | typeof EXPENSE_LEG_TYPE | typeof DEPOSIT_LEG_TYPE | null;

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
 * A stored word such as a payment method, or the fallback when there is none. A word that only another device or a
 * later version knows stays as it is, so that saving the record again doesn't lose it.
 */
export const word = <Word extends string>(value: unknown, fallback: Word): Word => (str(value) || fallback) as Word;

export const pad2 = (n: number): string => String(n).padStart(2, '0');

/**
 * A stored date as "DD/MM/YYYY": the calendar date as written, in whatever time zone. Text that is no date stays as it
 * is.
 */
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

/**
 * A computed balance. Less than half a paisa, to either side, is what sums of fractions leave behind, and counts as
 * nothing.
 */
export const balanceOrNothing = (balance: number): number => (Math.abs(balance) < 0.005 ? 0 : balance);

/** What is left to pay of a total. */
export const openBalance = (total: number, paid: number): number => Math.max(0, balanceOrNothing(total - paid));

/** Quantities this close are the same: stock is a running sum of fractions, and each step leaves a little behind. */
export const QUANTITY_TOLERANCE = 1e-7;

/**
 * A stock without what its fractions left behind. One that no few decimals can tell, a third of a box, stays as it is.
 */
export function countedStock(stock: number): number {
  const rounded = Math.round(stock * 10_000) / 10_000 || 0;
  return Math.abs(stock - rounded) < QUANTITY_TOLERANCE ? rounded : stock;
}
