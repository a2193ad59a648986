/*
 * Tests that two edits made from the same earlier state of a record are merged when stored, so
 * that neither undoes the other. For an item, the row is read once and both edits are built from
 * it with `itemEditOf`, so the second is already out of date when it is written. Parties and
 * smaller records send only the changed fields, without the row they were opened with. Each test
 * writes through the shop to its database, then reads the record back and compares it. The shop is
 * opened anew before each test, so no edit carries over to the next.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { ItemChanges, ItemInput, ItemRow } from '../../records/items';
import { PARTY_FIELD_NAMES, eachPartyText, type PartyRow } from '../../records/parties';
import { itemEditOf } from '../../rules/itemEdits';
import { hydrateItems } from '../read/items';
import { hydrateParties } from '../read/masterData';
import type { ErpWriteOp } from '../writeOp';
import { BANK, BOX, CUSTOMER, DOZEN, EGGS, PIECE, RENT, SOAP, TEA, openTestShop, type TestShop } from './testShop';

// Two windows have the same record open. Each saves what its user changed, and both changes stand.

let shop: TestShop;
// The categories and brands must exist before an item is written, because `FIRST` and `SECOND`
// refer to both by id.
beforeEach(() => {
  shop = openTestShop();
  shop.db.exec(`
    INSERT INTO categories (id, code, name) VALUES (901, 'Food', 'Food'), (902, 'Care', 'Care');
    INSERT INTO brands (id, name) VALUES (901, 'Lux'), (902, 'Dove');
  `);
});

/**
 * Reads from the database on each call, so a row kept from an earlier call stays as it was then. A
 * missing row fails the test here instead of passing `undefined` on.
 */
const item = async (): Promise<ItemRow> => (await hydrateItems(shop.exec, [SOAP]))[0] ?? expect.unreachable();
const party = async (): Promise<PartyRow> => (await hydrateParties(shop.exec, [CUSTOMER]))[0] ?? expect.unreachable();

/**
 * The state that both windows open. `Required` makes a new input field a type error until it gets
 * a value here, and the same holds for `SECOND`, whose keys decide which fields are tested.
 */
const FIRST: Required<ItemInput> = {
  name: 'Soap',
  kind: 'product',
  itemCode: 'S-1',
  barcode: 'S-1',
  categoryId: 901,
  brandId: 901,
  unitId: PIECE,
  saleUnitId: PIECE,
  purchaseUnitId: BOX,
  secondaryUnitId: BOX,
  conversionRate: 0.5,
  salePrice: 10,
  purchasePrice: 8,
  stock: 100,
  pctCode: '1',
  modelNumber: 'M1',
  size: 'S',
  altBarcodes: ['11'],
  boxBarcode: '111',
  barcodeSymbology: 'ean13',
  packQty: 12,
  boxPrice: 110,
  packCost: 90,
  mrp: 12,
  mrpDiscPercent: 5,
  isWholesaleEnabled: true,
  wholesalePrice: 9,
  minWholesaleQty: 6,
  expiryDate: '2027-01-01',
  mfgDate: '2025-01-01',
  description: 'White',
  custom: { field1: 'a', field2: 'b', field3: 'c' },
  image: 'one.png',
  bom: [{ lineType: 'material', rawMaterialId: TEA, label: '', qty: 1, pricePerUnit: 2, cost: 2 }],
  batches: [{ batchNo: 'B1', qty: 60 }],
  serials: [{ serialNo: 'N1' }],
};

/**
 * Each value differs from the one in `FIRST`, since a change that got lost would otherwise go
 * unnoticed. Many are null, empty or zero, to show that clearing a field counts as a change too
 * and isn't taken for a field left alone.
 */
const SECOND: Required<ItemInput> = {
  name: 'Good soap',
  kind: 'service',
  itemCode: 'S-2',
  barcode: 'S-2',
  categoryId: 902,
  brandId: null,
  unitId: DOZEN,
  saleUnitId: DOZEN,
  purchaseUnitId: DOZEN,
  secondaryUnitId: null,
  conversionRate: null,
  salePrice: 11,
  purchasePrice: 0,
  stock: 107,
  pctCode: '',
  modelNumber: 'M2',
  size: '',
  altBarcodes: [],
  boxBarcode: '222',
  barcodeSymbology: 'code39',
  packQty: null,
  boxPrice: null,
  packCost: 95,
  mrp: null,
  mrpDiscPercent: null,
  isWholesaleEnabled: false,
  wholesalePrice: 8,
  minWholesaleQty: 7,
  expiryDate: null,
  mfgDate: '2026-01-01',
  description: '',
  custom: { field2: '' },
  image: null,
  bom: [
    {
      ...{ lineType: 'material', rawMaterialId: EGGS, label: '', qty: 3, unitId: PIECE, isInSecondUnit: false },
      ...{ pricePerUnit: 1, cost: 3 },
    },
  ],
  batches: [{ batchNo: 'B1', qty: 65 }],
  serials: [],
};

/** Other fields that follow from a change. */
const FOLLOWS: Partial<Record<string, Partial<ItemRow>>> = {
  kind: { stock: null },
  salePrice: { boxPrice: 121 },
  purchasePrice: { packCost: null },
  // The second unit holds two.
  packQty: { boxPrice: 18.3333333333, packCost: 15 },
  itemCode: { barcode: 'S-2' },
  // An item is stored under its item code, and only without one under its barcode.
  barcode: { barcode: 'S-1' },
};

/** With these a new price is worked out, or a new one for the box, so another window's price doesn't just stay. */
const PRICED: readonly string[] = ['salePrice', 'packQty', 'mrpDiscPercent'];

/** Without the ids of lines, which are stored anew. */
const said = (row: ItemRow): object =>
  JSON.parse(JSON.stringify(row, (key, value: unknown) => (key === 'id' ? undefined : value))) as object;

describe('of an item', () => {
  // Runs after the outer `beforeEach`, which it needs for the shop and the categories. It writes
  // `FIRST` over the soap that the shop starts with.
  beforeEach(async () => shop.write({ kind: 'updateItem', ...itemEditOf(await item(), FIRST) }));

  it.each(Object.keys(SECOND) as (keyof ItemInput)[])('changes %s alone', async (field) => {
    // Read once, before either write. Reading it again between the two would give the second
    // window the first one's change, and nothing would be left to merge.
    const opened = await item();
    // The other window's change must not itself affect the field under test. A box price of 175 is
    // deliberately not in step with the price: going from 10 to 15 would scale 110 to 165, so 175
    // shows that the typed figure stays.
    const elsewhere = PRICED.includes(field) ? { name: 'Best soap' } : { salePrice: 15, boxPrice: 175 };
    await shop.write({ kind: 'updateItem', ...itemEditOf(opened, elsewhere) });
    await shop.write({ kind: 'updateItem', ...itemEditOf(opened, { [field]: SECOND[field] }) });
    // Custom fields merge one by one: `SECOND` names only `field2`, so `field1` and `field3` are
    // expected to keep their values.
    const changed = field === 'custom' ? { custom: { ...opened.custom, field2: '' } } : { [field]: SECOND[field] };
    // `FOLLOWS` comes last because it can overrule the change itself, as it does for `barcode`.
    // For `salePrice`, the box goes with the price from 10 to 11, so 110 becomes 121. For
    // `packQty`, the rate of 0.5 leaves a pack of 2 instead of 12, so 110 becomes 18.33 and the
    // cost of 90 becomes 15.
    expect(said(await item())).toEqual(said({ ...opened, ...elsewhere, ...changed, ...FOLLOWS[field] }));
  });

  const serials = (...numbers: string[]) => numbers.map((serialNo) => ({ serialNo }));
  // A rate of 1/12 makes a box of 12 pieces. `packQty` is null, so the size of the pack comes from
  // the rate alone.
  const PACKED = { secondaryUnitId: BOX, purchaseUnitId: BOX, conversionRate: 1 / 12, packQty: null };
  const SINGLE = { secondaryUnitId: null, purchaseUnitId: PIECE, conversionRate: null, packQty: null };
  const IN_DOZENS = { unitId: DOZEN, saleUnitId: DOZEN };
  // The box costs 110 where 12 single pieces would cost 120, so a result shows whether the box's
  // own price was scaled or worked out anew from the piece. With 24 to the box and a price of 12,
  // it is 110 × 2 × 1.2 = 264.
  const BOXED = { ...PACKED, boxBarcode: '', salePrice: 10, purchasePrice: 8, boxPrice: 110, packCost: null };

  // `was` is stored first, `first` and `second` are the two windows' changes to it, and `result`
  // is what must be there at the end. In the MRP case, 200 less 50 percent gives 100, a price that
  // neither window sent, and the box goes from 900 to 1000 in step with 90 to 100. In the serial
  // number case, N1 and N2 each go because one window dropped them, and N3, added by both, is
  // there once.
  it.each<[name: string, was: ItemChanges, first: ItemChanges, second: ItemChanges, result: ItemChanges]>([
    [
      'the price of a box fits the pack that comes back with a unit',
      BOXED,
      { conversionRate: 1 / 24 },
      IN_DOZENS,
      { ...BOXED, ...IN_DOZENS },
    ],
    [
      'the price of a box fits the pack of one window and the price of the other',
      BOXED,
      { conversionRate: 1 / 24 },
      { salePrice: 12 },
      { conversionRate: 1 / 24, salePrice: 12, boxPrice: 264 },
    ],
    [
      'the price fits the MRP of one window and the discount of the other',
      { ...BOXED, mrp: 100, mrpDiscPercent: 10, salePrice: 90, boxPrice: 900 },
      { mrpDiscPercent: 50, salePrice: 50 },
      { mrp: 200, salePrice: 180 },
      { mrp: 200, mrpDiscPercent: 50, salePrice: 100, boxPrice: 1000 },
    ],
    [
      'a price that was typed holds against a new MRP',
      { mrp: 100, mrpDiscPercent: 10, salePrice: 90 },
      { mrp: 200, salePrice: 180 },
      { salePrice: 95 },
      { mrp: 200, salePrice: 95 },
    ],
    [
      'both units and their rate are those of one window',
      { ...SINGLE, boxBarcode: '', boxPrice: null, packCost: null },
      PACKED,
      { ...IN_DOZENS, purchaseUnitId: DOZEN },
      { ...SINGLE, ...IN_DOZENS, purchaseUnitId: DOZEN },
    ],
    [
      'a wholesale price has its minimum',
      { wholesalePrice: 9, minWholesaleQty: 5 },
      { wholesalePrice: null, minWholesaleQty: null, isWholesaleEnabled: false },
      { minWholesaleQty: 7 },
      { wholesalePrice: 9, minWholesaleQty: 7, isWholesaleEnabled: true },
    ],
    [
      'the wholesale price of one window has the minimum of the other',
      { wholesalePrice: 9, minWholesaleQty: 5 },
      { wholesalePrice: 8 },
      { minWholesaleQty: 7 },
      { wholesalePrice: 8, minWholesaleQty: 7, isWholesaleEnabled: true },
    ],
    [
      'a code that one window added finds the item that the other gave a new one',
      { altBarcodes: ['11', '33'] },
      { barcode: '222', altBarcodes: ['222', '11'] },
      { itemCode: 'Z9', altBarcodes: ['S-1', '11', '33'] },
      { itemCode: 'Z9', altBarcodes: ['S-1', '11', '222'] },
    ],
    [
      'both new codes find the item',
      { altBarcodes: [] },
      { itemCode: 'Y1', altBarcodes: ['S-1'] },
      { itemCode: 'Z9', barcode: 'Z9' },
      { itemCode: 'Z9', altBarcodes: ['Y1'] },
    ],
    [
      'each window adds and removes serial numbers',
      { serials: serials('N1', 'N2') },
      { serials: serials('N1', 'N3') },
      { serials: serials('N2', ' N4 ', 'N3') },
      { serials: serials('N4', 'N3') },
    ],
  ])('fits together: %s', async (_, was, first, second, result) => {
    await shop.write({ kind: 'updateItem', ...itemEditOf(await item(), was) });
    // Both edits start from this row, not from `was`, because storing can add to what was given.
    const opened = await item();
    await shop.write({ kind: 'updateItem', ...itemEditOf(opened, first) });
    await shop.write({ kind: 'updateItem', ...itemEditOf(opened, second) });
    // Only the fields that `result` names are compared, but a list among them must match in length
    // and order. So a code or serial number that should be gone fails the test if it is still
    // there.
    expect(await item()).toMatchObject(result);
  });

  it('stays a service without stock, and keeps its name', async () => {
    // The row still says product in every later write of this test, so the stock of 150 comes from
    // a window that doesn't know of the change to a service.
    const opened = await item();
    const write = (changes: ItemChanges) => shop.write({ kind: 'updateItem', ...itemEditOf(opened, changes) });
    await write({ kind: 'service' });
    await write({ stock: 150 });
    expect(await item()).toMatchObject({ kind: 'service', stock: null });
    // Looks at the stored quantity as well, since the null in the row doesn't tell what the table
    // holds.
    expect(shop.number('SELECT quantity FROM products WHERE id = ?', SOAP)).toBe(0);
    // A name of blanks only is refused with an error, not skipped as if it were unchanged.
    await expect(write({ name: ' ' })).rejects.toThrow('Enter the item’s name');
  });
});

describe('of a party', () => {
  // Every text field gets a value with its own name in it, so a value that lands in the wrong
  // field shows up. The opening balance is a number and is set apart.
  const first = { ...eachPartyText((field) => `First ${field}`), openingBalance: 5 };
  const PARTY = { ...eachPartyText((field) => `New ${field}`), email: '', openingBalance: -20 };

  it.each(PARTY_FIELD_NAMES)('changes %s alone', async (field) => {
    await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: first });
    const opened = await party();
    // The other window changes the phone, except when the phone is the field under test. Both
    // changes would then hit the same field, and the later one would simply win.
    const elsewhere = field === 'phone' ? { name: 'Asif Ali' } : { phone: '2' };
    await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: elsewhere });
    await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: { [field]: PARTY[field] } });
    // The customer has no documents, so the balance equals the opening balance and moves with it,
    // here from 5 to -20.
    expect(await party()).toEqual({
      ...opened,
      ...elsewhere,
      [field]: PARTY[field],
      ...(field === 'openingBalance' && { balance: PARTY.openingBalance }),
    });
  });
});

describe('of a smaller record', () => {
  // `as const` keeps `kind` a literal type, without which the spread objects below would not fit
  // `ErpWriteOp`.
  const bank = { kind: 'updateBankAccount', id: BANK } as const;
  const unit = { kind: 'updateUnit', id: BOX } as const;
  const expense = { kind: 'updateExpense', id: 1 } as const;

  // Each edit carries one field, and the query reads what all of them together must leave. The
  // bank shows 6800: the new opening of 7000 less the expense of 200. Raising the expense to 300
  // must also bring the bank entries to -300, not add a second payment beside the first.
  it.each<[string, ErpWriteOp[], string, object]>([
    [
      'a bank account',
      [
        { ...bank, changes: { opening: 7000 } },
        { ...bank, changes: { name: 'Habib' } },
        { ...bank, changes: { accountNo: '9' } },
      ],
      `SELECT a_title, a_account, a_balance FROM accounts WHERE a_id = ${BANK}`,
      { a_title: 'Habib', a_account: '9', a_balance: 6800 },
    ],
    [
      'a unit',
      [
        { ...unit, changes: { full: 'Carton' } },
        { ...unit, changes: { short: 'ct' } },
      ],
      `SELECT name, code FROM units WHERE id = ${BOX}`,
      { name: 'Carton', code: 'ct' },
    ],
    [
      'an expense',
      [
        { ...expense, changes: { total: 300 } },
        { ...expense, changes: { item: 'Rent of May' } },
        { ...expense, changes: { date: '06/05/2025' } },
        { ...expense, changes: { categoryId: 901 } },
      ],
      `SELECT amount, note, date, category_id, (SELECT total(price) FROM bank_go WHERE a_id = ${BANK}) AS paid FROM expenses`,
      { amount: 300, note: 'Rent of May', date: '2025-05-06', category_id: 901, paid: -300 },
    ],
  ])('changes each field of %s alone', async (_, edits, sql, stored) => {
    shop.db.exec("INSERT INTO expense_categories (id, code, name) VALUES (901, 'Tea', 'Tea')");
    const form = { categoryId: RENT, date: '05/05/2025', item: 'Rent', total: 200 };
    // Made for all three cases, not just for the expense: it is also the 200 that the bank
    // account's balance has to keep after its opening changes.
    await shop.write({ kind: 'createExpense', form: { ...form, paymentMethod: 'bank', bankAccountId: BANK } });
    // One after the other, so that a later edit has the chance to overwrite what an earlier one
    // stored.
    for (const edit of edits) await shop.write(edit);
    expect(shop.rows(sql)).toEqual([stored]);
  });
});

it('writes nothing when nothing was changed, and so sends nothing to the cloud', async () => {
  // Takes in every table, so a row added or touched beside the record itself would show as well.
  const before = shop.everything();
  await shop.write({ kind: 'updateItem', ...itemEditOf(await item(), {}) });
  // A key that is present but undefined counts as unchanged and must not clear the phone.
  await shop.write({ kind: 'updateParty', id: CUSTOMER, changes: { phone: undefined } });
  await shop.write({ kind: 'updateBankAccount', id: BANK, changes: {} });
  await shop.write({ kind: 'updateUnit', id: BOX, changes: {} });
  expect(shop.everything()).toEqual(before);
});
