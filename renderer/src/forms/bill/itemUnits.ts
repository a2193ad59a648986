import { UNIT_CONVERSIONS, getItemById, getItemPack, getUnitShort, packOf } from '#data/books';
import type { ItemRow } from '#shared/records/items';
import { withoutDust } from '#shared/rules/amounts';
import { BOX, BOX_UNIT_ID, unitsForSale, type ItemUnitOption } from '#shared/rules/unitsForSale';

export { BOX_UNIT_ID, type ItemUnitOption };

/** How many of an item come into a bill at once: one of its base unit, or one of its pack. */
export type Packing = 'unit' | 'box';

/** Whether the item is counted in its boxes or cartons, so that the code on one stands for one base unit. */
export const isCountedInBoxes = (item: ItemRow): boolean => getItemPack(item)?.kind === 'base unit';

/** What the item's pack is called. */
export function packName(item: ItemRow): string {
  const pack = getItemPack(item);
  return pack?.kind === 'second unit' ? getUnitShort(item.secondaryUnitId) : BOX;
}

/** The item's base unit, then its second unit and its box, if it has them. Empty if the item was deleted. */
export function getItemUnits(itemId: number | null | undefined): ItemUnitOption[] {
  const item = getItemById(itemId);
  return item ? unitsOf(item) : [];
}

const unitsOf = (item: ItemRow): ItemUnitOption[] => unitsForSale(item, getUnitShort, UNIT_CONVERSIONS);

/** The unit that a packing of the item stands for. A box of which nobody has said what it holds counts as one. */
export function unitFor(item: ItemRow, packing: Packing): ItemUnitOption {
  const units = unitsOf(item);
  const size = packing === 'box' ? packOf(item) : 1;
  const name = packName(item);
  return (
    units.find(({ isBase, factor }) => isBase === (packing === 'unit') && withoutDust(factor / size) === 1) ?? {
      id: BOX_UNIT_ID,
      label: name,
      short: name,
      factor: size,
      isBase: false,
    }
  );
}
