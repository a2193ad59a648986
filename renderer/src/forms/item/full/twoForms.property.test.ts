/*
 * Checks with random edits that two windows saving the same item in turn lose nothing that either
 * changed. Each run creates an item, varies it, reads it once for both windows, and saves one
 * after the other from that same reading. The stored result must then satisfy the form's own rules
 * and combine both sets of changes. The runs share one test database, so each clears its products
 * first.
 */
import fc from 'fast-check';
import { beforeAll, expect, it } from 'vitest';
import { applyHydration } from '#data/books';
import { DEFAULT_ITEM_SETTINGS } from '#data/settings/itemSettings';
import { hydrateItems } from '#shared/erp/read/items';
import { BOX, DOZEN, PIECE, openTestShop, type TestShop } from '#shared/erp/write/testShop';
import type { ItemChanges, ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { priceFromMrp } from '#shared/rules/prices';
import { formOfItem, itemChangesOf, itemInputOf, mrpChange, problemsOf, type ItemFormState } from './itemForm';

// Two forms are open on the same item. Each is changed at random, and one is saved after the other.

type Edit = (form: ItemFormState) => Partial<ItemFormState>;

const FREE = ['name', 'size', 'description', 'boxBarcode', 'purchasePrice'] as const;

/**
 * Whole paisa divided by 100 keep to two decimals: 1 becomes "0.01" and 99999 becomes "999.99".
 */
const price = fc.integer({ min: 1, max: 99_999 }).map((paisa) => String(paisa / 100));
/**
 * The rate is blanked when no secondary unit is drawn, as it has nothing to convert.
 */
const units = fc
  .record({
    unitId: fc.constantFrom(PIECE, DOZEN),
    secondaryUnitId: fc.constantFrom(null, BOX),
    rate: fc.constantFrom('0.25', '12', '0.125'),
  })
  .map(({ rate, ...chosen }) => ({ ...chosen, conversionRate: chosen.secondaryUnitId ? rate : '' }));
/**
 * The middle two set only one half of the pair, so that each window can bring a different half.
 */
const wholesale = fc.constantFrom(
  { wholesalePrice: '', minWholesaleQty: '' },
  { minWholesaleQty: '7' },
  { wholesalePrice: '8' },
  { wholesalePrice: '9', minWholesaleQty: '5' },
);
const codes = fc.constantFrom(
  { itemCode: 'Y' },
  { itemCode: 'Z' },
  { barcode: '222' },
  { additionalBarcodes: '' },
  { additionalBarcodes: '11, 33' },
);

/**
 * An edit is a function because mrpChange works from the form as it stands. The sale price is
 * typed only where it isn't worked out from the MRP.
 */
const editsOf = (isFromMrp: boolean) =>
  fc.array(
    fc.oneof(
      fc
        .record({ field: fc.constantFrom(...FREE), text: price })
        .map(({ field, text }): Edit => () => ({ [field]: text })),
      isFromMrp
        ? fc
            .record({ field: fc.constantFrom('mrp', 'mrpDiscPercent'), text: fc.constantFrom('', '10', '50', '99.99') })
            .map(
              ({ field, text }): Edit =>
                (form) =>
                  mrpChange(form, field, text),
            )
        : price.map((salePrice): Edit => () => ({ salePrice })),
      fc.oneof(units, wholesale, codes).map(
        (typed): Edit =>
          () =>
            typed,
      ),
    ),
    { maxLength: 4 },
  );

/**
 * The flag is drawn first, so that all three lists of edits suit the same way of pricing.
 */
const scene = fc.boolean().chain((isFromMrp) =>
  fc.record({
    isFromMrp: fc.constant(isFromMrp),
    before: editsOf(isFromMrp),
    first: editsOf(isFromMrp),
    second: editsOf(isFromMrp),
  }),
);

const RICE = { name: 'Rice', itemCode: 'X', unitId: PIECE, saleUnitId: PIECE, purchaseUnitId: PIECE, salePrice: 10 };

let shop: TestShop;
beforeAll(() => {
  shop = openTestShop();
  const named = { [PIECE]: 'Pc', [BOX]: 'Box', [DOZEN]: 'Dz' };
  applyHydration({ units: Object.entries(named).map(([id, short]) => ({ id: Number(id), full: short, short })) });
});

const codesOf = ({ itemCode = '', altBarcodes = [] }: ItemChanges) => new Set([itemCode, ...altBarcodes]);

it('leaves an item that its own form would have made, with what each window changed', { retry: 0 }, async () => {
  await fc.assert(
    fc.asyncProperty(scene, async ({ isFromMrp, before, first, second }) => {
      const settings = {
        ...DEFAULT_ITEM_SETTINGS,
        ...{ itemCategory: false, wholesalePricing: true, mrp: isFromMrp, mrpCalcSalePrice: isFromMrp },
      };
      // An earlier run may have left its item under any of these codes, since edits turn X into Y
      // or Z.
      shop.db.exec("DELETE FROM products WHERE code IN ('X', 'Y', 'Z')");
      await shop.write({ kind: 'createItem', form: RICE });
      const id = shop.number('SELECT max(id) FROM products');
      const item = async (): Promise<ItemRow> => (await hydrateItems(shop.exec, [id]))[0] ?? expect.unreachable();

      /** Answers the item as this window would have left it by itself. */
      const save = async (opened: ItemRow, edits: Edit[]) => {
        // Each edit sees the form as the ones before it left it.
        let form = formOfItem(opened);
        for (const edit of edits) form = { ...form, ...edit(form) };
        // A form with problems isn't saved, so this window counts as having changed nothing.
        if (problemsOf(form, settings).length > 0) return opened;
        await shop.write({ kind: 'updateItem', ...itemEditOf(opened, itemChangesOf(form, opened, settings)) });
        // Worked out without reading the database, so the second window's answer doesn't show what
        // the first one saved.
        return { ...opened, ...itemInputOf(form) };
      };

      await save(await item(), before);
      // Both windows start from this reading, which is out of date by the time the second one
      // saves.
      const opened = await item();
      const one = await save(opened, first);
      const other = await save(opened, second);
      const stored = await item();

      const { salePrice, boxPrice, packCost, mrp, mrpDiscPercent } = stored;
      expect([boxPrice, packCost]).toEqual([null, null]);
      if (isFromMrp && mrp !== null) expect(salePrice).toBe(priceFromMrp(mrp, mrpDiscPercent ?? 0));

      const { unitId, secondaryUnitId, conversionRate, wholesalePrice, minWholesaleQty } = stored;
      // Either both are set or neither, even if one window removes the unit while the other
      // changes the rate.
      expect(conversionRate === null).toBe(secondaryUnitId === null);
      expect(stored).toMatchObject({
        saleUnitId: unitId,
        purchaseUnitId: secondaryUnitId ?? unitId,
        isWholesaleEnabled: wholesalePrice !== null && minWholesaleQty !== null,
      });
      // One window may take away the unit that said what a box holds. The form then asks for it.
      const problems = problemsOf(formOfItem(stored), settings).filter(({ field }) => field !== 'packQty');
      expect(problems).toEqual([]);

      const [were, ones, others, are] = [opened, one, other, stored].map(codesOf);
      for (const code of ['X', 'Y', 'Z', '11', '222', '33']) {
        // A code that was there survives only if both windows kept it, and a new one needs just
        // one window. From X, if the first changes it to Y and the second adds 11 and 33, then Y,
        // 11 and 33 remain.
        const isFound = were?.has(code) ? ones?.has(code) && others?.has(code) : ones?.has(code) || others?.has(code);
        expect([code, are?.has(code)]).toEqual([code, isFound]);
      }

      // The second window wins where it changed the field. Elsewhere the first one's value must
      // still stand.
      for (const field of FREE) expect(stored[field]).toBe((other[field] === opened[field] ? one : other)[field]);
    }),
    { numRuns: 300 },
  );
});
