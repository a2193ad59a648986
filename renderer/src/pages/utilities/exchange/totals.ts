// Rows that sum up others, as lists have them below each group, at the end of a page and at their own end.
import { getItemsByName, getPartiesByName } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { figureIn, isFilled } from './cells';
import type { Cells, ListRow } from './domain';

/** Why such a row isn't imported. */
export const A_TOTAL = 'it is a total of other rows';

const TOTAL = /(?<!\p{Letter})((sub|grand)?totals?|کل|ٹوٹل|میزان|مجموعہ)(?!\p{Letter})/iu;

/**
 * Why a row may be a total. 'sure': it is called one and adds up the rows above. 'called': it is only called one. 'priced':
 * it has a price, a unit or a code as well, like "Colgate Total". 'sums': it adds up, and is called something else.
 */
type TotalKind = 'sure' | 'called' | 'priced' | 'sums';
const OF_RECORDS = ['unit', 'salePrice', 'purchasePrice', 'barcode', 'itemCode', 'phone'];

export const nameIn = ({ name, item }: Cells): string => (name ?? item ?? '').trim();

/** The rows that are called totals or add up others, unless the books know a record of that name. */
export function possibleTotals(rows: readonly ListRow[]): { row: ListRow; kind: TotalKind }[] {
  const isKnown = (name: string): boolean => [getItemsByName, getPartiesByName].some((named) => named(name).length > 0);
  const [ofGroup, ofList] = [new Sums(), new Sums()];
  return rows.flatMap((row) => {
    const name = nameIn(row.cells);
    const said = Object.entries(row.cells).filter(([key, text]) => key !== 'name' && key !== 'item' && isFilled(text));
    const figures = said.map(([key, text]) => [key, figureIn(text) ?? NaN] as const);
    const isCalled = TOTAL.test(name);
    // Nobody adds up prices alone, but 250 may well stand below 100 and 150.
    const canAddUp = isCalled || figures.some(([key]) => !/price/i.test(key));
    const addsUp = canAddUp && [ofGroup, ofList].some((sums) => sums.are(figures, isCalled ? 1 : 2));
    const isPriced = said.some(([key]) => OF_RECORDS.includes(key));
    const kind: TotalKind | false = addsUp
      ? isCalled
        ? 'sure'
        : 'sums'
      : isCalled && (isPriced ? 'priced' : 'called');
    const found = name && kind && !isKnown(name) ? [{ row, kind }] : [];
    if (found.length > 0 && kind !== 'priced') ofGroup.clear();
    else for (const sums of [ofGroup, ofList]) sums.add(figures);
    return found;
  });
}

type Figures = readonly (readonly [key: string, figure: number])[];

/** What the columns of some rows add up to. */
class Sums {
  private count = 0;
  private readonly sums = new Map<string, number>();

  add(figures: Figures): void {
    if (figures.length > 0) this.count++;
    for (const [key, figure] of figures) this.sums.set(key, (this.sums.get(key) ?? 0) + (figure || 0));
  }

  are(figures: Figures, leastRows: number): boolean {
    return (
      this.count >= leastRows &&
      figures.some(([, figure]) => figure !== 0) &&
      figures.every(([key, figure]) => withoutDust(this.sums.get(key) ?? 0) === figure)
    );
  }

  clear(): void {
    this.count = 0;
    this.sums.clear();
  }
}
