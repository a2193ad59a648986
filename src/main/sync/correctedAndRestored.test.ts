// A record is made and corrected, with backups, restores and failing lines in between.
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { NoAnswer } from '#shared/apiError';
import { RECORDS } from './testRecords';
import { openTwoTills, startTestService, untilQuiet, type Line, type TestService, type TestTill } from './testTills';

let service: TestService;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/** It breaks while the service answers to the first change. */
function breakingLine(): Line {
  let isDown = false;
  return async ({ method }, deliver) => {
    const answer = isDown ? undefined : await deliver();
    isDown ||= method !== 'GET';
    if (isDown) throw new NoAnswer('The line is down.');
    return answer;
  };
}

const STEPS = {
  sync: (till) => till.sync(),
  'lose the answer': (till) => till.sync(breakingLine()),
  'go back': (till, backup) => till.restore(backup),
  'keep later changes': (till, backup) => till.restore(backup, { answer: 'keep' }),
} satisfies Record<string, (till: TestTill, backup: ReturnType<TestTill['backUp']>) => Promise<unknown>>;

/** An amount makes the record, or corrects it. */
type Story = (number | 'back up' | keyof typeof STEPS)[];

const STORIES: { story: Story; left: number }[] = [
  { story: [500, 'back up', 'sync', 800, 'lose the answer', 400, 'go back'], left: 500 },
  { story: [500, 'sync', 'back up', 800, 'lose the answer', 'go back'], left: 500 },
  { story: [500, 'sync', 800, 'back up', 'lose the answer', 400, 'go back'], left: 800 },
  { story: [500, 'back up', 'go back', 800, 'sync', 400, 'sync', 'keep later changes'], left: 400 },
];

describe.each(Object.entries(RECORDS))('one %s', (_kind, { save, amountsIn }) => {
  it.each(STORIES)('is left with $left after $story', async ({ story, left }) => {
    const [front, back] = await openTwoTills(service);
    let backup = front.backUp();
    for (const step of story) {
      if (typeof step === 'number') await save(front, step);
      else if (step === 'back up') backup = front.backUp();
      else await STEPS[step](front, backup);
    }
    await untilQuiet(front, back);
    for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([left]);
  });

  it.each([
    { answer: 'undo', isSynced: true },
    { answer: 'undo', isSynced: false },
    { answer: 'keep', isSynced: true },
    { answer: 'keep', isSynced: false },
  ] as const)(
    'is back after the backup of another till stood in its place ($answer, synced: $isSynced)',
    async ({ answer, isSynced }) => {
      const [front, back] = await openTwoTills(service);
      await back.begin();
      await save(back, 900);
      await back.sync();
      const theirs = back.backUp();
      await save(front, 200);
      const own = front.backUp();
      await untilQuiet(front, back);
      await front.restore(theirs, { answer });
      if (isSynced) await untilQuiet(front, back);
      await front.restore(own);
      expect(amountsIn(await front.books())).toEqual([200]);
      await untilQuiet(front, back);
      for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([200]);
    },
  );
});

it('a new sale stays that has the number of a deleted one, whose correction got no answer', async () => {
  const [front, back] = await openTwoTills(service);
  const { save, amountsIn } = RECORDS.sale!;
  await save(front, 500);
  await front.sync();
  await save(front, 800);
  await front.sync(breakingLine());
  await front.write({ kind: 'removeLedgerTxn', source: (await front.books()).ledger[0]!.__src });
  await save(front, 300);
  await untilQuiet(front, back);
  for (const till of [front, back]) expect(amountsIn(await till.books())).toEqual([300]);
});
