/*
 * Runs checkBooks on small made-up books and compares the sentences it returns. Each test states
 * only the parts of the books it needs, and NO_BOOKS fills in the rest. Results are picked by
 * position in places, so the order cash, bank, party, stock matters here.
 */
import { expect, it } from 'vitest';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { BankAccountRow, BankTxnRow, CashTxnRow } from '#shared/records/money';
import type { PartyRow } from '#shared/records/parties';
import { checkBooks, type CheckedBooks } from './checks';

const NO_BOOKS: CheckedBooks = {
  cashInHand: 0,
  cashTxns: [],
  bankAccounts: [],
  bankTxns: {},
  parties: [],
  ledger: [],
  items: [],
};
/**
 * Puts the result in front of the sentence, so that one string shows both.
 */
const details = (books: Partial<CheckedBooks>): string[] =>
  checkBooks({ ...NO_BOOKS, ...books }).map(({ ok, detail }) => `${ok ? 'passed' : 'failed'}: ${detail}`);

/**
 * The helpers from here on fill in just the fields that the tests need and cast the rest away. A
 * check that starts to read another field finds it undefined.
 */
const cash = (amount: number, direction: 'in' | 'out' = 'in') => ({ amount, direction }) as CashTxnRow;
const bank = (id: number, name: string, opening: number, balance: number) =>
  ({ id, name, opening, balance }) as BankAccountRow;
const party = (id: number, name: string, openingBalance: number, balance: number) =>
  ({ id, name, openingBalance, balance }) as PartyRow;
/**
 * Nothing is paid, so the bill adds its whole total to what the party owes.
 */
const bill = (partyId: number, total: number) => ({ docKey: 'sale-invoices', partyId, total, paid: 0 }) as LedgerTxnRow;
const item = (name: string, stock: number | null, kind: ItemRow['kind'] = 'product') =>
  ({ name, stock, kind }) as ItemRow;

it('passes an empty shop', () => {
  expect(details({})).toEqual([
    'passed: Cash balance reconciles with recorded transactions.',
    'passed: All 0 bank accounts match their opening + transaction totals.',
    'passed: All 0 party balances reconcile.',
    'passed: No negative stock detected across 0 tracked items.',
  ]);
});

it('names the balances that don’t agree with their entries', () => {
  // The first account agrees, as 500 − 50 = 450, and so does the first party, as 10 + 20 + 5 = 35.
  // The bill of 900 belongs to no listed party and must not count. Missing stock and the negative
  // stock of a service are no faults.
  const books = {
    cashInHand: 70,
    cashTxns: [cash(100), cash(40.5, 'out')],
    bankAccounts: [bank(1, 'Habib', 500, 450), bank(2, 'Meezan', 0, 10)],
    bankTxns: { 1: [{ amount: 50, direction: 'out' } as BankTxnRow] },
    parties: [party(1, 'Asif', 10, 35), party(2, 'Bilal', 0, 5)],
    ledger: [bill(1, 20), bill(0, 900), bill(1, 5)],
    items: [
      item('Rice', -0.5),
      item('Tea', null),
      item('Delivery', -3, 'service'),
      { ...item('Kurta', -2), size: 'L' },
    ],
  };
  expect(details(books)).toEqual([
    'failed: Cash balance (70) does not match the sum of recorded transactions (59.5).',
    'failed: Meezan do not tie out with their opening + transaction totals.',
    'failed: Bilal does not tie out — review opening balance and ledger activity.',
    'failed: Negative stock: Rice, Kurta L.',
  ]);
  // Without the bills the first party has 10 against 35 and fails too, which also turns "does"
  // into "do".
  const both = details({ ...books, ledger: [] })[2];
  expect(both).toBe('failed: Asif, Bilal do not tie out — review opening balance and ledger activity.');
});

it.each([
  ['0.009', 5.009, 'passed'],
  ['0.01, which comes out a little lower,', 5.01, 'failed'],
  ['0.01 the other way', 4.99, 'failed'],
])('takes a difference of %s', (_, balance, outcome) => {
  // The account has no entries, so its opening of 5 is compared with the balance directly.
  expect(details({ bankAccounts: [bank(1, 'Habib', 5, balance)] })[1]).toMatch(outcome);
});

it('ignores rounding errors in the sums of a large shop', () => {
  // A plain running total could round at each of the 400,000 additions, and the errors could pile
  // up. The expected sum is 8,000,040,000.
  const cashTxns = Array.from({ length: 400_000 }, () => cash(20_000.1));
  expect(details({ cashInHand: 400_000 * 20_000.1, cashTxns })[0]).toMatch('passed');
});
