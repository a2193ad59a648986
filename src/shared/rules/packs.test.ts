/*
 * Runs `packOfItem` over the ways in which a second unit and a pack size can meet, where a rate of
 * 1/49 means that the second unit holds 49.
 */
import { expect, it } from 'vitest';
import { packOfItem } from './packs';

it.each([
  ['the second unit that holds it', { secondaryUnitId: 2, conversionRate: 1 / 49, packQty: null }, 'second unit', 49],
  ['the second unit of the same size', { secondaryUnitId: 2, conversionRate: 1 / 12, packQty: 12 }, 'second unit', 12],
  ['a box beside the second unit', { secondaryUnitId: 2, conversionRate: 1 / 10, packQty: 100 }, 'box', 100],
  ['a box beside a part', { secondaryUnitId: 2, conversionRate: 10, packQty: 10 }, 'box', 10],
  ['one that is counted in boxes', { secondaryUnitId: 2, conversionRate: 12, packQty: 1 }, 'base unit', 1],
  ['a part alone', { secondaryUnitId: 2, conversionRate: 10, packQty: null }, undefined, undefined],
  ['a rate without a unit', { secondaryUnitId: null, conversionRate: 1 / 12, packQty: null }, undefined, undefined],
])('finds the pack of an item: %s', (_case, item, kind, size) => {
  // Without a `kind` the expected value is `undefined` itself, not an object with empty fields.
  expect(packOfItem(item)).toEqual(kind && { kind, size });
});
