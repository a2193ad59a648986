import { expect, it } from 'vitest';
import { adjustedPrice } from './bulkRows';

it.each([
  ['150', 10, '165'],
  ['35', 10, '39'],
  ['105', 10, '116'],
  ['99', -15, '84'],
  ['250', 12.5, '281'],
  ['250', -100, '0'],
  ['250', -150, '0'],
  ['', 10, ''],
  ['.', 10, '.'],
])('changes a price of "%s" by %f%% to "%s"', (price, percent, changed) =>
  expect(adjustedPrice(price, percent)).toBe(changed),
);
