// Finds out which columns of a list hold numbers, and reads them. Only the cells tell.
import type { GridColumn, GridRow } from '../grid/gridModel';

/** A currency mark, but not the end of "Traders" or "3 orders". */
const UNIT_RE = /(?<![a-z])(?:rs|pkr|usd)(?![a-z])|[₨$€£]/i;
/** Also matches the point of "Rs. 500": left behind, it would turn the amount into a fraction. */
const MARKS_RE = new RegExp(`(?<![a-z])rs\\.|${UNIT_RE.source}`, 'gi');
/** The share of a column's filled cells that must read as numbers. */
const MEASURE_SHARE = 0.6;

/** Whether a column can be summed. Phones, references and rates look like numbers, and say `sortType: 'text'`. */
export function isNumericColumn(column: GridColumn, rows: readonly GridRow[]): boolean {
  if (column.sortType) return column.sortType === 'num';
  let filled = 0;
  let valued = 0;
  for (const row of rows) {
    if (!textIn(column, row)) continue;
    filled++;
    if (!Number.isNaN(parseNumeric(column, row))) valued++;
  }
  return filled > 0 && valued / filled >= MEASURE_SHARE;
}

/** A row's number in a column: what it sorts by, else what its cell reads as. `NaN` without one. */
export function parseNumeric(column: GridColumn, row: GridRow): number {
  if (column.sortType === 'date') return NaN;
  const sortsBy = row.sortVals?.[column.key];
  if (typeof sortsBy === 'number' && Number.isFinite(sortsBy)) return sortsBy;

  const bare = textIn(column, row).replace(MARKS_RE, '');
  // Words, dates and times are no numbers.
  if (/[a-z/:]/i.test(bare) || !/\d/.test(bare)) return NaN;
  const value = Number(bare.replace(/[^\d.-]/g, ''));
  return Number.isFinite(value) ? value : NaN;
}

/** The currency mark in the first of a column's cells that has one, with a space after it; empty without. */
export function detectUnit(column: GridColumn, rows: readonly GridRow[]): string {
  for (const row of rows) {
    const [mark] = UNIT_RE.exec(textIn(column, row)) ?? [];
    if (mark) return `${mark} `;
  }
  return '';
}

const cellToText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export const textIn = ({ key }: GridColumn, { cells }: GridRow): string => cellToText(cells[key]).trim();
