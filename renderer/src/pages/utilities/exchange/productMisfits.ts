import { getItemsByName, getUnitShort } from '#data/books';
import { groupByFk } from '#shared/records/values';
import { isFilled } from './cellTexts';
import type { RowValues } from './domain';
import { namesakesAmong, recordOf } from './namesakes';
import { CODES } from './productCodes';
import { countedIn } from './productUnits';

/** The rows of a product list that can't be imported because of what its other rows hold, each with the reason. */
export const misfitsAmong = (rows: readonly RowValues[]): ReadonlyMap<RowValues, string> =>
  new Map([
    ...groupHeadings(rows).map((row) => [row, ONLY_NAME] as const),
    ...namesakesAmong(rows, CODES).map(([row, first]) => [row, hasNamesake(first)] as const),
    ...packsBesidePieces(rows),
  ]);

const ONLY_NAME =
  'it has nothing but a name, like the heading of a group. If it is a product, give it a price, stock or unit';

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another code. Give each product a name of its own, such as one with its size`;

const hasFigure = ({ salePrice = '', purchasePrice = '', stock = '' }: RowValues): boolean =>
  [salePrice, purchasePrice, stock].some(isFilled);

/** "BEVERAGES" alone in its row, in a list whose other rows have prices or stock. */
function groupHeadings(rows: readonly RowValues[]): RowValues[] {
  if (rows.filter(hasFigure).length * 2 <= rows.length) return [];
  return rows.filter(
    ({ name = '', ...others }) => !Object.values(others).some(isFilled) && getItemsByName(name).length === 0,
  );
}

interface SizedRow {
  row: RowValues;
  /** Its place in the file, counted from 1. */
  number: number;
  itemId: number;
  unit: string;
  /** How many of the item's base units its unit holds. */
  size: number;
}

/**
 * A price list may have a row for the piece of an item and one for its box. The later row would replace what the other
 * has said, so only the one with the smaller unit is taken.
 */
function packsBesidePieces(rows: readonly RowValues[]): (readonly [RowValues, string])[] {
  const sizedRows = rows.flatMap((row, index): SizedRow[] => {
    const item = hasFigure(row) ? recordOf(row, CODES, []) : undefined;
    const counted = item && countedIn(row.unit ?? '', item);
    if (!counted || 'error' in counted) return [];
    const unit = row.unit?.trim() || getUnitShort(item.unitId);
    return [{ row, number: index + 1, itemId: item.id, unit, size: counted.size }];
  });
  return [...groupByFk(sizedRows, 'itemId').values()].flatMap((ofItem) => {
    const smallest = ofItem.reduce((least, next) => (next.size < least.size ? next : least));
    return ofItem.filter(({ size }) => size !== smallest.size).map(({ row }) => [row, isPriced(smallest)] as const);
  });
}

const isPriced = ({ number, unit }: SizedRow): string =>
  `row ${number} has the same product by the ${unit}, and its stock and prices can come from one row only. Leave one of the two out`;
