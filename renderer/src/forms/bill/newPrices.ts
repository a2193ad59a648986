import type { BillState } from './billState';

/**
 * The last steps of a save may bring a party's own prices into the rows. The answer then says so, and the save has to
 * stop: the user must see what is charged before it is stored. `shown` is the bill as it was when Save was pressed.
 */
export function newPricesSince(shown: BillState, now: BillState): string | undefined {
  if (chargesOf(shown) === chargesOf(now)) return undefined;
  return `The prices for ${now.draft.party} were just applied — check the total, then save again`;
}

const chargesOf = ({ figures: { grandTotal, rows } }: BillState): string =>
  [grandTotal, ...rows.map(({ rowUnitPrice }) => rowUnitPrice)].join(' ');
