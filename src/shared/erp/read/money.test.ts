/*
 * Checks the reading of accounts, entries, cheques, expenses, the year's closing and parties. Each
 * test calls `openTestRows` for itself, stores the few rows that matter, reads them back through
 * `hydrateAll` or a single reader and compares the result with records written out by hand.
 * `toEqual` compares whole records, while `toMatchObject` looks just at the fields that are named.
 */
import { expect, it } from 'vitest';
import { PURCHASE_STATUS, SALE_STATUS } from '../codes';
import { hydrateParties } from './masterData';
import { hydrateFiscalYearClose } from './money';
import { openTestRows } from './testRows';
import { hydrateAll, noBooks } from './testSnapshot';

it('reads an empty shop', async () => {
  const { db, exec } = openTestRows();
  // These tables are emptied first, so that what is read can equal `noBooks()`.
  db.exec(
    'DELETE FROM units; DELETE FROM unit_conversions; DELETE FROM expense_categories; DELETE FROM companies; DELETE FROM categories',
  );
  expect(await hydrateAll(exec)).toEqual(noBooks());
});

it('reads accounts of each kind with their entries, newest first', async () => {
  const { exec, store } = openTestRows();
  // Account 101 has an empty title, so its name must come from `a_name`. The type of 105 belongs
  // to no list, so it may not show up.
  store(
    'accounts',
    { a_id: 101, a_type: 'bank', a_title: '', a_name: 'Habib', a_account: '123', a_balance: 1000.1 },
    { a_id: 102, a_type: 'bank', a_title: 'Meezan', a_balance: 50 },
    { a_id: 103, a_type: 'cash', a_balance: 0 },
    { a_id: 104, a_type: 'loan', a_title: 'Van', a_balance: 900 },
    { a_id: 105, a_type: 'other' },
  );
  // All entries share one moment, so the expected order, newest first, rests on their ids. Entry 2
  // sets its `source` after the spread, as the null would otherwise win.
  const entry = { timestamp: '2024-03-07T10:00:00.000Z', source: null };
  // Entry 2 has a note that isn't JSON, and entry 3 moves 0, which counts as money in. Entry 5 is
  // on an account of another type and entry 6 on one that doesn't exist, so both must stay out.
  store(
    'bank_go',
    { id: 1, a_id: 101, price: 0.1, notes: '{"t":"Deposit","r":"R1"}', ...entry },
    { id: 2, a_id: 101, price: -250, notes: 'by hand', ...entry, source: 77 },
    { id: 3, a_id: 103, price: 0, notes: '{"t":"Cash In","d":"float"}', ...entry },
    { id: 4, a_id: 104, price: 900, notes: '{"t":"Loan Received","r":"L1"}', ...entry },
    { id: 5, a_id: 105, price: 1, ...entry },
    { id: 6, a_id: 999, price: 1, ...entry },
  );
  const date = '07/03/2024';
  const { bankAccounts, bankTxns, cashTxns, loanAccounts, loanTxns } = await hydrateAll(exec);
  // The opening balance is the balance less the entries: 1000.1 - 0.1 + 250 = 1250. Account 102
  // has no entries, so its opening equals its balance and its list is empty.
  expect({ bankAccounts, bankTxns, cashTxns }).toEqual({
    bankAccounts: [
      { id: 101, name: 'Habib', accountNo: '123', balance: 1000.1, opening: 1250 },
      { id: 102, name: 'Meezan', accountNo: '', balance: 50, opening: 50 },
    ],
    bankTxns: {
      101: [
        { id: 2, date, type: 'by hand', ref: '', amount: 250, direction: 'out', transferId: 77 },
        { id: 1, date, type: 'Deposit', ref: 'R1', amount: 0.1, direction: 'in' },
      ],
      102: [],
    },
    cashTxns: [{ id: 3, date, type: 'Cash In', desc: 'float', amount: 0, direction: 'in' }],
  });
  // The note of the loan entry names no kind, so `charge` is expected as the default.
  expect({ loanAccounts, loanTxns }).toEqual({
    loanAccounts: [{ id: 104, name: 'Van', balance: 900, emi: 0, rate: 0 }],
    loanTxns: { 104: [{ id: 4, date, type: 'Loan Received', ref: 'L1', kind: 'charge', amount: 900 }] },
  });
});

it('reads cheques given and received, those of documents among them', async () => {
  const { exec, store } = openTestRows();
  const parties = { customer_id: 1, supplier_id: 2, paid_by: 'cheque' };
  // Every payment names both a customer and a supplier, so the result shows which one was chosen.
  // The type is compared by its exact spelling: `OUT` isn't `out` and counts as received from the
  // customer. The third is paid in cash and must stay out.
  store(
    'payments',
    { id: 1, type: 'out', cheque_no: 'C1', note: 'status:cleared', ...parties },
    { id: 2, type: 'OUT', cheque_no: '', reference_no: 'INV-2', note: null, ...parties },
    { id: 3, type: 'in', ...parties, paid_by: 'cash' },
  );
  expect((await hydrateAll(exec)).cheques).toMatchObject([
    { id: 2, direction: 'in', partyId: 1, ref: 'INV-2', status: 'open' },
    { id: 1, direction: 'out', partyId: 2, ref: 'C1', status: 'cleared' },
  ]);
});

it('shows the cheque of a return in the direction that its money goes', async () => {
  const { exec, store } = openTestRows();
  const parties = { customer_id: 1, supplier_id: 2, paid_by: 'cheque' };
  store('sales', { id: 5, sale_status: SALE_STATUS.return });
  store('purchases', { id: 5, status: PURCHASE_STATUS.return });
  // The payment types are those of an ordinary sale and purchase, and the returned documents turn
  // the direction round. The party still follows the type: the customer for `in`, the supplier for
  // `out`.
  store('payments', { id: 1, type: 'in', sale_id: 5, ...parties }, { id: 2, type: 'out', purchase_id: 5, ...parties });
  expect((await hydrateAll(exec)).cheques).toMatchObject([
    { id: 2, direction: 'in', partyId: 2 },
    { id: 1, direction: 'out', partyId: 1 },
  ]);
});

it('lists expenses by category, and those without one under 0', async () => {
  const { exec, store } = openTestRows();
  store(
    'expenses',
    { id: 1, category_id: 4, paid_by: 'bank' },
    { id: 2, category_id: null, paid_by: '' },
    { id: 3, category_id: 4 },
  );
  // Expenses and other records may share an `item_id`, so the type has to match too. The second
  // entry points to 3 with another type and may not give expense 3 a bank account.
  store('bank_go', { type: 2, item_id: 1, a_id: 9 }, { type: 1, item_id: 3, a_id: 9 });
  const { expenseTxns: expenses } = await hydrateAll(exec);
  expect(expenses).toMatchObject({
    0: [{ id: 2, paymentMethod: 'cash' }],
    4: [{ id: 3 }, { id: 1, paymentMethod: 'bank', bankAccountId: 9 }],
  });
  // `toMatchObject` lets extra fields pass, so the missing one needs a check of its own.
  expect(expenses[4]?.[0]).not.toHaveProperty('bankAccountId');
});

it('takes the close that was entered last, whatever its period', async () => {
  const { exec, store } = openTestRows();
  // The second row has the earlier period, so a choice by period would give 2024 and fail.
  store(
    'fiscal_year_closes',
    { period_start: '2024-01-01', period_end: '2024-12-31' },
    { period_start: '2023-01-01', period_end: '2023-12-31' },
  );
  expect(await hydrateFiscalYearClose(exec)).toEqual({ periodStart: '01/01/2023', periodEnd: '31/12/2023' });
});

it('joins the parts of an address that a party has', async () => {
  const { exec, store } = openTestRows();
  store(
    'companies',
    { id: 901, address: '', city: ' Lahore ', opening_balance: -20, gst_no: '123' },
    { id: 902, address: '1 Mall Road', city: '', country: 'Pakistan' },
  );
  // Keeps the two parties stored above, in case the test rows hold others. Empty parts leave no
  // stray comma, and the spaces around the city are gone.
  expect((await hydrateParties(exec)).filter((party) => party.id > 900)).toMatchObject([
    { address: 'Lahore', openingBalance: -20, balance: -20, gstin: '123', type: 'customer' },
    { address: '1 Mall Road, Pakistan' },
  ]);
});
