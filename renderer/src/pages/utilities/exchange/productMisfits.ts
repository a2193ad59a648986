import { getItemsByName } from '#data/books';
import { codeKey } from '#shared/rules/itemCodes';
import { isPartOf } from '#shared/rules/unitNames';
import { isFilled } from './cellTexts';
import type { RowValues } from './domain';
import { namesakesIn, rowsOfOneProduct, type ProductRow } from './productRows';
import { isOneUnit } from './productUnits';

/** The rows of a product list that can't be imported because of what its other rows hold, each with the reason. */
export const misfitsAmong = (rows: readonly RowValues[]): ReadonlyMap<RowValues, string> =>
  new Map([
    ...groupHeadings(rows).map((row) => [row, ONLY_NAME] as const),
    ...[...namesakesIn(rows)].map(([row, first]) => [row, hasNamesake(first)] as const),
    ...contradictions(rows),
  ]);

const ONLY_NAME =
  'it has nothing but a name, like the heading of a group. If it is a product, give it a price, stock or unit';

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another code. Give each product a name of its own, such as one with its size`;

const OTHER_PRODUCT = 'If they are two products, give each a name of its own, such as one with its size';

const hasFigure = ({ salePrice = '', purchasePrice = '', stock = '' }: RowValues): boolean =>
  [salePrice, purchasePrice, stock].some(isFilled);

/** "BEVERAGES" alone in its row, in a list whose other rows have prices or stock. */
function groupHeadings(rows: readonly RowValues[]): RowValues[] {
  if (rows.filter(hasFigure).length * 2 <= rows.length) return [];
  return rows.filter(
    ({ name = '', ...others }) => !Object.values(others).some(isFilled) && getItemsByName(name).length === 0,
  );
}

/** The rows that say something else about a product than another one. The later would replace what the first has said. */
const contradictions = (rows: readonly RowValues[]): (readonly [RowValues, string])[] =>
  rowsOfOneProduct(rows).flatMap((ofProduct) =>
    ofProduct.flatMap((one) => {
      for (const other of ofProduct) {
        const why = whyNotBoth(one, other);
        if (why) return [[one.row, why] as const];
      }
      return [];
    }),
  );

/** Whether a product that comes in the units of two rows is counted in that of the first: the smaller, or the earlier one. */
const countsProduct = (one: ProductRow, other: ProductRow): boolean =>
  isPartOf(one.unit, other.unit) || (!isPartOf(other.unit, one.unit) && one.number < other.number);

/** Why a row can't be imported beside another one of its product; nothing when it can. */
function whyNotBoth(one: ProductRow, other: ProductRow): string | undefined {
  const { number, unit } = other;
  if (one.counted.unitId !== other.counted.unitId && unit && one.unit && !isOneUnit(one.unit, unit))
    return countsProduct(one, other)
      ? undefined
      : `row ${number} has the same product by the ${unit}, and nothing says how many of one the other holds. Add ${one.unit} to the product's units in its form, then import this row again`;
  const differs = (field: 'salePrice' | 'purchasePrice' | 'boxPrice' | 'packCost' | 'stock'): boolean => {
    const [said, alsoSaid] = [one.said.get(field), other.said.get(field)];
    return said !== undefined && alsoSaid !== undefined && said !== alsoSaid;
  };
  // Loose pieces beside full cartons, or two batches: only the shop knows whether they add up.
  const isSameUnit = one.counted.size === other.counted.size;
  const isCountedTwice = one !== other && isSameUnit && !!one.said.get('stock') && other.said.has('stock');
  if (isCountedTwice || differs('stock'))
    return `row ${number} gives the same product a stock, too. Write the whole stock into one of the rows, and none into the other. ${OTHER_PRODUCT}`;
  if (one.counted.size !== 1 && one.itemCode && other.itemCode && codeKey(one.itemCode) !== codeKey(other.itemCode))
    return `row ${number} gives the same product another item code, and it can have one only. Empty that of this row`;
  const isOfBaseUnit = one.counted.size === 1 && other.counted.size !== 1;
  const isPricedTwice = (['salePrice', 'purchasePrice', 'boxPrice', 'packCost'] as const).some(differs);
  return isPricedTwice && !isOfBaseUnit
    ? `row ${number} gives the same product another price. Leave one of the two out. ${OTHER_PRODUCT}`
    : undefined;
}
