import { getUnitShort, normLower } from '#data/books';
import { codeIn, isFilled, numberIn, unitFigureIn } from './cellTexts';
import type { Mapping, RowValues } from './domain';
import { withUnitsOfHeadings } from './headingUnits';
import { namesakesAmong } from './namesakes';
import { CODES } from './productCodes';
import { itemOf } from './productColumns';
import { FIGURES, SAID_BY_OTHERS, fieldsSaidBy, figuresOf, type FigureField } from './productFigures';
import { isOneUnit, type CountedIn } from './productUnits';

// A price list may have a row for the piece of an item and one for its carton. Together they say what both cost.

/** The rows of a product list with what their headings and other rows say about them. */
export const withContext = (rows: readonly RowValues[], mapping: Mapping): readonly RowValues[] =>
  withOtherRows(
    withUnitsOfHeadings(
      rows,
      mapping,
      FIGURES.map(({ key }) => key),
      itemOf,
    ),
  );

/**
 * The rows that are about another product of the same name, with the number of the first one's row. A carton has another
 * barcode than a piece of the same product.
 */
export const namesakesIn = (rows: readonly RowValues[]): ReadonlyMap<RowValues, number> =>
  new Map(namesakesAmong(rows, CODES).filter(([row, first]) => !areOtherUnits(row, rows[first - 1] ?? row)));

function areOtherUnits(row: RowValues, other: RowValues): boolean {
  const [unit, otherUnit] = [row, other].map((one) => one.unit || getUnitShort(itemOf(one)?.unitId));
  return !!unit && !!otherUnit && !isOneUnit(unit, otherUnit);
}

export interface ProductRow {
  row: RowValues;
  /** Its place in the file, counted from 1. */
  number: number;
  unit: string;
  itemCode: string;
  counted: CountedIn;
  said: ReadonlyMap<FigureField, number>;
}

/** The rows about the stock and prices of a product that has several of them, for each such product. */
export function rowsOfOneProduct(rows: readonly RowValues[]): ProductRow[][] {
  const namesakes = namesakesIn(rows);
  const byProduct = new Map<number | string, { row: RowValues; number: number }[]>();
  for (const [index, row] of rows.entries()) {
    if (!FIGURES.some(({ key }) => isFilled(row[key] ?? '')) || namesakes.has(row)) continue;
    const key = itemOf(row)?.id ?? normLower(row.name ?? '');
    const ofProduct = byProduct.get(key);
    if (ofProduct) ofProduct.push({ row, number: index + 1 });
    else byProduct.set(key, [{ row, number: index + 1 }]);
  }
  return [...byProduct.values()]
    .filter(({ length }) => length > 1)
    .map((ofProduct) =>
      ofProduct.flatMap(({ row, number }) => {
        const read = figuresOf(row, itemOf(row));
        // One that can't be imported says nothing.
        if ('error' in read) return [];
        const { unit = '', itemCode = '' } = row;
        return [{ row, number, unit, itemCode: codeIn(itemCode), counted: read.row, said: fieldsSaidBy(read) }];
      }),
    );
}

function withOtherRows(rows: readonly RowValues[]): readonly RowValues[] {
  const marked = new Map<RowValues, RowValues>();
  for (const ofProduct of rowsOfOneProduct(rows)) {
    const said = [...new Set(ofProduct.flatMap((one) => [...one.said.keys()]))].join(' ');
    const filled = FIGURES.filter(({ key }) => ofProduct.some(({ row }) => hasAmount(row, key)));
    for (const { row } of ofProduct) {
      const zeros = filled.filter(({ key }) => !hasAmount(row, key)).map(({ key }) => [key, ''] as const);
      marked.set(row, { ...row, ...Object.fromEntries(zeros), [SAID_BY_OTHERS]: said });
    }
  }
  return marked.size > 0 ? rows.map((row) => marked.get(row) ?? row) : rows;
}

/** Whether a row has more than a 0 in a column. Beside the stock in another row, the 0 of a batch that is sold says nothing. */
const hasAmount = (row: RowValues, key: string): boolean => numberIn(unitFigureIn(row[key] ?? '')?.amount ?? '') !== 0;
