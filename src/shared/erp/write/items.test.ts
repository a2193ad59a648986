/*
 * Writes items, prices, codes, lists and stock to a test shop and checks what comes back. The
 * tests go through `shop.write` and then read the item with `readBack` or look into the tables. An
 * edit carries both its changes and what the form opened with, either made up by `edit` or taken
 * from the stored item by `itemEditOf`; the writer needs the two to tell a user's change from one
 * that happened meanwhile. Tests of a refusal often compare `shop.everything()` before and after,
 * to show that nothing was stored in part.
 */
import { describe, expect, it } from 'vitest';
import type { ErpWriteOp } from '../writeOp';
import type { ItemChanges, ItemInput, OpenedItem } from '../../records/items';
import { itemEditOf } from '../../rules/itemEdits';
import { hydrateItems } from '../read/items';
import { BOX, DOZEN, PIECE, EGGS, SOAP, TEA, USER, draftOf, openTestShop, type TestShop } from './testShop';

/**
 * Gives undefined for an item that isn't there, which is why callers add `expect.unreachable()` or
 * a check of their own.
 */
const readBack = async (shop: TestShop, id: number) => (await hydrateItems(shop.exec, [id]))[0];
/**
 * Names the item just created, so it has to be asked before another one is added.
 */
const newest = (shop: TestShop) => shop.number('SELECT max(id) FROM products');
/**
 * Joins each adjusted line to its header, as the quantity and direction are on the line and the
 * user and reference may be on the header. An empty list means that the stock was set without an
 * adjustment.
 */
const adjustments = (shop: TestShop) =>
  shop.rows(
    'SELECT quantity, type, header.note, reason, created_by, reference_no FROM adjustment_items AS line JOIN adjustments AS header ON header.id = adjustment_id',
  );

const [GIFTS, ACME, CRATE] = [903, 908, 907];

/** A shop that has everything that `FULL` names. */
function openGiftShop(): TestShop {
  const shop = openTestShop();
  shop.db.exec(`
    INSERT INTO categories (id, code, name) VALUES (${GIFTS}, 'Gifts', 'Gifts');
    INSERT INTO brands (id, name) VALUES (${ACME}, 'Acme');
    INSERT INTO units (id, code, name) VALUES (${CRATE}, 'crt', 'Crate');
  `);
  return shop;
}

/**
 * `stockWas` is the stock that the form showed when it opened. `edit` moves it from the changes to
 * `opened`.
 */
interface Edit extends ItemChanges {
  stockWas?: OpenedItem['stock'];
}

/**
 * What `edit` claims the form opened with, whatever the item really holds. Tests that depend on
 * the stored codes or prices use `itemEditOf` instead.
 */
const BLANK = {
  ...{ itemCode: '', altBarcodes: [], salePrice: 0, purchasePrice: 0, packQty: null },
  ...{ boxPrice: null, packCost: null, mrp: null, mrpDiscPercent: null },
  ...{ wholesalePrice: null, minWholesaleQty: null },
};

/** An edit that sets the stock, as that of a form which showed none. */
const edit = ({ stockWas = null, ...changes }: Edit) => ({
  changes,
  opened: { ...BLANK, stock: stockWas, batches: [], serials: [] },
});

/**
 * Untidy on purpose: codes with spaces around them, a blank barcode, batch and serial number, a
 * label on a material and a quantity on a cost. The first test shows what becomes of each.
 */
const FULL: ItemInput = {
  name: 'Gift box',
  kind: 'product',
  itemCode: ' GB-1 ',
  barcode: '111',
  categoryId: GIFTS,
  unitId: PIECE,
  saleUnitId: DOZEN,
  purchaseUnitId: BOX,
  secondaryUnitId: CRATE,
  conversionRate: 12,
  brandId: ACME,
  salePrice: 90.5,
  purchasePrice: 70,
  stock: 25,
  pctCode: '99.1',
  modelNumber: 'M',
  size: 'L',
  altBarcodes: ['111', ' 222 ', ' '],
  boxBarcode: '333',
  barcodeSymbology: 'ean13',
  packQty: 10,
  boxPrice: 800,
  packCost: 600,
  mrp: 100,
  mrpDiscPercent: 0,
  isWholesaleEnabled: true,
  wholesalePrice: 80,
  minWholesaleQty: 5,
  expiryDate: '01/02/2027',
  mfgDate: '01/02/2025',
  description: 'Nice',
  custom: { field2: 'two' },
  image: 'pic:1',
  bom: [
    {
      lineType: 'material',
      rawMaterialId: SOAP,
      label: 'ignored',
      qty: 2,
      isInSecondUnit: true,
      pricePerUnit: 10,
      cost: 20,
    },
    { lineType: 'cost', label: 'Wrapping', qty: 9, cost: 5 },
  ],
  batches: [
    { batchNo: ' ', qty: 1 },
    { batchNo: ' B1 ', qty: 15 },
    { batchNo: 'B2', qty: 10 },
  ],
  serials: [{ serialNo: 'S1' }, { serialNo: '' }, { serialNo: 'S2 ' }],
};

describe('items', () => {
  it('reads back what the form said, after creation and after an edit', async () => {
    const shop = openGiftShop();
    await shop.write({ kind: 'createItem', form: FULL });
    const id = newest(shop);
    // What is left once the form is tidied: the item's code is trimmed and read as its barcode,
    // too, while `111` survives only because it is also an extra barcode. Blank list entries are
    // dropped, a material loses its label, a cost loses its quantity, and custom fields that were
    // not given read as empty text.
    const expected = {
      ...FULL,
      id,
      itemCode: 'GB-1',
      barcode: 'GB-1',
      altBarcodes: ['111', '222'],
      custom: { field1: '', field2: 'two', field3: '' },
      bom: [
        {
          lineType: 'material',
          rawMaterialId: SOAP,
          label: '',
          qty: 2,
          isInSecondUnit: true,
          pricePerUnit: 10,
          cost: 20,
        },
        { lineType: 'cost', rawMaterialId: null, label: 'Wrapping', qty: null, pricePerUnit: null, cost: 5 },
      ],
      batches: [
        { batchNo: 'B1', qty: 15 },
        { batchNo: 'B2', qty: 10 },
      ],
      serials: [{ serialNo: 'S1' }, { serialNo: 'S2' }],
    };
    expect(await readBack(shop, id)).toMatchObject(expected);
    // The 25 that an item starts with are its opening stock and need no adjustment.
    expect(adjustments(shop)).toEqual([]);

    // Sets the mark beforehand so that the check after the edit can tell whether an edit touches
    // it.
    shop.db.exec('UPDATE products SET sync = 1');
    // Sends the whole form again, untidy values included, which must neither double the lists nor
    // clash with the item's own codes.
    await shop.write({ kind: 'updateItem', id, ...edit({ ...FULL, stockWas: FULL.stock }) });
    expect(await readBack(shop, id)).toMatchObject(expected);
    expect(shop.rows('SELECT sync, created_by FROM products WHERE id = ?', id)).toEqual([
      { sync: 1, created_by: USER },
    ]);
    // The stock sent equals the stock that the form opened with, so it counts as left alone.
    expect(adjustments(shop)).toEqual([]);

    // Empties fields in each way that a form can: null for numbers, empty text, and empty lists.
    // An empty list clears the stored one, whereas a list that is missing from the changes stays
    // as it is.
    await shop.write({
      kind: 'updateItem',
      ...itemEditOf((await readBack(shop, id)) ?? expect.unreachable(), {
        name: 'Bare',
        mrp: null,
        size: '',
        wholesalePrice: null,
        minWholesaleQty: null,
        barcodeSymbology: '',
        altBarcodes: [],
        bom: [],
        batches: [],
        serials: [],
      }),
    });
    // Wholesale reads as off although the edit never names it, since its price and least quantity
    // are gone. An empty symbology falls back to `code128`.
    expect(await readBack(shop, id)).toMatchObject({
      name: 'Bare',
      mrp: null,
      size: '',
      isWholesaleEnabled: false,
      barcodeSymbology: 'code128',
      altBarcodes: [],
      bom: [],
      batches: [],
      serials: [],
    });
  });

  it('keeps no stock for a service', async () => {
    const shop = openTestShop();
    // The form asks for a stock of 25 all the same, to show that the kind of the item decides.
    await shop.write({ kind: 'createItem', form: { name: 'Repair', kind: 'service', stock: 25 } });
    expect(shop.rows('SELECT quantity, type FROM products WHERE id = ?', newest(shop))).toEqual([
      { quantity: 0, type: 'service' },
    ]);
    // No warehouse row at all, not even one with a quantity of 0.
    expect(shop.rows('SELECT * FROM warehouses_products WHERE product_id = ?', newest(shop))).toEqual([]);
  });

  it('gives items without a code one each, however fast they come', async () => {
    const shop = openTestShop();
    // Each item gets a single batch with its own name, so the join below gives one row for each
    // item and shows that the batch went to the right one.
    for (const name of ['A', 'B', 'C'])
      await shop.write({ kind: 'createItem', form: { name, batches: [{ batchNo: name }] } });
    const codes = shop.rows(
      'SELECT code, batch_no FROM products JOIN product_batches ON product_id = products.id ORDER BY products.id',
    );
    expect(codes).toEqual(
      ['A', 'B', 'C'].map((batch_no) => ({ code: expect.stringMatching(/^ITM-\d{13}$/), batch_no })),
    );
  });

  it('changes single fields of an item and leaves the others', async () => {
    const shop = openTestShop();
    // The whole row is kept for comparison, so a column that changes by accident fails the test.
    const before = shop.rows('SELECT * FROM products WHERE id = ?', TEA)[0];
    await shop.write({ kind: 'setItemPrice', itemId: TEA, price: 21.5 });
    expect(shop.rows('SELECT * FROM products WHERE id = ?', TEA)).toEqual([
      { ...before, price: 21.5, updated_at: expect.any(String) },
    ]);
  });

  // Twelve pieces at 12 cost 144, just the price of the box, so none is stored for it. Twelve at
  // 12.08 cost 144.96, which isn't 145, so the box keeps a price of its own.
  it.each([
    [12, 144, null],
    [12.08, 145, 145],
  ])('at Rs %d a piece and Rs %d a dozen, stores a price for the box only if it needs one', async (price, box, own) => {
    const shop = openTestShop();
    shop.db.exec(`UPDATE products SET pack_quantity = 12 WHERE id = ${SOAP}`);
    await shop.write({ kind: 'setItemPrice', itemId: SOAP, price, boxPrice: box });
    expect(await readBack(shop, SOAP)).toMatchObject({ salePrice: price, boxPrice: own });
  });

  it('keeps the base unit that bills count in, unless the new one only names the same count rightly', async () => {
    const shop = openTestShop();
    // Opens the item anew each time, so that each change starts from the unit stored last.
    const recount = async (id: number, unitId: number) => {
      const opened = await readBack(shop, id);
      if (opened) await shop.write({ kind: 'updateItem', ...itemEditOf(opened, { unitId }) });
    };
    // Nothing was sold yet, so the hundred were boxes all along.
    await recount(SOAP, BOX);
    // Goes back to pieces before the sale, so that the sale counts in Piece and the next change
    // has something to contradict.
    await recount(SOAP, PIECE);
    await shop.post(draftOf('sale-invoices'));
    await expect(recount(SOAP, BOX)).rejects.toThrow(
      'Soap has been bought or sold in Piece, and its stock counts in Piece. Keep Piece as its base unit, and choose Box as its secondary unit.',
    );
    // Another till that knows an item may have sold it.
    await recount(TEA, BOX);
    shop.db.exec(`UPDATE records SET told = version WHERE record_table = 'products' AND key = ${TEA}`);
    // Tea was told to others, but the shop has no other till yet, so its unit may still change.
    // The refusal below needs both.
    await recount(TEA, PIECE);
    shop.db.exec("INSERT INTO app_kv (key, value) VALUES ('sync.hasOtherTills', '1')");
    await expect(recount(TEA, BOX)).rejects.toThrow('Tea may have been bought or sold in Piece on another till, and');
    await recount(SOAP, DOZEN);
    // The stock of 100 less the 5 sold is still 95: the change names the count differently and
    // converts nothing.
    expect([await readBack(shop, SOAP), shop.stock(SOAP)]).toMatchObject([{ unitId: DOZEN }, 95]);
    // The item itself says how many dozens a box holds, also where the same edit takes that out.
    const secondUnit = { secondaryUnitId: BOX, conversionRate: 1 / 2 };
    // At a rate of 1/2, one box holds two dozens.
    await shop.write({ kind: 'updateItem', ...itemEditOf((await readBack(shop, SOAP))!, secondUnit) });
    const boxes = { unitId: BOX, secondaryUnitId: null, conversionRate: null };
    const edit = itemEditOf((await readBack(shop, SOAP))!, boxes);
    await expect(shop.write({ kind: 'updateItem', ...edit })).rejects.toThrow('Soap has been bought or sold in Dozen');
  });

  it('gives the box its price when only that of a piece is changed, as in a list, an import or a bill', async () => {
    const shop = openTestShop();
    // Soap sells at 10 a piece, so twelve would cost 120 and a box at 110 has a discount. The
    // steps below lean on that ratio: the box costs 11 times the piece.
    shop.db.exec(`UPDATE products SET pack_quantity = 12, pack_sale_price = 110, pack_cost = 90 WHERE id = ${SOAP}`);
    const soap = async () => (await readBack(shop, SOAP)) ?? expect.unreachable();
    await shop.write({ kind: 'updateItem', ...itemEditOf(await soap(), { salePrice: 11, purchasePrice: 8 }) });
    // The box keeps its discount.
    expect(await soap()).toMatchObject({ salePrice: 11, boxPrice: 121, packCost: null });
    // The ratio carries on through each kind of write: 11 × 11.5 = 126.5 here, then 11 × 13 = 143
    // and 11 × 15 = 165.
    await shop.write({ kind: 'setItemPrice', itemId: SOAP, price: 11.5 });
    expect(await soap()).toMatchObject({ salePrice: 11.5, boxPrice: 126.5 });
    await shop.write({ kind: 'setItemFigures', items: [{ id: SOAP, salePrice: 13, purchasePrice: 9 }] });
    expect(await soap()).toMatchObject({ salePrice: 13, boxPrice: 143 });
    await shop.write({ kind: 'setItemFigures', items: [{ id: SOAP, salePrice: 15 }] });
    expect(await soap()).toMatchObject({ salePrice: 15, boxPrice: 165 });
    // Twelve pieces at 12.5 cost exactly the 150 that is given for the box, so its own price is
    // dropped and the discount ends.
    await shop.write({ kind: 'setItemPrice', itemId: SOAP, price: 150 / 12, boxPrice: 150 });
    expect(await soap()).toMatchObject({ salePrice: 12.5, boxPrice: null });
  });

  // Starts from a box of 24 that sells at 1100 and costs 910. Half the contents halve both, to 550
  // and 455, and 48 pieces double them. Without a box there are no box prices. At 55 instead of 50
  // a piece, the box sells at 1100 × 55 / 50 = 1210 while its cost stays, and a box price typed in
  // the same edit wins over the computed one.
  it.each([
    [{ packQty: 12 }, { boxPrice: 550, packCost: 455 }],
    [{ packQty: null }, { boxPrice: null, packCost: null }],
    [
      { packQty: null, secondaryUnitId: BOX, conversionRate: 1 / 48 },
      { boxPrice: 2200, packCost: 1820 },
    ],
    [{ salePrice: 55 }, { boxPrice: 1210, packCost: 910 }],
    [
      { salePrice: 55, boxPrice: 1250 },
      { boxPrice: 1250, packCost: 910 },
    ],
  ])('has a price that was typed for a box of 24 go up and down with what is in it: %j', async (changes, own) => {
    const shop = openTestShop();
    const soap = async () => (await readBack(shop, SOAP)) ?? expect.unreachable();
    const edit = async (edited: ItemChanges) => shop.write({ kind: 'updateItem', ...itemEditOf(await soap(), edited) });
    // Both figures are below those of 24 single pieces, 1200 and 960, so the box has a price and a
    // cost of its own to scale.
    await edit({ salePrice: 50, purchasePrice: 40, packQty: 24, boxPrice: 1100, packCost: 910 });
    await edit(changes);
    expect(await soap()).toMatchObject(own);
  });

  it('has the price that was typed for a box again once its pieces cost what they did', async () => {
    const shop = openTestShop();
    const soap = async () => (await readBack(shop, SOAP)) ?? expect.unreachable();
    const edit = async (edited: ItemChanges) => shop.write({ kind: 'updateItem', ...itemEditOf(await soap(), edited) });
    await edit({ salePrice: 50, packQty: 24, boxPrice: 1100.01 });
    // At 33 a piece the box would come to 726.0066. Scaling a rounded 726.01 back to 50 would give
    // 1100.02, a paisa more than was typed, so the way there and back must not add up rounding.
    for (const salePrice of [33, 50]) await edit({ salePrice });
    expect(await soap()).toMatchObject({ salePrice: 50, boxPrice: 1100.01 });
  });

  // Each row has the pieces in a box, the later price of a piece, the price of the box and the
  // piece price that follows from it. 13,800 for 144 makes 95.8333 a piece, kept as 95.83, and 425
  // for 1000 makes 0.425, kept as 0.43. Such a gap comes from rounding and isn't a discount.
  it.each([
    [144, 100, 13_800, 95.83],
    [1000, 0.4, 425, 0.43],
    [300, 0.003, 1.2, 0.004],
  ])(
    'gives a box of %d a price that is only rounded no longer than until its pieces cost %d again',
    async (packQty, price, ofBox, rounded) => {
      const shop = openTestShop();
      const soap = async () => (await readBack(shop, SOAP)) ?? expect.unreachable();
      await shop.write({ kind: 'updateItem', ...itemEditOf(await soap(), { packQty }) });
      await shop.write({ kind: 'setItemPrice', itemId: SOAP, price: rounded, boxPrice: ofBox });
      // Were the rounding gap taken for a discount, it would be scaled with the new price and the
      // box would keep a price of its own. It must read null instead.
      await shop.write({ kind: 'setItemPrice', itemId: SOAP, price });
      expect(await soap()).toMatchObject({ salePrice: price, boxPrice: null });
    },
  );

  // The code on the box has to stand for the same count when the units change. If the box is no
  // longer the second unit, its 24 must live on in `packQty`; if its rate becomes 1/12, the box
  // itself now holds 12.
  it.each([
    ['another second unit', { secondaryUnitId: DOZEN, conversionRate: 1 / 12 }, 24],
    ['no second unit', { secondaryUnitId: null, conversionRate: null }, 24],
    ['another size of its second unit', { conversionRate: 1 / 12 }, 12],
  ])('sells as many by the code on a box of 24 once the item has %s', async (_what, units, size) => {
    const shop = openTestShop();
    const soap = async () => (await readBack(shop, SOAP)) ?? expect.unreachable();
    const edit = async (edited: ItemChanges) => shop.write({ kind: 'updateItem', ...itemEditOf(await soap(), edited) });
    // The second unit comes first, as it says how many pieces the code stored next stands for.
    await edit({ secondaryUnitId: BOX, conversionRate: 1 / 24 });
    await edit({ boxBarcode: '8101' });
    // As earlier versions stored it.
    for (const stored of [24, null]) {
      // Puts the units back as well, because the round before has changed them. The size is stored
      // once as 24 and once as null, where only the conversion rate tells it.
      shop.db.exec(
        `UPDATE products SET pack_quantity = ${stored}, secondary_unit_id = ${BOX}, conversion_rate = 1.0 / 24 WHERE id = ${SOAP}`,
      );
      await edit(units);
      expect((await soap()).packQty).toBe(size);
    }
  });

  it('stores the figures of many items together, or none of them', async () => {
    const shop = openTestShop();
    shop.db.exec(`UPDATE products SET pack_quantity = 12, pack_sale_price = 110 WHERE id = ${SOAP}`);
    // The varying price belongs to the second of three items, so a refusal there would show if the
    // first had already been stored.
    const figures = (salePrice: number): ErpWriteOp => ({
      kind: 'setItemFigures',
      items: [
        { id: SOAP, salePrice: 11, stock: 96, reason: 'Counted' },
        { id: TEA, salePrice, purchasePrice: 15, stock: 100.5 },
        { id: EGGS, salePrice: 6 },
      ],
    });
    const before = shop.everything();
    await expect(shop.write(figures(1e13))).rejects.toThrow('The sale price is too large');
    // Compares the complete books, so neither a price nor a stock adjustment of the other two
    // items may have slipped through.
    expect(shop.everything()).toEqual(before);
    await shop.write(figures(22));
    // Soap's box follows its piece from 110 to 121 in a bulk write, too.
    expect([await readBack(shop, SOAP), await readBack(shop, TEA)]).toMatchObject([
      { salePrice: 11, boxPrice: 121, stock: 96 },
      { salePrice: 22, purchasePrice: 15, stock: 100.5 },
    ]);
    // Hides the helper of the same name, as this test has to know which item each adjustment
    // belongs to.
    const adjustments =
      'SELECT product_id, quantity, type, reason FROM adjustments JOIN adjustment_items ON adjustment_id = adjustments.id';
    // Soap goes from 100 to 96 and Tea from 100 to 100.5. The quantity is stored without a sign
    // and `type` gives the direction. Eggs got a price only and have no adjustment.
    expect(shop.rows(adjustments)).toEqual([
      { product_id: SOAP, quantity: 4, type: 'subtraction', reason: 'Counted' },
      { product_id: TEA, quantity: 0.5, type: 'addition', reason: null },
    ]);
  });

  it('stores no figures over a price that changed since it was shown', async () => {
    const shop = openTestShop();
    // `was` is the price that the user saw. Only Soap carries it here, but a mismatch has to hold
    // back Tea's new cost, too, which comes first in the list.
    const figures = (was: number): ErpWriteOp => ({
      kind: 'setItemFigures',
      items: [
        { id: TEA, purchasePrice: 15 },
        { id: SOAP, salePrice: 12, was: { salePrice: was } },
      ],
    });
    const before = shop.everything();
    await expect(shop.write(figures(9))).rejects.toThrow('Another window has just changed a price');
    expect(shop.everything()).toEqual(before);
    // Soap is stored at 10, so this time the price shown is the current one and both changes go
    // through.
    await shop.write(figures(10));
    expect(await readBack(shop, SOAP)).toMatchObject({ salePrice: 12 });
  });

  it('refuses a taken code and a deleted material, and changes nothing', async () => {
    const shop = openTestShop();
    // Serial numbers of single pieces count as taken codes, too, so Soap gets two of them next to
    // its own code.
    shop.db.exec(`INSERT INTO product_serials (product_id, serial_no) VALUES (${SOAP}, 'IMEI-7'), (${SOAP}, '3567')`);
    const before = shop.everything();
    // Covers four clashes: with another item's code, with a serial number in other letter case,
    // with a serial number typed in other digits, which the message names as 3567, and a new
    // serial number that is another item's code.
    for (const [form, code] of [
      [{ itemCode: 'soap' }, 'soap'],
      [{ itemCode: 'imei-7' }, 'imei-7'],
      [{ itemCode: '۳۵۶۷' }, '3567'],
      [{ serials: [{ serialNo: 'soap' }] }, 'soap'],
    ] as const)
      await expect(
        shop.write({ kind: 'createItem', form: { name: 'New', ...form, serials: [...(form.serials ?? [])] } }),
      ).rejects.toThrow(`“Soap” already has the code ${code}`);
    // An edit is held to the same rule as a new item.
    await expect(
      shop.write({ kind: 'updateItem', id: TEA, ...edit({ name: 'Tea', itemCode: 'soap' }) }),
    ).rejects.toThrow('“Soap” already has the code soap');
    // No item has this id, so the line would point to a material that doesn't exist.
    const bom = [{ lineType: 'material' as const, rawMaterialId: 99999 }];
    await expect(
      shop.write({ kind: 'updateItem', id: TEA, ...edit({ name: 'Tea', itemCode: 'tea', bom }) }),
    ).rejects.toThrow('has been deleted');
    await expect(shop.write({ kind: 'adjustStock', itemId: 99999, delta: 5 })).rejects.toThrow('has been deleted');
    // One comparison after all the refusals is enough, as anything left behind by one of them
    // would still be there.
    expect(shop.everything()).toEqual(before);
  });

  // The codes differ from the carried ones in letter case and outer spaces. É matters: SQLite
  // ignores case for A to Z only, so a search that relied on its NOCASE alone would miss these.
  it.each<[string, ItemChanges]>([
    ['its own', { itemCode: 'Tin-É 1' }],
    ['an extra one', { altBarcodes: ['9', 'TIN-É 1 '] }],
    ['that of its box', { boxBarcode: ' tin-é 1' }],
  ])('refuses %s as a code that finds another item, however that carries it', async (_, codes) => {
    // With the table above this makes nine pairs, as a code can be taken in any of the three
    // places and wanted in any of them. Each pair gets a fresh shop, so no earlier item can cause
    // the refusal.
    for (const carried of [{ itemCode: 'tin-é 1' }, { altBarcodes: ['TIN-É 1'] }, { boxBarcode: 'Tin-É 1' }]) {
      const shop = openTestShop();
      await shop.write({ kind: 'createItem', form: { name: 'Ghee', ...carried } });
      const before = shop.everything();
      // Ignores case, since the message quotes the code as the refused item had it and not as Ghee
      // carries it.
      const refusal = /“Ghee” already has the code .*tin-é 1/i;
      await expect(shop.write({ kind: 'createItem', form: { name: 'Oil', ...codes } })).rejects.toThrow(refusal);
      const tea = (await readBack(shop, TEA)) ?? expect.unreachable();
      // Tea has codes of its own already, so this tests what an edit adds and not just what a new
      // item brings.
      await expect(shop.write({ kind: 'updateItem', ...itemEditOf(tea, codes) })).rejects.toThrow(refusal);
      expect(shop.everything()).toEqual(before);
    }
  });

  it('keeps the ISBN of a book as its barcode has it, however it is carried', async () => {
    for (const carried of ['itemCode', 'barcode', 'boxBarcode', 'altBarcodes'] as const) {
      const shop = openTestShop();
      // Extra barcodes are a list, the other three fields plain text.
      const as = (code: string) => ({ [carried]: carried === 'altBarcodes' ? [code] : code });
      await shop.write({ kind: 'createItem', form: { name: 'Atlas', ...as('978-969-0-10234-5') } });
      // The first ISBN was typed with hyphens and this one comes as scanned. They clash only if
      // the hyphens were dropped before the first was stored.
      const again = shop.write({ kind: 'createItem', form: { name: 'Old atlas', ...as('9789690102345') } });
      await expect(again).rejects.toThrow('“Atlas” already has the code 9789690102345');
    }
  });

  it('lets two items that share a code from before change all else, but not pass the code on', async () => {
    const shop = openTestShop();
    // Written straight into the tables, as the writer would refuse to create such shared codes.
    shop.db.exec(`INSERT INTO product_barcodes (product_id, product_code) VALUES (${SOAP}, '55'), (${TEA}, '55')`);
    // Tea's box now has Soap's own code, in other letter case.
    shop.db.exec(`UPDATE products SET box_barcode = 'SOAP' WHERE id = ${TEA}`);
    const tea = async () => (await readBack(shop, TEA)) ?? expect.unreachable();
    // `55` moves from Tea's extra barcodes to its box. Soap has it as well, but Tea carried it
    // before the edit, so it isn't a new clash.
    await shop.write({
      kind: 'updateItem',
      ...itemEditOf(await tea(), { name: 'Green tea', altBarcodes: ['66'], boxBarcode: '55' }),
    });
    expect(await tea()).toMatchObject({ name: 'Green tea', altBarcodes: ['66'], boxBarcode: '55' });
    // Tea gave up `SOAP` when its box got `55`, so the code is new to it again and is refused.
    const taken = shop.write({ kind: 'updateItem', ...itemEditOf(await tea(), { itemCode: 'soap' }) });
    await expect(taken).rejects.toThrow('“Soap” already has the code soap');
  });

  it('refuses one code for a piece and its box, but lets an item that has it from before change all else', async () => {
    const shop = openTestShop();
    const refusal = 'A single piece has the code';
    // The two codes differ only in letter case, which doesn't make them two codes for a scanner.
    const created = shop.write({ kind: 'createItem', form: { name: 'Oil', itemCode: 'oil-1', boxBarcode: 'OIL-1' } });
    await expect(created).rejects.toThrow(refusal);
    const tea = async () => (await readBack(shop, TEA)) ?? expect.unreachable();
    const { itemCode } = await tea();
    // The box clashes once with the item's own code and once with an extra barcode that arrives in
    // the same edit.
    const edits: ItemChanges[] = [{ boxBarcode: itemCode }, { boxBarcode: '7', altBarcodes: ['7'] }];
    for (const codes of edits) {
      const edited = shop.write({ kind: 'updateItem', ...itemEditOf(await tea(), codes) });
      await expect(edited).rejects.toThrow(refusal);
    }
    // Stores the clash directly, past the check. The edit below passes because it leaves both
    // clashing codes as they were.
    shop.db.exec(`UPDATE products SET box_barcode = code WHERE id = ${TEA}`);
    await shop.write({ kind: 'updateItem', ...itemEditOf(await tea(), { name: 'Green tea', altBarcodes: ['66'] }) });
    expect(await tea()).toMatchObject({ name: 'Green tea', altBarcodes: ['66'], boxBarcode: itemCode });
  });

  it('limits what all lists of an item hold together, but not what is left of one that holds more', async () => {
    const shop = openTestShop();
    const change = async (changes: ItemChanges) => {
      // Reads the item again for each change, so that the edit starts from the lists stored last.
      const [item] = await hydrateItems(shop.exec, [SOAP]);
      await shop.write({ kind: 'updateItem', ...itemEditOf(item ?? expect.unreachable(), changes) });
    };
    const serials = (count: number) => Array.from({ length: count }, (_, i) => ({ serialNo: `S${i}` }));
    const batches = (count: number) => Array.from({ length: count }, (_, i) => ({ batchNo: `B${i}` }));
    await change({ serials: serials(4000) });
    // 4000 serial numbers and 1000 batches make 5000 rows, the most that is allowed, so a single
    // barcode more is refused next.
    await change({ batches: batches(1000) });
    await expect(change({ altBarcodes: ['1'] })).rejects.toThrow('too many for one item');
    // Makes room in the rows, so that the next refusal can come only from the amount of text.
    await change({ batches: [] });
    // 4300 rows are few enough, but 300 batch names of over 900 letters come to more than 270,000,
    // above the limit of 200,000.
    await expect(
      change({ batches: batches(300).map(({ batchNo }) => ({ batchNo: batchNo + 'x'.repeat(900) })) }),
    ).rejects.toThrow('too many for one item');
    // Doubles the 4000 serial numbers to 8000 behind the writer's back, for an item that already
    // holds more than is allowed.
    shop.db.exec(
      `INSERT INTO product_serials (product_id, serial_no) SELECT product_id, 'T' || serial_no FROM product_serials`,
    );
    // A change of price sends no list, and what is already stored may stay above the limit.
    await change({ salePrice: 11 });
    // The list replaces the 8000 stored rows whole. `TS1` and `TS2` are two of the copies, so this
    // removes the others and adds nothing new.
    await change({ serials: serials(4000).concat({ serialNo: 'TS1' }, { serialNo: 'TS2' }) });
    expect(shop.number('SELECT count(*) FROM product_serials')).toBe(4002);
  });

  // An item at sync 0 is recorded without a remote id and with sync 1. One at sync 1 is recorded
  // with sync 0, under its remote id if it has one, such as 42, and otherwise under its own.
  it.each([
    { known: 0, sync: 0, reported: { remote_product_id: null, sync: 1 }, deletion: { del_id: SOAP, sync: 1 } },
    { known: 0, sync: 1, reported: { remote_product_id: SOAP, sync: 0 }, deletion: { del_id: SOAP, sync: 0 } },
    { known: 42, sync: 1, reported: { remote_product_id: 42, sync: 0 }, deletion: { del_id: 42, sync: 0 } },
  ])(
    'deletes an item with all that belongs to it, known to the cloud as $known at sync $sync',
    async ({ known, sync, reported, deletion }) => {
      const shop = openGiftShop();
      // The gift box is made of Soap, so the deletion below meets an item that is still another
      // one's material.
      await shop.write({ kind: 'createItem', form: FULL });
      const box = newest(shop);
      // The gift box has taken the codes in `FULL`, so Soap needs others. The serial numbers can
      // stay the same, as two items may have had the same piece.
      const codes = { itemCode: 'soap', altBarcodes: ['444'], boxBarcode: '555' };
      // Fills each list of Soap, so that the empty tables after the deletion prove something. Its
      // material is Tea, as `FULL` would have Soap made of itself.
      await shop.write({
        kind: 'updateItem',
        id: SOAP,
        ...edit({ ...FULL, ...codes, name: 'Soap', bom: [{ lineType: 'material', rawMaterialId: TEA }] }),
      });
      // A `known` of 0 is stored as null, for an item without a remote id.
      shop.db.prepare('UPDATE products SET sync = ?, remote_id = ? WHERE id = ?').run(sync, known || null, SOAP);
      await shop.write({ kind: 'deleteItem', id: SOAP });
      for (const table of [
        'warehouses_products',
        'product_barcodes',
        'product_bom_items',
        'product_batches',
        'product_serials',
      ])
        expect(shop.number(`SELECT count(*) FROM ${table} WHERE product_id = ?`, SOAP)).toBe(0);
      // The gift box keeps its line and the cost of 20, and only loses the link to the deleted
      // material.
      expect((await readBack(shop, box))?.bom[0]).toMatchObject({ rawMaterialId: null, cost: 20 });
      expect(shop.rows('SELECT product_id, remote_product_id, sync FROM product_deletes')).toEqual([
        { product_id: SOAP, ...reported },
      ]);
      expect(shop.rows('SELECT type, del_id, sync FROM deleted_tavo')).toEqual([{ type: 2, ...deletion }]);
    },
  );
});

describe('stock', () => {
  // The form opened at a stock of 100; by the time it is saved, 2 have been sold.
  it.each<[string, Edit, number]>([
    ['stays when the user left it alone', { stock: 100, stockWas: 100 }, 98],
    ['is what the user counted', { stock: 110, stockWas: 100 }, 110],
    ['is set by a form that showed none, as of a service', { stock: 7, stockWas: null }, 7],
  ])('%s', async (_, form, left) => {
    const shop = openTestShop();
    // Changes only the stock in the warehouse, as if sales had been made after the form opened.
    // The quantity in `products` must agree with it again after the edit.
    shop.db.prepare('UPDATE warehouses_products SET quantity = 98 WHERE product_id = ?').run(SOAP);
    await shop.write({ kind: 'updateItem', id: SOAP, ...edit({ name: 'Soap', itemCode: 'soap', ...form }) });
    // A stock equal to `stockWas` was not touched by the user, so the 98 stand. A different one,
    // or a form that showed none, sets the stock to what it says.
    expect(shop.stock(SOAP)).toBe(left);
    expect(shop.number('SELECT quantity FROM products WHERE id = ?', SOAP)).toBe(left);
    // The adjustment counts from the stock at the time of saving, not from what the form showed:
    // 110 is an addition of 12 to 98, and 7 a subtraction of 91.
    const record = {
      quantity: Math.abs(left - 98),
      type: left > 98 ? 'addition' : 'subtraction',
      note: 'Stock updated via item edit',
      reason: null,
    };
    expect(adjustments(shop)).toMatchObject(left === 98 ? [] : [record]);
  });

  it('keeps a sale that was made while the item’s name was being edited', async () => {
    const shop = openTestShop();
    // Read before the sale, so it still has a stock of 100 when the edit is made from it.
    const opened = await readBack(shop, SOAP);
    if (!opened) throw new Error('There is no soap');
    await shop.post(draftOf('sale-invoices'));
    // @ts-expect-error An item by itself doesn't say what its edit started from.
    const unsafe = shop.write({ kind: 'updateItem', id: SOAP, changes: { ...opened, name: 'Good soap' } });
    // Without the opened item the writer couldn't tell a stale stock from a counted one, so it
    // refuses instead of putting the 5 sold back.
    await expect(unsafe).rejects.toThrow('The item that the form opened with');
    await shop.write({ kind: 'updateItem', ...itemEditOf(opened, { name: 'Good soap' }) });
    // Both changes hold: the new name, and the 95 that the sale left.
    expect(await readBack(shop, SOAP)).toMatchObject({ name: 'Good soap', stock: 95 });
  });

  it('appears in the warehouse when an edit gives it to an item without any', async () => {
    const shop = openTestShop();
    // Without this row there is nothing for an update to change, so the edit has to add one.
    shop.db.prepare('DELETE FROM warehouses_products WHERE product_id = ?').run(SOAP);
    await shop.write({ kind: 'updateItem', id: SOAP, ...edit({ name: 'Soap', stock: 5 }) });
    expect(shop.stock(SOAP)).toBe(5);
    // An item without a warehouse row counts as having 0, so all 5 are an addition.
    expect(adjustments(shop)).toMatchObject([{ quantity: 5, type: 'addition' }]);
  });

  it('is not adjusted by what fractions left behind', async () => {
    const shop = openTestShop();
    // In floating point 0.1 + 0.2 is slightly more than 0.3. The form sends the plain 0.3, and so
    // small a difference must not look like a count by the user.
    shop.db.prepare('UPDATE warehouses_products SET quantity = 0.1 + 0.2 WHERE product_id = ?').run(SOAP);
    await shop.write({ kind: 'updateItem', id: SOAP, ...edit({ name: 'Soap', stock: 0.3, stockWas: 0.1 + 0.2 }) });
    expect(adjustments(shop)).toEqual([]);
  });

  it('is adjusted by hand with a reason', async () => {
    const shop = openTestShop();
    // Gives both places that hold the quantity the same start, as the adjustment is checked in
    // both.
    shop.db.prepare('UPDATE products SET quantity = 100 WHERE id = ?').run(SOAP);
    // Takes 4 more than there are. The stock may fall below zero and isn't stopped at 0.
    await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: -104, reason: 'Broken' });
    // An adjustment by 0 is accepted but leaves no record: the list below has only the first one.
    await shop.write({ kind: 'adjustStock', itemId: SOAP, delta: 0 });
    expect([shop.stock(SOAP), shop.number('SELECT quantity FROM products WHERE id = ?', SOAP)]).toEqual([-4, -4]);
    expect(adjustments(shop)).toEqual([
      {
        quantity: 104,
        type: 'subtraction',
        note: 'Stock adjustment',
        reason: 'Broken',
        created_by: USER,
        reference_no: expect.stringMatching(/^ADJ-\d{13}$/),
      },
    ]);
  });
});
