import { getItemsByName, normLower } from '#data/books';
import { codeKey } from '#shared/rules/itemCodes';
import { isFilled } from './cellTexts';
import type { RowValues } from './domain';
import { codesOfRow, isCodedAs } from './productCodes';

/** The rows of a product list that can't be imported because of what its other rows hold, each with the reason. */
export function misfitsAmong(rows: readonly RowValues[]): ReadonlyMap<RowValues, string> {
  return new Map([...groupHeadings(rows), ...namesakes(rows)]);
}

type Misfit = readonly [RowValues, string];

const ONLY_NAME =
  'it has nothing but a name, like the heading of a group. If it is a product, give it a price, stock or unit';

/** "BEVERAGES" alone in its row, in a list whose other rows have prices or stock. */
function groupHeadings(rows: readonly RowValues[]): Misfit[] {
  const hasFigure = ({ salePrice = '', purchasePrice = '', stock = '' }: RowValues): boolean =>
    [salePrice, purchasePrice, stock].some(isFilled);
  if (rows.filter(hasFigure).length * 2 <= rows.length) return [];
  const isNameAlone = ({ name = '', ...others }: RowValues): boolean =>
    !Object.values(others).some(isFilled) && getItemsByName(name).length === 0;
  return rows.filter(isNameAlone).map((row) => [row, ONLY_NAME]);
}

/** Items are found by their names, so a second product of the same name would overwrite the first one. */
function namesakes(rows: readonly RowValues[]): Misfit[] {
  const coded = new Map<string, CodedRow[]>();
  for (const [index, row] of rows.entries()) {
    const codes = codesOfRow(row).map(codeKey);
    if (codes.length === 0) continue;
    const name = normLower(row.name ?? '');
    const sameName = coded.get(name) ?? [];
    sameName.push({ row, codes, number: index + 1 });
    coded.set(name, sameName);
  }
  return [...coded].flatMap(([name, sameName]) => otherProducts(name, sameName));
}

interface CodedRow {
  row: RowValues;
  codes: readonly string[];
  /** Its place in the file, counted from 1. */
  number: number;
}

/** Of the rows with one name, those that share no code with the first one, nor with an item of that name in the books. */
function otherProducts(name: string, sameName: readonly CodedRow[]): Misfit[] {
  const items = sameName.length > 1 ? getItemsByName(name) : [];
  const isStored = ({ row }: CodedRow): boolean => items.some((item) => isCodedAs(item, row));
  const first = sameName.find(isStored) ?? sameName[0];
  if (!first) return [];
  const known = new Set(first.codes);
  const others: Misfit[] = [];
  for (const coded of sameName) {
    const isKnown = isStored(coded) || coded.codes.some((code) => known.has(code));
    if (isKnown) for (const code of coded.codes) known.add(code);
    else others.push([coded.row, hasNamesake(first.number)]);
  }
  return others;
}

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another code. Give each product a name of its own, such as one with its size`;
