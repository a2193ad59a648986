import { Listeners } from '#basics/listeners';

let running = 0;
const ends = new Listeners();

/** Changes many records one by one. Meanwhile views follow only now and then: drawing a long list takes longer. */
export async function inLongRun<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  running++;
  try {
    return await work();
  } finally {
    running--;
    ends.tell();
  }
}

export const isInLongRun = (): boolean => running > 0;

/** Calls `listener` at the end of each run, until the function it returns is called. */
export const onRunEnd = ends.add;
