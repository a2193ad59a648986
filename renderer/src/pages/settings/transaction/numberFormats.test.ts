import { expect, it } from 'vitest';
import { formatReference, referenceNumber } from '#shared/rules/numbering';
import { digitsOf, previewOf, startNumberOf } from './numberFormats';

it.each([
  ['', 1, 1],
  ['0', 1, 1],
  ['-5', 1, 1],
  ['abc', 1, 1],
  ['2.7', 2, 2],
  ['007', 7, 7],
  ['12', 12, 8],
])('reads %j as the start %d and as %d digits', (typed, start, digits) => {
  expect([startNumberOf(typed), digitsOf(typed)]).toEqual([start, digits]);
});

it('keeps a start number short enough to count on from', () => {
  const start = startNumberOf('9'.repeat(30));
  const second = referenceNumber(formatReference('INV', start), 'INV') + 1;
  expect(formatReference('INV', second)).toBe('INV-1000000000000000');
});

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
