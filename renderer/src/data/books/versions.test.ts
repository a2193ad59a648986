/*
 * Checks which domains of the books get another version when the mirror takes in a change or a
 * snapshot. `changedBy` compares the versions of all domains before and after, so a test fails for
 * a domain left out as well as for one counted needlessly. Derived balances count as changes of
 * the records that carry them.
 */
import { beforeEach, expect, it } from 'vitest';
import type { BookChanges } from '#shared/erp/delta';
import type { ErpDomain } from '#shared/erp/snapshot';
import { noBooks } from '#shared/erp/read/testSnapshot';
import { BANK_ACCOUNTS, PARTIES, applyChanges, applyHydration } from './mirror';
import { testParty, testTxn } from './testRows';
import { versionOf } from './versions';

/**
 * `changedBy` answers in this order, so the expected lists have to keep to it.
 */
const DOMAINS = Object.keys(noBooks()) as ErpDomain[];
/**
 * Holds what bank, loan and expense entries share; each case adds the fields of its own kind.
 */
const entry = { id: 1, date: '', type: '', ref: '', amount: 5 };
/**
 * The total is 100, so `sale(30)` is paid with 70 and leaves party 1 owing 30, while `sale(0)`
 * moves no balance.
 */
const sale = (unpaid: number) => ({ sales: { put: [testTxn('sale-invoices', 1, { paid: 100 - unpaid })] } });

function changedBy(change: () => void): ErpDomain[] {
  const before = DOMAINS.map((domain) => versionOf(domain));
  change();
  return DOMAINS.filter((domain, place) => versionOf(domain) !== before[place]);
}

// The entries below go to group 1, so an account, a loan and an expense category with id 1 must be
// there to take their sums.
beforeEach(() =>
  applyHydration({
    ...noBooks(),
    parties: [testParty({ id: 1, name: 'Asif' }), testParty({ id: 2, name: 'Noor' })],
    bankAccounts: [{ id: 1, name: 'Bank', accountNo: '', balance: 0, opening: 0 }],
    loanAccounts: [{ id: 1, name: 'Loan', balance: 0, emi: 0, rate: 0 }],
    expenseCategories: [{ id: 1, name: 'Rent', total: 0 }],
  }),
);

it.each<[string, BookChanges, ErpDomain[]]>([
  ['a paid sale', { ledger: sale(0) }, ['ledger']],
  ['a sale on credit', { ledger: sale(30) }, ['parties', 'ledger']],
  ['a bank entry', { bankTxns: { 1: { put: [{ ...entry, direction: 'in' }] } } }, ['bankAccounts', 'bankTxns']],
  ['a loan entry', { loanTxns: { 1: { put: [{ ...entry, kind: 'charge' }] } } }, ['loanAccounts', 'loanTxns']],
  [
    'an expense',
    { expenseTxns: { 1: { put: [{ ...entry, item: '', total: 5, paymentMethod: 'cash' }] } } },
    ['expenseCategories', 'expenseTxns'],
  ],
  ['a closed year', { fiscalYearClose: { periodStart: '01/07/2023', periodEnd: '30/06/2024' } }, ['fiscalYearClose']],
  ['the going of what was never there', { items: { gone: [9] }, ledger: { sales: { gone: [9] } } }, []],
])('%s changes only its own domains', (_name, changes, domains) => {
  expect(changedBy(() => applyChanges(changes))).toEqual(domains);
});

it('counts what a snapshot holds, and the balances that follow from it', () => {
  const ledger = [{ id: 1, ...testTxn('sale-invoices', 1, { paid: 70 }) }];
  // `bankTxns` counts though it was empty and stays so, because the snapshot names it.
  // `bankAccounts` doesn't, as no balance moved.
  expect(changedBy(() => applyHydration({ ledger, bankTxns: {} }))).toEqual(['parties', 'ledger', 'bankTxns']);
  expect(changedBy(() => applyHydration(noBooks()))).toEqual(DOMAINS);
});

it('replaces a record whose balance changes, and keeps the others', () => {
  // Taken before the change, as the lists are changed in place. The two parties come first, then
  // the bank.
  const [asif, noor, bank] = [...PARTIES, ...BANK_ACCOUNTS];
  applyChanges({ ledger: sale(30) });
  // The old object still says 0, so whoever holds a record can tell by identity that it changed.
  expect([asif?.balance, PARTIES[0]?.balance]).toEqual([0, 30]);
  expect(PARTIES[1]).toBe(noor);
  expect(BANK_ACCOUNTS[0]).toBe(bank);
});
