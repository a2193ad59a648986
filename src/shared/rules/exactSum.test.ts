/*
 * Checks that ExactSum gives exact totals for fractions, huge amounts and amounts taken out again,
 * first by example and then with random lists.
 */
import fc from 'fast-check';
import { expect, it } from 'vitest';
import { ExactSum } from './exactSum';

function sumOf(added: readonly number[], takenOut: readonly number[] = []): number {
  const sum = new ExactSum();
  for (const amount of added) sum.add(amount);
  for (const amount of takenOut) sum.add(amount, -1);
  return sum.value;
}

// 1e23 is too large for the plain counter and goes through the BigInt; NaN and Infinity are
// skipped.
it.each([
  [[0.1, 0.2], [], 0.3],
  [[15_011.66, 1e23], [1e23], 15_011.66],
  [[4e9, 4e9, 4e9, 0.25], [], 12_000_000_000.25],
  [[5, NaN, Infinity], [], 5],
  [[-0.1], [-0.1], 0],
])('%j less %j is %d', (added, takenOut, sum) => expect(sumOf(added, takenOut)).toBe(sum));

// A retry would draw new random amounts and could hide a failure.
it('keeps no trace of order, nor of what came and went', { retry: 0 }, () => {
  const amounts = fc.array(fc.oneof(fc.double({ min: -1e10, max: 1e10 }), fc.double(), fc.integer()));
  fc.assert(
    fc.property(amounts, amounts, (kept, passing) => {
      expect(sumOf([...passing, ...kept], passing)).toBe(sumOf([...kept].reverse()));
    }),
  );
});
