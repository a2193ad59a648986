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
  const outcomes = Promise.allSettled([queue.run(work('slow', 20, true)), queue.run(work('quick', 0))]);
  await queue.allEnded();
  expect(notes).toEqual(['slow begins', 'slow ends', 'after', 'quick begins', 'quick ends', 'after']);
  expect(await outcomes).toMatchObject([{ reason: new Error('slow') }, { value: 'quick' }]);
});

test('has a queue for each key, and ends with all of them, also with what was added meanwhile', async () => {
  const notes: string[] = [];
  const work = noting(notes);
  const queue = new SerialQueue();
  void queue.run(work('one', 20), 'a').then(() => queue.run(work('more', 5), 'a'));
  void queue.run(work('other', 0), 'b');
  await queue.allEnded();
  expect(notes).toEqual(['one begins', 'other begins', 'other ends', 'one ends', 'more begins', 'more ends']);
});
