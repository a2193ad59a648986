/*
 * Checks that digits count double: the first row's two figures of 13 signs score 21 and 20.
 */
import { expect, it } from 'vitest';
import { widestFigure } from './figures';

it.each([
  ['Rs 12,345,678', ['-Rs 1,234,567', 'Rs 12,345,678', 'Rs 900']],
  ['-Rs 1,234,567', ['Rs 1,234,567', '-Rs 1,234,567', '']],
  ['', []],
])('takes %j for the widest of %j', (widest, figures) => {
  expect(widestFigure(figures)).toBe(widest);
});
