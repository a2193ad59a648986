/** A ratio of two timings or sizes taken in one run, so that it means the same on a fast and a slow machine. */
export interface Benchmark {
  name: string;
  limit: number;
  /** It takes too long for a plain run, so it runs only when its name is given. */
  onRequest?: true;
  /** The ratio, or the two figures that it is made of, which are then printed beside it. */
  measure: () => Promise<number | Comparison>;
}

export interface Comparison {
  figure: number;
  against: number;
  unit: 'ms' | 'MB' | 'bytes';
}

/** Compares the medians of two series. */
export const compare = (figures: number[], against: number[], unit: Comparison['unit'] = 'ms'): Comparison => ({
  figure: median(figures),
  against: median(against),
  unit,
});

/** Compares one figure of the rounds with a large thing and with a small one. */
export function compareBy<Figure extends string>(
  { large, small }: Record<'large' | 'small', Record<NoInfer<Figure>, number>[]>,
  figure: Figure,
  unit?: Comparison['unit'],
): Comparison {
  const figures = (rounds: Record<Figure, number>[]) => rounds.map((round) => round[figure]);
  return compare(figures(large), figures(small), unit);
}

/** A run that several benchmarks read their figures from. It takes place when the first of them asks. */
export function shared<Result>(run: () => Promise<Result>): () => Promise<Result> {
  let result: Promise<Result> | undefined;
  return () => (result ??= run());
}

/** Does the same with a large and a small thing, by turns, so that whatever else the machine does slows both. */
export async function byTurns<Thing, Result>(
  rounds: number,
  things: { large: Thing; small: Thing },
  run: (thing: Thing, round: number) => Promise<Result>,
): Promise<{ large: Result[]; small: Result[] }> {
  const [large, small]: [Result[], Result[]] = [[], []];
  for (let round = 0; round < rounds; round++) {
    small.push(await run(things.small, round));
    large.push(await run(things.large, round));
  }
  return { large, small };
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
  const { large, small } = await byTurns(warmUp + rounds, { large: timeLarge, small: timeSmall }, (time) => time());
  return median(large.slice(warmUp)) / median(small.slice(warmUp));
}

export const median = (values: number[]): number => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN;
