import { numberIn } from '#shared/rules/typedFigures';
import { secondUnitHolds } from '#shared/rules/units';

/** An item's units in a form, with the rate as it was typed. */
export interface EnteredUnits {
  secondaryUnitId: number | null;
  conversionRate: string;
}

/** How many base units the second unit holds, if it holds several. */
export function heldBySecond({ secondaryUnitId, conversionRate }: EnteredUnits): number | undefined {
  const held = secondUnitHolds({ secondaryUnitId, conversionRate: numberIn(conversionRate) }) ?? 0;
  return held > 1 ? held : undefined;
}

/** The size to store of a box. One that is the second unit goes by that, and has none of its own. */
export function ownBoxSize(size: string, units: EnteredUnits): number | null {
  const holds = numberIn(size) || null;
  return holds === heldBySecond(units) ? null : holds;
}
