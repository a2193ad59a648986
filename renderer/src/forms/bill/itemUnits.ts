import { formatNum, getItemById, getItemPack, getItemUnitFactor, getUnitShort, packOf } from '#data/books';
import type { ItemRow } from '#shared/records/items';
import { withoutDust } from '#shared/rules/amounts';

/** How many of an item come into a bill at once: one of its base unit, or one of its pack. */
export type Packing = 'unit' | 'box';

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
  return item ? unitsOf(item) : [];
}

function unitsOf(item: ItemRow): ItemUnitOption[] {
  const base = getUnitShort(item.unitId);
  const others: [id: number, name: string, factor: number][] = [];
  const factor = getItemUnitFactor(item, item.secondaryUnitId);
  if (item.secondaryUnitId && factor > 0)
    others.push([item.secondaryUnitId, getUnitShort(item.secondaryUnitId), factor]);
  if (getItemPack(item)?.kind === 'box') others.push([BOX_UNIT_ID, packName(item), packOf(item)]);

  const names = [base, ...others.map(([, name]) => name)].map((name) => name.toLowerCase());
  const isShared = (name: string): boolean => names.filter((one) => one === name.toLowerCase()).length > 1;
  return [
    { id: item.unitId, label: `${base} (Base)`, short: base, factor: 1, isBase: true },
    ...others.map(([id, name, size]) => {
      // Two boxes are told apart by what they hold.
      const short = isShared(name) ? `${name} (${formatNum(size)} ${base})` : name;
      return { id, label: short, short, factor: size, isBase: false };
    }),
  ];
}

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
