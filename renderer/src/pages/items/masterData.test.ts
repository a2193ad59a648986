/*
 * Runs the forms of masterData against a test database by calling their onSubmit, problem and hint
 * functions directly, without rendering a dialog. Writes through the host stand for another
 * window, and toasts are collected afresh for each test. The database is shared by the whole file,
 * so order matters: the test on the brand's name needs "Farm" before a later test renames it.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ITEMS, ITEM_BRANDS, UNITS, UNIT_CONVERSIONS, ensureHydrated } from '#data/books';
import { startTestHost } from '#data/books/testHost';
import { overhearToasts } from '#kit';
import { checkFields } from '#kit/dialogs/actionFields';
import { openTestDatabase } from '#main/db/testDatabase';
import { itemEditOf } from '#shared/rules/itemEdits';
import { GROUP_KINDS } from './groups';
import { adjustStockForm, conversionForm, groupForm, unitForm, type Form } from './masterData';

const { db } = openTestDatabase();
const host = startTestHost(() => db);
let toasts: string[];

beforeAll(async () => {
  vi.stubGlobal('api', { erp: host.erp });
  await host.writeElsewhere({ kind: 'createItem', form: { name: 'Soap', stock: 10 } });
  await host.writeElsewhere({ kind: 'createBrand', name: 'Farm' });
  for (const short of ['Box', 'Pcs', 'Crate']) await host.writeElsewhere({ kind: 'createUnit', full: short, short });
  await ensureHydrated();
});
afterAll(() => void vi.unstubAllGlobals());
beforeEach(() => {
  toasts = [];
  return overhearToasts(({ title }) => toasts.push(title));
});

it('claims no success for an item that is gone', async () => {
  const soap = ITEMS[0]!;
  // The form is built while the item still exists, and the item is deleted before the form is
  // submitted.
  const form = adjustStockForm(soap);
  await host.writeElsewhere({ kind: 'deleteItem', id: soap.id });
  // Adding and setting go through different actions, so both are tried, and each has to raise its
  // own failure toast.
  for (const mode of ['add', 'set']) expect(await form.onSubmit?.({ mode, qty: '1' })).toBe(false);
  expect(toasts).toEqual(['Could not adjust stock', 'Could not adjust stock']);
});

it('leaves the last tablets to be sold, when strips are counted as the screens show them', async () => {
  const [strip, tablet] = [UNITS[0]?.id, UNITS[1]?.id];
  const form = { name: 'Tablets', unitId: strip, secondaryUnitId: tablet, conversionRate: 14 };
  await host.writeElsewhere({ kind: 'createItem', form: { ...form, stock: 2.357 } });
  // Stock is kept in strips, so 14 times the stock is the number of tablets. The typed 2.357 is
  // only 32.998 tablets, yet has to count as 33.
  const tablets = () => (ITEMS.at(-1)?.stock ?? 0) * 14;
  expect(tablets()).toBeCloseTo(33, 9);
  // Each row starts from what the row before left. Taking 0.357 strips off 33 tablets removes 5
  // and leaves 28. The 14.7 in the last row shows that 1.05 strips is not rounded to whole
  // tablets.
  for (const [mode, qty, left] of [
    ['set', '2.357', 33],
    ['reduce', '0.357', 28],
    ['set', '1.071', 15],
    ['set', '1.5', 21],
    ['set', '1.05', 14.7],
  ] as const) {
    await adjustStockForm(ITEMS.at(-1)!).onSubmit?.({ mode, qty });
    expect(tablets()).toBeCloseTo(left, 9);
  }
  // A list that is imported says it in this way.
  await host.writeElsewhere({ kind: 'updateItem', ...itemEditOf(ITEMS.at(-1)!, { stock: 2.357 }) });
  expect(tablets()).toBeCloseTo(33, 9);
  // Rounding to whole tablets must not leave tiny adjustments behind in the records.
  expect(db.prepare('SELECT count(*) FROM adjustment_items WHERE quantity > 0 AND quantity < 0.01').pluck().get()).toBe(
    0,
  );
});

it('refuses a brand’s name in other letters, but not to the brand itself', async () => {
  const problemsWith = ({ fields = [] }: Form) => checkFields(fields, { name: ' FARM ' });
  expect(problemsWith(groupForm(GROUP_KINDS.brands))).toEqual({ name: 'A brand with this name already exists' });
  expect(problemsWith(groupForm(GROUP_KINDS.brands, ITEM_BRANDS[0]))).toEqual({});
});

it('keeps the name that another window gave while the dialog was open', async () => {
  const { id, name } = ITEM_BRANDS[0]!;
  const form = groupForm(GROUP_KINDS.brands, { id, name });
  await host.writeElsewhere({ kind: 'updateBrand', id, name: 'Village' });
  // The name submitted is the one the form opened with, so the form reports success without
  // writing, and the other window's name stays.
  expect(await form.onSubmit?.({ name })).toBe(true);
  expect(ITEM_BRANDS[0]?.name).toBe('Village');
});

it('calls a unit by its name where it has no shorter one, and refuses that name to a second', async () => {
  const { fields = [], onSubmit } = unitForm();
  expect(checkFields(fields, { full: 'Tin', short: ' ' })).toEqual({});
  // With a blank short name, the tidied full name is stored in both places.
  await onSubmit?.({ full: ' Tin', short: ' ' });
  expect(UNITS.at(-1)).toMatchObject({ full: 'Tin', short: 'Tin' });
  expect(checkFields(fields, { full: 'tin' })).toEqual({ short: 'A unit with this name already exists' });
});

it('links two units once, whichever way round, and says in words what was typed', async () => {
  const [box, piece, crate] = [UNITS[0]!, UNITS[1]!, UNITS[2]!];
  // One piece is 0.08 of a box, which is easier to read the other way round: 1 / 0.08 = 12.5
  // pieces in a box.
  const typed = { factor: '0.08', to: String(box.id) };
  const hint = conversionForm(piece).fields?.find(({ key }) => key === 'factor')?.hint;
  expect(typeof hint === 'function' && hint(typed)).toMatch(/^A \w+ holds 12.5 \w+$/);
  await conversionForm(piece).onSubmit?.(typed);
  await conversionForm(crate).onSubmit?.({ factor: '10', to: String(box.id) });
  // The first link was made from the piece. Looking from the box has to find the same link.
  const { fields = [] } = conversionForm(box);
  expect(checkFields(fields, { factor: '0', to: String(piece.id) })).toEqual({
    factor: 'Enter a conversion rate',
    to: 'A conversion already links these units',
  });
  expect(UNIT_CONVERSIONS).toMatchObject([
    { bigUnitId: piece.id, factor: 0.08, smallUnitId: box.id },
    { bigUnitId: crate.id, factor: 10, smallUnitId: box.id },
  ]);
});
