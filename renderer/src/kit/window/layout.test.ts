/*
 * Pins both breakpoints: a width equal to one already has the wider layout.
 */
import { expect, it } from 'vitest';
import { layoutFor } from './layout';

it.each([
  [390, 'phone'],
  [767, 'phone'],
  [768, 'tablet'],
  [1023, 'tablet'],
  [1024, 'desktop'],
])('a window %d pixels wide has the %s layout', (width, layout) => expect(layoutFor(width)).toBe(layout));
