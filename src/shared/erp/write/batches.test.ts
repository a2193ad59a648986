import fc from 'fast-check';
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
  const stock = lines.reduce((total, { qty }) => total + qty, 0);
  await shop.write({ kind: 'createItem', form: { name: 'Milk', unitId: PIECE, stock, batches: lines } });
  const id = shop.number('SELECT max(id) FROM products');
  return {
    milk: async (): Promise<ItemRow> => (await hydrateItems(shop.exec, [id]))[0] ?? expect.unreachable(),
    move: (docKey: LedgerDocKey, qty: number) =>
      shop.post(draftOf(docKey, { items: [{ itemId: id, qty, unitId: PIECE, price: 5 }] })),
    adjust: (delta: number) => shop.write({ kind: 'adjustStock', itemId: id, delta }),
    edit: (opened: ItemRow, entered: Batches) =>
      shop.write({ kind: 'updateItem', ...itemEditOf(opened, { batches: entered }) }),
  };
}

type Dairy = Awaited<ReturnType<typeof openDairy>>;

/** Changes the batches as the form does: a number in place of a quantity keeps the row and renames it. */
const changed = ({ batches }: ItemRow, changes: Record<string, number | string | null>): Batches => [
  ...batches.flatMap(({ id, batchNo, qty }): Batches => {
    const change = changes[batchNo];
    if (change === null) return [];
    return [typeof change === 'string' ? { id, batchNo: change, qty } : { id, batchNo, qty: change ?? qty }];
  }),
  ...Object.entries(changes)
    .filter(([number]) => !batches.some(({ batchNo }) => batchNo === number))
    .map(([batchNo, qty]) => ({ batchNo, qty: Number(qty) })),
];

const sell = (qty: number) => (shop: Dairy) => shop.move('sale-invoices', qty);
const buy = (qty: number) => (shop: Dairy) => shop.move('purchase-bills', qty);
const nothing = () => undefined;

it.each<
  [
    name: string,
    was: Record<string, number>,
    before: (shop: Dairy) => unknown,
    changes: Parameters<typeof changed>[1],
    left: number,
    meanwhile?: (shop: Dairy) => unknown,
  ]
>([
  ['more of a batch', { B1: 14, B2: 6 }, nothing, { B2: 9 }, 23],
  ['less of a batch', { B1: 14, B2: 6 }, nothing, { B2: 5 }, 19],
  ['a renamed batch', { B1: 14, B2: 6 }, sell(3), { B2: 'B3' }, 17],
  ['a removed batch', { B1: 14, B2: 6 }, nothing, { B2: null }, 14],
  ['the last batch removed', { B1: 14 }, sell(4), { B1: null }, 10],
  ['an empty batch removed after sales', { B1: 14, B2: 6 }, sell(14), { B1: null }, 6],
  ['a batch removed of which some was sold', { B1: 14, B2: 6 }, sell(4), { B1: null }, 6],
  ['a batch after its sales', { B1: 14, B2: 6 }, sell(4), { B1: 10 }, 16],
  ['a delivery named after its bill', { B1: 14 }, buy(20), { B2: 20 }, 34],
  ['part of a delivery named', { B1: 14 }, buy(20), { B2: 5 }, 34],
  ['a delivery of more than its bill', { B1: 14 }, buy(20), { B2: 24 }, 38],
  ['the first batch', {}, buy(50), { B1: 10 }, 50],
  ['the first batch of an item without stock', {}, nothing, { B1: 10 }, 10],
  ['a delivery named while its bill is stored', { B1: 14 }, nothing, { B2: 20 }, 34, buy(20)],
  ['the first batches while some is sold', {}, buy(50), { B1: 30, B2: 20 }, 48, sell(2)],
  ['a batch after sales that were stored meanwhile', { B1: 14, B2: 6 }, nothing, { B1: null }, 6, sell(14)],
])('the stock is what stands on the shelf: %s', async (_, was, before, changes, left, meanwhile) => {
  const shop = await openDairy(was);
  await before(shop);
  const opened = await shop.milk();
  await meanwhile?.(shop);
  await shop.edit(opened, changed(opened, changes));
  expect((await shop.milk()).stock).toBe(left);
});

it.each<[string, Parameters<typeof changed>[1], Parameters<typeof changed>[1], Record<string, number>, number]>([
  ['both name the same delivery', { B2: 20 }, { B2: 20 }, { B1: 14, B2: 20 }, 34],
  ['one counts a batch that the other renames', { B1: 17 }, { B1: 'B9' }, { B9: 17 }, 34],
  ['one removes a batch, the other names a new one', { B3: 8, B1: null }, { B2: 12 }, { B3: 8, B2: 12 }, 28],
  ['both add what no bill brought', { B2: 25 }, { B3: 3 }, { B1: 14, B2: 25, B3: 3 }, 39],
])('keeps the batches of both windows when %s', async (_, first, second, batches, left) => {
  const shop = await openDairy({ B1: 14 });
  await shop.move('purchase-bills', 20);
  const opened = await shop.milk();
  await shop.edit(opened, changed(opened, first));
  await shop.edit(opened, changed(opened, second));
  const milk = await shop.milk();
  expect(Object.fromEntries(milk.batches.map(({ batchNo, qty }) => [batchNo, qty]))).toEqual(batches);
  expect(milk.stock).toBe(left);
});

/** The shelf as a person keeps it: packets with a sticker of their batch, packets without, and stickers left over. */
function openShelf() {
  let [labelled, bare, leftOver] = [0, 0, 0];
  const times = (count: number, act: () => void) => Array.from({ length: count }, act);
  return {
    stock: () => labelled + bare,
    arrive: (count: number) => times(count, () => (leftOver > 0 ? (leftOver--, labelled++) : bare++)),
    leave: (count: number) => times(count, () => (bare > 0 ? bare-- : (labelled--, leftOver++))),
    label: (count: number) => times(count, () => (bare > 0 && bare--, labelled++)),
    unlabel: (count: number) => times(count, () => (leftOver > 0 ? leftOver-- : labelled--)),
    forgetBatches: () => ([labelled, bare, leftOver] = [0, labelled + bare, 0]),
  };
}

const DEEDS = ['sale-invoices', 'sale-return', 'purchase-bills', 'purchase-return', 'adjust', 'batches'] as const;
const deed = fc.record({
  kind: fc.constantFrom(...DEEDS, 'batches' as const),
  qty: fc.integer({ min: 1, max: 12 }),
  batches: fc.dictionary(fc.constantFrom('B1', 'B2', 'B3'), fc.option(fc.integer({ min: 0, max: 12 }))),
});

it('keeps to the shelf through any sales, purchases, returns, counts and edits of batches', { retry: 0 }, async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(deed, { maxLength: 12 }), async (deeds) => {
      const [shop, shelf] = [await openDairy({}), openShelf()];
      for (const { kind, qty, batches } of deeds) {
        const milk = await shop.milk();
        if (kind === 'batches') {
          const entered = changed(milk, batches);
          const more = [entered, milk.batches]
            .map((lines) => lines.reduce((total, line) => total + (line.qty ?? 0), 0))
            .reduce((now, before) => now - before);
          if (entered.length === 0) shelf.forgetBatches();
          else if (more > 0) shelf.label(more);
          else shelf.unlabel(-more);
          await shop.edit(milk, entered);
        } else {
          const brings = kind === 'purchase-bills' || kind === 'sale-return' || (kind === 'adjust' && qty % 2 === 0);
          const moved = brings ? qty : Math.min(qty, shelf.stock());
          if (moved === 0) continue;
          if (brings) shelf.arrive(moved);
          else shelf.leave(moved);
          await (kind === 'adjust' ? shop.adjust(brings ? moved : -moved) : shop.move(kind, moved));
        }
        expect((await shop.milk()).stock).toBe(shelf.stock());
      }
    }),
    { numRuns: 60 },
  );
});
