// A record is made and corrected, with backups, restores and failing lines in between.
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { ApiError, NoAnswer } from '#shared/apiError';
import type { LaterChanges } from '#shared/backup/backups';
import type { LedgerDocKey } from '#shared/records/documents';
import { documentOf, post } from './testDocuments';
import { RECORDS } from './testRecords';
import { openTwoTills, startTestService, untilQuiet, type Line, type TestService, type TestTill } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());
// A story may put the clock back, and without this the tests after it would run in the past.
afterEach(() => void vi.useRealTimers());

/** It breaks while the service answers to the first change. */
function breakingLine(): Line {
  // Each call makes a new line that starts out working, so a story can lose an answer more than
  // once.
  let isDown = false;
  return async ({ method }, deliver) => {
    // The request is delivered before the line goes down, so the service has the change while the
    // till gets NoAnswer. Reads before it pass as usual; after it nothing is delivered, not even a
    // read.
    const answer = isDown ? undefined : await deliver();
    isDown ||= method !== 'GET';
    if (isDown) throw new NoAnswer('The line is down.');
    return answer;
  };
}

/**
 * Settles the first cheque in the books, so a story should have just one. The bank account is the
 * first one too, and stays undefined if there is none.
 */
async function settleCheque(till: TestTill, result: 'bounced' | 'open' | 'cleared'): Promise<void> {
  const { cheques, bankAccounts } = await till.books();
  const [id, bankAccountId] = [cheques[0]?.id ?? 0, bankAccounts[0]?.id];
  await till.write({ kind: 'settleCheque', id, result, destination: 'bank', bankAccountId });
}

/**
 * Each step gets the till and its latest backup. The keys are also the words a story may use,
 * because satisfies keeps them as literal types. Only Date is faked when the clock goes back by an
 * hour, so timers keep running.
 */
const STEPS = {
  sync: (till) => till.sync(),
  'lose the answer': (till) => till.sync(breakingLine()),
  'go back': (till, backup) => till.restore(backup),
  'keep later changes': (till, backup) => till.restore(backup, { answer: 'keep' }),
  'keep those of the cloud': (till, backup) => till.restore(backup, { answer: 'keep', areDamaged: true }),
  'put the clock back': async () => void vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 }),
  'the cheque bounces': (till) => settleCheque(till, 'bounced'),
  'the cheque is tried again': (till) => settleCheque(till, 'open'),
  'the cheque clears': (till) => settleCheque(till, 'cleared'),
} satisfies Record<string, (till: TestTill, backup: ReturnType<TestTill['backUp']>) => Promise<unknown>>;

/** An amount makes the record, or corrects it. */
type Story = (number | 'back up' | keyof typeof STEPS)[];

/**
 * What is left depends on what the backup holds and on how it is restored. In the first story the
 * backup has 500, and going back drops both the 800 that the service got and the 400 it never
 * heard of. In the sixth the 800 was never sent, but it is in the backup, so it wins over the 500
 * in the cloud.
 */
const STORIES: { story: Story; left: number }[] = [
  { story: [500, 'back up', 'sync', 800, 'lose the answer', 400, 'go back'], left: 500 },
  { story: [500, 'sync', 'back up', 800, 'lose the answer', 'go back'], left: 500 },
  { story: [500, 'sync', 800, 'back up', 'lose the answer', 400, 'go back'], left: 800 },
  { story: [500, 'back up', 'go back', 800, 'sync', 400, 'sync', 'keep later changes'], left: 400 },
  { story: [500, 'lose the answer', 800, 'back up', 400, 'sync', 'keep those of the cloud'], left: 400 },
  { story: [500, 'lose the answer', 800, 'back up', 'keep those of the cloud'], left: 800 },
  { story: [500, 'back up', 800, 'sync', 'put the clock back', 'keep those of the cloud'], left: 800 },
];

/** What becomes of a record of 300 that a till hasn't sent yet, when its backup is restored on another one. */
const ON_TWO_TILLS: { does: LaterChanges; first: 'its own' | 'the other'; corrects?: 'its own' | 'the other' }[] = [
  { does: 'undo', first: 'its own' },
  { does: 'undo', first: 'the other' },
  { does: 'undo', first: 'its own', corrects: 'the other' },
  { does: 'undo', first: 'the other', corrects: 'its own' },
  { does: 'keep', first: 'its own', corrects: 'the other' },
  { does: 'keep', first: 'the other', corrects: 'the other' },
];

async function live(till: TestTill, story: Story, save: (till: TestTill, amount: number) => Promise<void>) {
  // A backup of the untouched till stands in until the story makes one, so a step that restores
  // has something to go back to.
  let backup = till.backUp();
  for (const step of story) {
    if (typeof step === 'number') await save(till, step);
    else if (step === 'back up') backup = till.backUp();
    else await STEPS[step](till, backup);
  }
}

// Every kind of record goes through all the stories. The amounts are compared as a whole list, so
// a record that was doubled fails as surely as one with the wrong amount.
describe.each(Object.entries(RECORDS))('one %s', (_kind, { save, amountsIn }) => {
  it.each(STORIES)('is left with $left after $story', async ({ story, left }) => {
    const [front, back] = await openTwoTills(service);
    await live(front, story, save);
    await untilQuiet(front, back);
    for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([left]);
  });

  it.each(ON_TWO_TILLS)(
    'stays one when its backup is restored on another till ($does), $first till syncs first, and $corrects corrects it',
    async ({ does, first, corrects }) => {
      const [own, other] = await openTwoTills(service);
      await save(own, 300);
      // Neither till has synced yet, so both now hold the same unsent record. The service has to
      // see one record in it, whichever till sends it first.
      await other.restore(own.backUp(), { answer: does });
      if (corrects) await save(corrects === 'its own' ? own : other, 700);
      await (first === 'its own' ? untilQuiet(own, other) : untilQuiet(other, own));
      for (const till of [own, other]) expect(amountsIn(await till.books())).toEqual([corrects ? 700 : 300]);
    },
  );

  it.each([
    { answer: 'undo', isSynced: true },
    { answer: 'undo', isSynced: false },
    { answer: 'keep', isSynced: true },
    { answer: 'keep', isSynced: false },
  ] as const)(
    'is back after the backup of another till stood in its place ($answer, synced: $isSynced)',
    async ({ answer, isSynced }) => {
      const [front, back] = await openTwoTills(service);
      // The front isn't synced here, so its 200 is a record of its own and not a correction of the
      // 900.
      await save(back, 900);
      await back.sync();
      const theirs = back.backUp();
      await save(front, 200);
      // This backup is made before the front hears of the 900, so going back to it must leave the
      // 200 alone.
      const own = front.backUp();
      await untilQuiet(front, back);
      await front.restore(theirs, { answer });
      if (isSynced) await untilQuiet(front, back);
      await front.restore(own);
      // The restore itself has to bring the 200 back; the check after the next sync shows that the
      // other till doesn't undo this.
      expect(amountsIn(await front.books())).toEqual([200]);
      await untilQuiet(front, back);
      for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([200]);
    },
  );
});

it.each(['sale', 'bill'])('the correction of a %s stays that another till had corrected often', async (kind) => {
  const [front, back] = await openTwoTills(service);
  const { save, amountsIn } = RECORDS[kind]!;
  await save(front, 500);
  await untilQuiet(front, back);
  // Three corrections by the other till stand against a single one here. The 300 is made last and
  // has to hold, however many came before it.
  for (const amount of [600, 700, 800]) await save(back, amount);
  await untilQuiet(front, back);
  await live(front, [300, 'back up', 'keep those of the cloud'], save);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([300]);
});

it('a corrected sale for cash stays one when a till with its backup can only listen at first', async () => {
  const [own, other] = await openTwoTills(service);
  await post(own, 'sale-invoices', { total: 300 });
  await post(own, 'sale-invoices', { total: 500 }, await documentOf(own, 300));
  // Made before the first sync, the backup holds the sale and its correction as changes that are
  // still to be sent, though the service gets them from the first till right afterwards.
  const backup = own.backUp();
  await own.sync();
  await other.restore(backup, { answer: 'keep', areDamaged: true });
  await other.sync(async ({ method }, deliver) => {
    // Changes are refused before they are delivered, so this till learns what the service already
    // has before it can send its own copy of the sale.
    if (method !== 'GET') throw new ApiError('Try again later.', 503);
    return deliver();
  });
  await untilQuiet(own, other);
  for (const till of [own, other]) expect(RECORDS.sale!.amountsIn(await till.books())).toEqual([500]);
});

it('a correction holds that is made on a restored computer whose clock is behind', async () => {
  const [front, back] = await openTwoTills(service);
  const { save, amountsIn } = RECORDS.expense!;
  // By the clock, the 800 is written about an hour before the 500 that it corrects. It must win
  // all the same.
  await live(front, [500, 'back up', 'sync', 'put the clock back', 'keep those of the cloud', 800], save);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([800]);
});

/**
 * Posts a new document each time and never corrects one, so the stories of the cheques contain a
 * single amount.
 */
const payByCheque = (docKey: LedgerDocKey) => (till: TestTill, total: number) =>
  post(till, docKey, { total, paymentMethod: 'cheque' });

// The balance is the opening 1000 plus or minus the cheque of 300: money that comes in makes 1300,
// and the bill that is paid makes 700.
describe.each([
  { of: 'a sale', save: payByCheque('sale-invoices'), balance: 1300 },
  { of: 'a bill', save: payByCheque('purchase-bills'), balance: 700 },
  { of: 'a purchase return', save: payByCheque('purchase-return'), balance: 1300 },
  {
    of: 'no document',
    save: (till: TestTill, amount: number) =>
      till.write({ kind: 'createCheque', date: '10/03/2025', ref: 'CH-1', amount, direction: 'in', partyId: 1 }),
    balance: 1300,
  },
])('the cheque of $of', ({ save, balance }) => {
  // Each story is put between the amount that makes the cheque and a restore that keeps the
  // changes of the cloud. In the first two the backup still has the bounced cheque, and the
  // clearing is known only from the later sync. In the third the backup has it cleared already,
  // while the service heard of one change at most.
  it.each<{ story: Story }>([
    { story: ['the cheque bounces', 'back up', 'the cheque is tried again', 'the cheque clears', 'sync'] },
    {
      story: [
        ...(['lose the answer', 'the cheque bounces', 'back up'] as const),
        ...(['the cheque is tried again', 'the cheque clears', 'sync'] as const),
      ],
    },
    { story: ['lose the answer', 'the cheque bounces', 'the cheque is tried again', 'the cheque clears', 'back up'] },
  ])('stays cleared after $story', async ({ story }) => {
    const [front, back] = await openTwoTills(service);
    await front.write({ kind: 'createBankAccount', name: 'Meezan', accountNo: '42', opening: 1000 });
    // Both tills know the bank account before the cheque is made, so only the cheque is at stake
    // in the story.
    await untilQuiet(front, back);
    await live(front, [300, ...story, 'keep those of the cloud'], save);
    await untilQuiet(front, back);
    // The lists must have the same length as well, so a second cheque fails here. One that was
    // cleared twice would show in the balance, as 1600 instead of 1300.
    for (const till of [front, back])
      expect(await till.books()).toMatchObject({ cheques: [{ status: 'cleared' }], bankAccounts: [{ balance }] });
  });
});

it('a new sale stays that has the number of a deleted one, whose correction got no answer', async () => {
  const [front, back] = await openTwoTills(service);
  const { save, amountsIn } = RECORDS.sale!;
  await save(front, 500);
  await front.sync();
  await save(front, 800);
  // The service now has the 800, but the till doesn't know that. The sale it deletes next is
  // therefore ahead on the service of what the till believes was received.
  await front.sync(breakingLine());
  await front.write({ kind: 'removeLedgerTxn', source: (await front.books()).ledger[0]!.__src });
  await save(front, 300);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([300]);
});

describe('a stock count that its till has not sent', () => {
  const countsOn = async (till: TestTill) => {
    const { items, adjustments } = await till.books();
    // Adjustments of items that were deleted stay, too.
    const counted = adjustments.filter(({ itemId }) => items.some(({ id }) => id === itemId));
    // The stocks are sorted so that the order of the items doesn't matter. They are sorted as
    // text, so expected values have to be listed that way: 100 would come before 25.
    return { stock: items.map(({ stock }) => stock).sort(), counts: counted.map(({ qty }) => qty) };
  };

  it.each(['not sent', 'sent', 'sent and pulled'])(
    'counts once when its backup is restored on another till (%s)',
    async (state) => {
      const [own, other] = await openTwoTills(service);
      await own.write({ kind: 'adjustStock', itemId: 1, delta: 5 });
      const backup = own.backUp();
      // Both of the sent states pass here, and only the last one lets the other till pull the
      // count before it restores the backup.
      if (state !== 'not sent') await own.sync();
      if (state === 'sent and pulled') await other.sync();
      await other.restore(backup);
      await untilQuiet(own, other);
      // The item starts with 50, so a count that was applied by both tills would give 60.
      for (const till of [own, other]) expect(await countsOn(till)).toEqual({ stock: [55], counts: [5] });
    },
  );

  it('stays in the history of its new item when two tills go back to its backup in turn', async () => {
    const [own, other] = await openTwoTills(service);
    await own.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', salePrice: 10, stock: 20 } });
    const itemId = (await own.books()).items.find(({ name }) => name === 'Tea')?.id ?? 0;
    await own.write({ kind: 'adjustStock', itemId, delta: 5 });
    const backup = own.backUp();
    await own.sync();
    // The other till goes back first and syncs, so the first till later restores the same backup
    // over books that have already been through one restore.
    await other.restore(backup, { areDamaged: true });
    await untilQuiet(other, own);
    await own.restore(backup);
    await untilQuiet(own, other);
    // Tea has 20 + 5 = 25, beside the 50 of the other item. The count must belong to an item that
    // still exists, or it would be filtered out and the list would be empty.
    for (const till of [own, other]) expect(await countsOn(till)).toEqual({ stock: [25, 50], counts: [5] });
  });
});
