import { isSamePrice } from './amounts';
import { secondUnitHolds, type SecondUnit } from './units';

/** The box or carton that an item is also sold in, and that its box code stands for. */
export interface Pack {
  /** One that is counted in its boxes has a pack of one `base unit`. A `box` is another than the item's two units. */
  kind: 'base unit' | 'second unit' | 'box';
  /** How many base units it holds. */
  size: number;
}

export interface SaysPack extends SecondUnit {
  packQty: number | null;
}

/** Without a size of its own it is the second unit, if that holds several of the first. */
export function packOfItem(item: SaysPack): Pack | undefined {
  const held = secondUnitHolds(item) ?? 0;
  const size = item.packQty ?? (held > 1 ? held : 0);
  if (size <= 0) return undefined;
  if (size === 1) return { kind: 'base unit', size };
  return { kind: size === held ? 'second unit' : 'box', size };
}

/**
 * How many base units the unit holds that can have a price of its own: the box, or else the second unit. Loose pieces of what
 * is counted in dozens often cost more than their part.
 */
export const pricedSize = (item: SaysPack): number =>
  item.packQty && item.packQty !== 1 ? item.packQty : (secondUnitHolds(item) ?? 0);

/**
 * How many a box holds that somebody has `seen`, once its item has other units. It stays the same box beside another second
 * unit. If it is that unit, it gets the new size with it.
 */
export function boxSizeAfter(seen: SaysPack, now: SaysPack): number | undefined {
  const box = packOfItem(seen);
  const isSameUnit = box?.kind === 'second unit' && now.secondaryUnitId === seen.secondaryUnitId;
  return (isSameUnit && packOfItem({ ...now, packQty: null })?.size) || box?.size;
}

/** Whether a pack costs as much as the single ones in it. */
export const costsWhatIsInIt = (ofPack: number, ofSingle: number, size: number): boolean =>
  isSamePrice(ofPack / size, ofSingle);
