import type { ItemRow, UnitConversionRow } from '../records/items';

type UnitId = number | null | undefined;
type Conversions = readonly Omit<UnitConversionRow, 'id'>[];
/** An item's own units. */
export type UnitsOfItem = Pick<ItemRow, 'unitId' | 'secondaryUnitId' | 'conversionRate'>;

/** How many `to` units one `from` unit makes; 1 where no conversion links the two. */
export function conversionFactor(conversions: Conversions, from: UnitId, to: UnitId): number {
  if (!from || !to || from === to) return 1;
  const factorOf = (big: number, small: number) =>
    conversions.find((one) => one.bigUnitId === big && one.smallUnitId === small)?.factor;
  // A factor of 0 says nothing about how many small units one big unit makes.
  return factorOf(from, to) || 1 / (factorOf(to, from) || 1);
}

export const areConverted = (conversions: Conversions, a: UnitId, b: UnitId): boolean =>
  conversions.some(
    ({ bigUnitId, smallUnitId }) => (bigUnitId === a && smallUnitId === b) || (bigUnitId === b && smallUnitId === a),
  );

/** How many of an item's base units one `unitId` makes. */
export function unitFactor(item: UnitsOfItem | null | undefined, unitId: UnitId, conversions: Conversions): number {
  if (!item || !unitId || unitId === item.unitId) return 1;
  if (unitId === item.secondaryUnitId && item.conversionRate && item.conversionRate > 0) return 1 / item.conversionRate;
  return conversionFactor(conversions, unitId, item.unitId);
}
