import type { ItemRow, UnitConversionRow } from '../records/items';
import { withoutDust } from './amounts';

type UnitId = number | null | undefined;
/** How many small units one big unit of the shop makes. */
export type Conversions = readonly Omit<UnitConversionRow, 'id'>[];

/** An item's own units. */
export type UnitsOfItem = Pick<ItemRow, 'unitId' | 'secondaryUnitId' | 'conversionRate'>;

/** How many of one unit make one of another, of which `rate` make one of the first. A twelfth stands for 12. */
export function inverseOf(rate: number): number {
  const inverse = 1 / rate;
  const short = withoutDust(inverse);
  return Math.abs(short * rate - 1) < 1e-14 ? short : inverse;
}

export interface SecondUnit {
  /** Its id, or what all tills call it. */
  secondaryUnitId: number | string | null;
  conversionRate: number | null;
}

/** How many of an item's base units one of its second unit holds. */
export const secondUnitHolds = (item: SecondUnit): number | undefined =>
  item.secondaryUnitId && item.conversionRate && item.conversionRate > 0 ? inverseOf(item.conversionRate) : undefined;

/** How many `to` units one `from` unit makes, if a conversion links the two. */
export function conversionFactor(conversions: Conversions, from: UnitId, to: UnitId): number | undefined {
  const factorOf = (big: UnitId, small: UnitId) =>
    conversions.find((one) => one.bigUnitId === big && one.smallUnitId === small)?.factor;
  // A factor of 0 says nothing about how many small units one big unit makes.
  const back = factorOf(to, from);
  return factorOf(from, to) || (back ? inverseOf(back) : undefined);
}

export const areConverted = (conversions: Conversions, a: UnitId, b: UnitId): boolean =>
  conversions.some(
    ({ bigUnitId, smallUnitId }) => (bigUnitId === a && smallUnitId === b) || (bigUnitId === b && smallUnitId === a),
  );

/** How many of an item's base units one `unitId` makes; 1 where nothing says it. */
export function unitFactor(item: UnitsOfItem | null | undefined, unitId: UnitId, conversions: Conversions): number {
  if (!item || !unitId || unitId === item.unitId) return 1;
  const ofItem = unitId === item.secondaryUnitId ? secondUnitHolds(item) : undefined;
  return ofItem ?? conversionFactor(conversions, unitId, item.unitId) ?? 1;
}

/**
 * How many of its base units one of the former ones makes once an item counts in another unit, if the item says it in either state,
 * or the shop does; else 1. Then the new unit only names the same count rightly, as from pieces to kilos.
 */
export function formerUnitHolds(before: UnitsOfItem, after: UnitsOfItem, conversions: Conversions): number {
  const holds = unitFactor(after, before.unitId, conversions);
  return holds === 1 ? inverseOf(unitFactor(before, after.unitId, conversions)) : holds;
}
