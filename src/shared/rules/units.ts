import type { ItemRow, UnitConversionRow } from '../records/items';
import { withoutDust } from './amounts';

type UnitId = number | null | undefined;
type Conversions = readonly Omit<UnitConversionRow, 'id'>[];
/** An item's own units. */
export type UnitsOfItem = Pick<ItemRow, 'unitId' | 'secondaryUnitId' | 'conversionRate'>;

/**
 * How many pieces are in a box when a piece is `rate` of it. People type 0.0833 for a twelfth, rounded or cut off, so it
 * is a whole number wherever the digits allow one.
 */
export function inverseOfRate(rate: number): number {
  const inverse = 1 / rate;
  if (rate >= 1) return inverse;
  const whole = Math.ceil(inverse - 0.5);
  const [, decimals = ''] = String(rate).split('.');
  // Counted in the last digit that was typed.
  const off = withoutDust((1 / whole - rate) * 10 ** decimals.length);
  return off >= -0.5 && off < 1 ? whole : inverse;
}

/** How many `to` units one `from` unit makes; 1 where no conversion links the two. */
export function conversionFactor(conversions: Conversions, from: UnitId, to: UnitId): number {
  if (!from || !to || from === to) return 1;
  const factorOf = (big: number, small: number) =>
    conversions.find((one) => one.bigUnitId === big && one.smallUnitId === small)?.factor;
  // A factor of 0 says nothing about how many small units one big unit makes.
  return factorOf(from, to) || inverseOfRate(factorOf(to, from) || 1);
}

export const areConverted = (conversions: Conversions, a: UnitId, b: UnitId): boolean =>
  conversions.some(
    ({ bigUnitId, smallUnitId }) => (bigUnitId === a && smallUnitId === b) || (bigUnitId === b && smallUnitId === a),
  );

/** How many of an item's base units one `unitId` makes. */
export function unitFactor(item: UnitsOfItem | null | undefined, unitId: UnitId, conversions: Conversions): number {
  if (!item || !unitId || unitId === item.unitId) return 1;
  if (unitId === item.secondaryUnitId && item.conversionRate && item.conversionRate > 0)
    return inverseOfRate(item.conversionRate);
  return conversionFactor(conversions, unitId, item.unitId);
}
