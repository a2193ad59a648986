import type { LedgerDocKey, LedgerTxnRow } from '../records/documents';
import { balanceOrNothing, partyLedgerDelta } from './balances';
import { withoutDust } from './amounts';
import { parseDmy } from './dates';

/** A document as far as it counts in its party's balance. */
type OwingDoc = Pick<LedgerTxnRow, '__src' | 'docKey' | 'partyId' | 'date' | 'ref' | 'total' | 'paid'>;

/**
 * What is open on each document of a party that has this balance. All that the party has paid or been credited settles
 * what it owes: the opening balance first, then money and goods that it got back, then the oldest bill. What the shop owes
 * is settled in the same way. So what is owed stands on the newest bills, and together the open amounts are the balance.
 * What was paid above the total of a bill is part of the balance too, but nothing is open on that bill.
 *
 * The documents are in the order of `byDateThenNumber`. Those that aren't in the answer are settled.
 */
export function openAmounts<Doc extends OwingDoc>(balance: number, docs: readonly Doc[]): Map<Doc, number> {
  const open = new Map<Doc, number>();
  const side = Math.sign(balance);
  let left = Math.abs(balance);
  for (const areBills of [true, false])
    for (let place = docs.length - 1; place >= 0 && balanceOrNothing(left) > 0; place--) {
      const doc = docs[place];
      const owed = doc && isBill(doc) === areBills ? side * partyLedgerDelta(doc) : 0;
      if (!doc || owed <= 0) continue;
      if (doc.paid <= doc.total) open.set(doc, Math.min(left, owed));
      left = withoutDust(left - owed);
    }
  return open;
}

/** The documents that settled one of the same party, even in part, oldest first. The opening balance is no document. */
export function settledBy<Doc extends OwingDoc>(openingBalance: number, docs: readonly Doc[], settled: Doc): Doc[] {
  // Debts and credits each stand in a row, from the oldest on. Those at the same distance settle each other.
  const side = Math.sign(partyLedgerDelta(settled));
  const spans = { 1: new Map<Doc, [from: number, to: number]>(), [-1]: new Map<Doc, [from: number, to: number]>() };
  const reached = { 1: Math.max(0, side * openingBalance), [-1]: Math.max(0, -side * openingBalance) };
  for (const doc of docs.toSorted((a, b) => Number(isBill(a)) - Number(isBill(b)))) {
    const owed = side * partyLedgerDelta(doc);
    const row = owed > 0 ? 1 : -1;
    const from = reached[row];
    reached[row] = withoutDust(from + Math.abs(owed));
    spans[row].set(doc, [from, reached[row]]);
  }
  const [from, to] = spans[1].get(settled) ?? [0, 0];
  const meets = ([start, end]: [number, number]) => balanceOrNothing(Math.min(end, to) - Math.max(start, from)) > 0;
  return [...spans[-1]].flatMap(([doc, span]) => (meets(span) ? doc : []));
}

/** All others take back what was owed or paid. */
const isBill = ({ docKey }: OwingDoc): boolean => docKey === 'sale-invoices' || docKey === 'purchase-bills';

/** The order in which documents are listed and settled. Of one day, the bills come before the payments. */
export const byDateThenNumber = (a: OwingDoc, b: OwingDoc): number =>
  dayOf(a.date) - dayOf(b.date) ||
  PLACES[a.docKey] - PLACES[b.docKey] ||
  byNumber(a.ref, b.ref) ||
  a.__src.pk - b.__src.pk;

const PLACES: Record<LedgerDocKey, number> = {
  'sale-invoices': 0,
  'purchase-bills': 1,
  'sale-return': 2,
  'purchase-return': 3,
  'payment-in': 4,
  'payment-out': 5,
};

/** INV-9 comes before INV-10. The numbers of one kind differ in their digits alone. */
const byNumber = (a: string, b: string): number => a.length - b.length || (a < b ? -1 : a > b ? 1 : 0);

/** Thousands of documents share a date, and each is parsed only once. */
const days = new Map<string, number>();
function dayOf(date: string): number {
  let day = days.get(date);
  if (day === undefined) days.set(date, (day = parseDmy(date)));
  return day;
}
