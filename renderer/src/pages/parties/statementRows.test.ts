/*
 * Checks that one party's documents lead to the same closing balance of 2100 in the party's
 * history, on the printed statement and in the rows of the printed list. The books are filled
 * once, and the three checks then read that shared state in turn.
 */
import { expect, it } from 'vitest';
import { PARTIES, applyHydration, partyHistory } from '#data/books';
import { testParty, testTxn } from '#data/books/testRows';
import { genericDocToDoc } from '#shared/printing/toPrintDoc';
import { printedRows, printedStatementOf } from './statementRows';

it('runs the balance in the order of the dates, and prints it beside each line', () => {
  // The payment stands last here but has the earliest date, and sorting by id would put the
  // invoice first. So only an order by date gives the balances below.
  applyHydration({
    parties: [testParty({ id: 1, name: 'Asif', openingBalance: 1000 })],
    ledger: [
      { id: 1, ...testTxn('sale-invoices', 1, { ref: 'INV-1', date: '02/01/2025', total: 5000, paid: 2000 }) },
      { id: 3, ...testTxn('sale-return', 1, { ref: 'SR-1', date: '03/01/2025', total: 700, paid: 300 }) },
      { id: 2, ...testTxn('payment-in', 1, { ref: 'DEP-1', date: '01/01/2025', total: 1500 }) },
    ],
  });
  // 1000 - 1500 = -500, then the invoice adds 5000 - 2000 = 3000, and the return takes off 700 -
  // 300 = 400.
  expect(partyHistory(1).map(({ txn, balance }) => [txn.ref, balance])).toEqual([
    ['DEP-1', -500],
    ['INV-1', 2500],
    ['SR-1', 2100],
  ]);
  // Extra fields are ignored by toMatchObject, but the lengths of arrays must match, so a seventh
  // line would fail.
  const printed = PARTIES.map((party) => genericDocToDoc(printedStatementOf(party)));
  expect(printed).toMatchObject([
    {
      total: 2100,
      items: [
        { name: 'Opening Balance', entry: { date: '', balance: 1000 } },
        { name: 'Payment In DEP-1', price: -1500, entry: { date: '01/01/2025', balance: -500 } },
        { name: 'Sale Invoice INV-1', price: 5000, entry: { date: '02/01/2025', balance: 4500 } },
        { name: 'Paid with INV-1', price: -2000, entry: { date: '02/01/2025', balance: 2500 } },
        { name: 'Sale Return SR-1', price: -700, entry: { date: '03/01/2025', balance: 1800 } },
        { name: 'Refunded with SR-1', price: 300, entry: { date: '03/01/2025', balance: 2100 } },
      ],
    },
  ]);

  const inList = partyHistory(1).flatMap((entry) => {
    const { type, total } = entry.txn;
    return printedRows({ id: entry.txn.ref, cells: { type, total: `Rs ${total}` } }, entry);
  });
  // The payment's row comes back untouched, so it has no balance cell and keeps its total without
  // the comma. The added money rows are formatted by printedRows.
  expect(inList.map(({ cells }) => [cells.type, cells.total, cells.balance])).toEqual([
    ['Payment In', 'Rs 1500', undefined],
    ['Sale Invoice', 'Rs 5000', 'Rs 4,500'],
    ['Paid', 'Rs 2,000', 'Rs 2,500'],
    ['Sale Return', 'Rs 700', 'Rs 1,800'],
    ['Refunded', 'Rs 300', 'Rs 2,100'],
  ]);
});
