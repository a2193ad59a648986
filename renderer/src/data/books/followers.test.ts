// The indexes and sums kept beside the lists follow their changes. They must never differ from those of a fresh load.
import fc from 'fast-check';
import { beforeEach, expect, it } from 'vitest';
import type { BusinessData } from '#shared/erp/snapshot';
import { noBooks } from '#shared/erp/read/testSnapshot';
import type { BookChanges, LedgerTable } from '#shared/erp/delta';
import { LEDGER_DOC_KEYS } from '#shared/records/documents';
import { parseDmy } from '#shared/rules/dates';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { byDateThenNumber } from '#shared/rules/openAmounts';
import { getCashInHand } from './accounts';
import { expenseTotalBetween, expensesBetween, totalBetween, totalsByDay, txnsBetween } from './days';
import { ledgerRecords } from './documentRecords';
import { getUnpaidSales } from './documents';
import { getTotalStockValue } from './items';
import {
  BANK_ACCOUNTS,
  EXPENSE_CATEGORIES,
  EXPENSE_TXNS,
  PARTIES,
  SAMPLE_TXNS,
  applyChanges,
  applyHydration,
  getTxnBySource,
} from './mirror';
import { getTopCustomerSales, getTotalPayable, getTotalReceivable } from './parties';
import { profitTotals } from './profit';
import { booksAfter } from './testModel';
import { testItem, testParty, testTxn } from './testRows';

/**
 * The first of March is spelled in two ways, so a span has to go by the parsed day and not by the
 * text.
 */
const MARCH = { from: parseDmy('01/03/2024'), to: parseDmy('31/03/2024') };
const IN_MARCH = ['01/03/2024', '1/3/2024', '31/03/2024'];
/**
 * A function, so that the mirror and the model each start from objects of their own. The openings
 * of 0.1 have no exact binary form, which lets the order of adding show in the last digit.
 */
const masterData = () => ({
  ...noBooks(),
  parties: [1, 2].map((id) => testParty({ id, name: `Party ${id}`, openingBalance: 0.1 })),
  bankAccounts: [{ id: 1, name: 'Bank', accountNo: '', balance: 0, opening: 0.1 }],
  expenseCategories: [1, 2].map((id) => ({ id, name: `Category ${id}`, total: 0 })),
});

beforeEach(() => applyHydration(masterData()));

/**
 * With just eight keys, the changes of a run often hit the same row again, so rows get replaced,
 * removed and put back.
 */
const key = fc.integer({ min: 1, max: 8 });
/**
 * `under` serves as party, item and category, and 0 is none of the master's parties or categories.
 * The amounts make careless sums fail: 0.1 + 1e23 - 1e23 gives 0, so a total that merely subtracts
 * what left would differ from a fresh one.
 */
const entry = fc.record({
  id: key,
  kind: fc.constantFrom(...LEDGER_DOC_KEYS),
  under: fc.integer({ min: 0, max: 2 }),
  date: fc.constantFrom('', '29/02/2024', ...IN_MARCH, '01/04/2024'),
  amount: fc.oneof(
    fc.double({ min: 0, max: 1e6, noNaN: true }),
    fc.nat().map((thirds) => thirds / 3),
    fc.constant(1e23),
  ),
  direction: fc.constantFrom('in' as const, 'out' as const),
});
/**
 * One set of entries feeds every table. Ids are unique within a change, but `gone` may repeat a
 * key, name one that isn't stored, or name one that is also put.
 */
const anyChanges = fc
  .record({
    entries: fc.uniqueArray(entry, { maxLength: 5, selector: ({ id }) => id }),
    gone: fc.array(key, { maxLength: 3 }),
  })
  .map(({ entries, gone }): BookChanges => {
    // Ascending ids here give the ledger rows their order; the money entries below need the
    // reverse.
    entries.sort((a, b) => a.id - b.id);
    const inTable = (table: LedgerTable) => ({
      gone,
      put: entries
        .filter(({ kind }) => DOC_KINDS[kind].table === table)
        .map(({ id, kind, under, date, amount }) =>
          testTxn(kind, id, {
            partyId: under,
            date,
            total: amount,
            paid: amount / 7,
            items: [{ itemId: under, unitId: 0, qty: amount / 900, price: 900 }],
          }),
        ),
    });
    // Entries of money stand newest first. The `map` has made a new array, so reversing it leaves
    // `entries` ascending.
    const money = entries.map((one) => ({ ...one, type: '', ref: '', desc: '' })).reverse();
    // Both categories get the same `gone`, whether they hold the keys or not. An entry under 0
    // becomes no expense.
    const spentOn = (category: number) => ({
      gone,
      put: money
        .filter(({ under }) => under === category)
        .map(({ id, date, amount }) => ({
          id,
          date,
          ref: '',
          item: '',
          total: amount,
          paymentMethod: 'cash' as const,
        })),
    });
    // A null takes away a whole list instead of single rows. It comes up when the first key in
    // `gone` is 1 for the bank account, or 2 for the second category.
    return {
      ledger: { sales: inTable('sales'), purchases: inTable('purchases'), deposits: inTable('deposits') },
      cashTxns: { put: money, gone },
      bankTxns: { 1: gone[0] === 1 ? null : { put: money, gone } },
      items: {
        put: entries.map(({ id, amount }) => testItem({ id, name: '', purchasePrice: amount / 9, stock: id / 3 })),
      },
      expenseTxns: { 1: spentOn(1), 2: gone[0] === 2 ? null : spentOn(2) },
    };
  });

/**
 * The clone is needed because the lists are changed in place: without it, a result taken earlier
 * would turn into the later one and the comparison would pass whatever happened.
 */
const everythingKept = () =>
  structuredClone({
    records: [PARTIES, BANK_ACCOUNTS, EXPENSE_CATEGORIES],
    cash: getCashInHand(),
    totals: LEDGER_DOC_KEYS.map((kind) => [totalBetween(kind, MARCH), [...totalsByDay(kind, {})]]),
    owed: [getTotalReceivable(), getTotalPayable(), getUnpaidSales(), getTopCustomerSales()],
    trade: [getTotalStockValue(), profitTotals()],
    spent: [expenseTotalBetween(MARCH), expenseTotalBetween({}, 2)],
  });

// Without a retry a failing run counts at once. Another try would draw other changes and might
// pass.
it('ends, to the last digit, as a fresh load does', { retry: 0 }, () => {
  fc.assert(
    fc.property(fc.array(anyChanges, { maxLength: 10 }), (run) => {
      // `beforeEach` runs once for the whole test, but the property runs many times, so each run
      // has to reset the mirror by itself.
      applyHydration(masterData());
      let books: BusinessData = masterData();
      for (const changes of run) {
        // The result is dropped, but the reading matters: it has the sums and indexes made before
        // the change, so that they must follow it. If first asked for afterwards, they could be
        // made from the new lists.
        everythingKept();
        applyChanges(changes);
        books = booksAfter(books, changes);

        // Compares the texts, so the expected rows don't depend on the parsing of dates that the
        // spans use.
        const inMarch = ({ date }: { date: string }): boolean => IN_MARCH.includes(date);
        expect(txnsBetween(['payment-in', 'sale-invoices'], MARCH)).toEqual(
          SAMPLE_TXNS.filter(inMarch)
            .filter(({ docKey }) => docKey === 'payment-in' || docKey === 'sale-invoices')
            .sort(byDateThenNumber),
        );
        // Expenses keep the order of their list. The list of category 2 is missing after a null,
        // hence the empty one.
        expect(expensesBetween(2, MARCH)).toEqual((EXPENSE_TXNS[2] ?? []).filter(inMarch));
        for (const kind of LEDGER_DOC_KEYS)
          expect(ledgerRecords(kind).map(({ txn }) => txn)).toEqual(
            SAMPLE_TXNS.filter((txn) => txn.docKey === kind).sort(byDateThenNumber),
          );
      }
      // Must be taken before the model's books are loaded, which replaces what was followed. The
      // numbers are compared without any tolerance.
      const followed = everythingKept();
      applyHydration(books);
      expect(followed).toEqual(everythingKept());
    }),
  );
});

it('adds up the days of a span, with both its ends', () => {
  // Neither in order nor all within March: one day lies after it, one before it, and three texts
  // name its two ends.
  const dates = ['01/04/2024', '31/03/2024', '01/03/2024', '1/3/2024', '29/02/2024'];
  // Each total is a power of ten, so the digits of a sum tell which documents are in it: 1 for
  // April, 10 for 31 March, 100 and 1000 for 1 March, 10,000 for February.
  const put = dates.map((date, place) => testTxn('sale-invoices', place + 1, { date, total: 10 ** place }));
  const expense = { ref: '', item: '', paymentMethod: 'cash' as const };
  // The ids fall from 9 to 5, as expenses stand newest first.
  const spent = { put: dates.map((date, place) => ({ ...expense, id: 9 - place, date, total: 10 ** place })) };
  applyChanges({
    ledger: { sales: { put: [...put, testTxn('sale-return', 9, { date: '02/03/2024' })] } },
    expenseTxns: { 1: spent, 2: spent },
  });
  // March has 10 + 100 + 1000. From its last day on there are 1 + 10, and up to its first day 100
  // + 1000 + 10,000.
  expect([MARCH, { from: MARCH.to }, { to: MARCH.from }].map((span) => totalBetween('sale-invoices', span))).toEqual([
    1110, 11, 11_100,
  ]);
  // Both spellings of 1 March fall on one day, 100 + 1000. The return on 2 March adds no day,
  // being of another kind.
  expect([...totalsByDay('sale-invoices', MARCH)]).toEqual([
    [MARCH.from, 1100],
    [MARCH.to, 10],
  ]);
  // Without a category both count, 1110 each. A category that has no list sums to 0.
  expect([expenseTotalBetween(MARCH), expenseTotalBetween(MARCH, 1), expenseTotalBetween(MARCH, 3)]).toEqual([
    2220, 1110, 0,
  ]);
});

it('keeps a document’s record and key while others come and go before it', () => {
  const sale = (pk: number) => testTxn('sale-invoices', pk);
  // The sale and the bill share the number 1, so only their tables tell them apart.
  applyChanges({ ledger: { sales: { put: [sale(1)] }, purchases: { put: [testTxn('purchase-bills', 1)] } } });
  const [bill] = ledgerRecords('purchase-bills');
  const sales = ledgerRecords('sale-invoices');
  applyChanges({ ledger: { sales: { put: [sale(2), sale(3)], gone: [1] } } });
  expect(ledgerRecords('purchase-bills')[0]).toBe(bill);
  // `sales` was read before the change and still has just the first sale: a list once handed out
  // isn't altered.
  expect([bill?.id, ...sales.map(({ id }) => id)]).toEqual(['purchases:1', 'sales:1']);
  expect(getTxnBySource({ table: 'purchases', pk: 1 })).toBe(bill?.txn);
  // Sale 2 exists by now, yet quote 2 isn't found, since the table is part of the key.
  expect([getTxnBySource({ table: 'sales', pk: 1 }), getTxnBySource({ table: 'quotes', pk: 2 })]).toEqual([
    undefined,
    undefined,
  ]);
});
