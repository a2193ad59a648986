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
import { isSinglePiece } from '#shared/rules/unitNames';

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
  if (named.some(({ id }) => id === unitId) || (!first && !isPack(name))) return { unitId, size: 1 };
  const other = named.find(({ id }) => isConvertible(item, id));
  if (other) return { unitId, size: getItemUnitPriceFactor(item, other.id) };
  if (first && !item.stock && !item.secondaryUnitId && !item.packQty && itemRefCount(item.id) === 0)
    return { unitId: first.id, size: 1 };
  return { error: unknownSize(item, first?.short ?? name.trim(), 'stock and prices') };
}

/** The unit that a row sells or buys an item in. Without a name it is the item's own. */
export function soldIn(name: string, item: ItemRow): { unitId: number } | { error: string } {
  const own = { unitId: item.unitId ?? 0 };
  const given = name.trim();
  const named = unitsCalled(name);
  const [first] = named;
  if (!given || named.some(({ id }) => id === item.unitId)) return own;
  // An item without a unit is counted in whatever it is sold in.
  if (!item.unitId) return first ? { unitId: first.id } : { error: `unit '${given}' not found — import Units first` };
  const other = named.find(({ id }) => isConvertible(item, id));
  if (other) return { unitId: other.id };
  // A bottle of what is counted in pieces is a piece.
  if (spellingsOf(given).some(isSinglePiece) && isSinglePiece(getUnitShort(item.unitId))) return own;
  return { error: unknownSize(item, first?.short ?? given, 'quantity and price') };
}

function unknownSize(item: ItemRow, given: string, figures: string): string {
  const own = getUnitShort(item.unitId);
  return `“${item.name}” is counted in ${own}, and nothing says how many ${own} one ${given} is. Write the row's ${figures} for ${own}, or add ${given} to the item's units in its form first`;
}

/** Whether it is known how many of the item's base units a unit holds. */
const isConvertible = (item: ItemRow, unitId: number): boolean =>
  isBoxLikeUnit(item, unitId) ||
  (unitId === item.secondaryUnitId && !!item.conversionRate) ||
  hasUnitConversion(item.unitId, unitId);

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

/**
 * Whether a unit that the shop doesn't know holds several of an item. Any other unknown word, such as "each", is taken for
 * the item's own unit.
 */
const isPack = (name: string): boolean => spellingsOf(name).some((one) => PACKS.has(one.trim().toLowerCase()));
const PACKS = new Set(['box', 'carton', 'ctn', 'case', 'crate', 'dozen', 'doz', 'dz', 'pack', 'packet', 'pkt', 'bag']);
