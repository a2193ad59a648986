/*
 * Checks that a reopened document charges on each row what its price box shows, after one quantity
 * was changed. Each run stores random lines at the till or in an editor, reopens the record,
 * changes one row, saves, and compares the stored lines with the prices shown. `priceAfter` works
 * out on its own what the changed row should cost, from the `PRICES` that the SQL gives the items.
 * The books are opened once and shared by all runs, so a run has to find its own record among the
 * earlier ones.
 */
import fc from 'fast-check';
import { afterEach, expect, it, vi } from 'vitest';
import { DOC_CONFIG, getItemById, getPartyById } from '#data/books';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import { openTill } from '#pages/checkout/core/testTill';
import { CUSTOMER, DOZEN, EGGS, PIECE, SOAP, TEA } from '#shared/erp/write/testShop';
import { BOX_UNIT_ID } from '../../bill/itemUnits';
import { priceShownFor } from '../../bill/rows';
import { costOf, withoutDust } from '#shared/rules/amounts';
import type { LedgerLine } from '#shared/records/documents';
import type { DocRecord } from './reopening';
import { openEditor, type TestEditor } from './testEditor';

vi.mock('#kit/toasts/notify', () => ({ notify() {} }));

/**
 * The kinds that have item rows. Payments have none, so there is no price box to compare.
 */
const KINDS = [
  'sale-invoices',
  'sale-return',
  'estimate',
  'proforma',
  'sale-order',
  'delivery-challan',
  'purchase-bills',
  'purchase-return',
  'purchase-order',
] as const;

/** What one base unit costs, and from how many on the wholesale price holds. */
const PRICES = {
  [SOAP]: { sale: 100, wholesale: 90, from: 20, units: [PIECE, BOX_UNIT_ID] },
  [TEA]: { sale: 0.75, wholesale: 0.7, from: 3, units: [] },
  [EGGS]: { sale: 5, wholesale: 5, from: Infinity, units: [PIECE, DOZEN] },
};
type ItemId = keyof typeof PRICES;

/**
 * `unit` is an index into the item's `units`, and finds nothing for Tea, which has none. `typed`
 * is the price put in the box, or undefined where the box is left as the item filled it.
 */
interface Line {
  itemId: ItemId;
  qty: number;
  unit: number;
  typed: number | undefined;
}

/**
 * The prices to type include some that the items have in the list, such as 100 and 90 for Soap, so
 * that a typed price can look like one that nobody typed.
 */
const someLine = fc.record<Line>({
  itemId: fc.constantFrom<ItemId>(SOAP, TEA, EGGS),
  qty: fc.integer({ min: 1, max: 30 }),
  unit: fc.nat({ max: 1 }),
  typed: fc.option(fc.constantFrom(0.7, 5, 70, 85, 90, 100), { nil: undefined }),
});

/** What a line in the item's base unit costs once its quantity has changed. */
function priceAfter({ itemId, unit, typed, ...before }: Line, isSale: boolean, qty: number): number | undefined {
  // Undefined means that nothing is expected: for a box or a dozen, or for a price outside sales
  // that wasn't typed. A typed price that differs from the list price of the old quantity stays.
  // One that equals it follows the list: 10 Soap at a typed 100 cost 90 each once they are 20, but
  // at a typed 85 they stay at 85.
  const { sale, wholesale, from, units } = PRICES[itemId];
  if (unit > 0 && units.length > 0) return undefined;
  const listed = (sold: number): number => (sold >= from ? wholesale : sale);
  if (typed !== undefined && typed !== listed(before.qty)) return typed;
  return isSale ? listed(qty) : typed;
}

const linesOf = (record: DocRecord): readonly LedgerLine[] => ('txn' in record ? record.txn : record).items;

afterEach(() => resetSettings().catch(() => undefined));

it('charges on each row of a reopened document what its price box shows', { retry: 0, timeout: 120_000 }, async () => {
  // These prices have to agree with `PRICES` above, from which the expected ones are worked out.
  const till = await openTill(({ db }) =>
    db.exec(`UPDATE companies SET phone = '+923001234567';
      UPDATE products SET price = 100, cost = 70, pack_quantity = 12, pack_sale_price = 1100, is_wholesale_enabled = 1,
        wholesale_price = 90, min_wholesale_qty = 20 WHERE id = ${SOAP};
      UPDATE products SET price = 0.75, cost = 0.5, is_wholesale_enabled = 1, wholesale_price = 0.7,
        min_wholesale_qty = 3 WHERE id = ${TEA};
      UPDATE products SET cost = 4 WHERE id = ${EGGS}`),
  );
  const customer = getPartyById(CUSTOMER);

  // Enters a line in the same way at the till and in an editor, which share these operations. The
  // unit is chosen before the quantity and price, so that both are meant for that unit.
  const enter = (bill: Pick<TestEditor, 'insertItem' | 'setRow' | 'setRowUnit'>, keyOf: (id: number) => string) => {
    return ({ itemId, qty, unit, typed }: Line): void => {
      const item = getItemById(itemId);
      if (item) bill.insertItem(item);
      const id = PRICES[itemId].units[unit];
      if (id !== undefined) bill.setRowUnit(keyOf(itemId), { id });
      bill.setRow(keyOf(itemId), { qty: String(qty), ...(typed !== undefined && { price: String(typed) }) });
    };
  };
  const storeAtTill = async (lines: readonly Line[]): Promise<void> => {
    lines.forEach(enter(till.checkout, till.keyOf));
    if (customer) till.checkout.pickParty(customer);
    await till.checkout.completeSale();
  };
  const storeInEditor = async (docKey: (typeof KINDS)[number], lines: readonly Line[]): Promise<void> => {
    const editor = openEditor(docKey);
    lines.forEach(enter(editor, editor.keyOf));
    editor.pick(CUSTOMER);
    await editor.save(false);
    editor.stop();
  };
  // Rows without an item are left out, as they have no price to compare.
  const shownIn = (editor: TestEditor) =>
    editor.getState().figures.rows.flatMap((figures) => (figures.item ? [priceShownFor(figures)] : []));

  // No two lines of a run have the same item, so an item's id is enough to find its row.
  await fc.assert(
    fc.asyncProperty(
      fc.constantFrom('till', ...KINDS),
      fc.uniqueArray(someLine, { minLength: 1, selector: ({ itemId }) => itemId }),
      fc.nat(),
      fc.integer({ min: 1, max: 30 }),
      fc.boolean(),
      async (where, lines, anyPlace, qty, hasPartyRates) => {
        setSettings({ toggles: { txn_negative_stock: true }, checks: { it_partyRate: hasPartyRates } });
        const docKey = where === 'till' ? 'sale-invoices' : where;
        // The references from before, so that the record of this run can be told from those of
        // earlier runs.
        const known = new Set(DOC_CONFIG[docKey].records.map(({ ref }) => ref));
        await (where === 'till' ? storeAtTill(lines) : storeInEditor(where, lines));
        const record = DOC_CONFIG[docKey].records.find(({ ref }) => !known.has(ref));
        expect(record).toBeDefined();

        const editor = openEditor(docKey, record);
        // Any number is folded into the lines: 7 of three lines is the one at index 1. Rows are
        // expected in the order in which the lines were entered.
        const place = anyPlace % lines.length;
        const before = shownIn(editor);
        const row = editor.getState().draft.rows[place];
        editor.setRow(row?.key ?? '', { qty: String(qty) });
        const shown = shownIn(editor);
        const { subtotal } = editor.getState().figures;
        // Not awaited yet, since the save may wait for the answer given next.
        const saving = editor.save(false);
        // What came to a paid bill isn't paid.
        editor.answerDoubt(true);
        await saving;
        editor.stop();

        // Looked up again by its reference, as the save may have put another record in its place.
        const stored = DOC_CONFIG[docKey].records.filter(({ ref }) => ref === record?.ref).flatMap(linesOf);
        expect([editor.calls.saved, editor.lastToast()]).toEqual([1, expect.stringContaining(' saved')]);
        // A box is stored as the base units that it holds, and so is all that the till sold.
        const soldFor = stored.map(({ price, qty, soldQty = qty }) => String(withoutDust((price * qty) / soldQty)));
        // What was stored is turned back into the price of the unit sold: a box of 12 Soap at 1100
        // is 12 pieces at 91.666…, and that times 12 for 1 box is 1100 again. `withoutDust` takes
        // off what the division leaves in the last digits.
        expect(soldFor).toEqual(shown);
        expect(stored.reduce((sum, { price, qty }) => sum + costOf(qty, price), 0)).toBeCloseTo(subtotal, 6);
        // The price of one row must not move when another row's quantity does.
        expect(shown.filter((_, other) => other !== place)).toEqual(before.filter((_, other) => other !== place));
        const expected = lines[place] && priceAfter(lines[place], DOC_CONFIG[docKey].isSale, qty);
        // A return always has the price that the party paid.
        const isUsual = !hasPartyRates && docKey !== 'sale-return';
        // With party rates on, what this customer paid in earlier runs may set the price, so the
        // list can't foretell it.
        if (expected !== undefined && isUsual) expect(shown[place]).toBe(String(expected));
      },
    ),
    { numRuns: Number(process.env.REOPENED_RUNS ?? 100) },
  );
});
