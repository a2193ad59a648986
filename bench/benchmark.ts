/** A ratio of two timings or sizes taken in one run, so that it means the same on a fast and a slow machine. */
export interface Benchmark {
  name: string;
  limit: number;
  measure: () => Promise<number>;
}

/** The median time of `run` in milliseconds, after a few unmeasured rounds that warm caches and the compiler. */
export async function medianTime(run: () => unknown, rounds = 15, warmUp = 5): Promise<number> {
  const times: number[] = [];
  for (let round = -warmUp; round < rounds; round++) {
    const start = performance.now();
    await run();
    if (round >= 0) times.push(performance.now() - start);
  }
  return median(times);
}

/**
 * The ratio of the medians of two timings. They are taken in turns, so that whatever else the machine does slows both.
 */
export async function medianRatio(
  timeLarge: () => Promise<number>,
  timeSmall: () => Promise<number>,
  rounds = 20,
  warmUp = 5,
): Promise<number> {
  const large: number[] = [];
  const small: number[] = [];
  for (let round = 0; round < warmUp + rounds; round++) {
    small.push(await timeSmall());
    large.push(await timeLarge());
  }
  return median(large.slice(warmUp)) / median(small.slice(warmUp));
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN;
