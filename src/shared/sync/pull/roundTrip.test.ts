/*
 * Plays one shop's day on a till, syncs it through a test service, and checks that two further
 * tills show the same books. The operations go into the maker's database, are pushed to the
 * service, and are pulled by the others. A second round edits and deletes what the first made, so
 * it must run after it. Books are compared by names, since each till has its own local keys. At
 * the end, a repeated sync must write nothing.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type Caller, type TestService } from '#cloud/books/testShops';
import { openTestDatabase, type TestDatabase } from '#main/db/testDatabase';
import { ApiError } from '../../apiError';
import { hydrateAll } from '../../erp/read/testSnapshot';
import { applyWrite } from '../../erp/write/applyWrite';
import type { ErpWriteOp } from '../../erp/writeOp';
import type { LedgerDocKey, LedgerDraft, LedgerSource, NonLedgerDocKey } from '../../records/documents';
import { eachPartyText } from '../../records/parties';
import { DOC_KINDS } from '../../rules/documentKinds';
import { countPending, runPush } from '../push';
import { runFeed, runPull } from '.';
import { watchedRun } from './testPull';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/**
 * Each call opens a database of its own, so tills share nothing but the service that the owner's
 * calls reach.
 */
function openTill(owner: Caller, deviceId: string) {
  const { db, exec }: TestDatabase = openTestDatabase();
  const watched = watchedRun(exec, true, async (path, { method = 'GET', body } = {}) => {
    const answer = await owner.call(method, path, body);
    // Thrown, so that a sync step meets a failure instead of taking an error message for records.
    if (answer.status !== 200) throw new ApiError(String(answer.message), Number(answer.status));
    return answer;
  });
  // The run that `watched` holds has the same device id for each till. Only this copy tells them
  // apart, so `sync` must use it.
  const run = { ...watched.run, deviceId };
  return {
    ...watched,
    db,
    async write(...ops: ErpWriteOp[]) {
      // One after another, because later operations name the keys that earlier ones were given.
      for (const op of ops) await applyWrite(exec, op);
    },
    async sync() {
      // The push comes before the pull, so this till's own work is at the service when its lists
      // are read.
      await runFeed(run);
      await runPush(run);
      await runPull(run);
      // A failing step is only noted by the run, and the next one goes on. Without this check it
      // would pass unseen. Failures of earlier syncs are still in the list.
      expect([watched.failures, await countPending(exec)]).toEqual([[], 0]);
    },
    books: () => hydrateAll(exec),
    /** The books as people see them: with names in place of local keys, and in no particular order. */
    async seen() {
      const books = await hydrateAll(exec);
      const { parties, items, units, categories, brands, bankAccounts } = books;
      // Units are looked up by their full name, as the other records are by `name`.
      const unitNames = units.map(({ id, full }) => ({ id, name: full }));
      // A field that holds a local key must be listed here or in LOCAL. Otherwise the raw keys are
      // compared, and those differ between tills.
      const named: Record<string, readonly { id: number; name: string }[]> = {
        ...{ partyId: parties, itemId: items, categoryId: categories, brandId: brands, bankAccountId: bankAccounts },
        ...{ unitId: unitNames, secondaryUnitId: unitNames, bigUnitId: unitNames, smallUnitId: unitNames },
      };
      const lists = Object.entries(books).map(([domain, value]) => {
        // Takes lists as well as objects of lists, such as the loan entries by loan. The keys of
        // the outer object are lost, and an empty domain gives no rows.
        const rows: unknown[] = Object.values(value ?? {}).flat();
        const texts = rows.map((row) =>
          JSON.stringify(row, (key, field: unknown) => {
            // Undefined makes JSON.stringify leave the field out altogether.
            if (LOCAL.includes(key) || String(field).startsWith('DEP-')) return undefined;
            // A key that no listed record has becomes null, so it equals a missing one.
            return named[key] ? (named[key].find(({ id }) => id === field)?.name ?? null) : field;
          }),
        );
        // Sorting the texts removes the order but keeps duplicates, so a record that was stored
        // twice still shows. They are parsed again so that a failed comparison names the fields.
        return [domain, texts.sort().map((text): unknown => JSON.parse(text))];
      });
      return Object.fromEntries(lists);
    },
  };
}

/** Keys, and what no push carries. */
const LOCAL = ['id', '__src', 'adjustmentId', 'saleUnitId', 'purchaseUnitId', 'packQty'];

const date = '10/03/2025';
/**
 * Key 1 is the account that BUSINESS creates first.
 */
const BY_BANK = { paymentMethod: 'bank', bankAccountId: 1 } as const;
/**
 * Each item is sold in the other one's main unit. The first line comes to 2 × 400 = 800, of which
 * 5% is the tax of 40 and 1% the discount of 8.
 */
const LINES = [
  { itemId: 1, qty: 2, unitId: 2, price: 400, taxId: 'gst', taxRate: 5, taxAmt: 40, discountPct: 1, discountAmt: 8 },
  { itemId: 2, qty: 1, unitId: 1, price: 200 },
];
/**
 * The figures agree with each other: 990 − 30 + 40 = 1000.
 */
const AMOUNTS = { date, total: 1000, subtotal: 990, discount: 30, tax: 40, taxRate: 5, note: 'Handle with care' };

/**
 * Sales and incoming payments go to party 1, all else to party 2, and payments have no lines.
 * `fields` comes last, so it overrides any of this. A source names the stored row that the draft
 * is for.
 */
const post = (
  docKey: LedgerDocKey,
  ref: string,
  fields: Partial<LedgerDraft> = {},
  source?: LedgerSource,
): ErpWriteOp => ({
  kind: 'postLedgerTxn',
  source,
  draft: {
    ...{ docKey, type: DOC_KINDS[docKey].txnTitle, ref, ...AMOUNTS, paymentMethod: 'cash' },
    partyId: docKey.startsWith('sale') || docKey === 'payment-in' ? 1 : 2,
    items: docKey.startsWith('payment') ? [] : LINES,
    ...fields,
  },
});

const offer = (docKey: NonLedgerDocKey, items = LINES, source?: LedgerSource): ErpWriteOp => ({
  kind: 'postNonLedgerDoc',
  source,
  draft: { docKey, ref: docKey, ...AMOUNTS, partyId: 1, items, isSale: docKey !== 'purchase-order' },
});

/**
 * The order matters, as later entries and `changes` name records by the keys they get here: party
 * 1 is Asif and 2 Bilal, unit 1 Piece and 2 Box, item 3 Delivery. Insert a create in between and
 * those numbers shift. Account and cheque numbers start with zeros, which would be lost if they
 * were taken for numbers.
 */
const BUSINESS: ErpWriteOp[] = [
  { kind: 'createParty', form: { ...eachPartyText((field) => `Asif’s ${field}`), openingBalance: 50 } },
  { kind: 'createParty', form: { name: 'Bilal' } },
  { kind: 'createUnit', full: 'Piece', short: 'pc' },
  { kind: 'createUnit', full: 'Box', short: 'bx' },
  { kind: 'createUnitConversion', bigUnitId: 2, smallUnitId: 1, factor: 12 },
  { kind: 'createCategory', name: 'Care' },
  { kind: 'createBrand', name: 'Lux' },
  {
    kind: 'createItem',
    form: { name: 'Soap', itemCode: 's', unitId: 1, stock: 500, salePrice: 9, categoryId: 1, brandId: 1 },
  },
  {
    kind: 'createItem',
    form: { name: 'Tea', itemCode: 't', unitId: 2, secondaryUnitId: 1, conversionRate: 10, stock: 40 },
  },
  { kind: 'createItem', form: { name: 'Delivery', itemCode: 'd', kind: 'service' } },
  { kind: 'adjustStock', itemId: 1, delta: -3, reason: 'Broken' },
  { kind: 'createBankAccount', name: 'Habib', accountNo: '0012', opening: 5000 },
  post('sale-invoices', 'S-1', { partyId: 0 }),
  post('sale-invoices', 'S-2', { ...BY_BANK, balance: 300 }),
  post('sale-invoices', 'S-3', { paymentMethod: 'cheque' }),
  post('sale-invoices', 'S-4', { paymentMethod: 'credit', balance: 1000 }),
  post('sale-return', 'SR-1'),
  post('purchase-bills', 'P-1', { ...BY_BANK, balance: 600 }),
  post('purchase-bills', 'P-2', { paymentMethod: 'credit', balance: 1000 }),
  post('purchase-return', 'PR-1', BY_BANK),
  post('payment-in', 'IN-1', BY_BANK),
  post('payment-out', 'OUT-1'),
  ...(['estimate', 'proforma', 'sale-order', 'delivery-challan', 'purchase-order'] as const).map((kind) => offer(kind)),
  { kind: 'createExpenseCategory', name: 'Rent' },
  { kind: 'createExpense', form: { categoryId: 1, date, total: 70, ...BY_BANK } },
  { kind: 'createExpense', form: { categoryId: 1, date, total: 20 } },
  { kind: 'postBankTxn', accountId: 1, amount: 5, direction: 'out', txnType: 'Fee', ref: 'F' },
  { kind: 'postCashTxn', amount: 15, direction: 'in', txnType: 'Found', desc: 'Under the till' },
  { kind: 'moneyTransfer', bankAccountId: 1, direction: 'bankToCash', amount: 100 },
  { kind: 'createLoanAccount', name: 'Uncle', amount: 900, ref: 'L', date },
  {
    kind: 'postLoanTxn',
    loanId: 3,
    loanKind: 'payment',
    txnType: 'Paid',
    amount: 200,
    ref: 'L',
    settlementMethod: 'cash',
  },
  { kind: 'createCheque', date, ref: '0077', amount: 250, direction: 'out', partyId: 2 },
];

/**
 * Needs a till that has written BUSINESS, since some keys can only be read from its books.
 */
async function changes(till: ReturnType<typeof openTill>): Promise<ErpWriteOp[]> {
  const { cheques, cashTxns, loanTxns, ledger } = await till.books();
  const cashEntries = cashTxns.filter(({ type }) => type === 'Found' || type === 'Bank to Cash');
  // A draft states the whole document. S-2 was paid by bank with 300 open, and becomes a cash sale
  // of 800, because `post` fills in cash.
  return [
    ...cheques.map(
      ({ id }) => ({ kind: 'settleCheque', id, result: 'cleared', destination: 'bank', bankAccountId: 1 }) as const,
    ),
    ...cashEntries.map(({ id }) => ({ kind: 'removeMoneyTxn', id }) as const),
    { kind: 'removeLoanTxn', id: loanTxns[3]?.[0]?.id ?? 0 },
    post('sale-invoices', 'S-2', { total: 800, items: LINES.slice(1) }, { table: 'sales', pk: 2 }),
    post(
      'purchase-bills',
      'P-2',
      { paymentMethod: 'credit', balance: 600 },
      ledger.find(({ ref }) => ref === 'P-2')?.__src,
    ),
    { kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } },
    { kind: 'removeLedgerTxn', source: { table: 'deposits', pk: 1 } },
    offer('estimate', LINES.slice(1), { table: 'quotes', pk: 1 }),
    { kind: 'updateExpense', id: 1, changes: { categoryId: 1, date, total: 75 } },
    { kind: 'deleteExpense', id: 2 },
    { kind: 'updateBankAccount', id: 1, changes: { name: 'Habib Bank', accountNo: '0013', opening: 5500 } },
    { kind: 'setItemPrice', itemId: 1, price: 11 },
    { kind: 'deleteBrand', id: 1 },
    { kind: 'deleteItem', id: 3 },
  ];
}

it('shows every kind of business, and every change of it, as on the till that made it', async () => {
  const owner = await service.newShop('roundtrip');
  // These two stay for both rounds, so the second reaches `other` as changes to rows it already
  // has.
  const [maker, other] = [openTill(owner, 'a'), openTill(owner, 'b')];
  // Keys that are the same on both tills would hide a missing translation.
  const tables = other.db
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE sql LIKE '%AUTOINCREMENT%'")
    .pluck()
    .all();
  // Without an entry, SQLite counts on from the highest key in the table. It also leaves no old
  // entry beside the one inserted next.
  for (const { db } of [maker, other]) db.exec('DELETE FROM sqlite_sequence');
  // The next key is 7001, so a party may be 1 on the maker and 7001 here.
  for (const table of tables) other.db.prepare('INSERT INTO sqlite_sequence VALUES (?, 7000)').run(table);

  // Both are functions, because the second can only be worked out after the first round.
  for (const business of [async () => BUSINESS, changes]) {
    await maker.write(...(await business(maker)));
    // Taken before the sync, so that it shows what was entered and not what came back.
    const made = await maker.seen();
    await maker.sync();
    expect(await maker.seen()).toEqual(made);
    // The fresh till gets the state so far in one go, and in the second round never sees what was
    // deleted.
    for (const till of [other, openTill(owner, 'fresh')]) {
      await till.sync();
      expect(await till.seen()).toEqual(made);
    }
  }

  for (const till of [maker, other]) {
    // Takes in whatever is still outstanding, so that the next sync has nothing left to do.
    await till.sync();
    till.writes.count = 0;
    // Emptied in place, because the run keeps adding to this same array.
    till.requests.length = 0;
    await till.sync();
    // Lists may be asked for again, but nothing may be stored.
    expect([till.writes.count, till.requests.filter((path) => /-bulk|-detail/.test(path))]).toEqual([0, []]);
  }
});
