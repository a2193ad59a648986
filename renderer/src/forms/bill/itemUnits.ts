import { getItemById, getItemUnitFactor, getUnitShort } from '#data/books';
import type { ItemRow } from '#shared/records/items';

/** One unit that an item can be sold in. */
export interface ItemUnitOption {
  /** The unit's id, or `BOX_UNIT_ID`. */
  id: number | null;
  label: string;
  short: string;
  /** Base units in one of this unit. */
  factor: number;
  isBase: boolean;
}

/** The id of an item's box in its list of units. The shop's own list of units has no such entry. */
export const BOX_UNIT_ID = -1;

const isBox = (short: string): boolean => short.toLowerCase() === 'box';

/** Whether the item is counted in boxes, so that a box of it is one base unit whatever its pack quantity says. */
export const isCountedInBoxes = (item: ItemRow): boolean => isBox(getUnitShort(item.unitId));

/** The item's base unit, then its second unit and its box, if it has them. Empty if the item was deleted. */
export function getItemUnits(itemId: number | null | undefined): ItemUnitOption[] {
  const item = getItemById(itemId);
  if (!item) return [];
  const base = getUnitShort(item.unitId);
  const units: ItemUnitOption[] = [{ id: item.unitId, label: `${base} (Base)`, short: base, factor: 1, isBase: true }];

  const hasPack = !!item.packQty && item.packQty > 0 && !isBox(base);
  const factor = getItemUnitFactor(item, item.secondaryUnitId);
  const second = getUnitShort(item.secondaryUnitId);
  // If the second unit is a box too, the item's own pack quantity says how much is in it.
  if (item.secondaryUnitId && factor > 0 && !(hasPack && isBox(second))) {
    units.push({ id: item.secondaryUnitId, label: second, short: second, factor, isBase: false });
  }
  if (hasPack) units.push({ id: BOX_UNIT_ID, label: 'Box', short: 'Box', factor: item.packQty ?? 1, isBase: false });
  return units;
}
