/*
 * Checks the rules behind the item form: what a new or stored item looks like in it, what keeps it
 * from being saved, and what it then stores. Most tests take a form, lay typed texts over it and
 * compare the resulting input, changes or messages. They share the books loaded before the first
 * test, and the recipe tests add items to them. The last test loads other units and items, so a
 * test placed after it can't count on the first ones.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { applyChanges, applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { DEFAULT_ITEM_SETTINGS, type ItemSettings } from '#data/settings/itemSettings';
import { noBooks } from '#shared/erp/read/testSnapshot';
import type { ItemRow } from '#shared/records/items';
import { boxChange } from '../parts/boxes';
import { holdsSeveral, newBarcode, newItemCode } from '../parts/newItem';
import {
  EMPTY_BOM_COST_ROW,
  EMPTY_BOM_MATERIAL_ROW,
  bomLineCost,
  bomLinesOf,
  bomRowFromLine,
  rawMaterialUnitOptions,
  totalEstimatedCost,
} from './bom';
import {
  formForNewItem,
  formOfItem,
  itemChangesOf,
  itemInputOf,
  lockOf,
  mrpChange,
  overtakenFigures,
  problemsOf,
  stockInOtherUnit,
  type ItemFormState,
} from './itemForm';

/**
 * These ids follow from the order of the units loaded below, where each id is its place plus one:
 * Kg is 1, the two units called pc are 2 and 3. Reordering that list breaks the tests.
 */
const [PC, OTHER_PC, BOX, DOZEN] = [2, 3, 4, 5];
const EGGS = 1;
const FROM_MRP = { mrp: true, mrpCalcSalePrice: true };

// Eggs are bought at Rs 40 a dozen, and the rate of 12 makes a piece a twelfth of that. Tea holds
// the codes that later tests run into as taken.
beforeAll(() =>
  applyHydration({
    categories: [{ id: 7, name: 'Food' }],
    units: ['Kg', 'pc', 'pc', 'Box', 'Dz'].map((short, place) => ({ id: place + 1, full: short, short })),
    items: [
      testItem({ id: EGGS, name: 'Eggs', unitId: DOZEN, secondaryUnitId: PC, conversionRate: 12, purchasePrice: 40 }),
      testItem({ id: 2, name: 'Tea', itemCode: 'IC-000000', altBarcodes: ['5000000'] }),
    ],
  }),
);
// Runs after a failed test too, so the fixed clock of the code test can't reach the others.
afterEach(() => void vi.useRealTimers());

const settingsWith = (switches: Partial<ItemSettings> = {}) => ({ ...DEFAULT_ITEM_SETTINGS, ...switches });
/**
 * A new product that passes every check under the default settings, so a problem found in a test
 * comes from what that test typed.
 */
const filled = (typed: Partial<ItemFormState>): ItemFormState => ({
  ...formForNewItem('product'),
  ...{ name: 'Soap', salePrice: '10', purchasePrice: '8' },
  ...typed,
});
/**
 * Takes a stored item through the form and back. Fields that a test doesn't type show what merely
 * opening and saving would store.
 */
const edited = (stored: Partial<ItemRow>, typed: Partial<ItemFormState> = {}) =>
  itemInputOf({ ...formOfItem(testItem({ id: 9, name: 'Soap', ...stored })), ...typed });

it('starts a product in pieces and the first category, and a service without a unit', () => {
  expect(formForNewItem('product', '555')).toMatchObject({ unitId: PC, categoryId: 7, barcode: '555' });
  expect(formForNewItem('service').unitId).toBeNull();
});

// The third text is undefined where nothing needs saying: the unit is the same, or there is no
// stock to carry over. Correcting the quantity to 10 changes the message but doesn't silence it.
it.each([
  [
    120,
    { unitId: BOX },
    '120 pc in stock become 120 Box at Rs 450 each. Correct the quantity and the price, or save again if they are right',
  ],
  [
    120,
    { unitId: BOX, stock: '10' },
    '120 pc in stock become 10 Box at Rs 450 each. Correct the quantity and the price, or save again if they are right',
  ],
  [120, { unitId: PC, stock: '10' }, undefined],
  [0, { unitId: BOX }, undefined],
])('says what becomes of a stock of %d in another base unit, and lets it be corrected: %j', (stock, typed, said) => {
  const form = { ...formOfItem(testItem({ id: 9, name: 'Soap', unitId: PC, stock, salePrice: 450 })), ...typed };
  expect(stockInOtherUnit(form)).toBe(said);
  // On an existing item the unit alone decides the lock, although batches are tracked here. The
  // row with a stock of 0 gets no message, yet its quantity can be typed.
  expect(lockOf(form, true) === undefined).toBe(form.unitId === BOX);
});

it('makes up no code that finds an item already', () => {
  // At this fixed time the codes would meet IC-000000 and 5000000, which Tea already has, so both
  // must come out one higher.
  vi.useFakeTimers({ now: 5_000_000 });
  expect([newItemCode(), newBarcode()]).toEqual(['IC-000001', '5000001']);
});

/** A crate holds 24 bottles. */
const IN_CRATES = { secondaryUnitId: BOX, conversionRate: String(1 / 24) };
/**
 * The rate says how many second units one base unit makes, so a piece is a twelfth of a dozen.
 */
const IN_DOZENS = { secondaryUnitId: DOZEN, conversionRate: String(1 / 12) };

// Each row names the field of the first problem only, so the order of the checks matters: a blank
// name comes before a missing price. The fields are set directly, without boxChange, which is why
// a second unit fills in no box size here and packQty is still asked for. Under FROM_MRP a bad
// sale price is reported at the MRP or, above 100 per cent, at the discount.
it.each<[Partial<ItemFormState>, Partial<ItemSettings>, string | undefined]>([
  [{ name: ' ', salePrice: '' }, {}, 'name'],
  [{ categoryId: null, purchasePrice: '' }, {}, undefined],
  [{ unitId: null }, {}, 'unitId'],
  [{ itemCode: ' ' }, {}, 'itemCode'],
  [{ itemCode: 'ic-000000' }, {}, 'itemCode'],
  [{ barcode: ' 5000000' }, {}, 'barcode'],
  [{ boxBarcode: '5000000', packQty: '6' }, {}, 'boxBarcode'],
  [{ itemCode: 'A1', boxBarcode: ' a1', packQty: '6' }, {}, 'boxBarcode'],
  [{ additionalBarcodes: '77, 78', boxBarcode: '78', packQty: '6' }, {}, 'boxBarcode'],
  [{ boxBarcode: '9' }, {}, 'packQty'],
  [{ boxBarcode: '9', secondaryUnitId: PC, conversionRate: '10' }, {}, 'packQty'],
  [{ boxBarcode: '9', secondaryUnitId: BOX, conversionRate: String(1 / 12) }, {}, 'packQty'],
  [{ additionalBarcodes: '6000000, 5000000' }, {}, 'additionalBarcodes'],
  [{ salePrice: '.' }, {}, 'salePrice'],
  [{ salePrice: '' }, FROM_MRP, 'mrp'],
  [{ mrp: '100', mrpDiscPercent: '150', salePrice: '-50' }, FROM_MRP, 'mrpDiscPercent'],
  [{ salePrice: '0', purchasePrice: '0' }, {}, undefined],
  [{ wholesalePrice: '9' }, { wholesalePricing: true }, 'minWholesaleQty'],
  [{ wholesalePrice: '9' }, {}, undefined],
  [{ kind: 'service', unitId: null, purchasePrice: '' }, {}, undefined],
])('checks %j under %j', (typed, switches, field) => {
  expect(problemsOf(filled(typed), settingsWith(switches))[0]?.field).toBe(field);
});

// 120 less 15 per cent is 102, and 99.99 less 12.5 per cent is 87.49125, rounded to 87.49. Without
// an MRP the change has no salePrice at all, so merging it leaves the form's price alone.
it.each([
  ['120', '15', '102'],
  ['120', '', '120'],
  ['99.99', '12.5', '87.49'],
  ['', '15', undefined],
])('an MRP of "%s" less "%s" per cent sells at %s', (mrp, mrpDiscPercent, price) => {
  expect(mrpChange(filled({ mrpDiscPercent }), 'mrp', mrp).salePrice).toBe(price);
});

// The stored discount of 20 per cent would give 8000. A price of 5600 is really 44 per cent off,
// so an MRP of 12000 gives 6720. A price above the MRP has no discount to work out, and the stored
// 20 stays.
it.each([
  [5600, '44', '6720'],
  [8000, '20', '9600'],
  [6666.67, '33.3333', '8000'],
  [10500, '20', '9600'],
])('a new MRP keeps the discount that a price of %d has by now', (salePrice, discount, price) => {
  const form = formOfItem(testItem({ id: 9, name: 'Frock', mrp: 10_000, mrpDiscPercent: 20, salePrice }));
  expect(form.mrpDiscPercent).toBe(discount);
  expect(mrpChange(form, 'mrp', '12000').salePrice).toBe(price);
});

// Both units read pc, so a lookup by name would move the item to the first of them.
it('keeps an item in its own unit where two have one name', () => {
  expect(edited({ unitId: OTHER_PC })).toMatchObject({ unitId: OTHER_PC, saleUnitId: OTHER_PC });
});

it('keeps every other code once, and a changed code too', () => {
  // The new item code A2 is the primary one and is left out of the list. The old A1 lives on
  // because it is still the barcode. A line break separates codes like a comma, and the empty and
  // repeated ones drop out.
  const typed = { itemCode: 'A2', additionalBarcodes: '111,222\n111,, A2' };
  expect(edited({ itemCode: 'A1', barcode: 'A1' }, typed).altBarcodes).toEqual(['A1', '111', '222']);
});

it('stores nothing of stock, packs and wholesale with a service', () => {
  const typed = {
    kind: 'service',
    stock: '4',
    conversionRate: '12',
    wholesalePrice: '9',
    minWholesaleQty: '2',
  } as const;
  // The service values are spread last in the input, so they override what was typed and also the
  // box price of 100 that the item had.
  expect(edited({ boxPrice: 100 }, typed)).toMatchObject({
    ...{ stock: null, packQty: null, boxPrice: null },
    ...{ wholesalePrice: null, isWholesaleEnabled: false },
  });
});

// The changes come from comparing two inputs, both built through the form, and not from comparing
// with the stored row. So the recipe's new cost, and a sale unit that the form would set to the
// base unit, count as no change.
describe('an edit sends what the user changed, though another window changed the rest:', () => {
  const bom = [{ id: 1, lineType: 'material' as const, rawMaterialId: EGGS, label: '', unitId: DOZEN, cost: 5 }];
  const opened = testItem({
    ...{
      id: 9,
      name: 'Soap',
      itemCode: 'A1',
      barcode: 'A1',
      salePrice: 10,
      stock: 7,
      categoryId: 7,
      altBarcodes: ['5'],
    },
    ...{
      unitId: PC,
      saleUnitId: BOX,
      secondaryUnitId: BOX,
      packQty: 12,
      custom: { field1: 'a', field2: '', field3: '' },
    },
    // The form works out the price anew, which has changed since the item was stored.
    bom: bom.map((line) => ({ ...line, qty: 1, isInSecondUnit: false, pricePerUnit: 5 })),
    batches: [{ id: 1, batchNo: 'B1', qty: 10 }],
  });
  const openedForm = () => formOfItem(opened);

  // The last entry is the whole set of changes, so a field too many fails as well. A price of
  // 10.00 is read as the number 10 and changes nothing. New batches leave out the stock because
  // its text is untouched, and new units send the box size along even though it is still 12.
  it.each<[string, (form: ItemFormState) => Partial<ItemFormState>, object]>([
    ['nothing', () => ({}), {}],
    ['a typed price', () => ({ salePrice: '12' }), { salePrice: 12 }],
    ['a price typed back', () => ({ salePrice: '10.00' }), {}],
    ['an emptied text', () => ({ additionalBarcodes: '' }), { altBarcodes: [] }],
    ['one custom field', ({ custom }) => ({ custom: { ...custom, field2: 'b' } }), { custom: { field2: 'b' } }],
    [
      'a batch, and no stock',
      () => ({ batches: [{ id: 1, number: '230145', qty: '15' }] }),
      { batches: [{ id: 1, batchNo: '230145', qty: 15 }] },
    ],
    [
      'a unit with its rate',
      () => ({ secondaryUnitId: DOZEN, conversionRate: '12' }),
      { secondaryUnitId: DOZEN, purchaseUnitId: DOZEN, conversionRate: 12, packQty: 12 },
    ],
  ])('%s', (_name, typed, changes) => {
    const form = { ...openedForm(), ...typed(openedForm()) };
    expect(itemChangesOf(form, opened, settingsWith())).toEqual(changes);
  });
});

it('keeps a code with a comma whole, however often the item is edited', () => {
  // A code is quoted if it has a comma or begins with a quote, and quotes inside are doubled: "9
  // is written as """9". The code 8" needs none, since its quote comes later.
  const altBarcodes = ['(01)5,2', '7', '"9', '8"'];
  expect(edited({ itemCode: 'A1', barcode: 'A1', altBarcodes }).altBarcodes).toEqual(altBarcodes);
  // Only the box for additional codes is split at commas. The barcode x,1 is taken whole, and 3,4
  // stays one code thanks to its quotes.
  const typed = { barcode: 'x,1', additionalBarcodes: '111,222\n111,,"3,4" , 5' };
  expect(edited({ itemCode: 'A1' }, typed).altBarcodes).toEqual(['x,1', '111', '222', '3,4', '5']);
});

// The order of typing counts. A crate rate of 1/24 gives 24 whether the code or the units come
// first, and units without a box code give no size.
it.each<[string, Partial<ItemFormState>[], size: string]>([
  ['the code after the units', [IN_CRATES, { boxBarcode: '9' }], '24'],
  ['the code before the units', [{ boxBarcode: '9' }, IN_CRATES], '24'],
  ['other units after the code', [IN_CRATES, { boxBarcode: '9' }, { conversionRate: String(1 / 12) }], '12'],
  ['another second unit after the code', [IN_CRATES, { boxBarcode: '9' }, IN_DOZENS], '24'],
  ['another base unit after the code', [IN_CRATES, { boxBarcode: '9' }, { ...IN_DOZENS, unitId: BOX }], '12'],
  ['a yard, which is no box of feet', [{ ...IN_CRATES, conversionRate: '0.9144' }, { boxBarcode: '9' }], ''],
  ['the code of a larger box', [IN_CRATES, { boxBarcode: '9', packQty: '48' }, { boxBarcode: '99' }], '48'],
  ['a second unit that is smaller', [{ secondaryUnitId: PC, conversionRate: '10' }, { boxBarcode: '9' }], ''],
  ['units alone', [IN_CRATES], ''],
])('knows what a box holds from the second unit: %s', (_what, typed, size) => {
  // Each change is laid over the form that the one before it left. A change that has packQty
  // stands for a size typed by hand, so it skips boxChange and nothing is derived from it.
  const form = typed.reduce<ItemFormState>(
    (before, change) => ({ ...before, ...('packQty' in change ? change : boxChange(before, change)) }),
    formForNewItem('product'),
  );
  expect(form.packQty).toBe(size);
});

// What is stored is the typed size, never one worked out from the units: 24 stays 24 beside a rate
// of 1/12. The last case shows that an edit of the name alone keeps a stored 24 too.
it('stores the size of a box as its form shows it', () => {
  const typed = { boxBarcode: '9', packQty: '24' };
  expect(edited({}, typed).packQty).toBe(24);
  const inTwelves = { secondaryUnitId: BOX, conversionRate: String(1 / 12) };
  expect(edited({}, { ...typed, ...inTwelves }).packQty).toBe(24);
  expect(edited({}, { ...typed, ...inTwelves, packQty: '12' }).packQty).toBe(12);
  expect(edited({ packQty: 24, secondaryUnitId: BOX, conversionRate: 1 / 12 }, { name: 'Good soap' }).packQty).toBe(24);
});

describe('a recipe', () => {
  const eggs = (qty: string, unitId: number) => ({ ...EMPTY_BOM_MATERIAL_ROW, rawMaterialId: EGGS, qty, unitId });
  const cost = (label: string) => ({ ...EMPTY_BOM_COST_ROW, label, cost: '5' });

  it('costs the same in either unit of a material', () => {
    // Three pieces at 40 / 12 each and a quarter of a dozen at 40 both cost 10. The cost row
    // counts its 5 without a label, so the total is 25, although such a row isn't stored.
    const rows = [eggs('3', PC), eggs('0.25', DOZEN), cost('')];
    expect([...rows.map(bomLineCost), totalEstimatedCost(rows)]).toEqual([10, 10, 5, 25]);
  });

  it('counts a box of a material as its pack, and offers no unit that nothing converts', () => {
    const soap = { name: 'Soap', unitId: PC, secondaryUnitId: BOX, purchasePrice: 50 };
    // The first soap has a rate, so a box is 12 pieces and two boxes cost 2 × 12 × 50 = 1200. The
    // second has neither a rate nor a link between its units, so only its base unit is offered.
    const items = [
      testItem({ ...soap, id: 5, conversionRate: 1 / 12 }),
      testItem({ ...soap, id: 6, secondaryUnitId: DOZEN }),
    ];
    applyChanges({ items: { put: items } });
    const boxes = { ...EMPTY_BOM_MATERIAL_ROW, rawMaterialId: 5, qty: '2', unitId: BOX };
    expect(bomLineCost(boxes)).toBe(1200);
    expect(bomLinesOf([boxes])).toMatchObject([{ qty: 24, cost: 1200 }]);
    expect([5, 6].map((id) => rawMaterialUnitOptions(id).map((unit) => unit.id))).toEqual([[PC, BOX], [PC]]);
  });

  it('opens with the quantity and the unit that were entered', () => {
    const entered = [eggs('1', PC), eggs('0.25', DOZEN)];
    // Fills in the fields that a stored line has and an input line lacks; the line's own values
    // come last and win. The unit is a dozen on both, so the first row can get its pieces back
    // only from isInSecondUnit.
    const stored = bomLinesOf(entered).map((line) => ({
      ...{ id: 1, label: '', unitId: DOZEN, qty: null, pricePerUnit: null, cost: 0, rawMaterialId: null },
      ...{ isInSecondUnit: false, ...line },
    }));
    // One piece is stored as a twelfth of a dozen. Dividing by the same factor on opening must
    // give exactly 1 again, not a long fraction.
    expect(stored.map(({ qty }) => qty)).toEqual([expect.closeTo(1 / 12), 0.25]);
    expect(stored.map(bomRowFromLine)).toMatchObject(entered.map(({ qty, unitId }) => ({ qty, unitId })));
  });

  it('is stored in base units, without the rows that name nothing', () => {
    // Six pieces become 0.5 dozen, at 40 that is 20. A quantity without a material and a cost with
    // a blank label are dropped, and the label that stays is trimmed.
    expect(
      bomLinesOf([eggs('6', PC), { ...EMPTY_BOM_MATERIAL_ROW, qty: '2' }, cost(' '), cost('Labour ')]),
    ).toMatchObject([
      { rawMaterialId: EGGS, qty: 0.5, pricePerUnit: 40, cost: 20 },
      { label: 'Labour', qty: null, cost: 5 },
    ]);
  });
});

describe('of a figure that another window changed while it was typed over here', () => {
  const opened = testItem({
    ...{ id: 9, name: 'Soap', salePrice: 90, purchasePrice: 8 },
    ...{ mrp: 100, mrpDiscPercent: 10, wholesalePrice: 80, minWholesaleQty: 5 },
  });
  const settings = { ...DEFAULT_ITEM_SETTINGS, mrp: true, wholesalePricing: true };
  const fromMrp = { ...settings, mrpCalcSalePrice: true };
  // Sets a form opened on the old item against the item as another window has stored it since.
  const news = (form: ItemFormState, stored: Partial<ItemRow>, which = settings) =>
    overtakenFigures(form, { ...opened, ...stored }, which);

  // A figure is told only if both sides changed it, and to different values. When the wholesale
  // price and its minimum are both removed, only the price is told, since the minimum wasn't typed
  // over. With the price following the MRP, 200 less 10 per cent is the stored 180, so the MRP
  // alone is told.
  it.each<[typed: Partial<ItemFormState>, stored: Partial<ItemRow>, told: object, which?: typeof settings]>([
    [{ salePrice: '12' }, { salePrice: 50 }, { salePrice: 'Changed to Rs 50' }],
    [{ purchasePrice: '7' }, { purchasePrice: 6 }, { purchasePrice: 'Changed to Rs 6' }],
    [{ wholesalePrice: '70' }, { wholesalePrice: 75 }, { wholesalePrice: 'Changed to Rs 75' }],
    [{ minWholesaleQty: '7' }, { minWholesaleQty: 1200 }, { minWholesaleQty: 'Changed to 1,200' }],
    [{ wholesalePrice: '70' }, { wholesalePrice: null, minWholesaleQty: null }, { wholesalePrice: 'Removed' }],
    [
      { salePrice: '12', purchasePrice: '7' },
      { salePrice: 50, purchasePrice: 6 },
      { purchasePrice: 'Changed to Rs 6', salePrice: 'Changed to Rs 50' },
    ],
    [{ mrp: '300', salePrice: '270' }, { mrp: 200, salePrice: 180 }, { mrp: 'Changed to Rs 200' }, fromMrp],
    // Both changes stay, and the price is worked out from them.
    [{ mrp: '300', salePrice: '270' }, { mrpDiscPercent: 50, salePrice: 50 }, {}, fromMrp],
    // What nobody typed over stays as it is stored, and an equal figure replaces nothing.
    [{}, { salePrice: 50, wholesalePrice: 75 }, {}],
    [{ wholesalePrice: '75' }, { wholesalePrice: 75 }, {}],
  ])('tells once: %o over %o', (typed, stored, told, which) => {
    const form = { ...formOfItem(opened), ...typed };
    const first = news(form, stored, which);
    const said = first?.problems.map(({ field, message }) => [field, message]) ?? [];
    const whole = Object.entries(told).map(([field, text]) => [field, `${text} meanwhile. Save again to keep yours`]);
    // Compares the list in order too: the purchase price comes before the sale price, as in the
    // form's own table of figures.
    expect(said).toEqual(whole);
    // The form now goes on from an item that includes the news, so the same stored figures are no
    // longer new and a second save goes through.
    if (first) expect(news({ ...form, opened: first.opened }, stored, which)).toBeUndefined();
  });

  it('stores the figure of before if that is typed again', () => {
    const form = { ...formOfItem(opened), wholesalePrice: '70' };
    // Without any news the test fails here, and doesn't go on with an undefined item.
    const told = news(form, { wholesalePrice: 75 })?.opened ?? expect.unreachable();
    // The price was 80 on opening and became 75 elsewhere. Measured against the item of the
    // opening, typing 80 again would be no change and 75 would stay, so it is measured against
    // what the user was told.
    expect(itemChangesOf({ ...form, wholesalePrice: '80' }, told, settings)).toEqual({ wholesalePrice: 80 });
  });
});

it('has a bag hold kilos as the latest item does, though one was turned round and linked the two so', () => {
  const [bag, kilo] = [
    { id: 1, full: 'Bag', short: 'Bag' },
    { id: 2, full: 'Kilogram', short: 'Kg' },
  ] as const;
  const putty = (id: number, kilos: number) =>
    testItem({ id, name: 'Putty', unitId: bag.id, secondaryUnitId: kilo.id, conversionRate: kilos });
  // This link is the wrong way round: it says that a kilo holds 20 bags.
  const unitConversions = [{ id: 1, bigUnitId: kilo.id, factor: 20, smallUnitId: bag.id }];
  // Loads fresh books on each call, so no putty is left over from the call before. The answers are
  // whether a bag holds several kilos, and whether a kilo holds several bags.
  const begins = (...items: ItemRow[]) => {
    applyHydration({ ...noBooks(), units: [bag, kilo], unitConversions, items });
    return [holdsSeveral(bag, kilo), holdsSeveral(kilo, bag)];
  };
  // Without items the link decides. With two, the one with the higher id does: its rate of 20
  // makes a bag hold kilos in spite of the link, and its rate of 1/20 says the opposite.
  expect([begins(), begins(putty(1, 1 / 20), putty(2, 20)), begins(putty(1, 20), putty(2, 1 / 20))]).toEqual([
    [false, true],
    [true, false],
    [false, true],
  ]);
});
