/*
 * Checks that a unit's new name leaves the pack sizes of items as they were or is refused without
 * a trace. shopWith sets up two items on the same pair of units, packsIn reads how many of one
 * unit the other holds, and the tests look at that, or at the stored rates, around updateUnit
 * writes. One test draws names and rates at random, the other pins down single cases.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { unitFactor, type UnitsOfItem } from '../../rules/units';
import { unitsOfShop } from './stock';
import { BOX, PIECE, SOAP, TEA, openTestShop } from './testShop';

type Shop = ReturnType<typeof openTestShop>;

/** How many of its first unit each item finds in its second. */
async function packsIn(shop: Shop): Promise<number[]> {
  const units = await unitsOfShop(shop.exec);
  const items = await shop.exec.query<UnitsOfItem>(
    `SELECT unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate FROM products
      WHERE id IN (${SOAP}, ${TEA}) ORDER BY id`,
  );
  return items.map((item) => unitFactor(item, item.secondaryUnitId, units));
}

/** A shop whose soap has a rate of its own, and whose tea goes by the shop's conversion. */
function shopWith([first, second]: readonly string[], rate: number): Shop {
  const shop = openTestShop();
  // The soap has conversion_rate set, the tea has NULL and so depends on the row in
  // unit_conversions. Both start from the same rate.
  shop.db.exec(`
    UPDATE units SET code = '${first}', name = '${first}' WHERE id = ${PIECE};
    UPDATE units SET code = '${second}', name = '${second}' WHERE id = ${BOX};
    DELETE FROM unit_conversions;
    INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${PIECE}, ${BOX}, ${rate});
    UPDATE products SET unit = ${PIECE}, secondary_unit_id = ${BOX}, conversion_rate = NULL WHERE id IN (${SOAP}, ${TEA});
    UPDATE products SET conversion_rate = ${rate} WHERE id = ${SOAP}`);
  return shop;
}

/**
 * Both units can draw the same name, and a unit's short and full name can differ.
 */
const name = fc.constantFrom('Pcs', 'Ctn', 'Case', 'Tray', 'Box', 'Kg', 'Bag', 'g', 'Roll', 'Mtr', 'Jali', 'Petti 2');
const rate = fc.constantFrom(1, 2, 4, 6.25, 12, 12.5, 24, 144, 0.0833, 0.25);

// No retry, as a random case that fails might pass with the next draw.
it('leaves every pack as it was when a unit gets another name, or refuses the name', { retry: 0 }, async () => {
  let [kept, refused] = [0, 0];
  const renames = fc.array(fc.record({ id: fc.constantFrom(PIECE, BOX), short: name, full: name }), { maxLength: 4 });
  await fc.assert(
    fc.asyncProperty(fc.tuple(name, name), rate, renames, async (names, given, all) => {
      const shop = shopWith(names, given);
      // Taken once before the first rename, so that small shifts over up to four renames would add
      // up and show.
      const before = await packsIn(shop);
      for (const { id, ...changes } of all) {
        const everything = shop.everything();
        try {
          await shop.write({ kind: 'updateUnit', id, changes });
          kept++;
        } catch (error) {
          refused++;
          expect(String(error)).toContain('Correct the units of');
          expect(shop.everything()).toEqual(everything);
        }
        const after = await packsIn(shop);
        // A ratio holds a pack of 144 and one of 0.0833 to the same relative accuracy.
        after.forEach((held, i) => expect(held / (before[i] ?? 0)).toBeCloseTo(1, 8));
      }
    }),
    { numRuns: 60 },
  );
  // Without this, refusing each name would pass the test.
  expect(kept).toBeGreaterThan(refused);
});

it('stores a rate that the new name would turn round as short as people type it, and sends it', async () => {
  const shop = shopWith(['Pcs', 'Ctn'], 24);
  // Dates the items back, so the query below finds those that the rename has written: the soap,
  // whose 1/24 = 0.041666 is stored as 0.042. The tea has no rate of its own to turn.
  shop.db.exec("UPDATE products SET updated_at = '2020-01-01'");
  await shop.write({ kind: 'updateUnit', id: BOX, changes: { short: 'Jali', full: 'Jali' } });
  expect(shop.rows("SELECT code, conversion_rate FROM products WHERE updated_at > '2020-01-01' ORDER BY id")).toEqual([
    { code: 'soap', conversion_rate: 0.042 },
  ]);
  // "1 Pcs = 24 Jali" can't be said of a carton.
  const odd = shopWith(['Pcs', 'Jali'], 24);
  await expect(odd.write({ kind: 'updateUnit', id: BOX, changes: { short: 'Ctn' } })).rejects.toThrow(
    'Correct the units of Tea and 1 more first.',
  );
  // A name that says the same as before leaves the items alone.
  const other = shopWith(['Pcs', 'Ctn'], 24);
  await other.write({ kind: 'updateUnit', id: BOX, changes: { short: 'Case' } });
  expect(other.number(`SELECT conversion_rate FROM products WHERE id = ${SOAP}`)).toBe(24);
});
