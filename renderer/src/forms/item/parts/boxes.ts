import { boxSizeAfter, packOfItem, type SaysPack } from '#shared/rules/packs';
import { numberIn } from '#shared/rules/typedFigures';

/** An item's units in a form, with the code of a box and how many that holds. The figures are as typed. */
interface EnteredBox {
  unitId: number | null;
  secondaryUnitId: number | null;
  conversionRate: string;
  boxBarcode: string;
  packQty: string;
}

const readBox = ({ secondaryUnitId, conversionRate, packQty }: EnteredBox): SaysPack => ({
  secondaryUnitId,
  conversionRate: numberIn(conversionRate),
  packQty: numberIn(packQty) || null,
});

/**
 * Other units, or another code for the box, with the size of the box. The second unit proposes it. A roll that holds no whole
 * number of metres is asked about, as the code may as well be on a box of rolls.
 */
export function boxChange<Change extends Partial<EnteredBox>>(
  form: EnteredBox,
  change: Change,
): Change & { packQty?: string } {
  const next: EnteredBox = { ...form, ...change };
  if (!form.packQty && !next.boxBarcode.trim()) return change;
  const isCounted = form.packQty !== '' && next.unitId === form.unitId;
  if (isCounted) return { ...change, packQty: String(boxSizeAfter(readBox(form), readBox(next)) ?? '') };
  const proposed = packOfItem({ ...readBox(next), packQty: null })?.size;
  return { ...change, packQty: Number.isInteger(proposed) ? String(proposed) : '' };
}
