import type { ItemRow } from '#data/books';
import { unitFigureIn } from './cellTexts';
import type { Mapping, RowValues } from './domain';
import { isAnyPiece, isOneUnit, isUnitName } from './productUnits';

/** "61 Pcs" for the 61 beneath "Sale Price (Pcs)". */
export function withUnitsOfHeadings(
  rows: readonly RowValues[],
  mapping: Mapping,
  figures: readonly string[],
  itemOf: (row: RowValues) => ItemRow | undefined,
): readonly RowValues[] {
  const units = figures.flatMap((key) => {
    const unit = unitOfHeading(mapping[key] ?? '');
    return unit ? [{ key, unit }] : [];
  });
  if (units.length === 0) return rows;
  return rows.map((row) => {
    const item = itemOf(row);
    const ofRow = units.filter(({ unit }) => !isAnyPiece(unit, row.unit ?? '', item));
    return { ...row, ...Object.fromEntries(ofRow.map(({ key, unit }) => [key, withUnit(row[key] ?? '', unit)])) };
  });
}

/** The "Unit Price" is for the row's own unit, and a "No." counts something else. */
const NO_UNIT = /^(units?|no|nos|each)$/i;

/** The one unit that a heading names. "Stock (Pcs/Kg)" leaves it to each row. */
function unitOfHeading(heading: string): string | undefined {
  const words = heading.match(/[\p{Letter}\p{Mark}]+/gu) ?? [];
  const [unit, ...others] = words.filter((word) => !NO_UNIT.test(word) && isUnitName(word));
  return unit && others.every((other) => isOneUnit(unit, other)) ? unit : undefined;
}

function withUnit(text: string, unit: string): string {
  const own = unitFigureIn(text)?.unit;
  return /\p{Number}/u.test(text) && !(own && isOneUnit(own, unit)) ? `${text.trim()} ${unit}` : text;
}
