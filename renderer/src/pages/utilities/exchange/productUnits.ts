import {
  getItemUnitPriceFactor,
  getUnitShort,
  getUnitsByName,
  hasUnitConversion,
  isBoxLikeUnit,
  itemRefCount,
  type ItemRow,
  type UnitRow,
} from '#data/books';

export interface CountedIn {
  /** The item's base unit. */
  unitId: number | null;
  /** How many of them the row's own unit holds. Its stock and prices are for that many. */
  size: number;
}

/**
 * What a row's stock and prices are counted in. The base unit of an item with stock or documents stays: its stock, its
 * prices and all that was sold are counted in it.
 */
export function countedIn(name: string, item: ItemRow | undefined): CountedIn | { error: string } {
  const named = unitsCalled(name);
  const [first] = named;
  if (!item?.unitId) return { unitId: first?.id ?? null, size: 1 };
  const { unitId } = item;
  // Several units may have the same short name, so the item's own ones come first.
  if (!first || named.some(({ id }) => id === unitId)) return { unitId, size: 1 };
  const other = named.find(({ id }) => isConvertible(item, id));
  if (other) return { unitId, size: getItemUnitPriceFactor(item, other.id) };
  if (!item.stock && !item.secondaryUnitId && !item.packQty && itemRefCount(item.id) === 0)
    return { unitId: first.id, size: 1 };
  const own = getUnitShort(unitId);
  return {
    error: `“${item.name}” is counted in ${own}, and nothing says how many ${own} one ${first.short} is. Write the row's stock and prices for ${own}, or change the item's unit in its form first`,
  };
}

/** Whether it is known how many of the item's base units a unit holds. */
const isConvertible = (item: ItemRow, unitId: number): boolean =>
  isBoxLikeUnit(item, unitId) ||
  (unitId === item.secondaryUnitId && !!item.conversionRate) ||
  hasUnitConversion(item.unitId, unitId);

/** The units that a list may call so. Many write "Boxes" for Box, and "Pc." for Pcs. */
export function unitsCalled(typed: string): readonly UnitRow[] {
  const name = typed.trim().replace(/\.$/, '');
  const spellings = name ? [typed, name, `${name}s`, name.replace(/s$/i, ''), name.replace(/es$/i, '')] : [];
  return spellings.map(getUnitsByName).find(({ length }) => length > 0) ?? [];
}
