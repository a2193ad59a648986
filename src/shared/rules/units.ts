import type { ItemRow, UnitConversionRow } from '../records/items';
import { withoutDust } from './amounts';
import { isTypedBackwards } from './unitNames';

type UnitId = number | null | undefined;
/** The shop's units: how many of one make another, and what they are called. */
export interface Units {
  conversions: readonly Omit<UnitConversionRow, 'id'>[];
  /** The name of a unit that says what it is. */
  nameOf: (unitId: UnitId) => string;
}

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

/**
 * A rate below 1 by which one of the second unit holds `size` of the first. It means that under any names, and is as short
 * as that allows: 0.042 for 24.
 */
export function rateOfPack(size: number): number {
  for (let digits = 2; digits < 16; digits++) {
    const rate = Number((1 / size).toPrecision(digits));
    if (inverseOfRate(rate) === size) return rate;
  }
  return exactRateOfPack(size);
}

/** The same with all its digits, for a rate that is also read the other way round. */
export function exactRateOfPack(size: number): number {
  const rate = 1 / size;
  // 0.08 is read as a twelfth. With more digits it stands for a pack of 12.5.
  return Math.abs(inverseOfRate(rate) / size - 1) < 1e-9 ? rate : rate * (1 + 1e-12);
}

/** How many `to` units one `from` unit makes; 1 where no conversion links the two. */
export function conversionFactor({ conversions, nameOf }: Units, from: UnitId, to: UnitId): number {
  if (!from || !to || from === to) return 1;
  const factorOf = (big: number, small: number) =>
    conversions.find((one) => one.bigUnitId === big && one.smallUnitId === small)?.factor;
  // A factor of 0 says nothing about how many small units one big unit makes.
  const factor = factorOf(from, to);
  if (factor) return isTypedBackwards(factor, nameOf(from), nameOf(to)) ? 1 / factor : factor;
  return firstInSecond(factorOf(to, from) || 1, nameOf(to), nameOf(from));
}

/** How many of the first unit are in one of the second, when somebody typed "1 first = `rate` second". */
export const firstInSecond = (rate: number, first: string, second: string): number =>
  isTypedBackwards(rate, first, second) ? rate : inverseOfRate(rate);

export const areConverted = (conversions: Units['conversions'], a: UnitId, b: UnitId): boolean =>
  conversions.some(
    ({ bigUnitId, smallUnitId }) => (bigUnitId === a && smallUnitId === b) || (bigUnitId === b && smallUnitId === a),
  );

/** How many of an item's base units one `unitId` makes. */
export function unitFactor(item: UnitsOfItem | null | undefined, unitId: UnitId, units: Units): number {
  if (!item || !unitId || unitId === item.unitId) return 1;
  const { unitId: baseId, secondaryUnitId, conversionRate } = item;
  if (unitId === secondaryUnitId && conversionRate && conversionRate > 0)
    return firstInSecond(conversionRate, units.nameOf(baseId), units.nameOf(unitId));
  return conversionFactor(units, unitId, baseId);
}
