/*
 * Plays single histories in which a count and a sale on different tills become known in an
 * unhelpful order, and checks that the tills agree on one stock. The item starts at 50, and 100 of
 * a bill's total takes one packet. Besides plain syncs, the cases cover counts saved late, backups
 * restored on another computer, a line that breaks halfway and a clock that is put back. Each test
 * ends by syncing the tills until they are quiet and reading the stock from their books.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NoAnswer } from '#shared/apiError';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { count, documentOf, pause, post } from './testDocuments';
import { TestTill, openTwoTills, startTestService, untilQuiet, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.close());

/** What the screens send of a stock that was typed `at`, while the books showed the item as `was`. */
const SCREENS: Record<string, (was: ItemRow, typed: number, at: number) => ErpWriteOp> = {
  '"Set Exact" or the bulk update': ({ id }, typed, at) => ({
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
    // The time is taken before the syncs, while was still shows 50. If the form's change were
    // applied as a difference of -5 to the 45 that the sync leaves, the sale would be taken off
    // twice and give 40.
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

it.each(['has synced before', 'is empty'])(
  'has in a count of a backup what another till had sold before it, if the new computer that restores it %s',
  async (beginning) => {
    const [front, back] = await openTwoTills(service);
    await post(back, 'sale-invoices', { ref: 'B-1', total: 700 });
    await count(front, 43);
    // The backup has the count of 43 but not the sale of 7, which reaches the service just
    // afterwards. The restored books therefore meet a sale that is older than their count.
    const backup = front.backUp();
    await back.sync();
    const computer = new TestTill(front.session);
    if (beginning === 'has synced before') await computer.sync();
    await computer.restore(backup, { answer: 'keep' });
    await untilQuiet(computer, back);
    for (const till of [computer, back]) expect((await till.books()).items[0]?.stock).toBe(43);
  },
);

it('has in a second count what another till had sold before the first, if its line breaks between its sales and what it corrects of that count', async () => {
  const [front, back] = await openTwoTills(service);
  await post(back, 'sale-invoices', { ref: 'B-1', total: 400 });
  await count(front, 45);
  await front.sync();
  await back.sync(async ({ body }, deliver) => {
    // Lets the sale through and stops the first request that carries adjustments, so front can
    // hear of the sale of 4 without what back has to correct of the count of 45.
    if (JSON.stringify(body ?? '').includes('"table":"adjustments"')) throw new NoAnswer('The line broke.');
    return deliver();
  });
  await count(front, 43);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(43);
});

it('keeps a later count over one that the restored backup hadn’t sent yet', async () => {
  const [front, back] = await openTwoTills(service);
  const price = async (salePrice: number) =>
    front.write({ kind: 'setItemPrice', itemId: (await front.books()).items[0]?.id ?? 0, price: salePrice });
  await price(110);
  await count(front, 45);
  // The backup holds the count of 45 as unsent work, while the shop goes on to a count of 43.
  // Sending the old one after the restore must not put it on top of the newer.
  const backup = front.backUp();
  await price(120);
  await count(front, 43);
  await untilQuiet(front, back);
  const computer = new TestTill(front.session);
  await untilQuiet(computer);
  await computer.restore(backup, { answer: 'keep' });
  await untilQuiet(computer, back);
  for (const till of [computer, back]) expect((await till.books()).items[0]?.stock).toBe(43);
});

it('holds a count that agrees with the books over what a van had taken back before it', async () => {
  const [front, van] = await openTwoTills(service);
  // Two sour ones, which are thrown away.
  await post(van, 'sale-return', { ref: 'R-1', total: 200 });
  // Front's books already show 50, so for them this count changes nothing. It still has to be told
  // to the van, whose return of 2 would otherwise make it 52.
  await count(front, 50);
  await untilQuiet(van, front);
  for (const till of [front, van]) expect((await till.books()).items[0]?.stock).toBe(50);
});

it('adds to a count what was deleted after it on a new computer, before that got the shop’s backup', async () => {
  const [front, back] = await openTwoTills(service);
  await post(front, 'sale-invoices', { ref: 'B-1', total: 500 });
  await front.sync();
  await count(back, 44);
  // Written after the sync, so the backup has something that the service doesn't know yet.
  await front.write({ kind: 'createParty', form: { name: 'Rana' } });
  const backup = front.backUp();
  const computer = new TestTill(front.session);
  await computer.sync();
  // The count of 44 had the sale of 5 in it, so this deletion brings 49. It happens before the
  // restore, which must not lose it with the books that it replaces.
  await computer.write({ kind: 'removeLedgerTxn', source: (await documentOf(computer, 500)).__src });
  await computer.restore(backup, { answer: 'keep' });
  await untilQuiet(computer, back);
  for (const till of [computer, back]) expect((await till.books()).items[0]?.stock).toBe(49);
});

it.each(['corrected', 'deleted'])(
  'has in a count a bill that was %s and sent before the clock was put back',
  async (how) => {
    const [front, back] = await openTwoTills(service);
    // The bill and its change are stored under a time two hours ahead, so by their times they lie
    // after the count, although they came before it. Taken for later changes, they would move the
    // 40.
    front.minutesAhead = 120;
    await post(front, 'sale-invoices', { ref: 'B-1', total: 500 });
    const bill = await documentOf(front, 500);
    if (how === 'deleted') await front.write({ kind: 'removeLedgerTxn', source: bill.__src });
    else await post(front, 'sale-invoices', { ref: 'B-1', total: 300 }, bill);
    await untilQuiet(front, back);
    await pause();
    // The network sets the clock, while the program runs.
    await front.setClock(0);
    const [soap] = (await front.books()).items;
    await front.write({ kind: 'setItemFigures', items: [{ id: soap?.id ?? 0, stock: 40, countedAt: Date.now() }] });
    await untilQuiet(front, back);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(40);
  },
);
