/*
 * Builds small ledgers of one party and checks two questions about them: what `openAmounts` leaves
 * open for a balance, and which documents `settledBy` names for a given one. Both need the
 * documents in the order of `byDateThenNumber`, so the first test sorts them and the others list
 * them that way.
 */
import { expect, it } from 'vitest';
import type { LedgerDocKey } from '../records/documents';
import { byDateThenNumber, openAmounts, settledBy } from './openAmounts';

const doc = (ref: string, docKey: LedgerDocKey, total: number, date = '05/03/2025') => {
  const paid = docKey.startsWith('payment') ? total : 0;
  return { __src: { table: 'sales' as const, pk: 0 }, ref, docKey, total, date, paid, partyId: 1 };
};

it('settles the oldest day first, and INV-9 before INV-10', () => {
  const docs = [
    doc('INV-10', 'sale-invoices', 100),
    doc('INV-9', 'sale-invoices', 100),
    doc('INV-11', 'sale-invoices', 100, '28/02/2025'),
    // The shop also buys from this customer, and takes goods back.
    doc('BILL-1', 'purchase-bills', 60),
    doc('SR-1', 'sale-return', 70, '01/01/2025'),
  ].sort(byDateThenNumber);
  const refs = (some: Iterable<{ ref: string }>) => [...some].map(({ ref }) => ref);
  const open = openAmounts(170, docs);
  expect([refs(open.keys()), [...open.values()]]).toEqual([
    ['INV-10', 'INV-9'],
    [100, 70],
  ]);
  const byRef = (ref: string) => docs.find((one) => one.ref === ref) ?? expect.unreachable();
  // Once sorted, the credits are SR-1 at 0 to 70 and BILL-1 at 70 to 130, while INV-11, INV-9 and
  // INV-10 take 100 each from 0 on. So BILL-1 overlaps both INV-11 and INV-9, and nothing reaches
  // INV-10.
  expect(['INV-11', 'INV-9', 'INV-10', 'SR-1'].map((ref) => refs(settledBy(0, docs, byRef(ref))))).toEqual([
    ['SR-1', 'BILL-1'],
    ['BILL-1'],
    [],
    ['INV-11'],
  ]);
  // An opening balance is the oldest of all, whoever owes it.
  expect(refs(settledBy(70, docs, byRef('INV-11')))).toEqual(['BILL-1']);
  expect(refs(settledBy(-100, docs, byRef('INV-11')))).toEqual([]);
});

it('leaves a bill open when the money that had paid it goes back', () => {
  const invoice = doc('INV-1', 'sale-invoices', 100);
  const paid = doc('DEP-1', 'payment-in', 130, '06/03/2025');
  const paidBack = doc('DEP-2', 'payment-out', 70, '07/03/2025');
  const docs = [invoice, paid, paidBack];
  expect([...openAmounts(40, docs)]).toEqual([[invoice, 40]]);
  // The 70 paid back comes before the bill, which then spans 70 to 170 and meets the payment's 0
  // to 130.
  expect(settledBy(0, docs, invoice)).toEqual([paid]);
  expect([...openAmounts(170, [invoice, paidBack])]).toEqual([
    [invoice, 100],
    [paidBack, 70],
  ]);
});

it('leaves nothing open that nobody could pay', () => {
  const thirds = doc('INV-1', 'sale-invoices', 100 / 3);
  expect(openAmounts(0.004, [thirds]).size).toBe(0);
  // The balance is 0.30000000000000004, and what is left of it above 0.3 must not open the older
  // INV-1.
  expect([...openAmounts(0.1 + 0.2, [thirds, doc('INV-2', 'sale-invoices', 0.3)]).values()]).toEqual([0.3]);
});
