import type { ItemRow } from '../records/items';
import { formatNum } from './amounts';
import { packOfItem } from './packs';
import { unitFactor, type Conversions } from './units';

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

/** What a pack is called that is none of the item's units. */
export const BOX = 'Box';

/** What says in which units an item is sold. */
export type SoldInUnits = Pick<ItemRow, 'unitId' | 'secondaryUnitId' | 'conversionRate' | 'packQty'>;

/** The item's base unit, then its second unit and its box, if it has them. */
export function unitsForSale(
  item: SoldInUnits,
  nameOf: (unitId: number | null) => string,
  conversions: Conversions,
): ItemUnitOption[] {
  const base = nameOf(item.unitId);
  const others: [id: number, name: string, factor: number][] = [];
  const factor = unitFactor(item, item.secondaryUnitId, conversions);
  if (item.secondaryUnitId && factor > 0) others.push([item.secondaryUnitId, nameOf(item.secondaryUnitId), factor]);
  const pack = packOfItem(item);
  if (pack?.kind === 'box') others.push([BOX_UNIT_ID, BOX, pack.size]);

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
