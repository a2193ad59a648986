import type { ItemRow } from '../records/items';
import { num } from '../records/values';
import { withoutDust } from './amounts';
import { isWholesaleQty, wholesalePriceFor } from './prices';

/** A line of a document while it is entered, with numbers as typed. `qty` and `price` count in its unit or in boxes. */
export interface EntryRow {
  itemId: number | null;
  /** The item's name, or what was typed in its place. */
  item: string;
  qty: string;
  unit: string;
  price: string;
  /** Whether a person typed the price. */
  priceEdited: boolean;
  /** The price of a stored line, which no rule of today replaces until its quantity, unit or party changes. */
  priceHeld?: boolean;
  /** Base units in one of the line's unit; none counts as 1. */
  conversionFactor?: number;
  /** Base units in one box. Set on box rows only. */
  boxPack: number | null;
  taxId: string;
  /** The rate of that tax when it was chosen, or at which a stored line was charged. */
  taxRate?: number;
  discountPct: string;
}

/** How many base units one of the row's unit holds. */
export const baseUnitsInOne = ({
  boxPack,
  conversionFactor,
}: Pick<EntryRow, 'boxPack' | 'conversionFactor'>): number =>
  boxPack && boxPack > 0 ? boxPack : conversionFactor || 1;

export const baseQtyOf = (row: Pick<EntryRow, 'qty' | 'boxPack' | 'conversionFactor'>): number =>
  num(row.qty) * baseUnitsInOne(row);

/**
 * The wholesale price of one unit of the row, if enough `pieces` are sold and nobody typed a price. It holds in any
 * unit, but replaces no price that is lower, such as one that the crate has as a whole.
 */
export function wholesaleUnitPrice(row: EntryRow, item: ItemRow | undefined, pieces: Pieces): number | undefined {
  if (!item?.wholesalePrice || row.priceEdited || row.priceHeld) return undefined;
  if (!isWholesaleQty(item, pieces.get(item.id) ?? 0)) return undefined;
  const wholesale = wholesalePriceFor(item, baseUnitsInOne(row));
  const usual = num(row.price);
  return usual > 0 && usual < wholesale ? undefined : wholesale;
}

/** How many base units of each item are on a bill, in whatever units they are sold. */
export type Pieces = ReadonlyMap<number, number>;

/** Ten phones are ten, though each has a row of its own for its serial number. So are two bags that were weighed apart. */
export function piecesOn(rows: readonly EntryRow[]): Pieces {
  const pieces = new Map<number, number>();
  for (const row of rows)
    if (row.itemId !== null) pieces.set(row.itemId, withoutDust((pieces.get(row.itemId) ?? 0) + baseQtyOf(row)));
  return pieces;
}

export const isOfSingles = (row: EntryRow): boolean => !((row.boxPack ?? 0) > 0) && baseUnitsInOne(row) === 1;
