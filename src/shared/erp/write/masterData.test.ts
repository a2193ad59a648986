/*
 * Runs writes of categories, brands and units on a fresh test shop, then reads the tables to see
 * what they left behind. Besides the changed row itself, it checks the side effects: which items
 * were stamped as updated, which deletions were recorded, and that a refused write changes
 * nothing.
 */
import { describe, expect, it } from 'vitest';
import { hydrateItems } from '../read/items';
import type { ErpWriteOp } from '../writeOp';
import { PIECE, SOAP, openTestShop } from './testShop';

/**
 * Older than the time of any write here, so a row with a later `updated_at` was stamped after the
 * reset.
 */
const LONG_AGO = '2020-01-01T00:00:00.000Z';

describe('categories and brands', () => {
  it.each([
    {
      create: 'createCategory',
      update: 'updateCategory',
      remove: 'deleteCategory',
      table: 'categories',
      link: (categoryId: number): ErpWriteOp => ({ kind: 'setItemCategory', itemId: SOAP, categoryId }),
      field: 'categoryId',
      type: 15,
    },
    {
      create: 'createBrand',
      update: 'updateBrand',
      remove: 'deleteBrand',
      table: 'brands',
      link: (brandId: number): ErpWriteOp => ({ kind: 'setItemBrand', itemId: SOAP, brandId }),
      field: 'brandId',
      type: 11,
    },
  ] as const)(
    '$remove takes it off its items, which are sent again',
    async ({ create, update, remove, table, link, field, type }) => {
      const shop = openTestShop();
      await shop.write({ kind: create, name: 'Acme' });
      const id = shop.number(`SELECT max(id) FROM ${table}`);
      // The new name differs from the old one in letter case only. A brand may do this because the
      // check for taken names leaves out its own id.
      await shop.write({ kind: update, id, name: 'ACME' });
      expect(shop.rows(`SELECT name FROM ${table} WHERE id = ?`, id)).toEqual([{ name: 'ACME' }]);

      await shop.write(link(id));
      // Resets the stamps after the linking, so that only the removal can account for a newer one.
      shop.db.exec(`UPDATE products SET updated_at = '${LONG_AGO}'`);
      await shop.write({ kind: remove, id });
      expect((await hydrateItems(shop.exec)).map((item) => item[field])).not.toContain(id);
      // ISO times compare correctly as text. Only the linked item may be newer, since stamping
      // others would send them again for nothing.
      expect(shop.rows('SELECT id FROM products WHERE updated_at > ?', LONG_AGO)).toEqual([{ id: SOAP }]);
      expect(shop.rows('SELECT del_id, type FROM deleted_tavo')).toEqual([{ del_id: id, type }]);
    },
  );

  it('refuses a second brand of one name, whatever the letter case', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createBrand', name: 'ACME' });
    await shop.write({ kind: 'createBrand', name: 'Other' });
    const other = shop.number('SELECT max(id) FROM brands');
    const refusal = 'A brand with this name already exists';
    await expect(shop.write({ kind: 'createBrand', name: 'Acme' })).rejects.toThrow(refusal);
    await expect(shop.write({ kind: 'updateBrand', id: other, name: 'acme' })).rejects.toThrow(refusal);
    // This matches its own row without regard to case and has to pass. A refusal would throw and
    // fail the test.
    await shop.write({ kind: 'updateBrand', id: other, name: 'OTHER' });
  });
});

describe('units', () => {
  it('keeps the first factor between two units, in either direction', async () => {
    const shop = openTestShop();
    await shop.write({ kind: 'createUnit', full: 'Crate', short: 'pc' });
    await shop.write({ kind: 'createUnit', full: 'Pack', short: 'pc' });
    const crate = shop.number("SELECT id FROM units WHERE name = 'Crate'");
    // The factor 10 repeats the pair in the same direction. The NOT EXISTS check looks for the
    // reversed pair only, so it is OR IGNORE that drops this one.
    for (const factor of [12, 10])
      await shop.write({ kind: 'createUnitConversion', bigUnitId: crate, smallUnitId: PIECE, factor });
    // Here the units are swapped, and NOT EXISTS finds the stored row and inserts nothing.
    await shop.write({ kind: 'createUnitConversion', bigUnitId: PIECE, smallUnitId: crate, factor: 0.5 });
    await shop.write({ kind: 'updateUnit', id: crate, changes: { full: 'Big crate', short: 'crt' } });
    expect(shop.rows('SELECT code, name FROM units WHERE id = ?', crate)).toEqual([{ code: 'crt', name: 'Big crate' }]);
    const conversions = () =>
      shop.rows('SELECT id, factor FROM unit_conversions WHERE ? IN (big_unit_id, small_unit_id) ORDER BY id', crate);
    // The array must match in length too, so this also proves that there is a single row, with the
    // first factor.
    expect(conversions()).toMatchObject([{ factor: 12 }]);

    const id = Number(conversions()[0]?.id);
    await shop.write({ kind: 'deleteUnitConversion', id });
    expect(conversions()).toEqual([]);
    expect(shop.rows('SELECT del_id, type, sync FROM deleted_tavo')).toEqual([{ del_id: id, type: 14, sync: 1 }]);
  });
});

it('never runs a field of a write as SQL', async () => {
  const shop = openTestShop();
  const before = shop.everything();
  // The cast only quiets the type checker: at run time the name is an object with an `sql` field,
  // as a `Computed` has. It must be rejected, not put into the statement.
  const name = JSON.parse('{"sql":"SELECT max(name) FROM companies"}') as string;
  await expect(shop.write({ kind: 'createCategory', name })).rejects.toThrow();
  expect(shop.everything()).toEqual(before);
});
