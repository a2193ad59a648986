import { numberIn } from '#shared/rules/typedFigures';
import { secondUnitHolds } from '#shared/rules/units';

/** An item's units in a form, with the rate as it was typed. */
interface EnteredUnits {
  secondaryUnitId: number | null;
  conversionRate: string;
}

/** The same with the code of a box, and how many that holds. */
interface EnteredBox extends EnteredUnits {
  boxBarcode: string;
  packQty: string;
}

/**
 * Other units, or another code for the box, with the size of the box. It is that of the second unit until somebody types
 * another.
 */
export function boxChange<Change extends Partial<EnteredBox>>(
  form: EnteredBox,
  change: Change,
): Change & { packQty?: string } {
  const next: EnteredBox = { ...form, ...change };
  const isOfSecond = form.packQty ? numberIn(form.packQty) === heldBySecond(form) : next.boxBarcode.trim() !== '';
  return { ...change, ...(isOfSecond && { packQty: String(heldBySecond(next) ?? '') }) };
}

/** How many base units the second unit holds, if it holds several. */
function heldBySecond({ secondaryUnitId, conversionRate }: EnteredUnits): number | undefined {
  const held = secondUnitHolds({ secondaryUnitId, conversionRate: numberIn(conversionRate) }) ?? 0;
  return held > 1 ? held : undefined;
}

/** The size to store of a box. One that is the second unit goes by that, and has none of its own. */
export function ownBoxSize(size: string, units: EnteredUnits): number | null {
  const holds = numberIn(size) || null;
  return holds === heldBySecond(units) ? null : holds;
}
