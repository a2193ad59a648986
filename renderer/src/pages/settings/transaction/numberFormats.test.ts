/*
 * Checks what may be typed as a start number and as a number of digits, and which document number
 * the preview makes of a format.
 */
import { expect, it } from 'vitest';
import { formatReference, referenceNumber } from '#shared/rules/numbering';
import { LARGEST_NUMBER } from '#shared/settings/settings';
import { digitsProblem, previewOf, startProblem } from './numberFormats';

// An empty box passes because it stands for 1, and '007' because it reads as 7. '12' is a valid
// start but too many digits, and sixteen nines are above LARGEST_NUMBER.
it.each([
  ['', true, true],
  ['0', false, false],
  ['-5', false, false],
  ['1250.5', false, false],
  ['12,50', false, false],
  ['007', true, true],
  ['12', true, false],
  ['9'.repeat(16), false, false],
])('takes %j as a start: %s, and as a number of digits: %s', (typed, start, digits) => {
  // The checks return a message for a fault and undefined otherwise, so the negation turns them
  // into "is accepted".
  expect([!startProblem(typed), !digitsProblem(typed)]).toEqual([start, digits]);
});

it('can count on from the largest start number', () => {
  expect(startProblem(String(LARGEST_NUMBER))).toBeUndefined();
  // Reads the number back from its text and adds 1. This is exact only because the result stays
  // below 9007199254740991, the largest integer up to which a double is exact.
  const second = referenceNumber(formatReference('INV', LARGEST_NUMBER), 'INV') + 1;
  expect(formatReference('INV', second)).toBe('INV-9000000000000001');
});

// Padding fills up but doesn't cut: 12345 keeps its five digits although 4 are set. The empty
// prefix gives way to BILL, the default for purchase bills.
it.each([
  ['si', 7, 4, undefined, 'si-0007'],
  ['INV', 12_345, 4, '', 'INV-12345'],
  ['', 1, 1, '', 'BILL-1'],
  ['SHOP', 1, 3, 'KM', 'SHOP-KM001'],
])(
  'previews %j from %d with %d digits on a till with the letters %j as %s',
  (prefix, startNumber, digits, series, preview) => {
    expect(previewOf('purchase-bills', { prefix, startNumber, digits }, series)).toBe(preview);
  },
);
