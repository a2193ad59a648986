/*
 * Checks that the batches of an item are a description beside its stock: editing them never
 * changes the stock, and edits from two windows are merged. Each edit is worked out from the item
 * as it was opened and the batches entered, so a test plays a second window by reusing an older
 * `opened`.
 */
import { expect, it } from 'vitest';
import type { LedgerDocKey } from '../../records/documents';
import type { ItemRow } from '../../records/items';
import type { Batches } from '../../rules/batches';
import { itemEditOf } from '../../rules/itemEdits';
import { hydrateItems } from '../read/items';
import { PIECE, draftOf, openTestShop } from './testShop';

/** A shop with milk in these batches, all of it on the shelf. */
async function openDairy(batches: Record<string, number>) {
  const shop = openTestShop();
  const lines = Object.entries(batches).map(([batchNo, qty]) => ({ batchNo, qty }));
  // The stock is the sum of the batches, so at the start they account for all of it.
  const stock = lines.reduce((total, { qty }) => total + qty, 0);
  await shop.write({ kind: 'createItem', form: { name: 'Milk', unitId: PIECE, stock, batches: lines } });
  const id = shop.number('SELECT max(id) FROM products');
  return {
    milk: async (): Promise<ItemRow> => (await hydrateItems(shop.exec, [id]))[0] ?? expect.unreachable(),
    move: (docKey: LedgerDocKey, qty: number) =>
      shop.post(draftOf(docKey, { items: [{ itemId: id, qty, unitId: PIECE, price: 5 }] })),
    edit: (opened: ItemRow, entered: Batches) =>
      shop.write({ kind: 'updateItem', ...itemEditOf(opened, { batches: entered }) }),
  };
}

/** Changes the batches as the form does: a number in place of a quantity keeps the row and renames it. */
const changed = ({ batches }: ItemRow, changes: Record<string, number | string | null>): Batches => [
  ...batches.flatMap(({ id, batchNo, qty }): Batches => {
    // Null drops the row, text renames it under the same id, and a number sets its quantity. A
    // batch that is not mentioned stays as it was.
    const change = changes[batchNo];
    if (change === null) return [];
    return [typeof change === 'string' ? { id, batchNo: change, qty } : { id, batchNo, qty: change ?? qty }];
  }),
  ...Object.entries(changes)
    .filter(([number]) => !batches.some(({ batchNo }) => batchNo === number))
    .map(([batchNo, qty]) => ({ batchNo, qty: Number(qty) })),
];

it('leaves the stock alone whatever is said of its batches', async () => {
  const shop = await openDairy({ B1: 10 });
  await shop.move('sale-invoices', 10);
  await shop.move('purchase-bills', 10);
  const edits: Parameters<typeof changed>[1][] = [{ B2: 10 }, { B1: null }, { B2: 'B3' }, { B3: 4 }, { B3: null }];
  for (const changes of edits) {
    // Read again in each round, so that every edit starts from the result of the one before.
    const opened = await shop.milk();
    await shop.edit(opened, changed(opened, changes));
    expect((await shop.milk()).stock).toBe(10);
  }
});

// The columns are the first window's changes, the second's, and the batches expected after both.
// In the first row the two enter the same 20, which must count once and not make 40. In the last,
// the batches add up to 42 while the stock stays at 14 + 20 = 34.
it.each<[string, Parameters<typeof changed>[1], Parameters<typeof changed>[1], Record<string, number>]>([
  ['both name the same delivery', { B2: 20 }, { B2: 20 }, { B1: 14, B2: 20 }],
  ['one counts a batch that the other renames', { B1: 17 }, { B1: 'B9' }, { B9: 17 }],
  ['one removes a batch, the other names a new one', { B3: 8, B1: null }, { B2: 12 }, { B3: 8, B2: 12 }],
  ['both add what no bill brought', { B2: 25 }, { B3: 3 }, { B1: 14, B2: 25, B3: 3 }],
])('keeps the batches of both windows when %s', async (_, first, second, batches) => {
  const shop = await openDairy({ B1: 14 });
  await shop.move('purchase-bills', 20);
  const opened = await shop.milk();
  await shop.edit(opened, changed(opened, first));
  // Still based on the first `opened`, so this window knows nothing of the edit just stored.
  await shop.edit(opened, changed(opened, second));
  const milk = await shop.milk();
  expect(Object.fromEntries(milk.batches.map(({ batchNo, qty }) => [batchNo, qty]))).toEqual(batches);
  expect(milk.stock).toBe(34);
});
