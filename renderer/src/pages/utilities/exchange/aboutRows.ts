// What the rows of any list can mean: totals and headings between records, and units beside figures.
import { comparable } from '#basics/comparable';
import { getItemsByName, getPartiesByName } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { areSpellings, piecesIn } from '#shared/rules/unitNames';
import { figureIn, isFilled } from './cells';
import { A_TOTAL, type Cells, type ListRow } from './domain';
import { IN_UNITS, inUnitKey } from './products';
import { clear, question, textIn } from './question';
import { countNamedBy, unitNamedBy } from './table';
import { unitCalled } from './units';

export const TOTALS = question({ id: 'totals' }, (rows, { namesake }, list) => {
  // An export of the program, which alone has this column, has no totals. Somebody in it may be called “Total Pumps”.
  if (namesake && list === 'parties') return [];
  const named = rows.filter((row) => {
    const subject = subjectOf(row);
    const isKnown = getItemsByName(subject).length > 0 || getPartiesByName(subject).length > 0;
    return TOTAL.test(comparable(subject)) && !isKnown;
  });
  const isOfRecords = list === 'products' || list === 'parties';
  const ofGroups = isOfRecords && named.length > 0 ? groupsIn(rows, named) : [];
  const totals = rows.filter((row) => named.includes(row) || ofGroups.includes(row));
  const answers = [
    { id: 'totals', label: 'totals of other rows', leftOut: A_TOTAL },
    { id: 'records', label: isOfRecords ? list : 'items' },
  ];
  return [false, true].map((isPriced) => {
    // “Colgate Total” is a toothpaste.
    const alike = totals.filter(({ cells }) => OF_RECORDS.some((key) => isFilled(cells[key])) === isPriced);
    const names = [...new Set(alike.map((row) => `“${subjectOf(row)}”`))];
    const text = `Rows such as ${names.slice(0, 3).join(', ')} are`;
    return { about: isPriced ? 'priced' : undefined, rows: alike, text, answers, usual: isPriced ? '' : 'totals' };
  });
});

export const BARE_NAMES = question({ id: 'headings' }, (rows, _mapping, list) => {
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
  const text = `Rows with nothing but a name, such as “${textIn(bare[0], 'name')}”, are`;
  // Many a customer is known by the name alone, and no product is.
  const usual = list === 'parties' ? undefined : 'headings';
  return bare.length === rows.length ? [] : [{ rows: bare, text, answers, usual }];
});

/** Which units figures are for: "500 Pcs" and "520/Dzn" say it in the cell, "Qty (Dozen)" and "Strips per Box" in the heading. */
export const UNITS_OF_FIGURES = (
  [
    ['qty', 'unit'],
    ['price', 'priceUnit'],
    ['boxPrice', 'secondUnit'],
    ['packCost', 'secondUnit'],
    ['boxBarcode', 'secondUnit'],
    ...IN_UNITS.map(({ key }) => [key, inUnitKey(key)] as const),
  ] as const
).map(([key, unit]) =>
  question({ id: `unit of ${key}` }, (rows, { [key]: heading }) => {
    if (heading === undefined) return [];
    const named = unitNamedBy(heading);
    const count = /price|cost|mrp/i.test(key) ? countNamedBy(heading) : 1;
    const ofOne = (row: ListRow): Cells => {
      const figure = figureIn(textIn(row, key));
      return figure ? { [key]: `${withoutDust(figure / count)}` } : {};
    };
    const unitFor = (row: ListRow, isUnit = isKnownUnit): Cells => {
      const { figure, behind = '' } =
        /^(?<figure>.*\d)\s*(\/|per )?\s*(?<behind>\p{Letter}+)\.?$/iu.exec(textIn(row, key))?.groups ?? {};
      const ofRow = textIn(row, 'unit');
      // The code 12M has no metres.
      if (!/barcode/i.test(key) && isUnit(behind) && figureIn(figure) !== undefined)
        // What is counted so has its other figures for the same unit, if the row names none.
        return { unit: key === 'stock' && !ofRow ? behind : ofRow, [key]: figure, [unit]: behind };
      if (!named || !textIn(row, key) || textIn(row, unit)) return {};
      // The pack of "Pack Price" is the 10's or 20x10 of the row.
      return { [unit]: areSpellings(named, 'Pack') && piecesIn(ofRow) ? ofRow : named };
    };
    // "8 Coil" counts coils, and "8 damaged" something else.
    const asUnit = (row: ListRow): Cells => unitFor(row, () => true);
    const unclear = key === 'stock' ? rows.filter((row) => asUnit(row).stock && !unitFor(row).stock) : [];
    const answers = [
      { id: 'units', label: 'units', cells: asUnit },
      { id: 'other', label: 'something else' },
    ];
    const text = `Words behind the stock, as in “${textIn(unclear[0], key)}”, are`;
    return [
      clear(count === 1 ? [] : rows, ofOne),
      clear(rows, (row) => unitFor(row)),
      { about: 'words', rows: unclear, text, answers },
    ];
  }),
);

const isKnownUnit = (word: string): boolean => areSpellings(word, word) || !!unitCalled(word);

/** Groups with their totals above their rows, as accountants have them. Together they come to the total of the list. */
const groupsIn = (rows: readonly ListRow[], totals: readonly ListRow[]): readonly ListRow[] =>
  Object.keys({ ...rows[0]?.cells, ...rows[0]?.others }).flatMap((column) => {
    const groups: ListRow[] = [];
    let [all, left] = [0, 0];
    for (const row of rows) {
      const text = row.cells[column] ?? row.others?.[column];
      // “130 Pcs”
      const amount = figureIn(text?.replace(/\p{Letter}+\.?$/u, '')) ?? 0;
      if (left !== 0) left = withoutDust(left - amount);
      else if (amount === all && totals.includes(row)) return groups;
      else if (amount !== 0) [all, left] = [withoutDust(all + amount), groups.push(row) && amount];
    }
    return [];
  });

/** What rows are called that sum up those above. */
const TOTAL =
  /(?<!\p{Letter})((sub|grand)?totals?|(net|closing) balance|kul|(brought|carried) forward|sundry (debtors|creditors)|کل|ٹوٹل|میزان|مجموعہ)(?!\p{Letter})/iu;
const OF_RECORDS = ['unit', 'salePrice', 'purchasePrice', 'barcode', 'itemCode', 'phone'];

/** What a row calls itself, in whichever column it does. */
export const subjectOf = (row: ListRow): string =>
  ['item', 'name', 'party', 'date'].map((key) => textIn(row, key)).find(Boolean) ?? '';
