import { expect, it } from 'vitest';
import { TYPING } from './typing';

it.each<[keyof typeof TYPING, string, string, string]>([
  ['words', '', 'Cola 1.5 L!', 'Cola  L'],
  ['words', '7Up', '7Up Can', '7Up Can'],
  ['words', '7Up', '77Up', '7Up'],
  ['words', 'چائے', 'چائے A', 'چائے A'],
  ['modelNumber', '', 'AB-12/345678', 'AB12345'],
  ['modelNumber', 'AB12345', 'XAB12345', 'AB12345'],
  ['modelNumber', 'AB-123456789', 'AB-12345678', 'AB-12345678'],
  ['amount', '100000.', '100000.5', '100000.5'],
  ['amount', '100000.5', '100000.55', '100000.5'],
  ['amount', '0.0833333333', '0.083333333', '0.083333333'],
])('a box for %s that held "%s" and is made "%s" holds "%s"', (kind, before, after, held) => {
  expect(TYPING[kind](before, after)).toBe(held);
});
