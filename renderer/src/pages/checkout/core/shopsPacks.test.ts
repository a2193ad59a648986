/*
 * Fills in the item form for different kinds of shop, saves it, then scans the box barcode and
 * checks the row's unit name, its price and the stock it takes. The form must show no problems
 * before its changes are written, and the item's units are read only after that write. The same
 * box is then sold four times in one shop, first under the entered unit names and then under three
 * other pairs, so price and stock have to follow unit ids and sizes, not names.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { UNITS } from '#data/books';
import { DEFAULT_ITEM_SETTINGS } from '#data/settings/itemSettings';
import { resetSettings } from '#data/settings/settingsStore';
import { getItemUnits } from '#forms/bill';
import { formOfItem, itemChangesOf, problemsOf } from '#forms/item/full/itemForm';
import { SOAP } from '#shared/erp/write/testShop';
import { withoutDust } from '#shared/rules/amounts';
import { itemEditOf } from '#shared/rules/itemEdits';
import { openTill } from './testTill';

vi.mock('#kit/toasts/notify', () => ({ notify: () => {} }));
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
beforeEach(() => resetSettings().catch(() => undefined));

/** What the item form stores: "1 base = rate second", with the number in a box where it asks for that. */
interface Typed {
  base: string;
  second: string;
  /**
   * How many second units make one base unit, so it falls below 1 when the second unit is the
   * larger: 1 / 24 is a crate of 24 bottles.
   */
  rate: number;
  /**
   * Base units in the box. When left out, the box is one second unit, or 1 / rate base units: 14
   * for a rate of 1 / 14.
   */
  inBox?: number;
  price: number;
}

it.each<[string, Typed, box: string, price: number, moved: number, units: string[]]>([
  [
    'a pharmacy',
    { base: 'Strip', second: 'Tablet', rate: 10, inBox: 20, price: 25 },
    'Box',
    500,
    20,
    ['Strip 1', 'Tablet 0.1', 'Box 20'],
  ],
  [
    'a pharmacy that counts گولی',
    { base: 'گولی', second: 'پتا', rate: 1 / 14, price: 2.5 },
    'پتا',
    35,
    14,
    ['گولی 1', 'پتا 14'],
  ],
  [
    'a grocer',
    { base: 'Bottle', second: 'Crate', rate: 1 / 24, price: 55 },
    'Crate',
    1320,
    24,
    ['Bottle 1', 'Crate 24'],
  ],
  [
    'a grocer who counts crates',
    { base: 'Crate', second: 'Bottle', rate: 24, inBox: 1, price: 1320 },
    'Crate',
    1320,
    1,
    ['Crate 1', 'Bottle 0.042'],
  ],
  [
    'a paint shop',
    { base: 'Litre', second: 'Drum', rate: 1 / 16, price: 900 },
    'Drum',
    14400,
    16,
    ['Litre 1', 'Drum 16'],
  ],
  [
    'a cloth shop',
    { base: 'Metre', second: 'Thaan', rate: 1 / 27.5, price: 200 },
    'Thaan',
    5500,
    27.5,
    ['Metre 1', 'Thaan 27.5'],
  ],
  [
    'a wholesaler',
    { base: 'Dozen', second: 'Piece', rate: 12, inBox: 12, price: 144 },
    'Box',
    1728,
    12,
    ['Dozen 1', 'Piece 0.083', 'Box 12'],
  ],
])('%s scans its box at the price of what is in it, whatever its units are called later', async (...shop) => {
  const [, { base, second, rate, inBox, price }, box, boxPrice, moved, units] = shop;
  const till = await openTill(({ db }) => {
    db.exec('UPDATE warehouses_products SET quantity = 1000');
    db.prepare('INSERT INTO units (id, code, name) VALUES (901, ?, ?), (902, ?, ?)').run(base, base, second, second);
  });
  const opened = till.item(SOAP);
  const form = { ...formOfItem(opened), unitId: 901, secondaryUnitId: 902, conversionRate: String(rate) };
  const typed = {
    ...form,
    boxBarcode: 'BOX1',
    salePrice: String(price),
    packQty: String(inBox ?? withoutDust(1 / rate)),
  };
  const settings = { ...DEFAULT_ITEM_SETTINGS, itemCategory: false };
  expect(problemsOf(typed, settings)).toEqual([]);
  await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(opened, itemChangesOf(typed, opened, settings)) });
  // Three decimals keep the list readable: a bottle in a crate of 24 is 0.04166…, shown as 0.042.
  const shown = () => getItemUnits(SOAP).map(({ short, factor }) => `${short} ${Number(factor.toFixed(3))}`);
  expect(shown()).toEqual(units);

  // The names say the opposite later.
  for (const names of [undefined, ['Carton', 'Piece'], ['Piece', 'Carton'], ['دانہ', 'Box']]) {
    for (const [at, name] of (names ?? []).entries())
      await till.writeElsewhere({ kind: 'updateUnit', id: 901 + at, changes: { full: name, short: name } });
    const before = till.shop.stock(SOAP);
    till.checkout.applyBarcode('BOX1');
    // Beside a second unit of that name, the box says what it holds.
    const boxName = names?.[1] === 'Box' ? `Box (${moved} دانہ)` : 'Box';
    // A box that is exactly one unit goes by that unit's current name, found by id because the
    // names have moved: the base unit when the box moves 1, as with the grocer who counts crates,
    // otherwise the second unit.
    const unitName = names ? UNITS.find(({ id }) => id === (moved === 1 ? 901 : 902))?.short : box;
    const name = box === 'Box' ? boxName : unitName;
    expect(till.rows()).toEqual([`1 ${name} Soap ${boxPrice}`]);
    await till.checkout.completeSale();
    expect(till.shop.stock(SOAP)).toBeCloseTo(before - moved, 9);
  }
});
