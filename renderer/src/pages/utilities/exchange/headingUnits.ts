import { unitFigureIn } from './cellTexts';
import type { Mapping, RowValues } from './domain';
import { isOneUnit, isUnitName } from './productUnits';

/** "61 Pcs" for the 61 beneath "Sale Price (Pcs)". */
export function withUnitsOfHeadings(
  rows: readonly RowValues[],
  mapping: Mapping,
  figures: readonly string[],
): readonly RowValues[] {
  const units = figures.flatMap((key) => {
    const unit = unitOfHeading(mapping[key] ?? '');
    return unit ? [{ key, unit }] : [];
  });
  if (units.length === 0) return rows;
  return rows.map((row) => ({
    ...row,
    ...Object.fromEntries(units.map(({ key, unit }) => [key, withUnit(row[key] ?? '', unit)])),
  }));
}

/** The "Unit Price" is for the row's own unit, and a "No." counts something else. */
const NO_UNIT = /^(unit|no|nos|each)$/i;

function unitOfHeading(heading: string): string {
  const words = heading.match(/[\p{Letter}\p{Mark}]+/gu) ?? [];
  return words.filter((word) => !NO_UNIT.test(word) && isUnitName(word)).join(' ');
}

function withUnit(text: string, unit: string): string {
  const own = unitFigureIn(text)?.unit;
  return /\p{Number}/u.test(text) && !(own && isOneUnit(own, unit)) ? `${text.trim()} ${unit}` : text;
}
