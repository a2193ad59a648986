import { getItemsByName } from '#data/books';
import { isFilled } from './cellTexts';
import type { RowValues } from './domain';
import { namesakesAmong } from './namesakes';
import { CODES } from './productCodes';

/** The rows of a product list that can't be imported because of what its other rows hold, each with the reason. */
export const misfitsAmong = (rows: readonly RowValues[]): ReadonlyMap<RowValues, string> =>
  new Map([
    ...groupHeadings(rows).map((row) => [row, ONLY_NAME] as const),
    ...namesakesAmong(rows, CODES).map(([row, first]) => [row, hasNamesake(first)] as const),
  ]);

const ONLY_NAME =
  'it has nothing but a name, like the heading of a group. If it is a product, give it a price, stock or unit';

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another code. Give each product a name of its own, such as one with its size`;

/** "BEVERAGES" alone in its row, in a list whose other rows have prices or stock. */
function groupHeadings(rows: readonly RowValues[]): RowValues[] {
  const hasFigure = ({ salePrice = '', purchasePrice = '', stock = '' }: RowValues): boolean =>
    [salePrice, purchasePrice, stock].some(isFilled);
  if (rows.filter(hasFigure).length * 2 <= rows.length) return [];
  return rows.filter(
    ({ name = '', ...others }) => !Object.values(others).some(isFilled) && getItemsByName(name).length === 0,
  );
}
