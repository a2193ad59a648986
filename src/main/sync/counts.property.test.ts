/*
 * Lets tills sell, buy, count, correct and sync against one test service, and checks that they end
 * with the same stock of one item: what was last counted, with what was moved since. The first
 * test draws random histories and keeps a model of the real shelf beside the books, from which it
 * derives the expected figure. The others play fixed orders of events in which news of a sale
 * reaches a count late, under a wrong clock or after a broken sync. 100 of a bill's total stands
 * for one packet. The tills sync until they are quiet before their stocks are compared.
 */
import fc from 'fast-check';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { NoAnswer } from '#shared/apiError';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { LedgerDraft } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { itemEditOf } from '#shared/rules/itemEdits';
import { RECORDS_PATH } from '#shared/sync/books/exchange';
import { count, documentOf, pause, post } from './testDocuments';
import { TestTill, openTwoTills, startTestService, untilQuiet, type Line, type TestService } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.close());

/** A stolen packet is missed by the next count. */
const step = fc.record({
  at: fc.nat(2),
  does: fc.constantFrom('sells', 'sells', 'buys', 'corrects', 'deletes', 'steals', 'counts', 'syncs', 'sets its clock'),
  packets: fc.integer({ min: 1, max: 9 }),
});

/**
 * By default, fast-check keeps arrays shorter than a larger maxLength allows. With size max the
 * full 14 steps come up, which leaves room for sales, counts, corrections and syncs on three tills
 * in one history.
 */
const life = fc.array(step, { maxLength: 14, size: 'max' });

/**
 * By how many minutes the clock of each till is ahead, and how each came by the item: all from one till, or each by itself with
 * what was on the shelf, or the last till alone that way, while the others added it at a sale without a word about its stock.
 */
const beginning = fc.tuple(
  fc.constantFrom([0, 0, 0], [0, 0, 0], [0, -3, 0], [120, 0, -3], [-120, 50_000, 3]),
  fc.constantFrom('shared', 'counted by each', 'counted by one'),
);

/** It is typed in "Set Exact" or the bulk update, or else in the item form. */
const countOf = (item: ItemRow, stock: number, isInForm: boolean): ErpWriteOp =>
  isInForm
    ? { kind: 'updateItem', ...itemEditOf(item, { stock }) }
    : { kind: 'setItemFigures', items: [{ id: item.id, stock }] };

// The model and the tills live through the same steps, but thefts are known to the model alone.
// There is no retry, because a second attempt would draw other histories and could hide the
// failing one. SYNC_RUNS sets how many histories are tried, with 25 as the default.
it(
  'shows what was last counted on the shelf, and what was moved since, whoever syncs first',
  { retry: 0, timeout: 120_000 },
  () =>
    fc.assert(
      fc.asyncProperty(life, beginning, async (steps, [clocks, beginning]) => {
        // Tills that were alone make the item by themselves, so their first meeting has to join
        // several items into one, and not just exchange bills.
        const wereAlone = beginning !== 'shared';
        const session = await service.openShop();
        const tills = [new TestTill(session), new TestTill(session), new TestTill(session)] as const;
        let shelf = 100;
        // This and countedAt hold the real time of the test, not that of a till's clock, so a
        // wrong clock can't blur which theft came before which count.
        const stolen: { at: number; packets: number }[] = [];
        let countedAt = 0;
        /** Until somebody has counted, the books only know what was moved. */
        let uncounted = 100;
        // A count that is typed early and saved late must not move countedAt back, hence the
        // maximum. Once there is a count, the books start from a real figure and nothing is left
        // uncounted.
        const noteCount = (at: number) => ([countedAt, uncounted] = [Math.max(countedAt, at), 0]);
        /** Counts that are typed, and not saved yet. */
        const typed = new Map<TestTill, () => Promise<void>>();
        // Saves what this till has typed, if anything, and forgets it, so that the round of saves
        // at the end doesn't repeat it.
        const save = async (till: TestTill) => {
          await typed.get(till)?.();
          typed.delete(till);
        };
        /** The latest total of each bill, by its number. */
        const totals = new Map<string, number>();
        for (const [at, till] of tills.entries()) till.minutesAhead = clocks[at] ?? 0;
        // If one till alone has counted, it is the third, and the others create the item with 0.
        // Until the third adds it or somebody counts, the 100 packets of the beginning are missing
        // from the books, which is what uncounted stands for.
        const addSoap = (till: TestTill) => {
          const isCounted = beginning !== 'counted by one' || till === tills[2];
          if (isCounted) uncounted = 0;
          return till.write({
            kind: 'createItem',
            form: { name: 'Soap', itemCode: 'soap', stock: isCounted ? shelf : 0 },
          });
        };
        await addSoap(tills[0]);
        if (!wereAlone) await untilQuiet(...tills);
        // The position of a step names its bill and, by its remainder of 3, picks how a count is
        // entered, so a replayed history takes the same choices again.
        for (const [nth, { at, does: asked, packets }] of steps.entries()) {
          // A first delivery counts an item, too.
          const does = beginning === 'counted by one' && asked === 'buys' ? 'sells' : asked;
          const till = tills[at] ?? tills[0];
          const bill = { ref: `B-${nth}`, total: packets * 100, partyId: null, allowNegativeStock: true };
          // What the others have missed before they met, they find again.
          if (wereAlone && does === 'steals') continue;
          // Moves time on between steps. A theft in the same millisecond as a count would fail the
          // comparison with countedAt below and be taken for one before it.
          await pause();
          // Each till that was used alone has the item from the day on which it first needs it, and begins to share it later.
          if ((await till.books()).items.length === 0) await addSoap(till).then(pause);
          // A till holds one typed count at most. The older one is saved before the next is typed,
          // or the map would overwrite it and the count would be lost.
          if (does === 'counts') await save(till);
          // A clock that is right goes wrong by packets * 10 - 50 minutes, from -40 for 1 packet
          // to 40 for 9, while 5 packets leave it right. A clock that is wrong is put right.
          if (does === 'syncs') await till.sync();
          else if (does === 'sets its clock') await till.setClock(till.minutesAhead === 0 ? packets * 10 - 50 : 0);
          else if (does === 'counts') {
            const { items, adjustments } = await till.books();
            const [soap] = items;
            // To the item's form, one that it showed wasn't typed.
            if (!soap || (soap.stock === shelf && nth % 3 === 2)) continue;
            // Both are fixed at the moment of typing, since the shelf may change before a delayed
            // save. What is sold in between was moved after the count and has to come off the
            // typed figure.
            const [at, stock] = [Date.now(), shelf];
            // Steps 1, 4, 7 and so on are typed now and saved later. The others are saved at once:
            // 2, 5 and 8 through the item form, 0, 3 and 6 as in the bulk update.
            if (nth % 3 === 1)
              typed.set(till, async () => {
                // Whoever hears of another count meanwhile is told that theirs isn't saved.
                if ((await till.books()).adjustments[0]?.id !== adjustments[0]?.id) return;
                // The till is told the time by its own clock, as far off as that is when the count
                // is saved, while the model notes the real time.
                const items = [{ id: soap.id, stock, countedAt: at + till.minutesAhead * 60_000 }];
                await till.write({ kind: 'setItemFigures', items });
                // This isn't reached if the count was dropped above, so the model goes on from the
                // other count.
                noteCount(at);
              });
            else {
              await till.write(countOf(soap, shelf, nth % 3 === 2));
              noteCount(at);
            }
          } else if (does === 'corrects' || does === 'deletes') {
            // Picks a bill whose latest total this till knows. One that it knows with an older
            // total is passed over, so a change starts from the current figure. Deleted bills have
            // 0 in the map and match nothing, because a bill here comes to at least 100.
            const bill = (await till.books()).ledger.find(({ ref, total }) => totals.get(ref) === total);
            if (!bill) continue;
            const total = does === 'corrects' ? packets * 100 : 0;
            // Turns the change of the total into packets, with the sign of the document. A sale
            // cut from 500 to 300 gives -1 * -200 / 100, so 2 packets come back. A deleted
            // purchase of 400 gives 1 * -400 / 100, so 4 go.
            shelf += ((bill.docKey === 'purchase-bills' ? 1 : -1) * (total - bill.total)) / 100;
            totals.set(bill.ref, total);
            if (total > 0)
              await post(till, bill.docKey, { ref: bill.ref, total, partyId: null, allowNegativeStock: true }, bill);
            else await till.write({ kind: 'removeLedgerTxn', source: bill.__src });
          } else {
            if (does !== 'steals') totals.set(bill.ref, bill.total);
            shelf += does === 'buys' ? packets : -packets;
            // A theft has already left the shelf above, and no till hears of it.
            if (does === 'steals') stolen.push({ at: Date.now(), packets });
            else await post(till, does === 'buys' ? 'purchase-bills' : 'sale-invoices', bill);
          }
        }
        for (const till of tills) await save(till);
        await untilQuiet(...tills);
        // Thefts after the last count are unknown to the books and are added back; earlier ones
        // are in that count. From 100, a sale of 3, a theft of 2, a count of 95, a theft of 1 and
        // a sale of 4 leave 90 on the shelf, and the books show 90 + 1 - 0 = 91.
        const missing = stolen.reduce((sum, { at, packets }) => sum + (at > countedAt ? packets : 0), 0);
        // A single figure also means a single item, even where the tills had each made their own.
        // If nobody has counted, a sale of 3 gives 97 + 0 - 100 = -3.
        for (const till of tills)
          expect((await till.books()).items.map(({ stock }) => stock)).toEqual([shelf + missing - uncounted]);
        for (const till of tills) till.db.close();
      }),
      { numRuns: Number(process.env.SYNC_RUNS ?? 25) },
    ),
);

it.each(['the till that counted', 'the other till'])(
  'has in a count what another till had corrected or deleted before it, if %s syncs first',
  async (first) => {
    const [front, back] = await openTwoTills(service);
    // These take 10 of the 50 packets, so both tills show 40 before the changes begin.
    for (const total of [100, 200, 300, 400]) await post(back, 'sale-invoices', { ref: `B-${total}`, total });
    await untilQuiet(front, back);
    const remove = async (total: number) =>
      back.write({ kind: 'removeLedgerTxn', source: (await documentOf(back, total)).__src });
    // Four come back, and two more go.
    await remove(400);
    await post(back, 'sale-invoices', { ref: 'B-200', total: 400 }, await documentOf(back, 200));
    // The shelf should have 42 by now, but front hasn't heard of the changes and shows 40. The
    // count is worth -12, not the -10 that front sees; with -10, the tills would end at 34 instead
    // of 30 + 3 - 1 = 32.
    await count(front, 30);
    // Three come back, and one more goes.
    await remove(300);
    await post(back, 'sale-invoices', { ref: 'B-100', total: 200 }, await documentOf(back, 100));
    await untilQuiet(...(first === 'the other till' ? [back, front] : [front, back]));
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(32);
  },
);

it.each([
  [5, 'counted', 'stays'],
  [5, 'sold', 'stays'],
  [-5, 'counted', 'stays'],
  [-5, 'sold', 'stays'],
  [5, 'counted', 'is put right'],
  [-5, 'sold', 'is put right'],
])(
  'knows what was sold before a count on a till whose clock is %i hours off, if who has %s syncs first, and it %s',
  async (hours, first, then) => {
    // The count of 46 has the sale of 4 in it, and the sale of 1 comes off it, which gives 45.
    // Going by the stored times alone, a clock 5 hours ahead would put both sales after the count,
    // for 41, and one 5 hours behind would put both before it, for 46.
    const [front, back] = await openTwoTills(service);
    back.minutesAhead = hours * 60;
    await post(back, 'sale-invoices', { ref: 'B-1', total: 400 });
    await count(front, 46);
    await post(back, 'sale-invoices', { ref: 'B-2', total: 100 });
    if (then === 'is put right') await back.setClock(0);
    if (first === 'counted') await front.sync();
    await untilQuiet(back, front);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(45);
  },
);

it.each([
  ['years', 'before', 40],
  ['hours', 'after', 37],
])(
  'keeps the time of a count if the clock is %s behind the next morning, until the network sets it, and another till had sold %s it',
  async (behind, when, stock) => {
    const [front, back] = await openTwoTills(service);
    // Gives the item one fixed day of creation on both tills, in place of the moment of the run.
    for (const till of [front, back]) till.db.exec("UPDATE products SET created_at = '2025-03-10T09:00:00.000Z'");
    const sell = () => post(front, 'sale-invoices', { ref: 'B-1', total: 300 });
    if (when === 'before') await sell();
    await count(back, 40);
    if (when === 'after') await sell();
    // The count was typed while the clock was still right. Now the clock falls back by about 5.7
    // years or by 5 hours, and setClock puts it right, given the wrong time that the till had
    // until then.
    back.minutesAhead = behind === 'years' ? -3_000_000 : -300;
    await back.setClock(0, new Date(Date.now() + back.minutesAhead * 60_000));
    await untilQuiet(front, back);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(stock);
  },
);

// Three lines of one packet turn 50 into 47. Both tills know the bill, then back changes it, then
// front counts without having heard of that. The count has to stay at 40, whether the change gave
// back 1 packet or 3.
it.each(['corrected', 'deleted'])('has in a count each line of a long bill that another till %s later', async (how) => {
  const [front, back] = await openTwoTills(service);
  const [soap] = (await back.books()).items;
  const line = { itemId: soap?.id ?? 0, qty: 1, unitId: 0, price: 100 };
  const bill: Partial<LedgerDraft> = {
    ref: 'B-1',
    total: 300,
    items: [line, line, line],
    paymentMethod: 'credit',
    balance: 300,
  };
  await post(back, 'sale-invoices', bill);
  // It took some milliseconds to store.
  back.db.exec(
    `UPDATE sale_items SET createdAt = strftime('%Y-%m-%dT%H:%M:%fZ', createdAt, (id / 100.0) || ' seconds')`,
  );
  // A line with the id 3 was moved ahead by 30 ms. The wait lets such times pass, or the lines
  // would still lie in the future when the bill is changed and counted.
  await new Promise((done) => setTimeout(done, 50));
  await untilQuiet(back, front);
  const stored = await documentOf(back, 300);
  if (how === 'deleted') await back.write({ kind: 'removeLedgerTxn', source: stored.__src });
  else await post(back, 'sale-invoices', { ...bill, total: 200, balance: 200, items: [line, line] }, stored);
  await count(front, 40);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(40);
});

it('has in a count what another till had sold before it, wherever the power is cut while that comes', async () => {
  // Cuts the sync at write 0, then 1, and so on, with new tills in each round, until the writes
  // made no longer match the limit, which means that the sync got through uncut. The number of
  // places to cut thus follows from the sync itself.
  for (let [cutAtWrite, wasCut] = [0, true]; wasCut; cutAtWrite++) {
    const [front, back] = await openTwoTills(service);
    for (const ref of ['B-1', 'B-2']) await post(back, 'sale-invoices', { ref, total: 300 });
    await count(front, 44);
    await back.sync();
    const before = front.writes;
    await front.sync(undefined, cutAtWrite);
    wasCut = front.writes - before === cutAtWrite;
    await untilQuiet(front, back);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock, `cut at ${cutAtWrite}`).toBe(44);
  }
});

it.each<[string, (...tills: readonly [counted: TestTill, first: TestTill, second: TestTill]) => Promise<unknown>]>([
  [
    'both sync at once',
    (_counted, first, second) => {
      let hasMet = false;
      return first.sync(async ({ method, path }, deliver) => {
        // Holds back first's first upload until second has synced completely, so second's sale
        // gets to the service in the middle of first's sync. Without hasMet, later uploads would
        // start that again.
        if (method === 'POST' && path === RECORDS_PATH && !hasMet) {
          hasMet = true;
          await second.sync();
        }
        return deliver();
      });
    },
  ],
  [
    'the service is replaced after the first has synced',
    async (...tills) => {
      await tills[1].sync();
      // The new shop starts without these records, so the tills have to tell it again what they
      // had already sent, including which sales the count had in it.
      const session = await service.openShop();
      for (const till of tills) till.session = session;
      await untilQuiet(tills[2], tills[0], tills[1]);
    },
  ],
])('has in a count what two other tills had sold before it, if %s', async (_when, meet) => {
  const [counted, first] = await openTwoTills(service);
  const second = new TestTill(first.session);
  await untilQuiet(second);
  await post(first, 'sale-invoices', { ref: 'B-1', total: 100 });
  await post(second, 'sale-invoices', { ref: 'B-2', total: 100 });
  await count(counted, 30);
  await counted.sync();
  await meet(counted, first, second);
  await untilQuiet(counted, first, second);
  for (const till of [counted, first, second]) {
    expect((await till.books()).items.map(({ stock }) => stock)).toEqual([30]);
    expect((await till.sync()).differences).toEqual([]);
  }
});

it.each(['corrected', 'deleted'])(
  'knows that a count had a bill in it which another till %s while it had a service of its own',
  async (how) => {
    const [front, back] = await openTwoTills(service);
    await post(back, 'sale-invoices', { ref: 'B-1', total: 500 });
    await untilQuiet(back, front);
    await count(front, 40);
    const bill = await documentOf(back, 500);
    if (how === 'deleted') await back.write({ kind: 'removeLedgerTxn', source: bill.__src });
    else await post(back, 'sale-invoices', { ref: 'B-1', total: 200 }, bill);
    // Back tells its change to a service that knows nothing of front's count, and must still tell
    // it to the shared one afterwards. The count of 40 had the 5 packets of the bill in it, so a
    // deletion adds 5 and the correction to 200 adds 3.
    const shared = back.session;
    back.session = await service.openShop();
    await back.sync();
    back.session = shared;
    await untilQuiet(front, back);
    for (const till of [front, back]) expect((await till.books()).items[0]?.stock).toBe(how === 'deleted' ? 45 : 43);
  },
);

/** A page of the service's answer holds fewer records than these. */
async function fillPage(till: TestTill): Promise<void> {
  // The syncs before and after put 210 customers between what the till had told and what it writes
  // next, so the two can't come in one page.
  await till.sync();
  for (let nth = 0; nth < 210; nth++) await till.write({ kind: 'createParty', form: { name: `Customer ${nth}` } });
  await till.sync();
}

const ON_CREDIT = { ref: 'B-1', paymentMethod: 'credit', balance: 500 } as const;
/**
 * The request is delivered before the error is thrown, so the service has the records while the
 * till can't know that it does.
 */
const ANSWER_IS_LOST: Line = async ({ method, path }, deliver) => {
  const answer = await deliver();
  if (method === 'POST' && path === RECORDS_PATH) throw new NoAnswer('The answer was lost.');
  return answer;
};
/**
 * Here the error comes in place of the delivery, so the service hasn't seen the records at all.
 */
const BREAKS_BEFORE_SENDING: Line = async ({ method, path }, deliver) => {
  if (method === 'POST' && path === RECORDS_PATH) throw new NoAnswer('The line broke.');
  return deliver();
};

it.each<[string, (counter: TestTill, laptop: TestTill, other: TestTill) => Promise<unknown>]>([
  [
    'it knew a sale whose answer was lost, and that was corrected since',
    async (counter, laptop) => {
      await post(laptop, 'sale-invoices', { ...ON_CREDIT, total: 500 });
      await laptop.sync(ANSWER_IS_LOST);
      await counter.sync();
      await count(counter, 40);
      await fillPage(counter);
      // A note is added and the total stays, so no packet moves. But the bill is now told after
      // the customers, on a later page than the count that had it in it.
      await post(counter, 'sale-invoices', { ...ON_CREDIT, total: 500, note: 'Paid' }, await documentOf(counter, 500));
    },
  ],
  [
    'another till had counted before, and knew a sale that was corrected since',
    async (counter, laptop) => {
      await post(counter, 'sale-invoices', { ...ON_CREDIT, total: 500 });
      await count(counter, 44);
      await count(laptop, 40);
      await fillPage(counter);
      await post(counter, 'sale-invoices', { ...ON_CREDIT, total: 500, note: 'Paid' }, await documentOf(counter, 500));
    },
  ],
  [
    'a third till tells later of one before it',
    async (counter, laptop, other) => {
      await post(laptop, 'sale-invoices', { ...ON_CREDIT, total: 500 });
      await count(other, 44);
      await count(counter, 40);
      await counter.sync();
      // The sale of 5 was made before both counts, but the service hears of it after one of them.
      await laptop.sync(BREAKS_BEFORE_SENDING);
      await other.sync();
    },
  ],
  [
    'two tills had counted between the corrections of a bill',
    async (counter, laptop, other) => {
      await post(counter, 'sale-invoices', { ref: 'B-1', total: 900 });
      await counter.sync();
      await post(other, 'sale-invoices', { ref: 'V-1', total: 300 });
      // The bills of 1200 and 300 leave 35, which two tills count. Cutting 1200 to 500 gives back
      // 7, and 42 is counted; raising 500 to 700 takes 2 more, which leaves 40.
      const correct = async (from: number, to: number) =>
        post(counter, 'sale-invoices', { ref: 'B-1', total: to }, await documentOf(counter, from));
      await correct(900, 1200);
      for (const till of [laptop, counter]) await count(till, 35);
      await correct(1200, 500);
      await counter.sync();
      await count(laptop, 42);
      await fillPage(counter);
      await correct(500, 700);
    },
  ],
])('holds a count in whichever parts the news come, if %s', async (_when, live) => {
  const [counter, laptop] = await openTwoTills(service);
  const other = new TestTill(counter.session);
  await untilQuiet(other);
  await live(counter, laptop, other);
  await counter.sync();
  await untilQuiet(laptop, counter, other);
  for (const till of [counter, laptop, other]) expect((await till.books()).items[0]?.stock).toBe(40);
});
