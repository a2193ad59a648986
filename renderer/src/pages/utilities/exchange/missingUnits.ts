/*
 * Finds the listed products that would be left without a unit, counts them for a warning, and can
 * give each of them one. The warning and the repair share one test of a row. The repair creates
 * units in the books as it goes, then returns a new table with the mapping of its unit column.
 */
import { getUnitsByName, write } from '#data/books';
import { counted } from '#shared/rules/counted';
import { isFilled, isTotalLine, unitFigureIn } from './cellTexts';
import { rowsOf } from './columnMatching';
import type { FileTable, Mapping, RowValues } from './domain';
import { itemOf } from './productColumns';
import { FIGURES, figuresOf } from './productFigures';
import { withContext } from './productRows';
import { unitNameIn } from './productUnits';

// A new shop has no units, and many a list names none. But what has no unit can't be sold.

export function warningOfUnits(rows: readonly RowValues[]): string | undefined {
  const { length } = rows.filter(isUnsaleable);
  return length > 0
    ? `Without a unit that the shop knows, ${counted(length, 'product')} can't be sold. “Add units” adds the units that the list names, and counts the other products in Pcs.`
    : undefined;
}

/** Adds the units that the products of a list need, and names one in each row of a product without any. */
export async function withUnits(table: FileTable, mapping: Mapping): Promise<{ table: FileTable; chosen: Mapping }> {
  const { unit: mapped = '' } = mapping;
  const header = table.headers.includes(mapped) ? mapped : 'Unit';
  const listed = rowsOf({ withContext }, table, mapping);
  const rows = [...table.rows];
  for (const [index, values] of listed.entries()) {
    if (!isUnsaleable(values)) continue;
    const unit = unitNamedIn(values);
    // Each write is awaited before the next row is looked up, so that a unit named in several rows
    // can be found the second time instead of being created again.
    if (getUnitsByName(unit).length === 0)
      await write({ kind: 'createUnit', full: unit === PIECES ? 'Piece' : unit, short: unit });
    // The index comes from the mapped rows but is used on the table's own, so both must have the
    // same order and length.
    rows[index] = { ...rows[index], [header]: unit };
  }
  // The set keeps the heading from appearing twice when the file already has it.
  return { table: { headers: [...new Set([...table.headers, header])], rows }, chosen: { unit: header } };
}

const PIECES = 'Pcs';

function unitNamedIn(values: RowValues): string {
  const ofFigures = FIGURES.map(({ key }) => unitFigureIn(values[key] ?? '')?.unit ?? '');
  // The unit cell goes before units written beside figures, and Pcs is left for when none gives a
  // name.
  return [values.unit ?? '', ...ofFigures].filter(isFilled).map(unitNameIn).find(Boolean) ?? PIECES;
}

function isUnsaleable(values: RowValues): boolean {
  const { name = '' } = values;
  const item = itemOf(values);
  if (!name.trim() || isTotalLine(name) || item?.kind === 'service' || item?.unitId) return false;
  const read = figuresOf(values, item);
  // A row with unreadable figures isn't counted, as a unit alone wouldn't mend it.
  return !('error' in read) && !read.row.unitId;
}
