/** What numbers add up to. Many amounts of money add up without rounding errors in `sumBy` of `#shared/rules/exactSum`. */
export const sum = (numbers: readonly number[]): number => numbers.reduce((all, number) => all + number, 0);

/** Adds to the sum that a map has under a key. */
export const addTo = <Key>(sums: Map<Key, number>, key: Key, by: number): Map<Key, number> =>
  sums.set(key, (sums.get(key) ?? 0) + by);
