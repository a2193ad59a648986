/*
 * Sells, buys, returns and corrects one item in each of its units, checking the price shown, the
 * reprinted line and the stock moved. Each test builds a shop from an entry in SHOPS and runs that
 * entry's sold rows on it one after another, so stock is compared with a reading taken just before
 * each row. Saved documents are read back from the shared books, which is why every save is
 * awaited first. The last two tests resize or rename units around a sale and its correction, and
 * expect the stored line to keep its own terms.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { DOC_CONFIG, UNITS, txnsByKind } from '#data/books';
import { resetSettings } from '#data/settings/settingsStore';
import { getItemUnits } from '#forms/bill';
import { receiptOf } from '#forms/bill/receipt';
import { openEditor } from '#forms/document/core/testEditor';
import { reprintOf } from '#forms/storedDocuments/reprint';
import { CUSTOMER, SOAP, SUPPLIER } from '#shared/erp/write/testShop';
import type { DocKey, StoredDoc } from '#shared/records/documents';
import { costOf } from '#shared/rules/amounts';
import { itemEditOf } from '#shared/rules/itemEdits';
import { openTill } from './testTill';

vi.mock('#kit/toasts/notify', () => ({ notify: () => {} }));
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
// Settings are shared by the tests, so they are reset before each one. A reset that fails is
// ignored and the test still runs.
beforeEach(() => resetSettings().catch(() => undefined));

/** An item's base unit with its price, its second unit, and its box. The sizes count base units. */
interface Goods {
  base: string;
  price: number;
  second?: { name: string; size: number };
  /**
   * The box has a price of its own, which need not follow from its size: the pharmacy's 20 strips
   * at 25 would come to 500, but its box sells for 480.
   */
  box?: { size: number; price: number | null };
}

/** A quantity in a unit, with what one and all of them cost, and how many base units they are. */
type Sold = [qty: number, unit: string, price: number, amount: number, moved: number];

/**
 * Unit prices are rounded to three decimals, and the amounts still come out even. A tablet from a
 * strip of 14 at 25 costs 1.786; seven of them make 12.502, expected as 12.5, and take 7 / 14 =
 * 0.5 strip from stock.
 */
const SHOPS: [shop: string, Goods, Sold[]][] = [
  [
    'a pharmacy',
    { base: 'Strip', price: 25, second: { name: 'Tablet', size: 1 / 14 }, box: { size: 20, price: 480 } },
    [
      [7, 'Tablet', 1.786, 12.5, 0.5],
      [3, 'Strip', 25, 75, 3],
      [2, 'Box', 480, 960, 40],
    ],
  ],
  [
    'a pharmacy that counts tablets',
    { base: 'گولی', price: 2.5, second: { name: 'پتا', size: 30 } },
    [
      [7, 'گولی', 2.5, 17.5, 7],
      [2, 'پتا', 75, 150, 60],
    ],
  ],
  [
    'a grocer',
    { base: 'Bottle', price: 55, second: { name: 'Crate', size: 24 } },
    [
      [5, 'Bottle', 55, 275, 5],
      [2, 'Crate', 1320, 2640, 48],
    ],
  ],
  [
    'a paint shop',
    { base: 'Drum', price: 15500, second: { name: 'Litre', size: 1 / 16 } },
    [
      [3, 'Litre', 968.75, 2906.25, 0.1875],
      [1, 'Drum', 15500, 15500, 1],
    ],
  ],
  [
    'a dairy',
    { base: 'Kilogram', price: 525, second: { name: 'Gram', size: 1 / 1000 } },
    [
      [250, 'Gram', 0.525, 131.25, 0.25],
      [1000, 'Gram', 0.525, 525, 1],
    ],
  ],
  [
    'a cloth shop',
    { base: 'Roll', price: 5000, second: { name: 'Metre', size: 1 / 27 } },
    [
      [2.7, 'Metre', 185.185, 500, 0.1],
      [2, 'Roll', 5000, 10000, 2],
    ],
  ],
  [
    'a wholesaler',
    { base: 'Piece', price: 12, second: { name: 'Dozen', size: 12 }, box: { size: 144, price: 1650 } },
    [
      [5, 'Piece', 12, 60, 5],
      [2, 'Dozen', 144, 288, 24],
      [0.5, 'Box', 1650, 825, 72],
    ],
  ],
];

const openShop = ({ base, price, second, box }: Goods) =>
  openTill(({ db }) => {
    db.exec("UPDATE warehouses_products SET quantity = 1000; UPDATE companies SET phone = '+923001234567'");
    db.prepare('INSERT INTO units (id, code, name) VALUES (901, ?, ?), (902, ?, ?)').run(
      ...[base, base, second?.name ?? 'None', second?.name ?? 'None'],
    );
    // The table holds second units per base unit, the inverse of size: a tablet of 1 / 14 strip is
    // stored as 14, a پتا of 30 as 1 / 30. Cost equals price, for the box too, so the same
    // expected figures serve both purchases and sales.
    db.prepare(
      `UPDATE products SET unit = 901, price = ?, cost = ?, secondary_unit_id = ?, conversion_rate = ?, pack_quantity = ?,
        pack_sale_price = ?, pack_cost = ? WHERE id = ${SOAP}`,
    ).run(...[price, price], ...(second ? [902, 1 / second.size] : [null, null]), box?.size, box?.price, box?.price);
  });

const latest = (docKey: DocKey): StoredDoc => {
  const docs = DOC_CONFIG[docKey].records.map((doc) => ('txn' in doc ? doc.txn : doc));
  // The highest primary key is the newest document. toSorted works on a copy, so the shared
  // records keep their order.
  const [doc] = docs.toSorted((a, b) => b.__src.pk - a.__src.pk);
  if (!doc) throw new Error(`No ${docKey}`);
  return doc;
};

async function printed(doc: StoredDoc): Promise<unknown[]> {
  const { items = [] } = await reprintOf(doc);
  // Rounding to six decimals removes floating-point noise, so the amounts can be compared exactly.
  return items.map(({ qty, unit, price, amount = 0 }) => [qty, unit, price, Number(amount.toFixed(6))]);
}

it.each(SHOPS)('%s sells each unit, corrects it and prints it as it was sold', async (_shop, goods, sold) => {
  const till = await openShop(goods);
  for (const [qty, unit, price, amount, moved] of sold) {
    const before = till.shop.stock(SOAP);
    till.checkout.insertItem(till.item(SOAP));
    const key = till.keyOf(SOAP);
    till.checkout.setRow(key, { qty: String(qty) });
    const option = getItemUnits(SOAP).find(({ short }) => short === unit);
    if (!option) throw new Error(`No ${unit}`);
    // Changing the unit keeps the typed quantity and replaces the price: 7 stays 7 and becomes
    // tablets at 1.786, not half a strip.
    till.checkout.setRowUnit(key, option);
    expect(till.rows()).toEqual([`${qty} ${unit} Soap ${price}`]);
    await till.checkout.completeSale();
    expect(till.shop.stock(SOAP)).toBeCloseTo(before - moved, 9);
    expect(await printed(latest('sale-invoices'))).toEqual([[qty, unit, price, amount]]);

    // One more, in the editor.
    const editor = openEditor('sale-invoices', latest('sale-invoices'));
    expect([editor.rows(), editor.total()]).toEqual([[`${qty} ${unit} Soap ${price}`], amount]);
    editor.setRow(editor.keyOf(SOAP), { qty: String(qty + 1) });
    await editor.save(false);
    editor.stop();
    // moved / qty is one sold unit in base units. Eight tablets instead of seven take 0.5 + 0.5 /
    // 7, about 0.571 strip in all.
    expect(till.shop.stock(SOAP)).toBeCloseTo(before - moved - moved / qty, 9);
    expect(await printed(latest('sale-invoices'))).toEqual([[qty + 1, unit, price, costOf(qty + 1, price)]]);
  }
  // Still one invoice for each sale, so a correction must change the stored invoice and not add
  // another.
  expect(txnsByKind('sale-invoices')).toHaveLength(sold.length);
});

it.each(SHOPS)('%s buys, orders and takes back each unit', async (_shop, goods, sold) => {
  const { shop } = await openShop(goods);
  // The number is the direction in which the document moves stock: in, out, or not at all for
  // estimates and orders.
  const kinds: [DocKey, number][] = [
    ['purchase-bills', 1],
    ['purchase-return', -1],
    ['sale-return', 1],
    ['estimate', 0],
    ['purchase-order', 0],
  ];
  for (const [docKey, sign] of kinds)
    for (const [qty, unit, price, amount, moved] of sold) {
      const before = shop.stock(SOAP);
      const editor = openEditor(docKey);
      editor.pick(docKey.startsWith('purchase') ? SUPPLIER : CUSTOMER);
      editor.enter(SOAP, { qty: String(qty) });
      const option = getItemUnits(SOAP).find(({ short }) => short === unit);
      if (option) editor.setRowUnit(editor.keyOf(SOAP), option);
      await editor.save(false);
      editor.stop();
      // The document kind stands on both sides so that a failure tells which one it was.
      expect([docKey, editor.fault(), editor.lastToast()]).toEqual([docKey, null, expect.stringContaining('saved')]);
      expect(shop.stock(SOAP)).toBeCloseTo(before + sign * moved, 9);
      expect(await printed(latest(docKey))).toEqual([[qty, unit, price, amount]]);
      const again = openEditor(docKey, latest(docKey));
      expect(again.rows()).toEqual([`${qty} ${unit} Soap ${price}`]);
      again.stop();
    }
});

it.each(SHOPS)('%s gives its units other sizes, and a correction moves what was sold', async (_shop, goods, sold) => {
  const till = await openShop(goods);
  const resize = (times: number) => {
    const { conversionRate, packQty } = till.item(SOAP);
    // Makes every unit but the base larger by the same factor. At 1.25 a strip of 14 tablets
    // becomes one of 11.2, and a box of 20 becomes 25. An item without a second unit or box keeps
    // its empty value.
    const sizes = { conversionRate: conversionRate && conversionRate / times, packQty: packQty && packQty * times };
    return till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(till.item(SOAP), sizes) });
  };
  for (const [qty, unit, , , moved] of sold) {
    const before = till.shop.stock(SOAP);
    till.checkout.insertItem(till.item(SOAP));
    till.checkout.setRow(till.keyOf(SOAP), { qty: String(qty) });
    till.checkout.setRowUnit(
      till.keyOf(SOAP),
      getItemUnits(SOAP).find(({ short }) => short === unit)!,
    );
    await till.checkout.completeSale();
    const correct = async (more: number, whileOpen?: () => Promise<unknown>) => {
      const editor = openEditor('sale-invoices', latest('sale-invoices'));
      // Runs after the editor has loaded the invoice and before it saves, so the sizes change
      // under an open draft.
      await whileOpen?.();
      if (more) editor.setRow(editor.keyOf(SOAP), { qty: String(qty + more) });
      await editor.save(false);
      editor.stop();
      // Stock taken since before the sale, as a multiple of what the sale took; 1 means the
      // correction moved nothing.
      return (before - till.shop.stock(SOAP)) / moved;
    };
    // The new sizes must not reach the sold line. At the new size seven tablets would take 0.625
    // strip and give 1.25 here, where 1 is expected. The later corrections run with the new sizes
    // already in place.
    const whileOpen = await correct(0, () => resize(1.25));
    expect([whileOpen, await correct(0), await correct(1)]).toEqual(
      [1, 1, 1 + 1 / qty].map((times) => expect.closeTo(times, 9) as number),
    );
    // Puts the sizes back, because the next row's expected stock is worked out from those in
    // SHOPS.
    await resize(1 / 1.25);
  }
});

it.each(SHOPS)('%s gives its units each other’s names, and nothing else changes', async (_shop, goods, sold) => {
  const till = await openShop(goods);
  const enter = (unitId: number | null | undefined, qty: number): void => {
    till.checkout.insertItem(till.item(SOAP));
    till.checkout.setRow(till.keyOf(SOAP), { qty: String(qty) });
    // The unit is chosen by id, since its name may belong to the other unit by now.
    till.checkout.setRowUnit(till.keyOf(SOAP), { id: unitId ?? null });
  };
  const rename = async (): Promise<void> => {
    const [base = '', second = ''] = [901, 902].map((id) => UNITS.find((unit) => unit.id === id)?.short);
    // The passing name keeps both units from bearing the same name between the writes. Calling
    // rename a second time restores the original names.
    await till.writeElsewhere({ kind: 'updateUnit', id: 901, changes: { full: 'Passing', short: 'Passing' } });
    await till.writeElsewhere({ kind: 'updateUnit', id: 902, changes: { full: base, short: base } });
    await till.writeElsewhere({ kind: 'updateUnit', id: 901, changes: { full: second, short: second } });
  };
  for (const [qty, unit, price, amount, moved] of sold) {
    const before = till.shop.stock(SOAP);
    const unitId = getItemUnits(SOAP).find(({ short }) => short === unit)?.id;
    enter(unitId, qty);
    // The names change while the row is still in the till. Two Dozen are then sold as two Piece,
    // yet still take 24 from stock.
    await rename();
    const shown = getItemUnits(SOAP).find(({ id }) => id === unitId)?.short;
    await till.checkout.completeSale();
    const paper = till.printed.at(-1);
    expect(paper && (await receiptOf(paper)).rows.map((row) => row.unit)).toEqual([shown]);
    expect(till.shop.stock(SOAP)).toBeCloseTo(before - moved, 9);

    await rename();
    const editor = openEditor('sale-invoices', latest('sale-invoices'));
    const row = editor.getState().draft.rows[0];
    expect([row?.qty, row?.price, editor.total()]).toEqual([String(qty), String(price), amount]);
    editor.setRow(editor.keyOf(SOAP), { qty: String(qty + 1) });
    await editor.save(false);
    editor.stop();
    expect(till.shop.stock(SOAP)).toBeCloseTo(before - moved - moved / qty, 9);
    expect(latest('sale-invoices').total).toBe(costOf(qty + 1, price));
    enter(unitId, 1);
    expect(till.checkout.getState().draft.rows[0]?.price).toBe(String(price));
    // This row only checked the price, so it is dropped before the next round enters its own.
    till.checkout.cancelSale();
    // The sale goes on naming its unit as it was called that day, also once it is corrected.
    expect(await printed(latest('sale-invoices'))).toEqual([[qty + 1, shown, price, costOf(qty + 1, price)]]);
  }
});
