import {
  UNITS,
  getItemPack,
  getItemUnitFactor,
  getTellingUnitName,
  getUnitById,
  getUnitConversion,
  getUnitsByName,
  hasUnitConversion,
  normLower,
  isBoxLikeUnit,
  packOf,
  type ItemRow,
  type UnitRow,
} from '#data/books';
import { figureIn, isFilled } from './cells';
import type { Cells } from './domain';
import {
  alwaysHolds,
  areSpellings,
  isOfSeveral,
  isSameForAllItems,
  isSameUnit,
  piecesIn,
} from '#shared/rules/unitNames';

/** The shop's unit that a list calls so: "Pcs." may be its Piece, and "Tablets" its Tablet. */
export const unitCalled = (name: string): UnitRow | undefined =>
  getUnitsByName(name)[0] ??
  getUnitsByName(name.replace(/(?<=\p{Letter}{3})s?\.?$/iu, ''))[0] ??
  UNITS.find(({ full, short }) => areSpellings(name, short) || areSpellings(name, full));

/** Whether a unit is a pack by its name, whose single ones a shop counts and prices as well. */
export const isPack = (unit: string): boolean => isOfSeveral(unit) || (piecesIn(unit) ?? 1) > 1;

/** An item's own unit, if it has one and that isn't gone. */
export const ownUnitOf = (item: ItemRow | undefined): UnitRow | undefined => getUnitById(item?.unitId);

/** A unit that an item is priced, counted or sold in. */
export interface UnitOfItem {
  unitId: number;
  /** How many of the item's own unit it holds. */
  size: number;
}

/** The unit of an item that a list calls so, if the shop has said how many of the item's own one it holds. */
export function unitIn(name: string, item: ItemRow): UnitOfItem | undefined {
  const own = { unitId: item.unitId ?? 0, size: 1 };
  const unit = unitCalled(name);
  if (!name || [unit, ...getUnitsByName(name)].some((one) => one?.id === item.unitId)) return own;
  // An item without a unit is counted in whatever it is sold in.
  if (!ownUnitOf(item)) return { unitId: unit?.id ?? 0, size: 1 };
  const size = unit && sizeOf(item, unit.id);
  if (size) return { unitId: unit.id, size };
  const ownName = getTellingUnitName(item.unitId);
  // A bottle of what is counted in pieces is a piece.
  if (isSameUnit(name, ownName)) return own;
  const pieces = sizeForAll(name, ownName);
  return pieces ? { unitId: 0, size: pieces } : undefined;
}

/** How many of the unit that an item is counted in another one holds: as its list says, or else the shop has said. */
export function sizeIn(name: string, item: ItemRow | undefined, own: string, listed: Cells = {}): number | undefined {
  const isCalled = (unit = ''): boolean => normLower(name) === normLower(unit) || isSameUnit(name, unit);
  const ofNew = !isFilled(name) || isCalled(own) ? 1 : sizeForAll(name, own);
  const known = item && ownUnitOf(item) ? unitIn(name, item)?.size : ofNew;
  return (known !== 1 && isCalled(listed.secondUnit) ? figureIn(listed.secondSize) : undefined) ?? known;
}

/** How many of another unit one holds, whatever the item: as the shop has said, or as everybody knows. */
const sizeForAll = (name: string, unit: string): number | undefined =>
  (isSameForAllItems(name, unit) ? getUnitConversion(unitCalled(name)?.id, unitCalled(unit)?.id) : undefined) ??
  alwaysHolds(name, unit) ??
  (isSameUnit(unit, 'piece') ? piecesIn(name) : undefined);

/** Whether a unit is the box or carton of an item, which can have a price, a cost and a barcode of its own. */
export const isPackOf = (item: ItemRow, { unitId, size }: UnitOfItem): boolean => size > 1 && isBoxOf(item, unitId);

/** The box of an item needn't be one of the shop's units. A list calls it "Box". */
const isBoxOf = (item: ItemRow, unitId: number): boolean =>
  isBoxLikeUnit(item, unitId) ||
  (getItemPack(item)?.kind === 'box' && unitId !== item.unitId && isSameUnit(getTellingUnitName(unitId), 'Box'));

/** The second unit of an item, or its box. */
export function secondUnitOf(item: ItemRow | undefined): UnitOfItem | undefined {
  const unitId = item?.secondaryUnitId ?? (item?.packQty ? unitCalled('Box')?.id : undefined);
  const size = item && unitId && sizeOf(item, unitId);
  return size ? { unitId, size } : undefined;
}

/** What the shop has said of the box or carton of another item doesn't count. */
function sizeOf(item: ItemRow, unitId: number): number | undefined {
  if (isBoxOf(item, unitId)) return packOf(item);
  const isOwn = unitId === item.secondaryUnitId && !!item.conversionRate;
  const isOfShop = () =>
    hasUnitConversion(item.unitId, unitId) &&
    isSameForAllItems(getTellingUnitName(item.unitId), getTellingUnitName(unitId));
  return isOwn || isOfShop() ? getItemUnitFactor(item, unitId) : undefined;
}
