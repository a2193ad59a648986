import {
  getItemPack,
  getItemUnitFactor,
  getUnitById,
  getUnitShort,
  getUnitsByName,
  hasUnitConversion,
  isBoxLikeUnit,
  itemRefCount,
  packOf,
  type ItemRow,
  type UnitRow,
} from '#data/books';
import { packOfRate } from '#shared/rules/packs';
import { isBox, isSameUnit } from '#shared/rules/unitNames';
import { isFilled } from './cellTexts';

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
  const unit = unitOfItem(name, named, item);
  if (unit) return { unitId: item.unitId, size: unit.size };
  if (first && !item.stock && !item.secondaryUnitId && !item.packQty && itemRefCount(item.id) === 0)
    return { unitId: first.id, size: 1 };
  return { error: unknownSize(item, first?.short ?? name.trim(), 'stock and prices') };
}

export interface SoldIn {
  unitId: number;
  /** How many of the item's base units it holds. */
  size: number;
}

/** The unit that a row sells or buys an item in. Without a name it is the item's own. */
export function soldIn(name: string, item: ItemRow): SoldIn | { error: string } {
  const named = unitsCalled(name);
  const [first] = named;
  if (!item.unitId && isFilled(name))
    // An item without a unit is counted in whatever it is sold in.
    return first ? { unitId: first.id, size: 1 } : { error: `unit '${name.trim()}' not found — import Units first` };
  const unit = unitOfItem(name, named, item);
  return unit ?? { error: unknownSize(item, first?.short ?? name.trim(), 'quantity and price') };
}

function unknownSize(item: ItemRow, given: string, figures: string): string {
  const own = getUnitShort(item.unitId);
  return `“${item.name}” is counted in ${own}, and nothing says how many ${own} one ${given} is. Write the row's ${figures} for ${own}, or add ${given} to the item's units in its form first`;
}

/**
 * The unit that a row means, if it is known how many of the item's own one holds. Several units of the shop may be called
 * so, and the item's own ones come first.
 */
function unitOfItem(name: string, named: readonly UnitRow[], item: ItemRow): SoldIn | undefined {
  const own = { unitId: item.unitId ?? 0, size: 1 };
  if (!isFilled(name) || named.some(({ id }) => id === item.unitId)) return own;
  for (const { id } of named) {
    const size = sizeOf(item, id);
    if (size) return { unitId: id, size };
  }
  const unit = getUnitById(item.unitId);
  const isOwn = unit && spellingsOf(name).some((one) => isSameUnit(one, unit.short) || isSameUnit(one, unit.full));
  return isOwn ? own : undefined;
}

/** How many of the item's base units a unit holds, where the shop has said so. */
function sizeOf(item: ItemRow, unitId: number): number | undefined {
  if (isBoxLikeUnit(item, unitId) && (unitId === item.secondaryUnitId || !isPackSecondUnit(item))) return packOf(item);
  const isKnown = (unitId === item.secondaryUnitId && item.conversionRate) || hasUnitConversion(item.unitId, unitId);
  return isKnown ? getItemUnitFactor(item, unitId) : undefined;
}

/** Whether the pack of an item is its second unit, such as a crate. The box of a price list is another one then. */
function isPackSecondUnit(item: ItemRow): boolean {
  if (!item.secondaryUnitId || isBox(getUnitShort(item.secondaryUnitId))) return false;
  return getItemPack(item)?.size === packOfRate(item.conversionRate);
}

/** The units that a list may call so. */
export const unitsCalled = (name: string): readonly UnitRow[] =>
  spellingsOf(name)
    .map(getUnitsByName)
    .find(({ length }) => length > 0) ?? [];

/** Many write "Boxes" for Box, and "Pc." for Pcs. */
function spellingsOf(typed: string): string[] {
  const name = typed.trim().replace(/\.$/, '');
  return name ? [typed, name, `${name}s`, name.replace(/s$/i, ''), name.replace(/es$/i, '')] : [];
}
