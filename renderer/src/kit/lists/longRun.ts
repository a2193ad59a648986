let running = 0;

/** Changes many records one by one. Meanwhile views follow only now and then: drawing a long list takes longer. */
export async function inLongRun<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  running++;
  try {
    return await work();
  } finally {
    running--;
  }
}

export const isInLongRun = (): boolean => running > 0;
