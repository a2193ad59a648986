import type { ItemRow } from '../records/items';
import { roundToCents } from './amounts';
import { secondUnitHolds } from './units';

/** The box or carton that an item is also sold in, and that its box code stands for. */
export interface Pack {
  /** One that is counted in its boxes has a pack of one `base unit`. A `box` is another than the item's two units. */
  kind: 'base unit' | 'second unit' | 'box';
  /** How many base units it holds. */
  size: number;
}

/** Without a size of its own it is the second unit, if that holds several of the first. */
export function packOfItem(item: Pick<ItemRow, 'packQty' | 'secondaryUnitId' | 'conversionRate'>): Pack | undefined {
  const held = secondUnitHolds(item) ?? 0;
  const size = item.packQty ?? (held > 1 ? held : 0);
  if (size <= 0) return undefined;
  if (size === 1) return { kind: 'base unit', size };
  return { kind: size === held ? 'second unit' : 'box', size };
}

/** Whether a pack costs as much as the single ones in it, but for a rounded paisa. */
export const costsWhatIsInIt = (ofPack: number, ofSingle: number, size: number): boolean =>
  roundToCents(ofPack / size) === roundToCents(ofSingle);
