import { getItemById, getItemPack, getItemUnitFactor, getUnitShort } from '#data/books';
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

/** Whether the item is counted in its boxes or cartons, so that the code on one stands for one base unit. */
export const isCountedInBoxes = (item: ItemRow): boolean => getItemPack(item)?.kind === 'base unit';

/** What the item's pack is called. */
export function packName(item: ItemRow): string {
  const pack = getItemPack(item);
  return pack?.kind === 'second unit' ? getUnitShort(item.secondaryUnitId) : 'Box';
}

/** The item's base unit, then its second unit and its box, if it has them. Empty if the item was deleted. */
export function getItemUnits(itemId: number | null | undefined): ItemUnitOption[] {
  const item = getItemById(itemId);
  if (!item) return [];
  const base = getUnitShort(item.unitId);
  const units: ItemUnitOption[] = [{ id: item.unitId, label: `${base} (Base)`, short: base, factor: 1, isBase: true }];

  const pack = getItemPack(item);
  const box = pack?.kind === 'box' ? pack : undefined;
  const factor = getItemUnitFactor(item, item.secondaryUnitId);
  if (item.secondaryUnitId && factor > 0) {
    const second = getUnitShort(item.secondaryUnitId);
    units.push({ id: item.secondaryUnitId, label: second, short: second, factor, isBase: false });
  }
  if (box) {
    const name = packName(item);
    units.push({ id: BOX_UNIT_ID, label: name, short: name, factor: box.size, isBase: false });
  }
  return units;
}
