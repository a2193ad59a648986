import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { post } from './testDocuments';
import { TestTill, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.close());

/** A stolen packet is missed by the next count. */
const step = fc.record({
  at: fc.nat(2),
  does: fc.constantFrom('sells', 'sells', 'buys', 'steals', 'counts', 'syncs'),
  packets: fc.integer({ min: 1, max: 9 }),
});

/** It is typed in "Set Exact", the bulk update or the item form. */
function countOf(item: ItemRow, delta: number, nth: number): ErpWriteOp {
  if (nth % 3 === 0) return { kind: 'adjustStock', itemId: item.id, delta, isCount: true };
  if (nth % 3 === 1) return { kind: 'setItemFigures', items: [{ id: item.id, stockDelta: delta }] };
  return { kind: 'updateItem', ...itemEditOf(item, { stock: (item.stock ?? 0) + delta }) };
}

it(
  'shows what was last counted on the shelf, less what was sold since, whoever syncs first',
  { retry: 0, timeout: 120_000 },
  () =>
    fc.assert(
      fc.asyncProperty(fc.array(step, { maxLength: 14, size: 'max' }), async (steps) => {
        const session = await service.openShop();
        const tills = [new TestTill(session), new TestTill(session), new TestTill(session)] as const;
        let [shelf, missing] = [100, 0];
        await tills[0].write({ kind: 'createItem', form: { name: 'Soap', itemCode: 'soap', stock: shelf } });
        await untilQuiet(...tills);
        for (const [nth, { at, does, packets }] of steps.entries()) {
          const till = tills[at] ?? tills[0];
          const bill = { ref: `B-${nth}`, total: packets * 100, partyId: null };
          // A count names its millisecond.
          await new Promise((done) => setTimeout(done, 2));
          if (does === 'syncs') await till.sync();
          else if (does === 'counts') {
            const [soap] = (await till.books()).items;
            const delta = shelf - (soap?.stock ?? 0);
            if (soap) await till.write(countOf(soap, delta, nth));
            // A count that agrees with the books isn't stored.
            if (delta !== 0) missing = 0;
          } else {
            shelf += does === 'buys' ? packets : -packets;
            if (does === 'steals') missing += packets;
            else await post(till, does === 'buys' ? 'purchase-bills' : 'sale-invoices', bill);
          }
        }
        await untilQuiet(...tills);
        for (const till of tills) expect((await till.books()).items[0]?.stock).toBe(shelf + missing);
        for (const till of tills) till.db.close();
      }),
      { numRuns: 15 },
    ),
);
