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
    if (namesake && list === 'parties') return [];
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

// "500 Pcs" and "520/Dzn" name it in the cell.
const UNITS_BEHIND_FIGURES = (['qty', ...FIGURES.map(({ key }) => key)] as const).map((key): Question => ({
  id: `${key} with`,
  doubts(rows) {
    const partsOf = (row: ListRow): Partial<Record<string, string>> =>
      /^(?<figure>.*\d)\s*(\/|per )?\s*(?<unit>\p{Letter}+)\.?$/iu.exec(textIn([row], key))?.groups ?? {};
    const withUnit = rows.filter((row) => {
      const { figure, unit = '' } = partsOf(row);
      return areSpellings(unit, unit) && figureIn(figure) !== undefined;
    });
    const apart = (row: ListRow): Cells => {
      const { figure, unit } = partsOf(row);
      // What is counted so has its other figures for the same unit, if the row names none.
      const isOfRow = key === 'qty' || (key === 'stock' && !textIn([row], 'unit'));
      return { [key]: figure, ...(isOfRow && { unit }), [inUnitKey(key)]: unit };
    };
    return [clear(withUnit, apart)];
  },
}));

// Headings such as "Qty (Dozen)", "Packet Price" and "Strips per Box" say which unit they are for.
const UNITS_IN_HEADINGS: readonly Question[] = (
  [
    ['qty', 'unit', 'qty'],
    ['boxPrice', 'secondUnit', 'secondSize'],
    ['secondSize', 'secondUnit', 'secondSize'],
    ...FIGURES.map(({ key }) => [key, inUnitKey(key), key] as const),
  ] as const
).map(([key, unit, figure]): Question => ({
  id: `${key} for`,
  doubts(rows, { [key]: heading = '' }) {
    const named = unitNamedBy(heading);
    // The pack of "Pack Price" is the 10's or 20x10 of the row.
    const isOfRow = (row: ListRow): boolean =>
      unit !== 'secondUnit' && areSpellings(named ?? '', 'Pack') && !!piecesIn(textIn([row], 'unit'));
    const without = rows.filter((row) => named && textIn([row], figure) && !textIn([row], unit) && !isOfRow(row));
    return [clear(without, () => ({ [unit]: named }))];
  },
}));

/** Which units figures are for, as their cells or headings say. */
export const UNITS_OF_FIGURES = [...UNITS_BEHIND_FIGURES, ...UNITS_IN_HEADINGS];

/** What rows are called that sum up those above. */
const TOTAL =
  /(?<!\p{Letter})((sub|grand)?totals?|(net|closing) balance|kul|(brought|carried) forward|sundry (debtors|creditors)|کل|ٹوٹل|میزان|مجموعہ)(?!\p{Letter})/iu;
const OF_RECORDS = ['unit', 'salePrice', 'purchasePrice', 'barcode', 'itemCode', 'phone'];

/** What a row calls itself, in whichever column it does. */
const subjectOf = (row: ListRow): string =>
  ['item', 'name', 'party', 'date'].map((key) => textIn([row], key)).find(Boolean) ?? '';
