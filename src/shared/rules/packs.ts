import type { ItemRow } from '../records/items';
import { roundToCents, withoutDust } from './amounts';
import { isBox, isTypedBackwards } from './unitNames';
import { firstInSecond, inverseOfRate } from './units';

/** What the code on an item's box or carton stands for, with the number of base units in it. */
export type Pack =
  /** One base unit, as in "1 Carton = 12 Pieces". */
  | { kind: 'base unit'; size: 1 }
  /** One of the second unit, as in "1 Piece = 0.0833 Carton". */
  | { kind: 'second unit'; size: number }
  /** A box. If the second unit means it too, as in "1 Piece = 12 Box", it isn't offered twice. */
  | { kind: 'box'; size: number; isSecondUnit: boolean };

/** The short names of an item's two units; empty for none. */
interface UnitNames {
  base: string;
  second: string;
}

/**
 * How many base units an item's pack holds: its conversion rate. "1 Piece = 0.25 Box" says it the other way round, and
 * means a box of 4.
 */
export function packOfRate(rate: number | null): number | null {
  if (!rate) return null;
  return rate < 1 ? withoutDust(inverseOfRate(rate)) : rate;
}

/** The pack that an item is also sold in, if it has one. */
export function packOfItem(item: Pick<ItemRow, 'packQty' | 'conversionRate'>, names: UnitNames): Pack | undefined {
  const rate = names.second ? item.conversionRate : null;
  // What is counted in boxes is packed only in a second unit that holds several of them, such as a carton.
  const isOfBoxes = isBox(names.base);
  if (isOfBoxes && !(rate && firstInSecond(rate, names.base, names.second) > 1)) return { kind: 'base unit', size: 1 };
  const size = (!isOfBoxes && item.packQty) || packOfRate(rate);
  if (!size || size < 0) return undefined;
  // Another size than that of the rate is one of its own, beside the second unit. An item has one kind of box only.
  const isOfRate = size === packOfRate(rate) || isBox(names.second);
  const meaning = rate && isOfRate ? meaningOfRate(rate, names) : undefined;
  if (meaning === 'base unit') return { kind: meaning, size: 1 };
  if (meaning === 'second unit') return { kind: meaning, size };
  const isSecondUnit = meaning === 'box' || isBox(names.second);
  return item.packQty || isSecondUnit ? { kind: 'box', size, isSecondUnit } : undefined;
}

/** Whether a pack costs as much as the single ones in it, but for a rounded paisa. */
export const costsWhatIsInIt = (ofPack: number, ofSingle: number, size: number): boolean =>
  roundToCents(ofPack / size) === roundToCents(ofSingle);

/** What the rate between two units says about the pack. It is what the user was told when choosing them. */
function meaningOfRate(rate: number, { base, second }: UnitNames): Pack['kind'] {
  if (rate < 1) return isBox(second) ? 'box' : 'second unit';
  return isTypedBackwards(rate, base, second) ? 'box' : 'base unit';
}
