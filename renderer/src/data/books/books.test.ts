/*
 * Runs each kind of write through the real actions, the real ErpService and a test database, and
 * checks that the mirrors of several pages agree with what is stored. A page is a separate copy of
 * the data module; its calls go straight to the service's handlers, and the service pushes deltas
 * to the other pages' listeners. One ordered table of writes drives the first two tests, and its
 * entries build on the rows that earlier ones left behind. A page opened afresh serves as the
 * yardstick, because it takes its books from the database and not from deltas.
 */
import { expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import { openTestDatabase } from '#main/db/testDatabase';
import { ErpService } from '#main/erp/erpService';
import type { ErpDelta } from '#shared/erp/delta';
import type { BusinessData } from '#shared/erp/snapshot';
import { FAILING } from '#shared/erp/write/testShop';
import type { ErpWriteKind } from '#shared/erp/writeOp';
import type { LedgerDocKey } from '#shared/records/documents';
import { itemEditOf } from '#shared/rules/itemEdits';

/**
 * Names the type alone and loads nothing. The module itself is imported in openPage, once for each
 * page.
 */
type Data = typeof import('./index');

/** The books as a page's mirror holds them. */
const booksOf = (data: Data): BusinessData =>
  structuredClone({
    parties: data.PARTIES,
    goneParties: [],
    goneItems: [],
    categories: data.ITEM_CATEGORIES,
    units: data.UNITS,
    unitConversions: data.UNIT_CONVERSIONS,
    brands: data.ITEM_BRANDS,
    items: data.ITEMS,
    ledger: data.SAMPLE_TXNS,
    expenseCategories: data.EXPENSE_CATEGORIES,
    expenseTxns: data.EXPENSE_TXNS,
    bankAccounts: data.BANK_ACCOUNTS,
    bankTxns: data.BANK_TXNS,
    cashTxns: data.CASH_TXNS,
    loanAccounts: data.LOAN_ACCOUNTS,
    loanTxns: data.LOAN_TXNS,
    cheques: data.CHEQUES,
    nonLedgerDocs: data.NON_LEDGER_DOCS,
    fiscalYearClose: data.FISCAL_YEAR_CLOSE.current,
    adjustments: data.ADJUSTMENTS,
  });

/** A host over a new database, and pages that each hold their own mirror of it. */
function startShop() {
  const { db } = openTestDatabase();
  // Keyed by the page object itself, since pushExcept tells the writer apart by identity. A page
  // holds one listener at a time; a second subscription would replace the first.
  const listeners = new Map<Caller, (delta: ErpDelta) => void>();
  // Copies a value by way of JSON, so that host and pages share no objects and a change in one
  // mirror can't leak into another. Fields that are undefined get lost on the way, and a bare
  // undefined makes JSON.parse throw.
  const cross = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T;
  const service = new ErpService(
    () => db,
    {
      // The page that wrote is left out, as it has the answer of its own write call to go by. Each
      // other page gets its own copy of the delta.
      pushExcept: (except, _channel, value) =>
        listeners.forEach((tell, page) => page !== except && tell(cross(value as ErpDelta))),
      isLoadedFor: () => true,
    },
    { info() {}, warn() {}, error() {} },
  );
  const { hydrate, historyKeys, historySlice, largestSaleNumber, itemNames, countNaming, isStored, write, reset } =
    service.handlers;

  async function openPage(name: string) {
    const page: Caller = { id: name, windowId: name, push() {}, onGone() {} };
    const erp: HostApi['erp'] = {
      hydrate: async () => cross(await hydrate(page)),
      historyKeys: async (part) => cross(await historyKeys(page, part)),
      historySlice: async (table, keys) => cross(await historySlice(page, table, keys)),
      largestSaleNumber: async (prefix) => largestSaleNumber(page, prefix),
      itemNames: async (document) => itemNames(page, document),
      countNaming: async (named, id) => countNaming(page, named, id),
      // The op is copied on the way in and the answer on the way out. Passing this page as the
      // caller is what lets the service skip it when it pushes the change.
      write: async (op, createdBy, writeId) => cross(await write(page, cross(op), createdBy, writeId)),
      isStored: async (writeId) => isStored(page, writeId),
      // No write in these tests should lead here, so a call fails the test instead of returning
      // made-up data.
      takeInterrupted: () => expect.unreachable(),
      reportSale: () => expect.unreachable(),
      reset: async () => cross(await reset(page)),
      onChanged: (listener) => {
        listeners.set(page, listener);
        return () => listeners.delete(page);
      },
    };
    // Must come before the import: with the module cache still filled, the import would hand back
    // the previous page's module, and two pages would share one mirror.
    vi.resetModules();
    // This page's api is not in place yet while the module loads; run sets it afterwards. Code
    // that needs the api at import time would find an earlier page's, or none.
    const data: Data = await import('./index');
    /** Lets the page work. All pages of this test share one place for their api. */
    const run = <T>(work: (data: Data) => T): T => {
      // Set right before the work starts and not put back afterwards. Whatever reads the global
      // after an await gets the api of the page that ran last.
      globalThis.api = { erp } as unknown as HostApi;
      return work(data);
    };
    await run(() => data.ensureHistory());
    return { run, books: () => booksOf(data), close: () => listeners.delete(page) };
  }
  // The executor is handed out so that a test can swap its writeTx and make writes fail.
  return { db, executor: service.executor, openPage };
}

/**
 * The newest row, as long as new rows are added at the end. An empty list fails the test here
 * rather than passing undefined on.
 */
const last = <Row>(rows: readonly Row[]): Row => rows.at(-1) ?? expect.unreachable('nothing there');

/**
 * Posts one document for the newest party. The default reference is made from the kind, such as
 * "sale-invoices-1", so a second document of the same kind needs a reference of its own.
 */
const post = (data: Data, docKey: LedgerDocKey, total: number, balance = 0, ref = `${docKey}-1`) => {
  const payment = docKey.startsWith('payment');
  // Payments carry no rows. Other documents get one row whose sum matches the total: for 100 that
  // is 2 pieces at 50.
  const items = payment ? [] : [{ itemId: last(data.ITEMS).id, qty: 2, unitId: 0, price: total / 2 }];
  const { txnTitle: type } = data.DOC_CONFIG[docKey];
  return data.postLedgerTxnAction({
    docKey,
    type,
    ref,
    date: '10/08/2025',
    partyId: last(data.PARTIES).id,
    items,
    total,
    balance,
    paymentMethod: 'cash',
    taxAuthorityPending: docKey === 'sale-invoices',
  });
};

/** Every kind of write, in an order in which each finds something to change. */
const WRITES: Record<ErpWriteKind, (data: Data) => Promise<boolean>> = {
  // Makes two units because the conversion below needs a pair: the last id is the dozen, and the
  // id before it the piece.
  createUnit: async (data) => (await data.createUnitAction('Piece', 'pcs')) && data.createUnitAction('Dozen', 'dz'),
  updateUnit: (data) => data.updateUnitAction(last(data.UNITS).id, { full: 'Dozens' }),
  createUnitConversion: (data) => data.createUnitConversionAction(last(data.UNITS).id, 12, last(data.UNITS).id - 1),
  createCategory: (data) => data.createCategoryAction('Soap'),
  updateCategory: (data) => data.updateCategoryAction(last(data.ITEM_CATEGORIES).id, 'Soaps'),
  createBrand: (data) => data.createBrandAction('Lux'),
  updateBrand: (data) => data.updateBrandAction(last(data.ITEM_BRANDS).id, 'Dove'),
  createItem: (data) => data.createItemAction({ name: 'Soap', kind: 'product', stock: 100, salePrice: 50 }),
  updateItem: (data) => data.updateItemAction(itemEditOf(last(data.ITEMS), { name: 'Good soap', altBarcodes: ['77'] })),
  adjustStock: (data) => data.adjustStockAction(last(data.ITEMS).id, -3, 'broken'),
  // The stock was 100 and then 97 after the adjustment, so a count of 2 is a real change, as is
  // the price of 55 and the 60 that follows.
  setItemFigures: (data) => data.setItemFiguresAction([{ id: last(data.ITEMS).id, salePrice: 55, stock: 2 }]),
  setItemCategory: (data) => data.setItemCategoryAction(last(data.ITEMS).id, last(data.ITEM_CATEGORIES).id),
  setItemBrand: (data) => data.setItemBrandAction(last(data.ITEMS).id, last(data.ITEM_BRANDS).id),
  setItemPrice: (data) => data.setItemPriceAction(last(data.ITEMS).id, 60),
  createParty: (data) => data.createPartyAction({ name: 'Asif', openingBalance: 10 }),
  updateParty: (data) => data.updatePartyAction(last(data.PARTIES).id, { name: 'Asif Ali', openingBalance: 20 }),
  createBankAccount: (data) => data.createBankAccountAction('Bank', '1', 1000),
  updateBankAccount: (data) =>
    data.updateBankAccountAction(last(data.BANK_ACCOUNTS).id, { accountNo: '2', opening: 2000 }),
  postBankTxn: (data) => data.postBankTxnAction(last(data.BANK_ACCOUNTS).id, 5, 'in', 'D'),
  postCashTxn: (data) => data.postCashTxnAction(7, 'out', ''),
  moneyTransfer: (data) => data.moneyTransferAction(last(data.BANK_ACCOUNTS).id, 'bankToCash', 100),
  removeMoneyTxn: (data) => data.removeMoneyTxnAction(data.CASH_TXNS[0]?.id ?? 0),
  postLedgerTxn: async (data) => {
    for (const kind of ['purchase-bills', 'sale-invoices', 'sale-return', 'purchase-return'] as const)
      if (!(await post(data, kind, 100, 60))) return false;
    // The last sale is named 'next' so that the tax status write below can find it by that
    // reference.
    return (
      (await post(data, 'payment-in', 30)) &&
      (await post(data, 'payment-out', 40)) &&
      post(data, 'sale-invoices', 80, 0, 'next')
    );
  },
  setSaleTaxAuthorityStatus: (data) =>
    data.runWrite({ kind: 'setSaleTaxAuthorityStatus', saleRef: 'next', status: 'synced', invoiceNo: 'F-1' }, ''),
  removeLedgerTxn: (data) => data.removeLedgerTxnAction((data.SAMPLE_TXNS[0] ?? expect.unreachable()).__src),
  postNonLedgerDoc: async (data) => {
    const draft = { ref: 'N-1', date: '10/08/2025', partyId: last(data.PARTIES).id, items: [], total: 5 };
    return (
      (await data.postNonLedgerDocAction({ ...draft, docKey: 'estimate' })) &&
      data.postNonLedgerDocAction({ ...draft, docKey: 'proforma' })
    );
  },
  removeNonLedgerDoc: (data) => data.removeNonLedgerDocAction(last(data.getNonLedgerDocs('estimate')).__src),
  createExpenseCategory: async (data) =>
    (await data.createExpenseCategoryAction('Rent')) && data.createExpenseCategoryAction('Tea'),
  updateExpenseCategory: (data) => data.updateExpenseCategoryAction(last(data.EXPENSE_CATEGORIES).id, 'Teas'),
  // Both expenses land in Tea, the newest category. updateExpense then moves one to Rent, which
  // leaves one for deleteExpense and one for clearExpenseCategory.
  createExpense: async (data) => {
    const form = { categoryId: last(data.EXPENSE_CATEGORIES).id, date: '10/08/2025', item: 'Milk', total: 9 };
    return (await data.createExpenseAction(form)) && data.createExpenseAction(form);
  },
  updateExpense: (data) => {
    const categoryId = last(data.EXPENSE_CATEGORIES).id;
    return data.updateExpenseAction(last(data.EXPENSE_TXNS[categoryId] ?? []).id, {
      categoryId: categoryId - 1,
      date: '10/08/2025',
      total: 12,
    });
  },
  deleteExpense: (data) => data.deleteExpenseAction(last(data.EXPENSE_TXNS[last(data.EXPENSE_CATEGORIES).id] ?? []).id),
  clearExpenseCategory: (data) => data.clearExpenseCategoryAction(last(data.EXPENSE_CATEGORIES).id - 1),
  deleteExpenseCategory: (data) => data.deleteExpenseCategoryAction(last(data.EXPENSE_CATEGORIES).id, true),
  createDeposit: (data) =>
    data.runWrite(
      {
        kind: 'createDeposit',
        form: { date: '10/08/2025', companyId: last(data.PARTIES).id, amount: 15, paymentMethod: 'cash' },
      },
      '',
    ),
  // Counts on the deposit from the entry above being the last ledger row.
  deleteDeposit: (data) => data.runWrite({ kind: 'deleteDeposit', id: last(data.SAMPLE_TXNS).__src.pk }, ''),
  createLoanAccount: (data) => data.createLoanAccountAction('Loan', 500),
  postLoanTxn: (data) =>
    data.postLoanTxnAction(
      last(data.LOAN_ACCOUNTS).id,
      'payment',
      'Paid',
      50,
      '10/08/2025',
      'bank',
      last(data.BANK_ACCOUNTS).id,
    ),
  removeLoanTxn: (data) => data.removeLoanTxnAction(data.LOAN_TXNS[last(data.LOAN_ACCOUNTS).id]?.[0]?.id ?? 0),
  createCheque: (data) => data.createChequeAction('10/08/2025', last(data.PARTIES).id, 'in', 70),
  settleCheque: (data) => data.settleChequeAction(last(data.CHEQUES).id, 'cleared', 'cash'),
  removeCheque: (data) => data.removeChequeAction(last(data.CHEQUES).id),
  // The deletions below come late because the entries above still look up the account, party, item
  // and the rest.
  deleteBankAccount: (data) => data.deleteBankAccountAction(last(data.BANK_ACCOUNTS).id),
  deleteParty: (data) => data.deletePartyAction(last(data.PARTIES).id),
  deleteUnitConversion: (data) => data.deleteUnitConversionAction(last(data.UNIT_CONVERSIONS).id),
  deleteBrand: (data) => data.deleteBrandAction(last(data.ITEM_BRANDS).id),
  deleteCategory: (data) => data.deleteCategoryAction(last(data.ITEM_CATEGORIES).id),
  deleteItem: (data) => data.deleteItemAction(last(data.ITEMS).id),
  // The year ends before 10/08/2025, the day that the documents above carry.
  closeFiscalYear: (data) => data.closeFiscalYearAction('01/07/2024', '30/06/2025'),
};

it('leaves every window with the books of a fresh load, whatever is written in either', async () => {
  const { openPage } = startShop();
  const [till, office] = [await openPage('till'), await openPage('office')];
  let writer = till;
  for (const [kind, write] of Object.entries(WRITES)) {
    // Books are cloned when read, so this snapshot stays as it was while the write changes the
    // mirror.
    const before = writer.books();
    expect(await writer.run(write), kind).toBe(true);
    // Guards against a write that does nothing, for which the comparisons below would hold without
    // proving anything.
    expect(writer.books(), `${kind} changed nothing`).not.toEqual(before);
    const fresh = await openPage('fresh');
    // It is compared before the next write, so it needs no deltas. Left open, one more listener
    // would pile up in each round.
    fresh.close();
    expect(till.books(), kind).toEqual(fresh.books());
    expect(office.books(), kind).toEqual(fresh.books());
    // Taking turns makes each window write on top of rows that it knows only from the other's
    // pushes: the till creates the units, the office renames one.
    writer = writer === till ? office : till;
  }
});

it('leaves the database and every window as they were, whichever write fails at its end', async () => {
  const { db, executor, openPage } = startShop();
  const [till, office] = [await openPage('till'), await openPage('office')];
  const { writeTx } = executor;
  for (const [kind, write] of Object.entries(WRITES)) {
    const [stored, shown] = [db.serialize(), till.books()];
    // The failing statement goes last, so the write's own statements have run by then and must be
    // rolled back together.
    executor.writeTx = (statements) => writeTx([...statements, FAILING]);
    expect(await till.run(write), kind).toBe(false);
    // Compares the whole database byte by byte, so a leftover in any table would show.
    expect(db.serialize().equals(stored), kind).toBe(true);
    expect([till.books(), office.books()], kind).toEqual([shown, shown]);
    executor.writeTx = writeTx;
    // Repeats the write with the real writeTx. This shows that the failure left nothing in its
    // way, and gives the next kind the rows it builds on.
    expect(await till.run(write), kind).toBe(true);
  }
});

it('takes in what windows write at the same time', async () => {
  const { openPage } = startShop();
  const pages = [await openPage('till'), await openPage('office')];
  // Starts all 20 without waiting, even numbers in the till and odd ones in the office, so that
  // each page's own answers mix with the other's deltas.
  const writes = Array.from({ length: 20 }, (_, n) =>
    pages[n % 2]?.run((data) => data.createPartyAction({ name: `Party ${n}` })),
  );
  expect(await Promise.all(writes)).toEqual(writes.map(() => true));
  const fresh = (await openPage('fresh')).books();
  // Exactly 20 means that no party was lost and none was stored twice.
  expect(fresh.parties).toHaveLength(20);
  for (const page of pages) expect(page.books()).toEqual(fresh);
});
