import { ExactSum } from '#shared/rules/exactSum';
import type { Follower } from './lists';

/** Follows what the rows of a list come to. */
export function sumOf<Row>(amountOf: (row: Row) => number): Follower<Row> & { sum: ExactSum } {
  const sum = new ExactSum();
  return { sum, add: (row) => sum.add(amountOf(row)), remove: (row) => sum.add(amountOf(row), -1) };
}

/** Follows what the rows come to for each of their keys. */
export function sumsBy<Row>(
  keyOf: (row: Row) => number,
  amountOf: (row: Row) => number,
): Follower<Row> & { of(key: number): number } {
  const sums = new Map<number, ExactSum>();
  const count = (row: Row, times: 1 | -1): void => {
    const amount = amountOf(row);
    if (amount === 0) return;
    let sum = sums.get(keyOf(row));
    if (!sum) sums.set(keyOf(row), (sum = new ExactSum()));
    sum.add(amount, times);
  };
  return { add: (row) => count(row, 1), remove: (row) => count(row, -1), of: (key) => sums.get(key)?.value ?? 0 };
}
