/*
 * Tests how figures in the bulk grid are adjusted, shown, searched, and kept apart from what
 * others change meanwhile. The edits are values of their own beside the stored rows: a step takes
 * edits and returns new ones, so a test can hold on to an earlier state and compare. Tests that
 * need stored items open the test books first, and the last one also writes to them as another
 * window would.
 */
import { expect, it } from 'vitest';
import { sleep } from '#basics/sleep';
import { openTestBooks } from '#data/books/testBooks';
import { EGGS, PIECE, SOAP, TEA, draftOf } from '#shared/erp/write/testShop';
import {
  NO_EDITS,
  adjustedPrice,
  buildRows,
  changedFigures,
  editedRows,
  findRows,
  textIn,
  typedSince,
  withTyped,
  withoutOvertaken,
  type BulkEdits,
  type BulkField,
} from './bulkRows';

// Larger results become whole, small ones keep their decimals: 105 and 10% make 115.5 and give
// 116, but 35 gives 38.5. A cut of more than 100% stops at 0, and a text that is no number stays
// as it is.
it.each([
  ['150', 10, '165'],
  ['35', 10, '38.5'],
  ['0.4', 10, '0.44'],
  ['1.3', 10, '1.43'],
  ['0.01', 10, '0.011'],
  ['105', 10, '116'],
  ['99', -15, '84'],
  ['250', 12.5, '281'],
  ['250', -100, '0'],
  ['250', -150, '0'],
  ['', 10, ''],
  ['.', 10, '.'],
])('changes a price of "%s" by %f%% to "%s"', (price, percent, changed) =>
  expect(adjustedPrice(price, percent)).toBe(changed),
);

it('shows no more decimals of a stored figure than somebody would type, and all that were typed', () => {
  const row = {
    id: 1,
    name: 'Oil',
    isService: false,
    salePrice: '95.8333333333',
    purchasePrice: '1.125',
    stock: '',
    unit: '',
  };
  // `unsaved` marks a figure as typed, which is why 7.12345 stays whole below while stored figures
  // are shortened.
  const shown = (stock: string, unsaved?: BulkField[]) =>
    (['salePrice', 'purchasePrice', 'stock'] as const).map((field) => textIn({ ...row, stock, unsaved }, field));
  expect(shown('3.3333333333333335')).toEqual(['95.83', '1.125', '3.333']);
  expect(shown('0.30000000000000004')).toEqual(['95.83', '1.125', '0.3']);
  expect(shown('7.12345', ['stock'])).toEqual(['95.83', '1.125', '7.12345']);
});

it('finds a pack by its code, but takes a figure for part of a name where there is one', async () => {
  // Here 10 is both the code of one item and part of another's name, so the search has to choose.
  await openTestBooks(({ db }) =>
    db.exec(`UPDATE products SET code = '8964000300044' WHERE id = ${SOAP}; UPDATE products SET code = '10' WHERE id = ${TEA};
      UPDATE products SET name = 'Eggs 10' WHERE id = ${EGGS}`),
  );
  const found = (search: string) => findRows(buildRows(), search).map(({ id }) => id);
  expect(['8964000300044', '10'].map(found)).toEqual([[SOAP], [EGGS]]);
});

it('keeps what was typed while the last changes were saved, and counts it from those', async () => {
  await openTestBooks();
  const stored = buildRows();
  // Types as the grid does: into the row as it looks with the edits so far, not into the stored
  // one.
  const type = (edits: BulkEdits, id: number, field: BulkField, text: string): BulkEdits => {
    const shown = editedRows(stored, edits).filter((row) => row.id === id);
    return withTyped(edits, shown, field, () => text);
  };
  let edits = type(NO_EDITS, SOAP, 'salePrice', '11');
  edits = type(edits, SOAP, 'stock', '90');
  edits = type(edits, TEA, 'salePrice', '22');
  // Stands for what was sent to be saved. It must stay unchanged by the typing that follows, or
  // there would be nothing to compare with.
  const saved = edits;
  // A price carries the figure it replaces, a stock the time at which it was counted.
  expect(changedFigures(saved)).toEqual([
    { id: SOAP, salePrice: 11, was: { salePrice: 10 }, stock: 90, countedAt: expect.any(Number) },
    { id: TEA, salePrice: 22, was: { salePrice: 20 } },
  ]);

  edits = type(edits, SOAP, 'stock', '95');
  edits = type(edits, SOAP, 'purchasePrice', '7');
  // 20 is the price in the rows read at the start, but 22 has been saved since. So going back to
  // 20 is a change, and is counted from 22.
  edits = type(edits, TEA, 'salePrice', '20');
  const left = typedSince(edits, saved);
  expect(changedFigures(left)).toEqual([
    { id: SOAP, purchasePrice: 7, was: { purchasePrice: 0 }, stock: 95, countedAt: expect.any(Number) },
    { id: TEA, salePrice: 20, was: { salePrice: 22 } },
  ]);
  expect(typedSince(saved, saved).size).toBe(0);
});

it('takes a count for what is on the shelf then: a sale goes off it, and nobody else’s count adds to it', async () => {
  const { shop, writeElsewhere } = await openTestBooks();
  const count = (edits: BulkEdits, text: string): BulkEdits => {
    const shown = editedRows(buildRows(), edits).filter(({ id }) => id === SOAP);
    return withTyped(edits, shown, 'stock', () => text);
  };
  // The pause puts the sale in a later millisecond than the count before it, so that their order
  // is certain.
  const sell = async (qty: number) => {
    // What is sold in the very moment of a count was there, or not.
    await sleep(2);
    const items = [{ itemId: SOAP, qty, unitId: PIECE, price: 10 }];
    return writeElsewhere({ kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { items, total: qty * 10 }) });
  };
  const first = count(NO_EDITS, '90');
  await sell(3);
  // The second count replaces the first, so the sale of 3 before it no longer matters. Only the 1
  // sold afterwards goes off: 88 − 1 = 87.
  const second = count(first, '88');
  await sell(1);
  const { left } = withoutOvertaken(buildRows(), second);
  // Typed before the write below but after the edits to be written were taken, like typing while a
  // save is running.
  const typedMeanwhile = count(left, '89');
  await writeElsewhere({ kind: 'setItemFigures', items: changedFigures(left) });
  expect(shop.stock(SOAP)).toBe(87);

  // The window's own save of 88 must not count as somebody else's change, so the 89 is still there
  // to be saved.
  const later = withoutOvertaken(buildRows(), typedSince(typedMeanwhile, left));
  expect(changedFigures(later.left)).toEqual([{ id: SOAP, stock: 89, countedAt: expect.any(Number) }]);

  // Both are counted at a stock of 87, which the other window then raises by 8 to 95. The count of
  // 95 agrees and is dropped silently, while 96 is dropped with a reason.
  const same = count(NO_EDITS, '95');
  const other = count(NO_EDITS, '96');
  await writeElsewhere({ kind: 'adjustStock', itemId: SOAP, delta: 8 });
  expect(
    [same, other]
      .map((edits) => withoutOvertaken(buildRows(), edits))
      .map(({ left, overtaken }) => [changedFigures(left), overtaken.map(({ reason }) => reason)]),
  ).toEqual([
    [[], []],
    [[], ["the stock is 95 by now, so 96 isn't saved"]],
  ]);
});
