import {
  formatNum,
  getItemPack,
  getItemUnitFactor,
  getTellingUnitName,
  getUnitById,
  getUnitShort,
  getUnitsByName,
  hasUnitConversion,
  isBoxLikeUnit,
  itemRefCount,
  normLower,
  packOf,
  type ItemRow,
  type UnitRow,
} from '#data/books';
import { packOfRate } from '#shared/rules/packs';
import { isBox, isOfSeveral, isSameForAllItems, isSameUnit } from '#shared/rules/unitNames';
import { isFilled } from './cellTexts';

export interface CountedIn {
  /** The item's base unit. */
  unitId: number | null;
  /** How many of them the row's own unit holds. Its stock and prices are for that many. */
  size: number;
  /** The name of that unit if it is the item's box or carton, which can have a price, a cost and a barcode of its own. */
  pack?: string;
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
  if (unit)
    return (
      whyOtherSize(name, unit, item) ?? {
        unitId: item.unitId,
        size: unit.size,
        pack: isPack(item, unit) ? getUnitShort(unit.unitId) : undefined,
      }
    );
  if (first && !item.stock && !item.secondaryUnitId && !item.packQty && itemRefCount(item.id) === 0)
    return { unitId: first.id, size: 1 };
  return { error: unknownSize(item, first?.short ?? name.trim(), 'stock and prices') };
}

export interface SoldIn {
  unitId: number;
  /** How many of the item's base units it holds. */
  size: number;
}

/**
 * The unit that a row sells or buys an item in, by each name that its cells give it. Without one it is the item's own.
 */
export function soldIn(names: readonly string[], item: ItemRow): SoldIn | { error: string } {
  const [first = '', ...others] = names.filter(isFilled);
  const sold = soldInOne(first, item);
  if ('error' in sold) return sold;
  const other = others.find((name) => {
    const also = soldInOne(name, item);
    return 'error' in also || also.unitId !== sold.unitId;
  });
  return other === undefined
    ? sold
    : { error: `it names two units, ${first} and ${other}. Write its quantity and price for one of them` };
}

function soldInOne(name: string, item: ItemRow): SoldIn | { error: string } {
  const named = unitsCalled(name);
  const [first] = named;
  if (!item.unitId && isFilled(name))
    // An item without a unit is counted in whatever it is sold in.
    return first ? { unitId: first.id, size: 1 } : { error: `unit '${name.trim()}' not found — import Units first` };
  const unit = unitOfItem(name, named, item);
  if (!unit) return { error: unknownSize(item, first?.short ?? name.trim(), 'quantity and price') };
  return whyOtherSize(name, unit, item) ?? unit;
}

const isPack = (item: ItemRow, { unitId, size }: SoldIn): boolean =>
  size === item.packQty && (unitId === item.secondaryUnitId || isBoxLikeUnit(item, unitId));

/** "Box (12 Pcs)" is no box of an item with 24 in each. */
function whyOtherSize(name: string, { size }: SoldIn, item: ItemRow): { error: string } | undefined {
  const [, stated] = /\(\s*(\d+)[^\d]*\)\s*$/.exec(name) ?? [];
  if (!stated || size <= 1 || Number(stated) === size) return undefined;
  const own = `${formatNum(size)} ${getUnitShort(item.unitId)}`;
  return {
    error: `'${name.trim()}' doesn't fit “${item.name}”, which has ${own} in it. Correct the row, or the item in its form`,
  };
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

/**
 * How many of the item's base units a unit holds, where the shop has said so. What it has said of the box or carton of
 * another item doesn't count.
 */
function sizeOf(item: ItemRow, unitId: number): number | undefined {
  if (isBoxLikeUnit(item, unitId) && (unitId === item.secondaryUnitId || !isPackSecondUnit(item))) return packOf(item);
  const isOwn = unitId === item.secondaryUnitId && !!item.conversionRate;
  const isOfShop = () =>
    hasUnitConversion(item.unitId, unitId) &&
    isSameForAllItems(getTellingUnitName(item.unitId), getTellingUnitName(unitId));
  return isOwn || isOfShop() ? getItemUnitFactor(item, unitId) : undefined;
}

/** Whether the pack of an item is its second unit, such as a crate. The box of a price list is another one then. */
function isPackSecondUnit(item: ItemRow): boolean {
  if (!item.secondaryUnitId || isBox(getUnitShort(item.secondaryUnitId))) return false;
  return getItemPack(item)?.size === packOfRate(item.conversionRate);
}

/**
 * Whether the "Pcs" of a heading, which stands above all kinds of products, means whatever a product is counted in: a kilo
 * or a packet. A box has pieces of its own.
 */
export function isAnyPiece(name: string, unitOfRow: string, item: ItemRow | undefined): boolean {
  const counted = unitOfRow.trim() || getUnitShort(item?.unitId);
  if (!counted || !isSameUnit(name, 'piece') || isOfSeveral(counted)) return false;
  return !item?.unitId || !unitOfItem(name, unitsCalled(name), item);
}

/** The units that a list may call so. */
const unitsCalled = (name: string): readonly UnitRow[] =>
  spellingsOf(name)
    .map(getUnitsByName)
    .find(({ length }) => length > 0) ?? [];

/** Whether two names mean the same unit. */
export const isOneUnit = (name: string, other: string): boolean =>
  normLower(name) === normLower(other) ||
  isSameUnit(name, other) ||
  unitsCalled(name).some((unit) => unitsCalled(other).includes(unit));

/** Whether a text can only be the name of a unit. The sizes M and L of a shirt are none. */
export const isUnitName = (text: string): boolean =>
  text.trim().length > 1 && (unitsCalled(text).length > 0 || isSameUnit(text, text));

/** Many write "Boxes" or "Box (12 Pcs)" for Box, and "Pc." for Pcs. */
function spellingsOf(typed: string): string[] {
  const name = unitNameIn(typed);
  return name ? [typed, name, `${name}s`, name.replace(/s$/i, ''), name.replace(/es$/i, '')] : [];
}

export const unitNameIn = (typed: string): string =>
  typed
    .replace(/\(.*\)\s*$/, '')
    .trim()
    .replace(/\.$/, '');
