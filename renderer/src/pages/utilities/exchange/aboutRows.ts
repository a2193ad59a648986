// What the rows of any list can mean: totals and headings between records, units beside figures, several rows about one record.
import { comparable } from '#basics/comparable';
import { getItemsByName, getPartiesByName } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { areSpellings, piecesIn } from '#shared/rules/unitNames';
import { figureIn, isFilled } from './cells';
import { A_TOTAL, type Cells, type ListRow } from './domain';
import { FIGURES, inUnitKey } from './products';
import { clear, textIn, type Question } from './question';
import { unitNamedBy } from './table';

export const TOTALS: Question = {
  id: 'totals',
  doubts(rows, { namesake }, list) {
    // An export of the program, which alone has this column, has no totals. Somebody in it may be called “Total Pumps”.
    if (namesake) return [];
    const totals = rows.filter((row) => {
      const subject = subjectOf(row);
      const isKnown = getItemsByName(subject).length > 0 || getPartiesByName(subject).length > 0;
      return TOTAL.test(comparable(subject)) && !isKnown;
    });
    const answers = [
      { id: 'totals', label: 'totals of other rows', leftOut: A_TOTAL },
      { id: 'records', label: list === 'products' || list === 'parties' ? list : 'items' },
    ];
    return [false, true].map((isPriced) => {
      // “Colgate Total” is a toothpaste.
      const alike = totals.filter(({ cells }) => OF_RECORDS.some((key) => isFilled(cells[key])) === isPriced);
      const names = [...new Set(alike.map((row) => `“${subjectOf(row)}”`))];
      const text = `Rows such as ${names.slice(0, 3).join(', ')} are`;
      return { about: isPriced ? 'priced' : undefined, rows: alike, text, answers, usual: isPriced ? '' : 'totals' };
    });
  },
};

export const BARE_NAMES: Question = {
  id: 'headings',
  doubts(rows, _mapping, list) {
    const named = list === 'parties' ? getPartiesByName : getItemsByName;
    const bare = rows.filter(
      ({ cells: { name = '', ...others } }) =>
        isFilled(name) && !Object.values(others).some(isFilled) && named(name).length === 0,
    );
    const why = 'it has nothing but a name, like the heading of a group';
    const answers = [
      { id: 'headings', label: 'headings', leftOut: why },
      { id: 'records', label: list },
    ];
    const text = `Rows with nothing but a name, such as “${textIn(bare, 'name')}”, are`;
    return bare.length === rows.length ? [] : [{ rows: bare, text, answers, usual: 'headings' }];
  },
};

/** The rows about one record may be parts of what it has, as batches are, or follow each other, as the lines of a ledger do. */
export const severalRows = (
  key: 'stock' | 'openingBalance',
  gather: (rows: readonly ListRow[]) => readonly (readonly ListRow[])[],
  amountIn: (row: ListRow, ofRecord: readonly ListRow[]) => number | undefined,
  cellsFor: (amount: number, ofRecord: readonly ListRow[]) => Cells,
): Question => ({
  id: 'several rows',
  after: 'same name',
  doubts(rows) {
    const figures = new Map<number, Record<'together' | 'last' | 'first', Cells>>();
    const several = gather(rows).filter((ofRecord) => {
      const filled = ofRecord.filter(({ cells }) => isFilled(cells[key]));
      const amounts = filled.map((row) => amountIn(row, ofRecord));
      if (filled.length < 2 || !amounts.some(Boolean) || amounts.includes(undefined)) return false;
      const together = withoutDust(amounts.reduce<number>((all, amount = 0) => all + amount, 0));
      // The first row says it, as a later one is left out if it says something else of the record, such as another price.
      figures.set(ofRecord[0]?.number ?? 0, {
        together: cellsFor(together, ofRecord),
        last: cellsFor(amounts.at(-1) ?? 0, ofRecord),
        first: cellsFor(amounts[0] ?? 0, ofRecord),
      });
      return true;
    });
    const [first = []] = several;
    const answers = (['together', 'last', 'first'] as const).map((id) => ({
      id,
      label: `${figures.get(first[0]?.number ?? 0)?.[id][key]}, ${id === 'together' ? 'all together' : `the ${id} of them`}`,
      cells: ({ number }: ListRow) => figures.get(number)?.[id] ?? { [key]: '' },
    }));
    const said = first.flatMap(({ cells }) => cells[key]?.trim() || []);
    const listed = said.slice(0, 3).join(' and ') + (said.length > 3 ? ' and so on' : '');
    const text = `“${textIn(first, 'name')}” stands in several rows, with ${listed}. It has`;
    return [{ rows: several.flat(), text, answers }];
  },
});

/** Which units figures are for: "500 Pcs" and "520/Dzn" say it in the cell, "Qty (Dozen)" and "Strips per Box" in the heading. */
export const UNITS_OF_FIGURES = (
  [
    ['qty', 'unit'],
    ['boxPrice', 'secondUnit'],
    ['secondSize', 'secondUnit'],
    ...FIGURES.map(({ key }) => [key, inUnitKey(key)] as const),
  ] as const
).map(([key, unit]): Question => ({
  id: `unit of ${key}`,
  doubts(rows, { [key]: heading = '' }) {
    const named = unitNamedBy(heading);
    const isSecond = unit === 'secondUnit';
    const unitFor = (row: ListRow): Cells => {
      const { figure, behind = '' } =
        /^(?<figure>.*\d)\s*(\/|per )?\s*(?<behind>\p{Letter}+)\.?$/iu.exec(textIn([row], key))?.groups ?? {};
      const ofRow = textIn([row], 'unit');
      if (!isSecond && areSpellings(behind, behind) && figureIn(figure) !== undefined)
        // What is counted so has its other figures for the same unit, if the row names none.
        return { unit: key === 'stock' && !ofRow ? behind : ofRow, [key]: figure, [unit]: behind };
      // The pack of "Pack Price" is the 10's or 20x10 of the row.
      const isOfRow = !isSecond && areSpellings(named ?? '', 'Pack') && piecesIn(ofRow);
      const isOpen = textIn([row], isSecond ? 'secondSize' : key) && !textIn([row], unit);
      return named && isOpen && !isOfRow ? { [unit]: named } : {};
    };
    return [clear(rows, unitFor)];
  },
}));

/** What rows are called that sum up those above. */
const TOTAL =
  /(?<!\p{Letter})((sub|grand)?totals?|(net|closing) balance|kul|(brought|carried) forward|sundry (debtors|creditors)|کل|ٹوٹل|میزان|مجموعہ)(?!\p{Letter})/iu;
const OF_RECORDS = ['unit', 'salePrice', 'purchasePrice', 'barcode', 'itemCode', 'phone'];

/** What a row calls itself, in whichever column it does. */
const subjectOf = (row: ListRow): string =>
  ['item', 'name', 'party', 'date'].map((key) => textIn([row], key)).find(Boolean) ?? '';
