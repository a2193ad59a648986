/*
 * Checks in which order `SerialQueue` starts and ends work. Pieces made by `noting` write their
 * beginning and end into a list that the test reads afterwards, and short real delays would mix
 * these notes if two pieces of one key overlapped.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { SerialQueue } from './serialQueue';

/** Work that notes when it begins and ends, and fails if told so. */
function noting(notes: string[]) {
  return (name: string, ms: number, fails = false) =>
    async (): Promise<string> => {
      notes.push(`${name} begins`);
      await sleep(ms);
      notes.push(`${name} ends`);
      if (fails) throw new Error(name);
      return name;
    };
}

test('runs one after another, past a failure, and only then what follows each', async () => {
  const notes: string[] = [];
  const work = noting(notes);
  const queue = new SerialQueue(async () => {
    await sleep(5);
    notes.push('after');
  });
  // `allSettled` takes the failure of "slow" from the start, so it isn't an unhandled rejection
  // while the test waits for the queue.
  const outcomes = Promise.allSettled([queue.run(work('slow', 20, true)), queue.run(work('quick', 0))]);
  await queue.allEnded();
  expect(notes).toEqual(['slow begins', 'slow ends', 'after', 'quick begins', 'quick ends', 'after']);
  expect(await outcomes).toMatchObject([{ reason: new Error('slow') }, { value: 'quick' }]);
});

test('has a queue for each key, and ends with all of them, also with what was added meanwhile', async () => {
  const notes: string[] = [];
  const work = noting(notes);
  const queue = new SerialQueue();
  // "more" is added only once "one" has ended, so `allEnded` has to look again after its first
  // wait.
  void queue.run(work('one', 20), 'a').then(() => queue.run(work('more', 5), 'a'));
  void queue.run(work('other', 0), 'b');
  await queue.allEnded();
  expect(notes).toEqual(['one begins', 'other begins', 'other ends', 'one ends', 'more begins', 'more ends']);
});

test('runs the latest of what waits for all who have asked, also after a failure', async () => {
  const notes: string[] = [];
  const work = (name: string, fails = false) => noting(notes)(name, 5, fails);
  const queue = new SerialQueue();
  const ask = (name: string, fails?: boolean) => queue.runLatest(async () => void (await work(name, fails)()));
  const first = ask('first');
  // Lets "first" begin and leave the waiting entry, or "second" would replace its work.
  await sleep(1);
  // "third" replaces the work of "second" in the one waiting entry. Both share its promise, so
  // both fail with "third".
  const joined = Promise.allSettled([ask('second'), ask('third', true)]);
  await first;
  await sleep(1);
  await ask('fourth');
  expect(notes.filter((note) => note.endsWith('ends'))).toEqual(['first ends', 'third ends', 'fourth ends']);
  expect(await joined).toMatchObject([{ reason: new Error('third') }, { reason: new Error('third') }]);
});
