/*
 * Checks what the mirror answers from memory: its lists, the balances and lookups derived from
 * them, prices, document numbers and the rows shown for documents. The cases put data in through
 * applyHydration, or applyChanges for later changes, then read the lists and ask the functions of
 * the neighbouring modules. The lists belong to the modules and last from one case to the next, so
 * a hook empties them first. One property test compares the mirror with a plain model after random
 * changes; the other cases use small books whose figures can be worked out by hand.
 */
import fc from 'fast-check';
import { beforeEach, describe, expect, it } from 'vitest';
import { noBooks } from '#shared/erp/read/testSnapshot';
import type { BookChanges, UnnumberedTxn } from '#shared/erp/delta';
import type { LedgerDocKey, LedgerTxnRow, NonLedgerDocKey, NonLedgerDocRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { word } from '#shared/records/values';
import { balanceOrNothing, netOf, partyLedgerDelta } from '#shared/rules/balances';
import { withPricesThatFollow } from '#shared/rules/itemEdits';
import { DOC_KINDS, isPayment } from '#shared/rules/documentKinds';
import { setSettings } from '../settings/settingsStore';
import { bankTxnsNet, getCashInHand } from './accounts';
import { DOC_CONFIG } from './documentLists';
import { rowIdOf, txnToRecord } from './documentRecords';
import { getNonLedgerDocs, getTxnByRef, nextFormattedRef } from './documents';
import { getItemName, getItemsByText, getUnitIdByShort, listedName, txnsForItem } from './items';
import {
  BANK_ACCOUNTS,
  BANK_TXNS,
  CASH_TXNS,
  EXPENSE_CATEGORIES,
  FISCAL_YEAR_CLOSE,
  ITEMS,
  LOAN_ACCOUNTS,
  NON_LEDGER_DOCS,
  PARTIES,
  SAMPLE_TXNS,
  applyChanges,
  applyHydration,
  getItemById,
  getPartyById,
  getTxnBySource,
  txnsByKind,
} from './mirror';
import { getPartiesByName, partyEmailExists, partyHistory } from './parties';
import { getItemUnitFactor, getPartyItemLastPrice, getPartyPrice, getUsualPrice, packOf, toBaseQty } from './prices';
import { byDateThenNumber } from '#shared/rules/openAmounts';
import { booksAfter } from './testModel';
import { testItem, testParty, testTxn as txn } from './testRows';

const party = (id: number, rest: Partial<PartyRow> = {}): PartyRow =>
  testParty({ id, name: `Party ${id}`, balance: rest.openingBalance ?? 0, ...rest });

/**
 * Numbers the rows by their place, from 1, so the order in which a case lists them is the ledger
 * order.
 */
const ledger = (...txns: UnnumberedTxn[]): LedgerTxnRow[] => txns.map((row, place) => ({ id: place + 1, ...row }));

const item = (id: number, rest: Partial<ItemRow> = {}): ItemRow =>
  testItem({ id, name: `Item ${id}`, unitId: 1, ...rest });

const quote = (docKey: NonLedgerDocKey, id: number, ref: string): NonLedgerDocRow => ({
  id,
  docKey,
  ref,
  date: '',
  partyId: 1,
  partyName: '',
  itemId: null,
  items: [],
  total: 0,
  subtotal: 0,
  discount: 0,
  tax: 0,
  taxRate: 0,
  note: '',
  __src: { table: DOC_KINDS[docKey].table, pk: id },
});

beforeEach(() => {
  // A snapshot leaves alone the lists it lacks, which is why empty books are applied here and not
  // an empty snapshot.
  applyHydration(noBooks());
  setSettings({ toggles: { txn_auto_round: false } });
});

describe('applying a snapshot', () => {
  it('fills the same lists, and leaves alone what the snapshot lacks', () => {
    // Taken before the data comes, to prove that the arrays are filled in place: whoever holds one
    // sees the new rows.
    const [heldItems, heldEstimates] = [ITEMS, getNonLedgerDocs('estimate')];
    applyHydration({
      items: [item(1)],
      ledger: ledger(txn('sale-invoices', 1, { paid: 70 })),
      fiscalYearClose: { periodStart: '01/07/2023', periodEnd: '30/06/2024' },
    });
    applyHydration({ nonLedgerDocs: { ...noBooks().nonLedgerDocs, estimate: [quote('estimate', 1, 'EST-1')] } });
    applyHydration({ parties: [party(1, { openingBalance: 5 })] });
    expect(heldItems.map((row) => row.id)).toEqual([1]);
    expect(heldEstimates).toHaveLength(1);
    // The sale leaves 100 - 70 = 30 owed, and the opening balance of 5 makes 35, although the
    // party came two snapshots after its sale.
    expect(getPartyById(1)?.balance).toBe(35);
    expect(FISCAL_YEAR_CLOSE.current?.periodEnd).toBe('30/06/2024');
    applyHydration({ fiscalYearClose: null });
    expect(FISCAL_YEAR_CLOSE.current).toBeNull();
  });

  it('derives accounts, loans and expense categories from their entries', () => {
    const entry = { date: '', type: '', ref: '' };
    applyHydration({
      bankAccounts: [
        { id: 3, name: 'Bank', accountNo: '', balance: 0, opening: 100 },
        { id: 4, name: 'New', accountNo: '', balance: 7, opening: 7 },
      ],
      bankTxns: {
        3: [
          { ...entry, id: 2, amount: 30, direction: 'out' },
          { ...entry, id: 1, amount: 50, direction: 'in' },
        ],
      },
      cashTxns: [{ id: 5, date: '', type: '', desc: '', amount: 40, direction: 'out' }],
      loanAccounts: [{ id: 9, name: 'Loan', balance: 0, emi: 0, rate: 0 }],
      loanTxns: { 9: [{ ...entry, id: 7, kind: 'disbursement', amount: 500 }] },
      expenseCategories: [{ id: 1, name: 'Rent', total: 0 }],
      expenseTxns: { 1: [{ id: 1, date: '', ref: '', item: '', total: 80, paymentMethod: 'cash' }] },
    });
    const figures = () => [
      ...BANK_ACCOUNTS.map((row) => row.balance),
      LOAN_ACCOUNTS[0]?.balance,
      EXPENSE_CATEGORIES[0]?.total,
      getCashInHand(),
    ];
    // The first account has 100 + 50 - 30 = 120, the second keeps its opening 7 for want of
    // entries, and cash starts from 0 and loses 40. The zeros given as balance and total are not
    // what counts.
    expect(figures()).toEqual([120, 7, 500, 80, -40]);
    applyHydration({ bankTxns: {}, loanTxns: { 9: [] }, expenseTxns: {}, cashTxns: [] });
    expect(figures()).toEqual([100, 7, 0, 0, 0]);
    expect(bankTxnsNet(3)).toBe(0);
  });

  it('leaves nothing owed where paisas add up to what was paid', () => {
    const entry = { date: '', type: '', ref: '', desc: '' };
    // In floating point 0.1 + 0.2 is slightly more than 0.3, so plain sums could leave a tiny debt
    // in the five places compared below.
    const spent = [0.1, 0.2].map((amount, id) => ({ ...entry, id, amount, direction: 'out' as const }));
    applyHydration({
      parties: [party(1)],
      ledger: ledger(
        txn('sale-invoices', 1, { total: 0.1, paid: 0 }),
        txn('sale-invoices', 2, { total: 0.2, paid: 0 }),
        txn('payment-in', 1, { total: 0.3 }),
      ),
      bankAccounts: [{ id: 3, name: 'Bank', accountNo: '', balance: 0, opening: 0.3 }],
      bankTxns: { 3: spent },
      cashTxns: [...spent, { ...entry, id: 5, amount: 0.3, direction: 'in' }],
      loanAccounts: [{ id: 9, name: 'Loan', balance: 0, emi: 0, rate: 0 }],
      loanTxns: {
        9: [
          ...spent.map((row) => ({ ...row, kind: 'charge' as const })),
          { ...entry, id: 7, kind: 'payment', amount: 0.3 },
        ],
      },
    });
    expect([
      PARTIES[0]?.balance,
      partyHistory(1).at(-1)?.balance,
      BANK_ACCOUNTS[0]?.balance,
      getCashInHand(),
      LOAN_ACCOUNTS[0]?.balance,
    ]).toEqual([0, 0, 0, 0, 0]);
  });

  // Whatever came and went, each lookup answers what a walk through the lists would.
  it('keeps balances and lookups right through any run of changes', { retry: 0 }, () => {
    // Two kinds share each of the three tables, so a key that is put again can also change the
    // kind of its document.
    const KINDS = [
      'sale-invoices',
      'sale-return',
      'purchase-bills',
      'purchase-return',
      'payment-in',
      'payment-out',
    ] as const;
    const money = fc.integer({ min: 0, max: 100_000 }).map((paisas) => paisas / 100);
    // Narrow ranges make the steps meet the same keys, items and numbers again. Party 0 stands for
    // none, and an item may occur twice in one document.
    const doc = fc.record({
      kind: fc.constantFrom(...KINDS),
      pk: fc.integer({ min: 1, max: 12 }),
      partyId: fc.integer({ min: 0, max: 4 }),
      itemIds: fc.array(fc.integer({ min: 1, max: 3 }), { maxLength: 3 }),
      total: money,
      paid: money,
      number: fc.integer({ min: 1, max: 30 }),
    });
    const step = fc.record({
      docs: fc.array(doc, { maxLength: 4 }),
      gone: fc.array(fc.integer({ min: 1, max: 12 }), { maxLength: 4 }),
      changedParty: fc.integer({ min: 1, max: 4 }),
      opening: money,
      amount: money,
    });
    fc.assert(
      fc.property(fc.array(step, { maxLength: 12 }), (steps) => {
        applyHydration(noBooks());
        let books = noBooks();
        for (const { docs, gone, changedParty, opening, amount } of steps) {
          // The Map keeps the last document drawn for a key, so that no key is put twice. That
          // document takes the place where its key first came, so the rows are sorted by key
          // afterwards.
          const put = (table: string) =>
            [
              ...new Map(
                docs
                  .filter(({ kind }) => DOC_KINDS[kind].table === table)
                  .map(({ kind, pk, partyId, itemIds, total, paid, number }) => {
                    const items = itemIds.map((itemId) => ({ itemId, qty: 1, unitId: 0, price: 1 }));
                    return [
                      pk,
                      txn(kind, pk, {
                        partyId,
                        items,
                        total,
                        paid: isPayment(kind) ? total : paid,
                        ref: `INV-${number}`,
                      }),
                    ] as const;
                  }),
              ).values(),
            ].sort((a, b) => a.__src.pk - b.__src.pk);
          // The gone keys are drawn apart from the rows, so a key can be gone and put in the same
          // change, or gone without ever having been there. Null for the bank account takes out
          // its whole list.
          const changes: BookChanges = {
            parties: { put: [party(changedParty, { openingBalance: opening })] },
            cashTxns: {
              put: [{ id: changedParty, date: '', type: '', desc: '', amount, direction: 'in' as const }],
              gone,
            },
            bankTxns: gone.includes(3)
              ? { 1: null }
              : {
                  1: {
                    put: [{ id: changedParty, date: '', type: '', ref: '', amount, direction: 'out' as const }],
                    gone,
                  },
                },
            nonLedgerDocs: { estimate: { put: [quote('estimate', changedParty, '')], gone } },
            ledger: {
              sales: { put: put('sales'), gone },
              purchases: { put: put('purchases') },
              deposits: { put: put('deposits'), gone },
            },
          };
          books = booksAfter(books, changes);
          applyChanges(changes);

          const rows = books.ledger;
          // The open amount is worked out by the mirror and not by the model, so it is copied over
          // before the rows are compared. The check against the balance below is what tests it.
          for (const row of rows) row.open = getTxnBySource(row.__src)?.open;
          expect(SAMPLE_TXNS).toEqual(rows);
          expect([CASH_TXNS, BANK_TXNS, NON_LEDGER_DOCS]).toEqual([
            books.cashTxns,
            books.bankTxns,
            books.nonLedgerDocs,
          ]);
          expect(getCashInHand()).toBeCloseTo(netOf(CASH_TXNS), 4);
          expect(bankTxnsNet(1)).toBeCloseTo(netOf(BANK_TXNS[1] ?? []), 4);
          for (const { id, openingBalance, balance } of PARTIES) {
            const own = rows.filter((row) => row.partyId === id);
            expect(partyHistory(id).map(({ txn }) => txn)).toEqual(own.toSorted(byDateThenNumber));
            expect(balance).toBeCloseTo(
              balanceOrNothing(own.reduce((sum, row) => sum + partyLedgerDelta(row), openingBalance)),
              4,
            );
            const open = own.reduce((sum, row) => sum + Math.sign(partyLedgerDelta(row)) * (row.open ?? 0), 0);
            // The rest is of the opening balance, or was paid above the total of a bill.
            const others = [openingBalance, ...own.filter(({ total, paid }) => paid > total).map(partyLedgerDelta)];
            // Only amounts that pull the same way as the balance may be missing from the open
            // documents. With an opening balance of 50 and an unpaid sale of 100, the balance is
            // 150, the open amounts are 100, and the difference of 50 is just what the rest
            // allows. The 0.006 leaves room for fractions below a paisa.
            const rest = others.reduce((sum, amount) => sum + Math.max(0, Math.sign(balance) * amount), 0);
            expect(Math.abs(balance - open)).toBeLessThan(rest + 0.006);
          }
          for (const id of [1, 2, 3])
            expect(txnsForItem(id)).toEqual(rows.filter((row) => row.items.some((line) => line.itemId === id)));
          for (const kind of KINDS) expect(txnsByKind(kind)).toEqual(rows.filter((row) => row.docKey === kind));
          // Takes off "INV-" to get the number. Invoices and returns of sales share a table and so
          // a run of numbers; without any, the next is 0 + 1.
          const numbers = rows.filter((row) => row.__src.table === 'sales').map((row) => Number(row.ref.slice(4)));
          expect(nextFormattedRef('sale-invoices', SAMPLE_TXNS, 'INV')).toBe(`INV-${Math.max(0, ...numbers) + 1}`);
          expect(getTxnByRef('INV-7')).toEqual(rows.find((row) => row.ref === 'INV-7'));
        }
      }),
    );
  });
});

describe('finding records', () => {
  it('tells the sizes of an item apart, also where their letters are in its name', () => {
    const names = ["Men's Shirt", "MEN'S SHIRT", 'Kurta L', 'Kurta (L)', 'Milk 500g'];
    const sizes = ['M', 'S', 'L', 'L', '500g'];
    const items = names.map((name, place) => item(place + 1, { name, size: sizes[place] }));
    applyHydration({ items });
    // The first two names contain the letters of their sizes without naming the size, so it is
    // added. "Kurta L", "Kurta (L)" and "Milk 500g" already name theirs and stay as they are.
    expect(items.map(listedName)).toEqual(["Men's Shirt M", "MEN'S SHIRT S", ...names.slice(2)]);
    expect(getItemsByText("men's shirt m").map(({ id }) => id)).toEqual([1]);
  });

  it('finds items by any of their codes or by name and size, the oldest item first', () => {
    applyHydration({
      items: [
        item(1, { name: 'Soap' }),
        item(2, { itemCode: 'soap', boxBarcode: 'BOX2' }),
        item(3, { altBarcodes: ['2', 'x9'] }),
        item(4, { name: 'Kurta', size: 'M' }),
        item(5, { name: 'Kurta', size: 'XL' }),
        item(6, { altBarcodes: ['978-0-19-957112-3'] }),
      ],
    });
    const ids = (text: string) => getItemsByText(text).map((row) => row.id);
    expect(['kurta', 'kurta xl'].map(ids)).toEqual([[4, 5], [5]]);
    expect(['9780199571123', '978‑0‑19‑957112‑3', '978 0 19 957112 3'].map(ids)).toEqual([[6], [6], [6]]);
    // Case and outer spaces don't count, and one text can match the name of item 1 and the code of
    // item 2. "1" finds nothing, as an id is no code, while "2" is a barcode of item 3. "so" is
    // only the start of a name and finds nothing.
    expect([' SOAP ', 'box2', 'X9', 'item1', '1', '2', '', 'so'].map(ids)).toEqual([
      [1, 2],
      [2],
      [3],
      [1],
      [],
      [3],
      [],
      [],
    ]);
    applyHydration({ items: [item(2, { itemCode: 'shampoo' })] });
    expect(['soap', 'shampoo'].map(ids)).toEqual([[], [2]]);
    expect([getItemName(2), getItemName(1), getItemById(null)]).toEqual(['Item 2', '', undefined]);
  });

  it('finds parties by name and e-mail, and units by their exact short name', () => {
    applyHydration({
      parties: [party(1, { name: ' Asif ', email: 'A@shop.pk' }), party(2)],
      units: [
        { id: 1, full: 'Piece', short: 'pcs' },
        { id: 2, full: 'Pieces', short: 'pcs' },
      ],
    });
    expect([getPartiesByName('asif')[0]?.id, getPartiesByName(' ')[0]]).toEqual([1, undefined]);
    // The second argument leaves out party 1, the only one with this address, and a blank address
    // doesn't count as taken.
    expect([partyEmailExists(' a@SHOP.pk '), partyEmailExists('a@shop.pk', 1), partyEmailExists(' ')]).toEqual([
      true,
      false,
      false,
    ]);
    expect([getUnitIdByShort('pcs'), getUnitIdByShort('PCS')]).toEqual([1, null]);
  });
});

it('keeps the row of a document through its corrections, which are stored under new keys', () => {
  const bill = (pk: number, ref: string) => txn('purchase-bills', pk, { ref });
  applyHydration({ ledger: ledger(bill(901, 'BILL-1'), bill(902, 'BILL-2')) });
  const rowIds = () => txnsByKind('purchase-bills').map((one) => `${one.ref} ${rowIdOf(one)}`);
  for (const [gone, pk] of [
    [901, 903],
    [903, 904],
  ] as const)
    applyChanges({ ledger: { purchases: { gone: [gone], put: [bill(pk, 'BILL-1')] } } });
  // Key 904 moves the bill behind BILL-2 in the list, but after two corrections its row id is
  // still the one of key 901.
  expect(rowIds()).toEqual(['BILL-2 purchases:902', 'BILL-1 purchases:901']);
});

it('runs a party’s balance by date, and in ledger order within a day', () => {
  applyHydration({
    parties: [party(1, { openingBalance: 10 })],
    ledger: ledger(
      txn('sale-invoices', 1, { date: '05/02/2024', paid: 0 }),
      txn('sale-invoices', 2, { date: '04/02/2024', paid: 80 }),
      txn('sale-invoices', 3, { date: '', paid: 97 }),
      txn('payment-in', 1, { date: '05/02/2024', total: 50 }),
    ),
  });
  // The sale without a date comes first: 10 + 3 = 13, then 20 more of 4 February is 33. On 5
  // February the sale of 100 makes 133 before the payment of 50 leaves 83, as their ledger ids are
  // 1 and 4.
  expect(partyHistory(1).map(({ txn, balance }) => [txn.id, balance])).toEqual([
    [3, 13],
    [2, 33],
    [1, 133],
    [4, 83],
  ]);
  expect(getPartyById(1)?.balance).toBe(83);
});

describe('prices', () => {
  const [PIECE, DOZEN, BOX, CARTON, GRAM] = [1, 2, 3, 4, 5];
  const line = (itemId: number, price: number, qty = 1, unitId = PIECE) => ({
    items: [{ itemId, qty, unitId, price }],
  });
  beforeEach(() => {
    applyHydration({
      units: [
        [PIECE, 'pcs'],
        [DOZEN, 'dz'],
        [BOX, 'Box'],
        [CARTON, 'ctn'],
        [GRAM, 'g'],
      ].map(([id, short]) => ({ id: Number(id), full: '', short: String(short) })),
      unitConversions: [{ id: 1, bigUnitId: DOZEN, smallUnitId: PIECE, factor: 12 }],
    });
  });

  const usual = (of: ItemRow, unitId: number): number => getUsualPrice(of, getItemUnitFactor(of, unitId));

  it('follow the unit', () => {
    const soap = item(1, { salePrice: 10.5, packQty: 3 });
    const prices = () => [PIECE, DOZEN, BOX, CARTON, 0].map((unit) => usual(soap, unit));
    // A dozen costs 12 x 10.5 = 126. Box and carton have no conversion here, nor has unit 0, so
    // they cost what the base unit does; the packQty of 3 doesn't change that.
    expect(prices()).toEqual([10.5, 126, 10.5, 10.5, 10.5]);
    setSettings({ toggles: { txn_auto_round: true } });
    // Rounding comes after multiplying: 126 stays, where 12 pieces at a rounded 11 would have made
    // 132.
    expect(prices()).toEqual([11, 126, 11, 11, 11]);
    setSettings({ toggles: { txn_auto_round: false } });
    const eggs = item(2, { salePrice: 240, unitId: DOZEN });
    // The base unit can be the bigger one: a piece is 240 / 12 = 20, and 6 pieces are half a
    // dozen.
    expect([usual(eggs, PIECE), toBaseQty(eggs, { qty: 6, unitId: PIECE })]).toEqual([20, 0.5]);
    const boxed = item(3, { salePrice: 50, unitId: BOX, packQty: 24 });
    expect(usual(boxed, BOX)).toBe(50);
    const spice = item(4, { purchasePrice: 900, secondaryUnitId: GRAM, conversionRate: 1000 });
    expect(getUsualPrice(spice, getItemUnitFactor(spice, GRAM), 'purchasePrice')).toBe(0.9);
  });

  it.each([
    ['a metre of what costs 300 a yard', 300, 1 / 0.9144, 328.08],
    ['a roll of 22.75 metres', 133.33, 22.75, 3033.26],
    ['a hundred tablets', 1.455, 100, 145.5],
    ['a tablet with parts of a paisa', 1.455, 1, 1.455],
  ])('are charged in paisas: %s', (_what, salePrice, size, price) => {
    // Multiplied prices are rounded to paisas: 300 / 0.9144 = 328.083... becomes 328.08, and
    // 133.33 x 22.75 = 3033.2575 becomes 3033.26. With a size of 1 the price stays as entered,
    // 1.455.
    expect(getUsualPrice(item(1, { salePrice }), size)).toBe(price);
  });

  it('are not rounded for a part of the base unit, nor below a rupee', () => {
    const rice = item(1, { salePrice: 400, secondaryUnitId: GRAM, conversionRate: 1000 });
    setSettings({ toggles: { txn_auto_round: true } });
    // A gram costs 400 / 1000 = 0.4, which would round to nothing. The 0.6 of the screw must not
    // grow to 1 either.
    const prices = [usual(rice, GRAM), getPartyPrice(rice, getItemUnitFactor(rice, GRAM), null)];
    // A clip and a screw.
    for (const salePrice of [0.4, 0.6]) prices.push(usual(item(2, { salePrice }), PIECE));
    setSettings({ toggles: { txn_auto_round: false } });
    expect(prices).toEqual([0.4, 0.4, 0.4, 0.6]);
  });

  it('remember what a party last paid, per base unit', () => {
    const soap = item(1, { salePrice: 12, packQty: 6, boxPrice: 60, isWholesaleEnabled: true, minWholesaleQty: 10 });
    // Dates decide, not the order of the list: sale 3 of 9 February is older than sale 1 of 1
    // March, though its date is greater as text. Sales 2 and 6 are newer, but at the wholesale
    // price, and the return is no sale, so the price of sale 1 is remembered.
    applyHydration({
      items: [soap, item(2, { salePrice: 7 })],
      ledger: ledger(
        // Nobody had said yet how many are in a dozen.
        txn('sale-invoices', 1, {
          date: '01/03/2024',
          items: [{ itemId: 1, qty: 2, unitId: DOZEN, price: 100, baseQty: 2 }],
        }),
        // Ten at the wholesale price, in two batches.
        txn('sale-invoices', 2, { date: '02/03/2024', items: [6, 4].flatMap((qty) => line(1, 5, qty).items) }),
        // A dozen is enough for it too.
        txn('sale-invoices', 6, { date: '03/03/2024', ...line(1, 60, 1, DOZEN) }),
        txn('sale-invoices', 3, { date: '09/02/2024', ...line(1, 11) }),
        txn('sale-invoices', 4, { date: '', ...line(2, 0) }),
        txn('sale-return', 5, { date: '03/03/2024', ...line(1, 1) }),
      ),
    });
    // Sale 1 was stored with a base quantity of 2, yet its price of 100 is spread over the 12
    // pieces now known to be in a dozen.
    expect(getPartyItemLastPrice(1, 1)).toBeCloseTo(100 / 12, 10);
    expect([getPartyPrice(soap, getItemUnitFactor(soap, DOZEN), 1), getPartyPrice(soap, packOf(soap), 1)]).toEqual([
      100, 50,
    ]);
    // Party 2 has bought nothing and party 0 is nobody, so they get the usual prices, 12 for a
    // piece and 60 for a box. A price of 0 in a sale is remembered all the same, not taken for a
    // missing one.
    expect([
      getPartyPrice(soap, getItemUnitFactor(soap, PIECE), 2),
      getPartyPrice(soap, packOf(soap), 0),
      getPartyPrice(item(2, { salePrice: 7 }), 1, 1),
    ]).toEqual([12, 60, 0]);
    expect([getPartyItemLastPrice(0, 1), getPartyItemLastPrice(1, 3)]).toEqual([undefined, undefined]);
  });

  it.each([
    ['at the usual price', 10, null, 240],
    ['for more than usual', 10.5, null, 252],
    ['for less than usual', 9.75, null, 234],
    ['piece by piece, where a box costs less', 10, 235, 230],
  ])('follow a party that paid Rs 230 for a box and then bought 24 pieces %s', (_how, price, boxPrice, next) => {
    const biscuit = item(1, { salePrice: 10, packQty: 24, boxPrice });
    const box = { itemId: 1, qty: 24, unitId: PIECE, price: 230 / 24, soldQty: 1, soldUnit: 'Box' };
    const sold = [txn('sale-invoices', 1, { items: [box] }), txn('sale-invoices', 2, line(1, price, 24))];
    applyHydration({ items: [biscuit], ledger: ledger(...sold) });
    // Without a box price, the later pieces decide: 24 x 10 = 240, 24 x 10.5 = 252 and 24 x 9.75 =
    // 234. With a box price of 235, pieces at their usual 10 say nothing about the box, and the
    // 230 once paid for it stays.
    expect(getPartyPrice(biscuit, packOf(biscuit), 1)).toBe(next);
  });

  it.each([
    ['a carton at a special price', 90, { soldQty: 1, soldUnit: 'Carton' }, [110, 900]],
    ['ten pieces at a special price', 105, {}, [105, 995]],
    ['ten pieces at the usual price', 110, {}, [110, 995]],
    ['ten pieces at the price of a carton', 90, {}, [90, 900]],
  ])('know %s from the other, where a carton has a price of its own', (_what, price, sold, next) => {
    const biscuit = item(1, { salePrice: 110, packQty: 10, boxPrice: 995 });
    const items = [{ itemId: 1, qty: 10, unitId: PIECE, price, ...sold }];
    applyHydration({ items: [biscuit], ledger: ledger(txn('sale-invoices', 1, { items })) });
    // A carton sold at 90 a piece makes cartons 900 and leaves the piece at 110. Ten pieces at 105
    // come to 1050, more than the 995 of a carton, which stays; at 90 they come to 900 and bring
    // the carton down too.
    expect([
      getPartyPrice(biscuit, getItemUnitFactor(biscuit, PIECE), 1),
      getPartyPrice(biscuit, packOf(biscuit), 1),
    ]).toEqual(next);
  });

  it('let a loose piece cost what was typed for it, and go up and down with the dozen', () => {
    const tape = item(1, { salePrice: 360, unitId: DOZEN, secondaryUnitId: PIECE, conversionRate: 12, boxPrice: 35 });
    const paid = (partyId: number, price: number) =>
      txn('sale-invoices', partyId, { partyId, ...line(1, price, 1, DOZEN) });
    applyHydration({ items: [tape], ledger: ledger(paid(1, 360), paid(2, 300)) });
    const pieceFor = (partyId: number): number => getPartyPrice(tape, getItemUnitFactor(tape, PIECE), partyId);
    // A dozen at 360 would make a piece 30, but the 35 typed for it holds for nobody in particular
    // and for party 1, who paid the usual price. Party 2 paid 300 for the dozen, so a piece is 300
    // / 12 = 25.
    expect([0, 1, 2].map(pieceFor)).toEqual([35, 35, 25]);
    expect(withPricesThatFollow({ salePrice: 720 }, tape)).toEqual({ salePrice: 720, boxPrice: 70 });
  });

  it('remember what a party last paid for a box that comes in cartons', () => {
    const nectar = item(1, { salePrice: 100, unitId: BOX, secondaryUnitId: CARTON, conversionRate: 1 / 10 });
    applyHydration({
      items: [nectar],
      ledger: ledger(txn('sale-invoices', 1, { ...line(1, 90, 1, BOX) })),
    });
    expect([
      getPartyPrice(nectar, getItemUnitFactor(nectar, BOX), 1),
      getPartyPrice(nectar, packOf(nectar), 1),
    ]).toEqual([90, 900]);
  });

  it('remember what a party last paid for a tablet, not the one that came free, to its parts of a paisa', () => {
    const tablet = item(1, { salePrice: 1.56 });
    // The free tablets stand first in the sale, so taking the first line with the item would give
    // 0.
    const items = [line(1, 0, 20), line(1, 1.455, 200)].flatMap((one) => one.items);
    applyHydration({ items: [tablet], ledger: ledger(txn('sale-invoices', 1, { items })) });
    expect(getPartyPrice(tablet, 1, 1)).toBe(1.455);
  });
});

describe('numbers of new documents', () => {
  it('are free among all documents stored together', () => {
    applyHydration({
      ledger: ledger(
        txn('sale-invoices', 1, { ref: 'INV-9' }),
        txn('sale-return', 2, { ref: 'INV-0011' }),
        txn('purchase-bills', 1, { ref: 'INV-5000' }),
      ),
      nonLedgerDocs: {
        ...noBooks().nonLedgerDocs,
        proforma: [quote('proforma', 3, 'inv12')],
        estimate: [quote('estimate', 1, 'SO-4')],
      },
    });
    // The numbers 9, 11 and 12 count, whatever their zeros, their case or their kind, while 5000
    // belongs to purchases. The prefix comes from the documents themselves, so "X" isn't used.
    expect(nextFormattedRef('sale-invoices', SAMPLE_TXNS, 'X')).toBe('INV-13');
    expect(nextFormattedRef('sale-order', getNonLedgerDocs('sale-order'), 'X')).toBe('SO-5');
    expect(nextFormattedRef('sale-invoices', [{ ref: 'INV-20' }], 'X')).toBe('INV-21');
  });

  it('take the shop’s format', () => {
    const next = (prefix: string, startNumber: number, digits: number) => {
      setSettings({ docNumberFormats: { 'sale-return': { prefix, startNumber, digits } } });
      return nextFormattedRef('sale-return', SAMPLE_TXNS, 'RET');
    };
    applyHydration({ ledger: ledger(txn('sale-return', 1, { ref: 'SR-0009' })) });
    // The start number only matters while it is higher than the next free one: 1 gives way to 10,
    // and 100 doesn't. An empty prefix falls back to the one passed in, where a start of 0 still
    // gives number 1.
    expect([next('SR', 1, 4), next('SR', 100, 1), next('', 0, 0)]).toEqual(['SR-0010', 'SR-100', 'RET-1']);

    // Another till may have the same prefix.
    setSettings({ sync: { series: 'KM' } });
    expect([next('SR', 1, 4), next('SR', 100, 1), next('', 0, 0)]).toEqual(['SR-KM0001', 'SR-KM100', 'RET-KM1']);
    // The hook before each case names only the toggles, so the series is taken back here.
    setSettings({ sync: { series: '' } });
  });
});

describe('document kinds', () => {
  it('show ledger documents as records, the newest first, and others as they are', () => {
    applyHydration({
      ledger: ledger(txn('payment-out', 3), txn('payment-out', 4)),
      nonLedgerDocs: { ...noBooks().nonLedgerDocs, estimate: [quote('estimate', 1, 'EST-1')] },
    });
    const [payments, estimates] = [DOC_CONFIG['payment-out'], DOC_CONFIG.estimate];
    expect(payments.records).toMatchObject([
      { id: 'deposits:4', __src: { table: 'deposits', pk: 4 }, amount: 100, type: 'Cash' },
      { id: 'deposits:3' },
    ]);
    expect(payments.columns.map(({ key, label }) => `${key}: ${String(label)}`)).toEqual([
      'date: Date',
      'ref: Voucher No',
      'party: Party Name',
      'type: Type',
      'amount: Amount',
      'balance: Unused',
    ]);
    expect(estimates.records).toBe(getNonLedgerDocs('estimate'));
  });

  /** A way to pay that this program doesn't know. */
  const BARTER = word('barter', 'cash');
  // One paisa open is enough for "Open". A purchase return shows "Closed" even with 50 open. An
  // unknown way to pay is shown as it is on an invoice, but as "Cash" on a payment, and so is
  // credit.
  it.each<[LedgerDocKey, Partial<LedgerTxnRow>, object]>([
    ['sale-invoices', { open: 0.01, paymentMethod: 'bank' }, { status: 'Open', paymentMethod: 'Bank Transfer' }],
    ['sale-invoices', { paymentMethod: BARTER }, { status: 'Paid', paymentMethod: 'barter' }],
    ['purchase-return', { open: 50, paymentMethod: 'credit' }, { status: 'Closed', paymentMethod: 'Credit' }],
    ['payment-in', { paymentMethod: 'credit' }, { amount: 100, type: 'Cash' }],
    ['payment-in', { paymentMethod: 'cheque' }, { amount: 100, type: 'Cheque' }],
    ['payment-in', { paymentMethod: BARTER }, { amount: 100, type: 'Cash' }],
  ])('tell how a %s of %j stands', (docKey, rest, shown) => {
    const { status, paymentMethod, amount, type } = txnToRecord({ id: 1, ...txn(docKey, 1, rest) });
    expect(JSON.parse(JSON.stringify({ status, paymentMethod, amount, type }))).toEqual(shown);
  });
});
