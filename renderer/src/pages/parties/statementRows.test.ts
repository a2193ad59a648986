import { expect, it } from 'vitest';
import { PARTIES, applyHydration } from '#data/books';
import { testParty, testTxn } from '#data/books/testRows';
import { printedStatementOf, statementOf } from './statementRows';

it('runs the balance in the order of the dates, and prints lines that add up to it', () => {
  applyHydration({
    parties: [testParty({ id: 1, name: 'Asif', openingBalance: 1000 })],
    ledger: [
      { id: 1, ...testTxn('sale-invoices', 1, { ref: 'INV-1', date: '02/01/2025', total: 5000, onCredit: 3000 }) },
      { id: 2, ...testTxn('payment-in', 1, { ref: 'DEP-1', date: '01/01/2025', total: 1500 }) },
    ],
  });
  expect(statementOf(1).map(({ txn, balance }) => [txn.ref, balance])).toEqual([
    ['INV-1', 2500],
    ['DEP-1', -500],
  ]);
  expect(PARTIES.map(printedStatementOf)).toMatchObject([
    {
      total: 2500,
      items: [
        { name: 'Opening Balance', amount: 1000 },
        { name: 'Sale Invoice INV-1', amount: 3000 },
        { name: 'Payment In DEP-1', amount: -1500 },
      ],
    },
  ]);
});
