/*
 * Runs whole imports and exports against test books and checks what they leave there. Most tests
 * write some records, pass CSV lines through `imported`, and compare the counts, the row errors
 * and the stored items, parties and bills. `imported` answers the usual questions in favour of the
 * list, and a test overrides single answers by their keys. Many lists are imported twice, because
 * a repeated list must neither create records again nor move stock and money again. The export
 * tests go the other way: they save the lists, read them back into the same books, and then into
 * emptied ones.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  ADJUSTMENTS,
  BANK_ACCOUNTS,
  ITEMS,
  PARTIES,
  SAMPLE_TXNS,
  getCategoryName,
  getItemsByName,
  getPartiesByName,
  getUnitIdByShort,
  lookUpGoneItems,
  getUnitShort,
  write,
  type ItemRow,
  type LedgerDraft,
} from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { overhearToasts } from '#kit/toasts/notify';
import { gridRowsToRecords } from '#services/spreadsheets';
import { writeCsv, writeCsvSections, writeXlsx } from '#services/spreadsheets/writeFiles';
import { BOX, CUSTOMER, DOZEN, EGGS, PIECE, SOAP, SUPPLIER, TEA, draftOf } from '#shared/erp/write/testShop';
import { itemEditOf } from '#shared/rules/itemEdits';
import { codesOfItem } from '#shared/rules/itemCodes';
import { paymentLabel } from '#shared/rules/paymentMethods';
import { getDomain } from './domains';
import type { Answers } from './question';
import { lastingIn } from './questions';
import { csvOf, importFile, shownOf } from './testImport';

/**
 * Mock factories run before the ordinary statements of a module, so the state they read has to be
 * hoisted with them. It is an object so that a test can change `state` later.
 */
const host = vi.hoisted(() => ({ state: 'connected' }));
vi.mock('#device/connection', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  // Reads the state at each call, which lets a test lose the connection in the middle of an
  // import.
  connectionState: () => host.state,
}));

/**
 * Opened anew before each test, so stock, cash and balances start from the same figures. Tests
 * also use it to hook into writes through `onWrite`.
 */
let books: Awaited<ReturnType<typeof openTestBooks>>;
beforeEach(async () => {
  books = await openTestBooks();
});

/**
 * The first item found by that name; the test fails at once if there is none, instead of comparing
 * undefined.
 */
const item = (name: string): ItemRow => getItemsByName(name)[0] ?? expect.unreachable();

/** Imports lines, and takes over what they say where the books say something else. */
const imported = (key: string, lines: string[], answers: Answers = {}) =>
  importFile(key, csvOf(...lines), { stock: 'set', balance: 'today', shelf: 'change', money: 'change', ...answers });

/**
 * Seven columns, so a row that gives only a barcode needs five commas before it and one after it.
 */
const HEAD = 'Item Name,Unit,Sale Price,Purchase Price,Stock,Barcode,Item Code';

// The stored unit is a box of 6 pieces, while the list speaks of pieces. The price can be
// converted, 180 × 6 = 1080, but a code can't: on the box it would sell a whole case when one
// bottle is scanned. So the code is announced as left out and appears in none of the item's code
// fields.
it('gives no case the barcode of a bottle in it', async () => {
  await write({ kind: 'createItem', form: { name: 'Cola', unitId: BOX, secondaryUnitId: PIECE, conversionRate: 6 } });
  const list = ['Item Name,Unit,Sale Price,Barcode', 'Cola,Pcs,180,5449000000001'];
  expect(shownOf('products', csvOf(...list))).toEqual([
    expect.stringContaining("its code 5449000000001 isn't taken over"),
  ]);
  await imported('products', list);
  expect(item('cola')).toMatchObject({
    salePrice: 1080,
    boxBarcode: '',
    altBarcodes: [],
    itemCode: expect.not.stringContaining('5449') as string,
  });
});

/**
 * A box of 100 that has its own price and code, kept beside a second unit of another size.
 */
const BOX_OF_NAILS = { packQty: 100, boxPrice: 180, boxBarcode: '9003' };
/**
 * One piece is 1/24 of a box, so the stock of 48 pieces is two boxes.
 */
const IN_CARTONS = { unitId: PIECE, secondaryUnitId: BOX, conversionRate: 1 / 24, stock: 48 };

// Each case gives the stored fields, the expected ones, and the rows. A box price is kept only
// where it differs from 24 pieces: 1440 / 24 = 60 is the piece price already, so `boxPrice` is
// null, while 1450 stays as a price of its own. The cost is shared out, 1250 / 24 = 52.08, and
// stock is stored in pieces: 5 boxes make 120, and 10 make 240.
describe('products', () => {
  it.each<[stored: Partial<ItemRow>, expected: Partial<ItemRow>, ...lines: string[]]>([
    // A carton with a price of its own says nothing about a piece.
    [{ salePrice: 60, boxPrice: 1320 }, { salePrice: 60, boxPrice: 1400 }, 'Cola,Box,1400,,,,'],
    [{ salePrice: 60 }, { salePrice: 60, boxPrice: null, stock: 120 }, 'Cola,Box,1440,,5,,'],
    [{ salePrice: 60 }, { salePrice: 60, boxPrice: 1450 }, 'Cola,Box,1450,,,,'],
    // What a piece costs the shop follows from it.
    [{ purchasePrice: 50 }, { purchasePrice: 52.08, packCost: 1250 }, 'Cola,Box,,1250,,,'],
    // A row for each unit, in any order.
    [{ boxPrice: 1300 }, { salePrice: 65, boxPrice: 1500 }, 'Cola,Piece,65,,,,', 'Cola,Box,1500,,,,'],
    [{ boxPrice: 1300 }, { salePrice: 65, boxPrice: 1500 }, 'Cola,Box,1500,,,,', 'Cola,Piece,65,,,,'],
    [{}, { itemCode: '111', boxBarcode: '222' }, 'Cola,Piece,,,,111,', 'Cola,Box,,,,222,'],
    [{}, { salePrice: 65, stock: 240 }, 'Cola,Piece,65,,,,', 'Cola,Box,,,10,,'],
  ])('with %j become %j', async (stored, expected, ...lines) => {
    await write({ kind: 'createItem', form: { name: 'Cola', ...IN_CARTONS, ...stored } });
    // Two rows for the two units of one item count as one update.
    expect(await imported('products', [HEAD, ...lines])).toMatchObject({ created: 0, updated: 1, errors: [] });
    expect(item('cola')).toMatchObject(expected);
  });

  // Labels already stuck on the goods must go on scanning. The new code 555 becomes the item code,
  // and OLD-1 moves to the end of the other codes instead of being dropped.
  it('keep the code of their labels when they get another', async () => {
    const form = { name: 'Ghee', itemCode: 'OLD-1', boxBarcode: '900', altBarcodes: ['77'] };
    await write({ kind: 'createItem', form });
    await imported('products', [HEAD, 'Ghee,,,,,555,']);
    const relabelled = { ...form, itemCode: '555', altBarcodes: ['77', 'OLD-1'] };
    expect(item('ghee')).toMatchObject(relabelled);
    // Codes that the item carries already change nothing.
    for (const barcode of ['old-1', '900', '555', '-', 'N/A'])
      expect(await imported('products', [HEAD, `Ghee,,,,,${barcode},`])).toMatchObject({ updated: 0, errors: [] });
    // Codes are compared without regard to case, and “-” and “N/A” count as no code. A code that
    // belongs to one item is refused for another, which the next check shows with Oil.
    expect(item('ghee')).toMatchObject(relabelled);
    expect((await imported('products', [HEAD, 'Oil,,,,,Old-1,'])).errors).toEqual([
      'Row 2: “Ghee” already has the code Old-1. Give this item another code.',
    ]);
  });

  // Spreadsheets put thousands separators and decimals into long codes, and these are taken out
  // again. Short values such as 12,345 and 1.00 are left as written, since they may really be
  // codes. A comma or slash between two complete codes separates them instead.
  it.each([
    ['8,961,000,000,999', ['8961000000999']],
    ['8961000000017.00', ['8961000000017']],
    ['8961000000017, 8961000000024', ['8961000000017', '8961000000024']],
    ['351234060000039 / 351234060000047', ['351234060000039', '351234060000047']],
    ['12,345', ['12,345']],
    ['1.00', ['1.00']],
  ])('with the barcode "%s" scan by %j', async (barcode, codes) => {
    await imported('products', [HEAD, `Ghee,,5,,,"${barcode}",`]);
    // The first code is expected twice, once at the head and once more in the list that follows.
    expect(codesOfItem(item('ghee'))).toEqual([codes[0], ...codes]);
  });

  // Two rows that name the same new unit and category share them. Salt names neither: it gets the
  // unit Piece and stays without a category.
  it('bring the units and categories that the shop lacks', async () => {
    await imported('products', ['Name,Unit,Category,Price', 'Sugar,Sack,Food,150', 'Rice,Sack,Food,450', 'Salt,,,40']);
    expect(['Sugar', 'Rice', 'Salt'].map((name) => getUnitShort(item(name).unitId))).toEqual(['Sack', 'Sack', 'Piece']);
    expect(['Sugar', 'Rice', 'Salt'].map((name) => getCategoryName(item(name).categoryId))).toEqual([
      'Food',
      'Food',
      '',
    ]);
  });

  // The unit column says Dozen, but the answers apply it to the price only: 216 / 12 = 18 for a
  // piece, while the stock of 15 stays 15 pieces. The second import passes just what `lastingIn`
  // keeps of these answers, and must still read 240 as 20 a piece and 20 as pieces.
  it('keep a stock in pieces when their list comes again with prices for a dozen', async () => {
    const [head, answers] = [
      'Item Name,Unit,Sale Price,Stock',
      { 'packs of: saleprice': 'pack', 'packs of: stock': 'piece', 'packs of one price': 'share' },
    ];
    await imported('products', [head, 'Pens,Dozen,216,15'], answers);
    expect(item('pens')).toMatchObject({ salePrice: 18, stock: 15 });
    await imported('products', [head, 'Pens,Dozen,240,20'], { ...lastingIn(answers), stock: 'set' });
    expect(item('pens')).toMatchObject({ salePrice: 20, stock: 20 });
  });

  // The second list writes the same words with the Arabic forms of yeh and heh, where the first
  // has the Urdu ones. They have to match as one item, whose stored spelling stays while the price
  // changes.
  it('are found whichever keyboard wrote their names', async () => {
    await imported('products', ['Name,Price', 'چینی باہر,150']);
    expect(await imported('products', ['Name,Price', 'چيني باهر,160'])).toMatchObject({ created: 0, updated: 1 });
    expect(item('چینی باہر')).toMatchObject({ name: 'چینی باہر', salePrice: 160 });
  });

  // With both rows taken as one item, the first price, 100, is the one that stands. If the second
  // row counted when the list comes again, each import would report a change.
  it('stay as they are when a list comes again that has two prices for one', async () => {
    const list = [HEAD, 'Milk,Pcs,Rs 100,,,,', 'Milk,Pcs,Rs 120,,,,'];
    expect(await imported('products', list, { 'same name': 'one' })).toMatchObject({ created: 1 });
    expect(await imported('products', list, { 'same name': 'one' })).toMatchObject({ updated: 0 });
    expect(item('milk').salePrice).toBe(100);
  });

  // The list counts 25, and a sale of 3 reaches the books while the import is still writing. The
  // result has to be 25 − 3 = 22; storing 25 outright would undo that sale. The batch keeps its
  // own quantity of 10.
  it('get the stock of the list less what was sold meanwhile', async () => {
    const form = { name: 'Milk', unitId: PIECE, stock: 10, batches: [{ batchNo: 'B1', qty: 10 }] };
    await write({ kind: 'createItem', form });
    const { id } = item('milk');
    books.onWrite(async ({ kind }) => {
      // Other writes pass untouched, so the sale is tied to the moment when the item itself is
      // changed.
      if (kind !== 'updateItem') return;
      // What moves in the same millisecond as the count is taken for part of it.
      await new Promise((pass) => setTimeout(pass, 2));
      await books.writeElsewhere({ kind: 'adjustStock', itemId: id, delta: -3 });
    });
    await imported('products', [HEAD, 'Milk,,,,25,,']);
    expect(item('milk')).toMatchObject({ stock: 22, batches: [{ batchNo: 'B1', qty: 10 }] });
  });

  // A dash is no stock, so the service stays one and its stock stays null. A real number can only
  // belong to goods, so 7 turns the record into a product.
  it.each([
    ['—', 'service', null],
    ['7', 'product', 7],
  ])('that match a service, with the stock "%s", leave a %s', async (stock, kind, stored) => {
    await write({ kind: 'createItem', form: { name: 'Repair', kind: 'service', salePrice: 5 } });
    await imported('products', [HEAD, `repair,,6,,${stock},,`]);
    expect(item('repair')).toMatchObject({ kind, stock: stored, salePrice: 6 });
  });
});

// The opening balance of 100 and the unpaid bill of 1900 make 2000. As “today”, the listed amount
// is the balance after the bill, so 700 gives 700. As “opening”, it replaces the 100 only: 300 +
// 1900 = 2200. With “leave”, the balance stays 2000, yet the phone of the same row is still taken
// over.
describe('the balance of a party with a bill of 1,900 in the books', () => {
  beforeEach(async () => {
    await write({ kind: 'updateParty', id: CUSTOMER, changes: { openingBalance: 100 } });
    await write({
      kind: 'postLedgerTxn',
      draft: draftOf('sale-invoices', {
        items: [{ itemId: SOAP, qty: 1, unitId: PIECE, price: 1900 }],
        total: 1900,
        balance: 1900,
        paymentMethod: 'credit',
      }),
    });
  });

  it.each([
    ['2000', 'today', 2000],
    ['700', 'today', 700],
    ['300', 'opening', 2200],
    ['700', 'leave', 2000],
  ])('of %s in a list, as "%s", is %s then', async (listed, answer, balance) => {
    // The amounts have no Dr or Cr, so the answer for Asif's side has to say that he owes them.
    await imported('parties', ['Name,Balance,Phone', `Asif,${listed},0300`], { balance: answer, 'side: asif': 'owes' });
    expect(getPartiesByName('Asif')[0]).toMatchObject({ balance, phone: '0300' });
  });
});

// Zafar owes 500 and buys 6 × 50 on credit, which makes 800. The corrected list still says 500 for
// him, and this is his opening balance, so he stays at 800. Only the changed row, 950 for Haji
// Rafiq, has an effect.
it('a corrected balance says nothing of those that have bills since the list was first imported', async () => {
  const list = ['Name,Balance', 'Zafar,500 Dr', 'Haji Rafiq,900 Dr'];
  await imported('parties', list);
  await imported('sales', ['Date,Customer,Item,Quantity,Price,Payment', '14/10/2026,Zafar,Soap,6,50,credit']);
  await imported('parties', list.with(2, 'Haji Rafiq,950 Dr'), { balance: 'opening' });
  expect(['Zafar', 'Haji Rafiq'].map((name) => getPartiesByName(name)[0]?.balance)).toEqual([800, 950]);
});

// The name alone fits both customers, and the town decides, whatever its case. Only the one in
// Multan has a new amount, so one update is expected and the other balance stays 500.
it('finds two customers of one name by their towns when their list comes again', async () => {
  const list = ['Name,City,Balance', 'Ali Traders,Lahore,500 Dr', 'Ali Traders,Multan,700 Dr'];
  await imported('parties', list, { 'same name: ali traders': 'each' });
  const again = await imported('parties', list.with(2, 'Ali Traders,multan,750 Dr'));
  expect(again).toMatchObject({ created: 0, updated: 1, errors: [] });
  expect(getPartiesByName('Ali Traders').map(({ balance }) => balance)).toEqual([500, 750]);
});

// The item is recognised by its barcode and the party by its phone, although one phone has a
// hyphen and the other has none. Either answer takes the new sale price of 990; they differ only
// in whether the name of the list replaces the stored one.
it.each([
  ['renamed', ['Green Tea', 'City Grammar School']],
  ['same', ['Tea', 'City School']],
])('a list that calls a record otherwise, which is the %s one, makes no second one', async (answer, names) => {
  await write({ kind: 'createItem', form: { name: 'Tea', unitId: PIECE, itemCode: '9789690102352', stock: 4 } });
  await write({ kind: 'createParty', form: { name: 'City School', phone: '03001112223', openingBalance: 5000 } });
  const before = [ITEMS.length, PARTIES.length];
  const answers = { 'other name: green tea': answer, 'other name: city grammar school': answer };
  const items = await imported('products', [HEAD, 'Green Tea,Piece,990,,4,9789690102352,'], answers);
  const parties = await imported(
    'parties',
    ['Name,Phone,Balance', 'City Grammar School,0300-1112223,"5,000 Dr"'],
    answers,
  );
  expect([items, parties].map(({ created, errors }) => [created, errors])).toEqual([
    [0, []],
    [0, []],
  ]);
  // The counts would pass unnoticed if a second record came in by another way, so the lengths of
  // both lists are compared too.
  expect([ITEMS.length, PARTIES.length]).toEqual(before);
  expect([ITEMS.at(-1), PARTIES.at(-1)]).toMatchObject([
    { name: names[0], salePrice: 990, stock: 4 },
    { name: names[1], balance: 5000 },
  ]);
});

describe('old sales', () => {
  // The first bill is 2 × 150 = 300 on credit for Asif, the second 150 × 10 = 1500 in cash without
  // a customer.
  const LIST = [
    'Date,Customer,Item,Quantity,Price,Payment',
    '01/10/2024,Asif,Soap,2,150,credit',
    '02/10/2024,,Soap,150,10,cash',
  ];
  // The order matters, as later checks replace single figures by their index: 0 is the stock of
  // soap, 1 the cash, 2 what Asif owes.
  const figures = () => [books.shop.stock(SOAP), books.shop.cash(), getPartiesByName('Asif')[0]?.balance];

  it('leave today’s stock, cash and balances alone, if these have them already', async () => {
    const before = figures();
    expect(await imported('sales', LIST, { shelf: 'stay', money: 'stay' })).toMatchObject({ created: 2, errors: [] });
    expect(figures()).toEqual(before);
    expect(SAMPLE_TXNS).toMatchObject([{ total: 300 }, { total: 1500 }]);
    expect(SAMPLE_TXNS.map(({ paymentMethod }) => paymentLabel(paymentMethod))).toEqual(['Credit', 'Cash']);
    expect(await imported('sales', LIST, { shelf: 'stay', money: 'stay' })).toMatchObject({ created: 0, skipped: 2 });
  });

  // A bill that was imported without effect must also be edited and deleted without effect.
  // Otherwise, undoing its old lines would give back stock and debts that it never moved.
  it('leave them alone when they are edited or deleted, but for what an edit has paid now', async () => {
    const purchase = ['Date,Supplier,Item,Quantity,Price,Payment', '01/10/2024,Bilal,Tea,3,100,credit'];
    const all = () => [...figures(), books.shop.stock(TEA), getPartiesByName('Bilal')[0]?.balance];
    const before = all();
    await imported('sales', LIST, { shelf: 'stay', money: 'stay' });
    await imported('purchases', purchase, { shelf: 'stay', money: 'stay' });
    const [old] = SAMPLE_TXNS.filter(({ partyId }) => partyId === CUSTOMER);
    const { __src: source, items, ...bill } = old ?? expect.unreachable();
    // One piece at 300 instead of two at 150: the quantity changes, but the total and the unpaid
    // amount remain 300.
    const draft = { ...bill, items: items.map((line) => ({ ...line, qty: 1, price: 300 })), balance: 300 };
    await write({ kind: 'postLedgerTxn', draft, source });
    expect(all()).toEqual(before);
    // The source is looked up again by the number of the bill, as the edit before may have
    // replaced the record.
    const edited = SAMPLE_TXNS.find(({ ref }) => ref === bill.ref)?.__src;
    await write({ kind: 'postLedgerTxn', draft: { ...draft, balance: 0, paymentMethod: 'cash' }, source: edited });
    // The 300 is paid now, so it does reach the cash. Asif's balance falls by the same 300 below
    // its old value, because the debt that he pays was never counted in it.
    expect(all()).toEqual(before.with(1, 300).with(2, -300));
    // Iterates over a copy, since each removal changes the list itself.
    for (const { __src } of [...SAMPLE_TXNS]) await write({ kind: 'removeLedgerTxn', source: __src });
    expect(SAMPLE_TXNS).toEqual([]);
    expect(all()).toEqual(before);
    expect(ADJUSTMENTS, 'nobody has adjusted any stock').toEqual([]);
  });

  // Without a phone or a code the row fits two suppliers and two items, so it is skipped rather
  // than given to the first. With them it goes to the second of each: 2 × 15 = 30 is owed to that
  // supplier, hence −30, and only the second pen gains stock.
  it('go to the one that was meant, of two suppliers and two items of one name', async () => {
    for (const itemCode of ['P-1', 'P-2'])
      await write({ kind: 'createItem', form: { name: 'Pen', itemCode, unitId: PIECE } });
    for (const phone of ['0333', '0444']) await write({ kind: 'createParty', form: { name: 'Rana', phone } });
    const unclear = ['Date,Supplier,Item,Quantity,Price', '25/10/2026,Rana,Pen,2,15'];
    expect(await imported('purchases', unclear)).toMatchObject({ created: 0, skipped: 1 });
    const list = ['Date,Supplier,Phone,Item,ISBN,Quantity,Price', '25/10/2026,Rana,0444,Pen,P-2,2,15'];
    expect(await imported('purchases', list)).toMatchObject({ created: 1, errors: [] });
    expect(getPartiesByName('Rana').map(({ balance }) => balance)).toEqual([0, -30]);
    expect(getItemsByName('Pen').map(({ stock }) => stock)).toEqual([0, 2]);
  });

  // A number that is taken on another day gets the day of the old bill added. The row without a
  // date continues the bill above it: 50 + 70 = 120. The second round creates nothing, so the
  // renamed bills have to be recognised under the number that the list gives.
  it('whose numbers the new till has used get others, once', async () => {
    const [head, ...rows] = ['Date,Bill No,Customer,Item,Quantity,Price', '1/1/2027,INV-1,,Soap,1,50'];
    await imported('sales', [head ?? '', ...rows]);
    const old = ['14/10/2026,INV-1,Asif,Soap,1,50', ',INV-1,,Tea,1,70', '15/10/2026,INV-1,Asif,Soap,3,50'];
    for (const created of [2, 0])
      expect(await imported('sales', [head ?? '', ...old])).toMatchObject({ created, errors: [] });
    // Whoever corrects the list mustn't make a second bill of it.
    const corrected = await imported('sales', [head ?? '', '1/1/2027,INV-1,,Soap,2,50']);
    expect(corrected.errors).toEqual([
      expect.stringContaining('INV-1 of that day over Rs 50. If it is the same bill, '),
    ]);
    expect(SAMPLE_TXNS.map(({ ref, total }) => [ref, total])).toEqual([
      ['INV-1', 50],
      ['INV-1 (14/10/2026)', 120],
      ['INV-1 (15/10/2026)', 150],
    ]);
  });

  // The list holds two equal sales on one day, and both count: 100 + 70 + 100 + 70 = 340. A
  // corrected row no longer equals either, so it is taken as a correction by the answer and
  // refused with a hint. The balance must stay 340 in each case.
  it.each([
    ['quantity', '14/10/2026,,Asif,Soap,5,50,credit'],
    ['day', '15/10/2026,,Asif,Soap,2,50,credit'],
    ['customer', '14/10/2026,,Bilal,Soap,2,50,credit'],
    ['number', '14/10/2026,7,Asif,Soap,2,50,credit'],
    ['number of rows', '14/10/2026,,Asif,Soap,2,50,credit', ',,,Eggs,1,5,'],
  ])('make no second bill when their list comes again with a corrected %s', async (_what, ...corrected) => {
    const head = 'Date,Bill No,Customer,Item,Quantity,Price,Payment';
    const others = [
      '13/10/2026,,Asif,Tea,1,70,credit',
      '14/10/2026,,Asif,Soap,2,50,credit',
      '16/10/2026,,Asif,Tea,1,70,credit',
    ];
    await imported('sales', [head, '14/10/2026,,Asif,Soap,2,50,credit', ...others]);
    const again = await imported('sales', [head, ...corrected, ...others], {
      'again: corrected': 'corrected',
      'one bill': 'one',
    });
    // Every row is skipped: the three others, and one or two corrected ones.
    expect(again).toMatchObject({ created: 0, skipped: corrected.length + 3 });
    expect(again.errors[0]).toMatch(/^Row 2: the books have it. Correct it there/);
    expect(getPartiesByName('Asif')[0]?.balance).toBe(340);
  });

  // 03/25 can only be a month followed by a day, which settles how 03/10 in the same list is read:
  // as 10 March. Both are stored with the day first.
  it('with the month first change nothing when they come again', async () => {
    const list = ['Date,Bill No,Item,Quantity,Price', '03/10/2026,Z3,Soap,1,50', '03/25/2026,Z4,Soap,1,50'];
    expect(await imported('sales', list)).toMatchObject({ created: 2, errors: [] });
    expect(SAMPLE_TXNS.map(({ date }) => date)).toEqual(['10/03/2026', '25/03/2026']);
    expect(await imported('sales', list)).toMatchObject({ created: 0, errors: [] });
  });

  it.each([
    ['sales', 'Date,Customer,Item,Quantity,Amount,Payment', '15/12/2025,Asif,Soap,80,12000,credit', ''],
    ['purchases', 'Date,Supplier,Item,Quantity,Price,Discount', '15/12/2025,Bilal,Soap,10,500,35%', ',,Tea,4,1200,30%'],
    ['purchases', 'Date,Supplier,Item,Quantity,Price,Discount', '15/12/2025,Bilal,Soap,10,500,some', ''],
  ])('of %s with other prices than what was paid come in once at the most (%s, %s)', async (list, ...lines) => {
    // A discount of “some” can't be read as an amount, so that bill is refused in both rounds; the
    // others come in on the first round only.
    const isRead = !lines[1]?.endsWith('some');
    for (const created of [isRead ? 1 : 0, 0])
      expect(await imported(list, lines, { 'one bill': 'one' })).toMatchObject({ created });
  });

  // The first write goes through and each later one throws. One bill is then in the books with the
  // figures unchanged, so leaving stock and money alone can't depend on a further write that puts
  // them right afterwards.
  it('leave them alone as well when the program ends in the middle', async () => {
    const before = figures();
    let writes = 0;
    books.onWrite(async () => {
      if (writes++ > 0) throw new Error('The power went.');
    });
    await imported('sales', LIST, { shelf: 'stay', money: 'stay' });
    expect(SAMPLE_TXNS).toMatchObject([{ total: 300 }]);
    expect(figures()).toEqual(before);
  });

  // Two dozen at 216 are 432 for the bank account, and take 24 of the 60 pieces, which leaves 36.
  it('that were paid by bank, and by the dozen, reach the account and the shelf', async () => {
    await write({ kind: 'createItem', form: { name: 'Pens', unitId: PIECE, salePrice: 20, stock: 60 } });
    const list = ['Date,Customer,Item,Quantity,Unit,Price,Payment', '01/10/2024,Asif,Pens,2,Dozen,216,bank'];
    const [{ balance = 0 } = {}] = BANK_ACCOUNTS;
    expect(await imported('sales', list)).toMatchObject({ created: 1, errors: [] });
    expect(BANK_ACCOUNTS[0]?.balance).toBe(balance + 432);
    expect(item('pens').stock).toBe(36);
  });

  it('that were paid by cheque need no answer, as there is only one', async () => {
    const list = ['Date,Customer,Item,Quantity,Price,Payment', '01/10/2024,Asif,Tea,2,250,Cheque'];
    const answers = { shelf: 'stay', money: 'stay' };
    expect(shownOf('sales', csvOf(...list), answers).join()).not.toContain('“Cheque”');
    expect(await imported('sales', list, answers)).toMatchObject({ created: 1, errors: [] });
  });

  // The two sales take 2 + 150 pieces, more than the shelf has, and the stock may go below zero to
  // −52. The second round must find both bills and leave the same three figures.
  it('change them otherwise, but only once', async () => {
    for (const created of [2, 0]) {
      expect(await imported('sales', LIST)).toMatchObject({ created });
      expect(figures()).toEqual([-52, 1500, 300]);
    }
  });
});

describe('an export', () => {
  // Gives the export as records keyed by their column headings, the form that is both saved to
  // files and compared later.
  const exportOf = (key: string) => {
    const { exportColumns, exportRows } = getDomain(key);
    return gridRowsToRecords(exportColumns, exportRows());
  };
  // Also the order of import: names, parties and products come before the bills that refer to
  // them.
  const LISTS = ['categories', 'units', 'parties', 'products', 'sales', 'purchases'];

  const post = (docKey: LedgerDraft['docKey'], fields: Partial<LedgerDraft>) =>
    write({ kind: 'postLedgerTxn', draft: draftOf(docKey, fields), isImported: true });

  type Exported = ReturnType<typeof exportOf>;
  // `own` is the list under test and `all` holds every list, so one signature serves both files of
  // a single list and files in which an import has to find its own part.
  type SaveList = (own: { name: string; rows: Exported }, all: { name: string; rows: Exported }[]) => string;

  // The records are chosen to be hard to bring back: names that differ only in case or not at all,
  // a code with leading zeros, one that looks like a formula, commas and line breaks in cells, and
  // a party whose name begins like a row of totals. Each way of saving goes through the same two
  // rounds.
  it.each<[string, SaveList]>([
    ['a workbook', ({ rows }) => writeXlsx([{ name: 'List', rows }])],
    ['a CSV file', ({ rows }) => writeCsv(rows)],
    ['one workbook of all lists', (_own, all) => writeXlsx(all)],
    ['one CSV file of all lists', (_own, all) => writeCsvSections(all)],
  ])('as %s changes nothing here, and brings everything back into an empty shop', async (_format, save) => {
    for (const form of [
      { name: 'Rice', salePrice: 0.125, stock: 1.235, itemCode: '007', altBarcodes: ['1', 'A,b'], unitId: PIECE },
      { name: 'rice', salePrice: 99, itemCode: '=1+1', unitId: PIECE, batches: [{ batchNo: 'B', qty: 3 }], stock: 4 },
      { name: 'Repair', kind: 'service' as const, salePrice: 1_234_567 },
      { name: 'Cola', ...IN_CARTONS, salePrice: 60, boxPrice: 1320, packCost: 1150.5, boxBarcode: '9001' },
      {
        name: 'Jam',
        unitId: PIECE,
        mrp: 300,
        isWholesaleEnabled: true,
        wholesalePrice: 250,
        minWholesaleQty: 12,
        itemCode: 'JAM',
      },
      { name: 'Old Soap', unitId: PIECE, salePrice: 90 },
      { name: 'Kurta', modelNumber: 'K7', size: 'M', unitId: PIECE, salePrice: 2500, stock: 3 },
      { name: 'Kurta', modelNumber: 'K7', size: 'L', unitId: PIECE, salePrice: 2600, stock: 2 },
      { name: 'Loose', salePrice: 5 },
      { name: 'Pills', unitId: PIECE, secondaryUnitId: DOZEN, conversionRate: 10, salePrice: 25 },
      { name: 'Nail', unitId: PIECE, secondaryUnitId: DOZEN, conversionRate: 1 / 12, salePrice: 2, ...BOX_OF_NAILS },
    ])
      await write({ kind: 'createItem', form });
    for (const form of [
      { name: 'علی', phone: '+92 300 1234567', openingBalance: -1500.5, address: 'Main Road,\nLahore' },
      { name: 'علی', phone: '0300', openingBalance: 20, email: 'ali@example.com' },
      { name: 'علی', openingBalance: 500 },
      { name: 'Ali', openingBalance: 30 },
      { name: 'Ali', openingBalance: 70 },
      { name: 'Trader', gstin: '0012' },
      { name: 'Total Pumps', openingBalance: 15 },
    ])
      await write({ kind: 'createParty', form });
    const items = [SOAP, TEA, EGGS].map((itemId) => ({ itemId, qty: 2, unitId: 0, price: 1000.5 }));
    await post('sale-invoices', { ref: 'A-1', partyId: null, items, total: 6003 });
    await post('sale-invoices', { ref: 'A-2', items, total: 5900, subtotal: 6003, discount: 103, balance: 900 });
    // Weighed goods give totals with more than two decimals: 1.234 × 333.33 = 411.32922. Neither
    // the bill nor what is owed for it may seem changed after a rounded export.
    const weighed = [{ itemId: SOAP, qty: 1.234, unitId: PIECE, price: 333.33 }];
    await post('sale-invoices', { ref: 'A-4', items: weighed, total: 1.234 * 333.33 });
    for (const [place, qty] of [0.125, 0.375, 0.205].entries()) {
      const [total, onCredit] = [qty * 333.35, { balance: qty * 333.35, paymentMethod: 'credit' as const }];
      const ofSale = [{ itemId: SOAP, qty, unitId: PIECE, price: 333.35 }];
      await post('sale-invoices', { ref: `C-${place}`, items: ofSale, total, ...onCredit });
    }
    // Its item and its customer are deleted since.
    await write({ kind: 'createParty', form: { name: 'Old Customer' } });
    const gone = { itemId: item('old soap').id, qty: 2, unitId: PIECE, price: 90 };
    const goneParty = getPartiesByName('Old Customer')[0]?.id ?? 0;
    // 180 − 30 + 17.5 = 167.5. The bill is posted before its item and its customer are deleted, as
    // it has to refer to them.
    const withTax = { subtotal: 180, discount: 30, tax: 17.5, total: 167.5 };
    await post('sale-invoices', { ref: 'A-6', partyId: goneParty, items: [gone], ...withTax });
    await write({ kind: 'deleteItem', id: gone.itemId });
    await write({ kind: 'deleteParty', id: goneParty });
    await lookUpGoneItems([gone.itemId]);
    await post('sale-invoices', { ref: 'A-3', total: 1000, balance: 1000, paymentMethod: 'credit' });
    await post('purchase-bills', { ref: 'B-1', partyId: SUPPLIER, total: 1000, balance: 400 });
    await post('purchase-bills', {
      ref: 'B-2',
      partyId: SUPPLIER,
      total: 1000,
      balance: 1000,
      paymentMethod: 'credit',
    });
    await post('payment-out', { partyId: SUPPLIER, total: 1400 });
    await post('payment-in', { total: 100 });
    // Bills in a second unit, and of the second of two that are called alike.
    const [other, rice] = [getPartiesByName('علی')[1], getItemsByName('rice')[1]];
    const lines = [item('cola'), item('pills'), rice ?? expect.unreachable()].map(
      ({ id, secondaryUnitId, unitId }) => ({
        ...{ itemId: id, qty: 2, unitId: secondaryUnitId ?? unitId ?? 0, price: 1100 },
      }),
    );
    await post('sale-invoices', { ref: 'A-5', partyId: other?.id, items: lines, total: 6600, balance: 6600 });

    const kurta = { itemId: item('kurta k7 l').id, qty: 1, unitId: PIECE, price: 2600 };
    await post('sale-invoices', { ref: 'A-8', items: [kurta], total: 2600 });

    const third = getPartiesByName('علی')[2]?.id;
    await post('sale-invoices', { ref: 'A-7', partyId: third, balance: 1000, paymentMethod: 'credit' });

    // Two customers without a phone, a price with four decimals, and a carton that the item has no more.
    for (const [place, { id: partyId }] of getPartiesByName('Ali').entries()) {
      // 3000 × 6.9444 = 20833.2. With the price cut to two decimals it would be 20820, so the lost
      // decimals would show in the total.
      const ofSale = [{ itemId: SOAP, qty: 3000, unitId: PIECE, price: 6.9444 }];
      const total = 20833.2;
      await post('sale-invoices', { ref: `D-${place}`, partyId, items: ofSale, total, balance: total });
    }
    const juice = { name: 'Juice', unitId: PIECE, secondaryUnitId: BOX, conversionRate: 1 / 24, itemCode: 'J' };
    await write({ kind: 'createItem', form: juice });
    const { id } = item('juice');
    await post('sale-invoices', {
      ref: 'E-1',
      items: [{ itemId: id, qty: 48, unitId: PIECE, price: 50, soldQty: 2, soldUnit: 'Tray' }],
      total: 2400,
    });
    // As the office stores it.
    await post('sale-invoices', { ref: 'E-2', items: [{ itemId: id, qty: 2, unitId: BOX, price: 1200 }], total: 2400 });
    const opened = item('juice');
    // Without its second unit the item no longer says how many pieces a box holds, but the two
    // bills above still speak of trays and boxes.
    await write({ kind: 'updateItem', ...itemEditOf(opened, { secondaryUnitId: null, conversionRate: null }) });

    // A deep copy, since the imports below work on these same lists.
    const before = structuredClone([ITEMS, PARTIES, SAMPLE_TXNS]);
    // Saved before the books are emptied, so both rounds read the same rows.
    const all = LISTS.map((key) => ({ key, name: getDomain(key).label, rows: exportOf(key) }));
    for (const own of all)
      expect(await importFile(own.key, save(own, all)), own.key).toEqual({
        created: 0,
        updated: 0,
        skipped: 0,
        errors: [],
      });
    expect([ITEMS, PARTIES, SAMPLE_TXNS]).toEqual(before);

    // Opens new books without units, products and parties; what the lists need must come from the
    // lists themselves.
    await openTestBooks(({ db }) => db.exec('DELETE FROM units; DELETE FROM products; DELETE FROM companies'));
    for (const own of all) {
      // No list has the deleted ones, whose bills need them.
      if (own.key === 'sales') {
        // The units were created anew by the import, so the id is taken from an imported item
        // instead of a constant.
        await write({ kind: 'createItem', form: { name: 'Old Soap', unitId: item('jam').unitId } });
        await write({ kind: 'createParty', form: { name: 'Old Customer' } });
      }
      expect(await importFile(own.key, save(own, all)), own.key).toMatchObject({ skipped: 0, errors: [] });
    }
    // No list has payments to and from parties. What they changed is part of the opening balance now.
    // An item that was added anew has a new code, and one without a unit has got one.
    const withoutOpening = (rows: Exported) =>
      rows.map((row) => ({
        ...row,
        'Opening Balance': '',
        ...(row.Item === 'Old Soap' && { 'Item Code': '' }),
        ...(row.Name === 'Loose' && { Unit: '' }),
      }));
    // The two records added by hand may stand after the exported ones, so only as many rows as
    // before are compared.
    for (const { key, rows } of all)
      expect(withoutOpening(exportOf(key)).slice(0, rows.length), key).toEqual(withoutOpening(rows));
    expect(item('rice')).toMatchObject({ altBarcodes: ['1', 'A,b'] });
    // One L was sold before the export, which leaves 2 − 1 = 1. The imported bill A-8 mustn't take
    // another one.
    expect(['m', 'l'].map((size) => item(`kurta k7 ${size}`).stock)).toEqual([3, 1]);
    expect(item('nail'), 'a scan of the box sells no dozen').toMatchObject(BOX_OF_NAILS);
    expect(SAMPLE_TXNS.filter(({ discount }) => discount)).toMatchObject([{ ref: 'A-2', discount: 103 }, withTax]);
  });

  // A can holds 5 litres, as the rate of 1/5 says. The export carries enough to settle this, so
  // the import shows nothing but lines that begin with “keep ”.
  it('asks nothing that the books say, such as how many litres are in a can', async () => {
    await write({ kind: 'createUnit', full: 'Litre', short: 'Ltr' });
    await write({ kind: 'createUnit', full: 'Can', short: 'Can' });
    const [unitId, secondaryUnitId] = ['Ltr', 'Can'].map(getUnitIdByShort);
    await write({
      kind: 'createItem',
      form: { name: 'Oil', unitId, secondaryUnitId, conversionRate: 1 / 5, salePrice: 9 },
    });
    const shown = shownOf('products', writeCsv(exportOf('products')));
    expect(shown.filter((text) => !text.startsWith('keep '))).toEqual([]);
  });
});

// A is created, and B is refused while the host is still there, so the import goes on. C fails
// after the connection is lost, which ends it: D isn't tried, yet it is counted as skipped and
// gets an error of its own.
it('goes on after a refused row, and ends when the host is gone', async () => {
  const toasts: string[] = [];
  const stop = overhearToasts(({ title }) => toasts.push(title));
  // Emptied in place, so that only what this import adds is checked.
  books.openSales.length = 0;
  books.onWrite(async (op) => {
    if (op.kind !== 'createCategory' || op.name === 'A') return;
    if (op.name === 'C') host.state = 'lost';
    throw new Error(`No ${op.name}.`);
  });
  const result = await imported('categories', ['Name', 'A', 'B', 'C', 'D']);
  // This state is shared by the tests and isn't reset before each one.
  host.state = 'connected';
  stop();
  expect(books.openSales, 'the window asks before it closes meanwhile').toEqual([true, false]);
  expect(toasts).toEqual(['Categories: 1 created, 0 updated, 3 skipped']);
  expect(result).toEqual({
    created: 1,
    updated: 0,
    skipped: 3,
    errors: ['Row 3: No B.', 'Row 4: No C.', 'Row 5: the import ended before it'],
  });
});

// The spaces are trimmed and the later spelling DRINKS wins over Drinks. For units, “piece” finds
// the stored one by its full name and changes its short name; Packet is created although it has
// the same short name, and Kilo is refused for having none.
it('takes units by their full names, and the last way to write a category', async () => {
  await imported('categories', ['Category Name', 'Drinks', ' DRINKS ']);
  expect(
    getDomain('categories')
      .exportRows()
      .map(({ cells }) => cells.name),
  ).toContain('DRINKS');
  const result = await imported('units', ['Full Name,Short Name', 'piece,pc', 'Packet,pc', 'Kilo,']);
  expect(result).toMatchObject({ created: 1, updated: 1, errors: ['Row 4: full and short unit names are required'] });
});
