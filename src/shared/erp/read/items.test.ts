/*
 * Checks how stored rows of products, and of the tables that hang on them, are read as items, and
 * how the lines of stock adjustments are read. Each test opens rows of its own, stores only the
 * columns that matter to it and compares what the reader returns. Items come straight from
 * `hydrateItems`; adjustments are taken from the whole snapshot of `hydrateAll`, so their order in
 * the finished list is checked too.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { hydrateItems } from './items';
import { hydrateAll } from './testSnapshot';
import { openTestRows } from './testRows';

it.each([
  [{ type: 'Service' }, { kind: 'service', stock: null }],
  [
    { type: 'standard', quantity: 4 },
    { kind: 'product', stock: 12 },
  ],
  [
    { image: 'no_image.png', barcode_symbology: '' },
    { image: null, barcodeSymbology: 'code128' },
  ],
  [
    { image: 'img:a.png', code: '123' },
    { image: 'img:a.png', barcode: '123', itemCode: '123' },
  ],
  [
    { is_wholesale_enabled: 2, wholesale_price: null, mrp: 0 },
    { isWholesaleEnabled: false, wholesalePrice: null, mrp: 0 },
  ],
  [
    { is_wholesale_enabled: 1, expiry_date: '2025-01-01', cf2: 'red' },
    { isWholesaleEnabled: true, expiryDate: '2025-01-01', custom: { field1: '', field2: 'red', field3: '' } },
  ],
])('reads an item %o', async (row, expected) => {
  const { exec, store } = openTestRows();
  store('products', { id: 1, ...row });
  // These two rows make the stock 12, which the standard item must show instead of its own 4. The
  // service must show null in spite of them.
  store(
    'warehouses_products',
    { product_id: 1, warehouse_id: 1, quantity: 5 },
    { product_id: 1, warehouse_id: 2, quantity: 7 },
  );
  expect(await hydrateItems(exec)).toMatchObject([expected]);
});

// A warehouse row counts by being there, not by its amount: item 2 has one with 0 and so shows 0,
// while item 1 has none and keeps its 4.
it('takes the stock stored with an item only while no warehouse has it', async () => {
  const { exec, store } = openTestRows();
  store('products', { id: 1, quantity: 4 }, { id: 2, quantity: 4 });
  store('warehouses_products', { product_id: 2, quantity: 0 });
  expect((await hydrateItems(exec)).map((item) => item.stock)).toEqual([4, 0]);
});

it('reads stock without what its fractions left behind', async () => {
  const { exec, store } = openTestRows();
  // Tenths have no exact binary form, so 499 steps down from 50 end near 0.1 and 500 near 0, each
  // with a small residue. The twelfth below must come through unchanged, which rules out rounding
  // to a few decimals.
  const soldByTenths = (times: number) => Array.from({ length: times }).reduce((stock: number) => stock - 0.1, 50);
  store(
    'products',
    { id: 1, quantity: soldByTenths(499) },
    { id: 2, quantity: soldByTenths(500) },
    { id: 3, quantity: 1 / 12 },
  );
  expect((await hydrateItems(exec)).map((item) => item.stock)).toEqual([0.1, 0, 1 / 12]);
});

it('gathers barcodes, materials, batches and serial numbers in their order', async () => {
  const { exec, store } = openTestRows();
  store('products', { id: 1 }, { id: 2, unit: 6 });
  store(
    'product_barcodes',
    { product_id: 1, product_code: 'b' },
    { product_id: 1, product_code: null },
    { product_id: 1, product_code: 'a' },
  );
  // The ids run against `sort_order`, so the expected 3, 2, 1 proves which of them decides. Row 1
  // is expected as a material although its type says `Cost`, and without a unit, as no product 99
  // is stored; row 3 gets unit 6 from product 2.
  store(
    'product_bom_items',
    { id: 1, product_id: 1, line_type: 'Cost', raw_material_id: 99, sort_order: 2 },
    { id: 2, product_id: 1, line_type: 'cost', label: 'Labour', cost: 5, sort_order: 1 },
    { id: 3, product_id: 1, line_type: 'material', raw_material_id: 2, qty: 3, sort_order: 0 },
  );
  store(
    'product_batches',
    { id: 2, product_id: 1, batch_no: 'B2', qty: 1 },
    { id: 1, product_id: 1, batch_no: 'B1', qty: 2 },
  );
  store(
    'product_serials',
    { id: 1, product_id: 1, serial_no: 'S1', sort_order: 1 },
    { id: 2, product_id: 1, serial_no: 'S2', sort_order: 0 },
  );
  const [item] = await hydrateItems(exec);
  expect(item).toMatchObject({
    altBarcodes: ['b', 'a'],
    bom: [
      { id: 3, lineType: 'material', rawMaterialId: 2, qty: 3, unitId: 6 },
      { id: 2, lineType: 'cost', label: 'Labour', cost: 5, rawMaterialId: null, unitId: null },
      { id: 1, lineType: 'material', rawMaterialId: 99, unitId: null },
    ],
    batches: [
      { id: 1, batchNo: 'B1', qty: 2 },
      { id: 2, batchNo: 'B2', qty: 1 },
    ],
    serials: [
      { id: 2, serialNo: 'S2' },
      { id: 1, serialNo: 'S1' },
    ],
  });
});

it('shows each line of an adjustment, also when its header is gone', async () => {
  const { exec, store } = openTestRows();
  store('adjustments', { id: 5, date: '2024-03-07', reference_no: 'ADJ-5', reason: 'broken', note: 'Stock adjusted' });
  store(
    'adjustment_items',
    { id: 1, adjustment_id: 5, product_id: 8, quantity: 2, type: 'subtraction', warehouse_id: 1 },
    { id: 2, adjustment_id: 6, type: 'addition' },
  );
  expect((await hydrateAll(exec)).adjustments).toMatchObject([
    { id: 2, adjustmentId: 6, date: '', referenceNo: '', reason: '', note: '' },
    {
      id: 1,
      adjustmentId: 5,
      itemId: 8,
      date: '07/03/2024',
      qty: 2,
      type: 'subtraction',
      warehouseId: 1,
      referenceNo: 'ADJ-5',
      reason: 'broken',
      note: 'Stock adjusted',
    },
  ]);
});

it('shows an adjustment of the small hours on the day that it was in the shop', async () => {
  // Karachi is five hours ahead of UTC, so 21:30 on 6 March is 02:30 on 7 March there.
  vi.stubEnv('TZ', 'Asia/Karachi');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { exec, store } = openTestRows();
  store('adjustments', { id: 5, date: '2024-03-06T21:30:00.000Z' });
  store('adjustment_items', { id: 1, adjustment_id: 5 });
  expect((await hydrateAll(exec)).adjustments).toMatchObject([{ date: '07/03/2024' }]);
});

// Each sale is written as its day and its status, and ids follow the order of the list. Counting
// sales against returns would not be enough: in the fifth case they cancel out, yet the piece is
// sold, and in the last two sales face one return, yet it is not. Nor does the highest id decide:
// in the third case the completed sale has it, and the piece still counts as returned.
it.each([
  ['was sold', ['1 completed'], true],
  ['is on an offer', ['1 performa_invoice'], false],
  ['came back on the same day', ['1 returned', '1 completed'], false],
  ['was exchanged for itself later', ['1 completed', '2 completed', '2 returned'], true],
  ['was sold again after a return whose sale is gone', ['1 returned', '2 completed'], true],
  ['came back twice, once without a look at its number', ['1 completed', '2 completed', '3 returned'], false],
])('tells whether a customer has a piece that %s', async (_what, sales, isSold) => {
  const { exec, store } = openTestRows();
  store('products', { id: 1 });
  store('product_serials', { product_id: 1, serial_no: 'S1' });
  for (const [place, sale] of sales.entries()) {
    const [day, sale_status = ''] = sale.split(' ');
    store('sales', { id: place + 1, date: `2026-12-0${day}`, sale_status });
    store('sale_items', { sale_id: place + 1, product_id: 1, serial_no: 'S1' });
  }
  expect((await hydrateItems(exec))[0]?.serials).toMatchObject([{ isSold }]);
});
