import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { post } from './testDocuments';
import { openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.close());
const pause = () => new Promise((done) => setTimeout(done, 5));

/** What the screens send of a stock that was typed `at`, while the books showed the item as `was`. */
const SCREENS: Record<string, (was: ItemRow, typed: number, at: number) => ErpWriteOp> = {
  'the bulk update': ({ id }, typed, at) => ({
    kind: 'setItemFigures',
    items: [{ id, stock: typed, countedAt: at }],
  }),
  'the item form': (was, stock, at) => ({ kind: 'updateItem', ...itemEditOf(was, { stock }), countedAt: at }),
};

it.each(Object.keys(SCREENS))(
  'has in a count, typed in %s and saved after a sync, what the other counter had sold before it',
  async (screen) => {
    const [front, back] = await openTwoTills(service);
    await post(back, 'sale-invoices', { ref: 'B-1', total: 500 });
    await pause();
    // 45 of 50 lie on the shelf, and that is typed.
    const [was] = (await front.books()).items;
    const at = Date.now();
    if (!was) throw new Error('There is no soap.');
    await pause();
    // A cashier scans an unknown code at this counter, which starts a sync.
    await back.sync();
    await front.sync();
    await front.write(SCREENS[screen]!(was, 45, at));
    await untilQuiet(front, back);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(45);
  },
);
