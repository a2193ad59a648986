/*
 * Checks `fitSheet` with A4 in a box that limits its height, then its width, and in a box without
 * size.
 */
import { expect, it } from 'vitest';
import { paperOf } from '#shared/printing/pageSizes';
import { fitSheet } from './SheetPreview';

it('fits the sheet into its box both ways, and lays the page out at its true size', () => {
  const room = { width: 360, height: 420 };
  // The height limits: 420 × 210 / 297 ≈ 296.97, and 296.97 / 794 ≈ 0.374.
  expect(fitSheet(paperOf('A4', 'portrait'), room)).toEqual({
    sheet: { width: expect.closeTo(297, 0), height: 420 },
    frame: { width: 794, height: 1123 },
    scale: expect.closeTo(0.374, 3),
  });
  // The width limits: 360 × 210 / 297 ≈ 254.5, rounded to 255.
  expect(fitSheet(paperOf('A4', 'landscape'), room).sheet).toEqual({ width: 360, height: 255 });
  expect(fitSheet(paperOf('A4', 'portrait'), { width: 0, height: 0 }).sheet).toEqual({ width: 1, height: 1 });
});
