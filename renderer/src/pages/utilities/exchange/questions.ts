// What a list can mean in two ways. An answer rewrites the rows that it is about, so that each says one thing.
import {
  BANK_ACCOUNTS,
  ITEMS,
  PARTIES,
  UNITS,
  formatNum,
  formatRs,
  getItemsByName,
  getPartiesByName,
  getUnitShort,
  normLower,
} from '#data/books';
import { comparable } from '#basics/comparable';
import { withoutDust } from '#shared/rules/amounts';
import { goesThroughBank, isOnCredit } from '#shared/rules/paymentMethods';
import { areSpellings, isBigger, isOfSeveral, isSameForAllItems, withPlainSizes } from '#shared/rules/unitNames';
import { inverseOf } from '#shared/rules/units';
import { codeIn, dateIn, figureIn, isDayNumber, isFilled } from './cells';
import {
  METHODS,
  WITH_ROW_ABOVE,
  billOf,
  billsIn,
  inWords,
  isKnownMethod,
  storedAlready,
  storedBills,
} from './documents';
import { A_TOTAL, OF_GROUP, type Cells, type ListRow } from './domain';
import { NAMESAKE, PARTY_FINDER, balanceIn, balanceOf, isOtherParty, isSameParty, marksIn, partyOf } from './parties';
import {
  FIGURES,
  ITEM_FINDER,
  STOCK_CHANGE,
  inUnitKey,
  isAsExported,
  isService,
  itemOf,
  ownUnitIn,
  priceOf,
} from './products';
import { NEW_NAME, gatherBy, recordsOf, type Finder } from './records';
import { isSameStock, unitNamedBy, type Mapping } from './table';
import { ownUnitOf, secondUnitOf, sizeIn, unitCalled, unitIn } from './units';

/** Something that rows can mean in two ways. */
interface Doubt {
  /** Tells it from others of its question, such as the word that it is about. */
  about?: string;
  rows: readonly ListRow[];
  text: string;
  /** With a single one, the rows are clear and nobody is asked. */
  answers: readonly Answer[];
  /** The answer that holds until another one is chosen. Without one, the user has to choose. */
  usual?: string;
}

interface Answer {
  id: string;
  label: string;
  /** The cells that say this, where the row's own ones don't. */
  cells?: (row: ListRow) => Cells;
  /** Why the rows stay out then. */
  leftOut?: string;
  /** 0 where the rows are about other records than the books have. */
  about?: 0;
}

interface Question {
  id: string;
  /** Another question whose answer may settle this one. */
  after?: string;
  doubts: (
    rows: readonly ListRow[],
    mapping: Mapping,
    list: string,
    answers: Answers,
    headers: readonly string[],
  ) => readonly Doubt[];
  /** Finds which records the rows are about, once it is answered. */
  find?: (rows: readonly ListRow[]) => readonly ListRow[];
}

/** The answers to questions, by their ids. */
export type Answers = Readonly<Record<string, string>>;

/** A question as the page shows it. */
export interface Asked extends Pick<Doubt, 'text' | 'answers'> {
  id: string;
  /** How many rows the answer is about. */
  count: number;
  /** The id of the answer; none while the user has to choose. */
  answer?: string;
}

/** The questions whose answers last for all lists with the same headings. */
const CALLED = 'called';
const PACKS = 'packs of';
/** The answer of who has whole names in one column. */
const ALONE = 'alone';
/** The cell with what stands there where a name has more columns. */
const FIRST_PART = 'first part';

/** The answers that hold for the next list as well. */
export const lastingIn = (answers: Answers): Answers =>
  Object.fromEntries(Object.entries(answers).filter(([id]) => id.startsWith(CALLED) || id.startsWith(PACKS)));

/** Answers what the rows of a list say, and what had to be asked for that. Later questions see what earlier answers made. */
export function askAbout(
  list: string,
  listed: readonly ListRow[],
  mapping: Mapping,
  answers: Answers,
  headers: readonly string[],
): { rows: readonly ListRow[]; questions: readonly Asked[] } {
  let rows = listed;
  const questions: Asked[] = [];
  for (const question of QUESTIONS[list] ?? []) {
    if (
      questions.some(
        ({ id, answer }) => !answer && [question.after ?? CALLED, CALLED].some((one) => id.startsWith(one)),
      )
    )
      continue;
    const open = rows.filter(({ leftOut }) => !leftOut);
    for (const { about, rows: unclear, text, answers: choices, usual } of question.doubts(
      open,
      mapping,
      list,
      answers,
      headers,
    )) {
      if (unclear.length === 0) continue;
      const id = about === undefined ? question.id : `${question.id}: ${about.toLowerCase()}`;
      const isAsked = choices.length > 1;
      const answer = isAsked ? choices.find((one) => one.id === (answers[id] ?? usual)) : choices[0];
      if (isAsked) questions.push({ id, count: unclear.length, text, answers: choices, answer: answer?.id });
      if (!answer) continue;
      const { leftOut, about: record, cells } = answer;
      const numbers = new Set(unclear.map(({ number }) => number));
      rows = rows.map((row) =>
        numbers.has(row.number)
          ? { ...row, leftOut, about: record ?? row.about, cells: { ...row.cells, ...cells?.(row) } }
          : row,
      );
    }
    rows = question.find?.(rows) ?? rows;
  }
  return { rows, questions };
}

/** Rows that say one thing, so that nobody is asked. */
const clear = (rows: readonly ListRow[], cells: Answer['cells']): Doubt => ({
  about: 'clear',
  rows,
  text: '',
  answers: [{ id: 'clear', label: '', cells }],
});

const TOTALS: Question = {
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

const BARE_NAMES: Question = {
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

/**
 * A corrected name must not make a second record, with the balance or stock of the first. A publisher's bill has names of its
 * own, too.
 */
const otherNames = <T extends { id: number; name: string }>(
  finder: Finder<T>,
  stored: () => readonly T[],
  key: 'name' | 'item' = 'name',
): Question => ({
  id: 'other name',
  doubts(rows, _mapping, list) {
    const recordsIn = ({ cells }: ListRow) => recordsOf({ cells: { ...cells, name: cells[key] } }, finder);
    const listed = new Set(rows.flatMap((row) => recordsIn(row).map(({ id }) => id)));
    const holders = new Map<string, T | undefined>();
    // A family may share a phone.
    for (const record of stored())
      for (const mark of new Set(finder.marksOf(record))) holders.set(mark, holders.has(mark) ? undefined : record);
    const one = list === 'parties' ? 'party' : 'product';
    return [finder.toldBy, 'beginning'].flatMap((about) => {
      const isBeginning = about === 'beginning';
      const names = new Map<number, string>();
      const claims = new Map<number, string>();
      for (const row of rows) {
        const name = normLower(textIn([row], key));
        const [holder] = isBeginning
          ? finder.named(textIn([row], FIRST_PART))
          : finder.marksIn(row.cells).flatMap((mark) => holders.get(mark) ?? []);
        if (!holder || !name || listed.has(holder.id) || recordsIn(row).length > 0) continue;
        // Of two new names, only one can be that of the stored record.
        if (!claims.has(holder.id)) claims.set(holder.id, name);
        if (claims.get(holder.id) === name) names.set(row.number, holder.name);
      }
      const others = rows.filter(({ number }) => names.has(number));
      const same = (row: ListRow): Cells => ({ [key]: names.get(row.number) });
      const answers = [
        {
          id: 'renamed',
          label: `the same ${one}, with a new name`,
          cells: (row: ListRow) => ({ ...same(row), [NEW_NAME]: textIn([row], 'name') }),
        },
        { id: 'same', label: `the same ${one}, which keeps its name`, cells: same },
        // The tins of a shade may share its code.
        { id: 'another', label: `another ${one}`, cells: () => ({ itemCode: '' }) },
      ];
      const alike =
        list === 'parties' && !isBeginning ? byName(others) : [[isBeginning ? about : undefined, others] as const];
      return alike.map(([name, ofName]) => ({
        about: name,
        rows: ofName,
        text: `“${textIn(ofName, key)}” has the ${about} of “${names.get(ofName[0]?.number ?? 0)}” in the books. It is`,
        // A bill renames nothing.
        answers: key === 'name' ? answers : answers.slice(1),
      }));
    });
  },
});

/**
 * A list may have a name in several columns, such as "Silk", "White" and "4 Ltr", and the next one the grey tin alone. So it
 * is asked wherever more words stand beside a name, and the answer lasts for all lists with these headings.
 */
const WHOLE_NAMES = [1, 2, 3].map((place): Question => ({
  id: `${CALLED} ${place}`,
  doubts(rows, mapping, list, given, headers) {
    const key = nameKeyIn(list);
    const [said, ...chosen] = [place, ...[1, 2].slice(0, place - 1)].map((one) => given[`${CALLED} ${one}`]);
    const ofNames = wordsIn(rows, (row) => textIn([row], key), Infinity).map(([, ofName]) => ofName);
    const named = ofNames.toSorted((one, other) => other.length - one.length).flat();
    const [first] = named;
    if (!first || chosen.some((column) => !column || column === ALONE)) return [];
    // Nothing says how many quarters of a new paint are a gallon. So they may be tins of their own.
    const isApart = (ofName: readonly ListRow[]): boolean =>
      list === 'products' &&
      ofName.some(
        (row) => !itemOf(row) && !sizeIn(textIn([row], 'unit'), undefined, ownUnitIn(ofName, undefined), row.cells),
      );
    const apart = new Set(ofNames.filter(isApart).flat());
    const textOf = (row: ListRow, column: string): string =>
      column === 'unit' && apart.has(row) ? textIn([row], 'unit') : textBeside(row, column);
    const isInBooks = beginningsIn(list === 'parties' ? PARTIES : ITEMS);
    // "Berger" and the heading of a group stand before "Silk", and "4 Ltr" behind it.
    const isBefore = (column: string): boolean =>
      OF_GROUPS.includes(column) || headers.indexOf(mapping[column] ?? column) < headers.indexOf(mapping[key] ?? '');
    const nameWith = (row: ListRow, column: string): string => {
      const [name, text] = [textIn([row], key), textOf(row, column)];
      const has = withPlainSizes(` ${name} `).includes(withPlainSizes(` ${text} `));
      if (!text || has) return name;
      const behind = `${name} ${text}`;
      return isBefore(column) && !isInBooks(behind) ? `${text} ${name}` : behind;
    };
    const isWord = (row: ListRow, column: string): boolean => {
      const [name, text] = [nameWith(row, column), textOf(row, column)];
      if (column === 'unit' ? !text || NO_UNIT.test(text) : name === textIn([row], key)) return false;
      // A bill has many other words, and sells only what is in the books.
      if (key === 'item') return isInBooks(name);
      const isAmount = list === 'parties' && (figureIn(text) ?? balanceIn({ openingBalance: text })) !== undefined;
      return !OF_GROUPS.includes(column) && /\p{Letter}/u.test(text) && !isAmount;
    };
    // Rows of one name may differ in a figure, such as the size of a shoe.
    const differ = (column: string): boolean =>
      list === 'products' && ofNames.some((ofName) => new Set(ofName.map((row) => textOf(row, column))).size > 1);
    const columns = Object.keys({ ...first.cells, ...first.others }).filter(
      (column) =>
        !chosen.includes(column) && (column === said || named.some((row) => isWord(row, column)) || differ(column)),
    );
    const example = named.find((row) => columns.some((column) => isWord(row, column))) ?? first;
    const unit = chosen.includes('unit') ? '' : textOf(example, 'unit');
    const answers = columns.map((column): Answer => {
      const row = [example, ...named].find((one) => textOf(one, column)) ?? example;
      const cells = (one: ListRow): Cells => ({
        [key]: nameWith(one, column),
        [FIRST_PART]: one.cells[FIRST_PART] ?? one.cells[key],
        ...(column === 'unit' && textOf(one, column) && { unit: '' }),
      });
      return { id: column, label: `“${nameWith(row, column)}”`, cells };
    });
    const alone = `“${textIn([example], key)}”${unit && `, by the ${unit}`}`;
    const text =
      place > 1
        ? `In full, “${textIn([example], key)}” is called`
        : `${list === 'parties' ? 'Parties' : 'Products'} are called`;
    return [{ rows, text, answers: [{ id: ALONE, label: alone }, ...answers] }];
  },
}));

/** A product is in the books as "Silk 4L", and in the list as "Silk 4 Ltr", or as "Silk" by the unit "4L". */
const SIZES_AS_STORED: Question = {
  id: 'sizes',
  doubts(rows, _mapping, list) {
    const key = nameKeyIn(list);
    const names = new Map(ITEMS.map(({ name }) => [withPlainSizes(name), name]));
    const nameIn = (row: ListRow, ...more: string[]): string | undefined =>
      names.get(withPlainSizes([key, ...more].map((one) => textIn([row], one)).join(' ')));
    const others = rows.filter((row) => getItemsByName(textIn([row], key)).length === 0);
    return [
      clear(
        others.filter((row) => nameIn(row)),
        (row) => ({ [key]: nameIn(row) }),
      ),
      clear(
        others.filter((row) => !nameIn(row) && nameIn(row, 'unit')),
        (row) => ({ [key]: nameIn(row, 'unit'), unit: '' }),
      ),
    ];
  },
};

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
    const without = rows.filter((row) => named && textIn([row], figure) && !textIn([row], unit));
    return [clear(without, () => ({ [unit]: named }))];
  },
}));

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

const SEVERAL_ROWS: Question = {
  id: 'several rows',
  after: 'same name',
  doubts(rows, _mapping, list) {
    const isStock = list === 'products';
    const key = isStock ? 'stock' : 'openingBalance';
    const figures = new Map<number, Record<'together' | 'last', Cells>>();
    const several = (isStock ? gatherBy(rows, ITEM_FINDER) : gatherBy(rows, PARTY_FINDER)).filter((ofRecord) => {
      const filled = ofRecord.filter(({ cells }) => isFilled(cells[key]));
      const amounts = filled.map((row) =>
        isStock ? stockIn(row.cells.stock, stockUnitIn(row), ofRecord) : balanceIn(row.cells),
      );
      if (filled.length < 2 || !amounts.some(Boolean) || amounts.includes(undefined)) return false;
      const unit = ownUnitIn(ofRecord, ofRecord[0] && itemOf(ofRecord[0]));
      const said = (amount = 0): Cells =>
        isStock ? { stock: `${amount}`, [inUnitKey(key)]: unit } : balanceOf(amount);
      const together = withoutDust(amounts.reduce<number>((all, amount = 0) => all + amount, 0));
      // The first row says it, as a later one is left out if it says something else of the record, such as another price.
      figures.set(ofRecord[0]?.number ?? 0, { together: said(together), last: said(amounts.at(-1)) });
      return true;
    });
    const [first = []] = several;
    const answers = (['together', 'last'] as const).map((id) => ({
      id,
      label: `${figures.get(first[0]?.number ?? 0)?.[id][key]}, ${id === 'last' ? 'the last of them' : 'all together'}`,
      cells: ({ number }: ListRow) => figures.get(number)?.[id] ?? { [key]: '' },
    }));
    const said = first.flatMap(({ cells }) => cells[key]?.trim() || []);
    const listed = said.slice(0, 3).join(' and ') + (said.length > 3 ? ' and so on' : '');
    const text = `“${textIn(first, 'name')}” stands in several rows, with ${listed}. It has`;
    return [{ rows: several.flat(), text, answers }];
  },
};

const ABOUT_PRODUCTS: readonly Question[] = [
  TOTALS,
  BARE_NAMES,
  {
    // Below "Ctn Qty" a supplier writes how many a carton holds, and a shop how many cartons it has.
    id: 'packs',
    doubts(rows, { stock = '', secondSize }) {
      const unit = unitNamedBy(stock) ?? '';
      const isClear =
        secondSize || !unit || !isSameStock(stock, 'Qty') || ['Pcs', 'Kg'].some((one) => isSameForAllItems(unit, one));
      const filled = isClear ? [] : rows.filter((row) => figureIn(row.cells.stock));
      const text = `${textIn(filled, 'stock')} for “${stock}” of “${textIn(filled, 'name')}” is`;
      const holds = ({ cells }: ListRow): Cells => ({ stock: '', secondUnit: unit, secondSize: cells.stock });
      const answers = [
        { id: 'size', label: `how many one ${unit} holds`, cells: holds },
        { id: 'stock', label: `how many ${unit} are in stock` },
      ];
      return [{ rows: filled, text, answers }];
    },
  },
  ...UNITS_BEHIND_FIGURES,
  ...UNITS_IN_HEADINGS,
  {
    // A supplier's list has the shop's cost below the same "Rate" as the shop's own list what customers pay.
    id: 'rate',
    doubts(rows, { salePrice = '', purchasePrice }) {
      const isClear = purchasePrice || /sale|sell|retail|m\.?r\.?p|فروخت/i.test(salePrice);
      const priced = isClear ? [] : rows.filter((row) => isFilled(row.cells.salePrice));
      const text = `${textIn(priced, 'salePrice')} for “${salePrice}” of “${textIn(priced, 'name')}” is what`;
      const asCost = ({ cells }: ListRow): Cells => ({
        salePrice: '',
        purchasePrice: cells.salePrice,
        [inUnitKey('purchasePrice')]: cells[inUnitKey('salePrice')],
      });
      const answers = [
        { id: 'sale', label: 'customers pay' },
        { id: 'cost', label: 'the shop pays', cells: asCost },
      ];
      return [{ rows: priced, text, answers }];
    },
  },
  ...WHOLE_NAMES,
  SIZES_AS_STORED,
  {
    // "1 Dozen" is a Dozen, and a plain 24 no unit.
    id: 'units',
    doubts: (rows) => [
      clear(
        rows.filter((row) => NO_UNIT.test(textIn([row], 'unit'))),
        (row) => ({ unit: textIn([row], 'unit').replace(NO_UNIT, '') }),
      ),
    ],
  },
  otherNames(ITEM_FINDER, () => ITEMS),
  {
    // No till sells a product without a unit.
    id: 'counted in',
    doubts(rows, mapping) {
      const without = rows.filter(
        (row) => isFilled(textIn([row], 'name')) && !itemOf(row) && !ownUnitIn([row], undefined) && !isService(row),
      );
      const named = FIGURES.flatMap(({ key }) => unitNamedBy(mapping[key] ?? '') ?? []);
      // Beside the price of a pack, a medical store may have its stock in tablets.
      const isClear = named.length === 0 || unitNamedBy(mapping.stock ?? '');
      const stocked = isClear ? [] : without.filter((row) => figureIn(row.cells.stock));
      const [first = '', ...others] = [
        ...named.filter((one) => !isOfSeveral(one)).slice(0, 1),
        'Pcs',
        'Kg',
        'Dozen',
        ...named.filter(isOfSeveral),
      ].map((one) => unitCalled(one)?.short ?? one);
      const units = [...new Set([first, ...UNITS.map(({ short }) => short), ...others])].filter((one) => isFilled(one));
      // A list may have them below a heading such as "Sold By".
      const columns = groupingsOf(without).filter(([, words]) =>
        words.every((word) => word === NOTHING || areSpellings(word, word)),
      );
      const answers: Answer[] = [
        ...columns.map(([column, words]) => ({
          id: `in ${column}`,
          label: `what “${column}” says: ${inShort(words)}`,
          cells: (row: ListRow) => ({ unit: textBeside(row, column) || first }),
        })),
        ...units.map((id) => ({ id, label: id, cells: () => ({ unit: id }) })),
      ];
      if (stocked.length > 0) {
        const text = `“${textIn(stocked, 'name')}” has a stock of ${textIn(stocked, 'stock')}`;
        return [{ rows: without, text, answers }];
      }
      const text = `Products without a unit, such as “${textIn(without, 'name')}”, are counted in`;
      return [{ rows: without, text, answers, usual: columns.length > 1 ? undefined : answers[0]?.id }];
    },
  },
  {
    // Many write a kilo of 300 screws as "Kg, Pcs, 300".
    id: 'second unit',
    doubts(rows) {
      const unitsIn = (row: ListRow) => [ownUnitIn([row], itemOf(row)), textIn([row], 'secondUnit')] as const;
      const unclear = rows.filter((row) => {
        if ((figureIn(row.cells.secondSize) ?? 0) <= 1 || isAsExported(row, 'secondSize', itemOf(row))) return false;
        const [own, second] = unitsIn(row).flatMap((name) => (name ? { full: name, short: name } : []));
        return own && second && isBigger(own, second);
      });
      const [unit, second] = unclear.slice(0, 1).flatMap(unitsIn);
      const size = textIn(unclear, 'secondSize');
      const text = `“${textIn(unclear, 'name')}” comes in ${unit} and ${second}, with ${size}. That means`;
      const answers = [
        {
          id: 'turned',
          label: `1 ${unit} = ${size} ${second}`,
          cells: ({ cells }: ListRow) => ({ secondSize: `${inverseOf(figureIn(cells.secondSize) ?? 1)}` }),
        },
        { id: 'written', label: `1 ${second} = ${size} ${unit}` },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  {
    // "Dozen, 600, 40" may be 40 dozens, or 40 pieces beside the price of a dozen. The next list means the same.
    id: PACKS,
    doubts(rows, _mapping, _list, given) {
      const piece = unitCalled('Pcs')?.short ?? 'Pcs';
      const ownIn = (row: ListRow): string => ownUnitOf(itemOf(row))?.short ?? piece;
      const packIn = (row: ListRow): string => {
        const { name = '', unit = '', stock, secondUnit } = row.cells;
        const item = itemOf(row);
        // A list with a column for second units says which one is which.
        if (!isFilled(name) || !isOfSeveral(unit) || secondUnit !== undefined) return '';
        if (!item) return unit;
        const isAsked = figureIn(stock) || given[`${PACKS}: ${unit.trim().toLowerCase()}`];
        return isAsked && unitIn(unit, item)?.size !== 1 ? unit : '';
      };
      // A box holds something else than a dozen.
      return wordsIn(rows, packIn, Infinity).flatMap(([unit, inPacks]) => {
        const figures = FIGURES.flatMap(({ key, label }) => {
          const figure = textIn(inPacks, key);
          return isFilled(figure) ? `${label} ${figure}` : [];
        });
        const sizeOf = (row?: ListRow): number | undefined => row && sizeIn(unit, itemOf(row), ownIn(row));
        const priceIn = (row: ListRow, key: 'salePrice' | 'purchasePrice'): Cells => {
          const [price, size, per] = [figureIn(row.cells[key]), sizeOf(row), row.cells[inUnitKey(key)] ?? unit];
          if (price === undefined || !size || !areSpellings(per, unit)) return { [inUnitKey(key)]: per };
          return { [key]: `${withoutDust(price / size)}`, [inUnitKey(key)]: ownIn(row) };
        };
        const priced = (row: ListRow): Cells => ({
          unit: ownIn(row),
          ...(!itemOf(row) && { secondUnit: unit, secondSize: `${sizeOf(row) ?? ''}` }),
          ...priceIn(row, 'salePrice'),
          ...priceIn(row, 'purchasePrice'),
        });
        const [own = piece] = inPacks.map(ownIn);
        const answers = [
          { id: 'pack', label: unit },
          { id: 'piece', label: own, cells: (row: ListRow) => ({ unit: ownIn(row) }) },
          ...(sizeOf(inPacks[0])
            ? [{ id: 'prices', label: `${own}, with the prices of a ${unit}`, cells: priced }]
            : []),
        ];
        const text = `${figures.join(', ')} of “${textIn(inPacks, 'name')}” count in`;
        return figures.length > 0 ? [{ about: unit, rows: inPacks, text, answers }] : [];
      });
    },
  },
  {
    id: 'stock beside',
    doubts(rows, { stock = '' }) {
      const own = unitNamedBy(stock);
      const isBeside = (other: string): boolean =>
        isSameStock(stock, other) && !!unitNamedBy(other) && unitNamedBy(other) !== own;
      const heading = Object.keys(rows[0]?.others ?? {}).find(isBeside) ?? '';
      const unit = unitNamedBy(heading);
      const withPacks = rows.filter(({ others }) => heading && figureIn(others?.[heading]));
      const inAll = (row: ListRow): Cells => {
        const [packs = '', single = ''] = [row.others?.[heading], row.cells.stock];
        const [inPacks, beside] = [stockIn(packs, unit, [row]), stockIn(isFilled(single) ? single : '0', own, [row])];
        // Nobody has said what a carton of something new holds. So its row is refused.
        if (inPacks === undefined) return { stock: packs, [inUnitKey('stock')]: unit };
        if (beside === undefined) return {};
        return { stock: `${withoutDust(inPacks + beside)}`, [inUnitKey('stock')]: ownUnitIn([row], itemOf(row)) };
      };
      const [packs, single] = [`${withPacks[0]?.others?.[heading]} ${unit}`, textIn(withPacks, 'stock') || '0'];
      const text = `“${textIn(withPacks, 'name')}” has ${packs} in one column and ${single} in another. In stock are`;
      const answers = [
        { id: 'all', label: 'both together', cells: inAll },
        { id: 'one', label: `${single}, which is the same stock in another unit` },
      ];
      return [{ rows: withPacks, text, answers }];
    },
  },
  {
    id: 'wholesale from',
    doubts(rows) {
      const unclear = rows.filter(
        (row) =>
          figureIn(row.cells.wholesalePrice) && !isFilled(row.cells.minWholesaleQty) && !itemOf(row)?.minWholesaleQty,
      );
      const answers: Answer[] = ['6', '12', '24'].map((from) => ({
        id: from,
        label: `${from} or more`,
        cells: () => ({ minWholesaleQty: from }),
      }));
      answers.push({ id: 'none', label: 'nobody: leave it out', cells: () => ({ wholesalePrice: '' }) });
      const text = `The wholesale price ${textIn(unclear, 'wholesalePrice')} of “${textIn(unclear, 'name')}” is for who buys`;
      return [{ rows: unclear, text, answers }];
    },
  },
  ...(['salePrice', 'purchasePrice'] as const).map((key): Question => ({
    id: `other ${key}`,
    after: 'rate',
    doubts(rows) {
      // Few prices change by half between two lists. A strip costs more than a tablet, and a formula gives 0 for no price.
      const pricesOf = (row: ListRow): [before: number, price: number] | [] => {
        const [item, price] = [itemOf(row), figureIn(row.cells[key])];
        const per = item && unitIn(row.cells[inUnitKey(key)] ?? row.cells.unit ?? '', item);
        const before = per && priceOf(item, key, per);
        return before && price !== undefined && Math.max(price / before, before / price) > 1.5 ? [before, price] : [];
      };
      return [false, true].map((isNone) => {
        const alike = rows.filter((row) => pricesOf(row).length > 0 && (figureIn(row.cells[key]) === 0) === isNone);
        const [before, price] = alike.slice(0, 1).flatMap(pricesOf);
        const text = `“${textIn(alike, 'name')}” ${key === 'salePrice' ? 'sells at' : 'costs'} ${formatRs(before)} in the books, and ${formatRs(price)} in the list. Such prices are`;
        const packIn = (row: ListRow): string => getUnitShort(secondUnitOf(itemOf(row))?.unitId);
        const [pack] = alike.map(packIn);
        const ofPack = (row: ListRow): Cells => (packIn(row) ? { [inUnitKey(key)]: packIn(row) } : { [key]: '' });
        const answers = [
          { id: 'new', label: 'new ones' },
          ...(pack && !isNone ? [{ id: 'pack', label: `for a ${pack}`, cells: ofPack }] : []),
          { id: 'leave', label: 'wrong: leave those in the books', cells: () => ({ [key]: '' }) },
        ];
        return { about: isNone ? 'none' : undefined, rows: alike, text, answers };
      });
    },
  })),
  SEVERAL_ROWS,
  {
    id: 'stock',
    doubts(rows) {
      // The till may sell while a long list is imported. So a row says by how much it changes the stock.
      const changes = new Map<number, number>();
      const listed = rows.filter((row) => {
        const { stock: inBooks = null } = itemOf(row) ?? {};
        const stock = stockIn(row.cells.stock, stockUnitIn(row), [row]);
        if (inBooks === null || stock === undefined) return false;
        changes.set(row.number, isAsExported(row, 'stock', itemOf(row)) ? 0 : withoutDust(stock - inBooks));
        return true;
      });
      const changeIn = ({ number }: ListRow): number => changes.get(number) ?? 0;
      const other = listed.filter(changeIn);
      const [inBooks = 0, change = 0] = other.slice(0, 1).flatMap((row) => [itemOf(row)?.stock ?? 0, changeIn(row)]);
      const answers = [
        { id: 'leave', label: 'Leave the stock as it is', cells: () => ({ stock: '' }) },
        {
          id: 'set',
          label: "Set it to the list's",
          cells: (row: ListRow) => ({ stock: '', [STOCK_CHANGE]: `${changeIn(row)}` }),
        },
      ];
      const text = `The list has another stock than the books: ${formatNum(withoutDust(inBooks + change))} instead of ${formatNum(inBooks)} for “${textIn(other, 'name')}”`;
      return [
        clear(
          listed.filter((row) => !changeIn(row)),
          () => ({ stock: '' }),
        ),
        { rows: other, text, answers },
      ];
    },
  },
];

const SIDES: Question = {
  id: 'side',
  doubts(rows, { name: heading = '' }) {
    const amountIn = (row?: ListRow): number => figureIn(row?.cells.openingBalance) ?? 0;
    const sideOf = (row: ListRow): string => {
      if (!amountIn(row) || balanceIn(row.cells) !== undefined) return '';
      const [ofAll = 'party'] = /supplier|customer/i.exec(heading.replace(/vendor/i, 'supplier')) ?? [];
      // An export calls everybody a customer, also whom the shop owes.
      const isOwed = amountIn(row) > 0 && (partyOf(row)?.balance ?? 0) < 0;
      return textIn([row], 'side') || (isOwed && 'is owed until now') || textIn([row], 'type') || ofAll.toLowerCase();
    };
    return wordsIn(rows, sideOf).map(([about, unclear]) => {
      const [amount, name] = [amountIn(unclear[0]), `“${textIn(unclear, 'name')}”`];
      // Below zero, a list has the opposite of what its other figures mean.
      const answer = (id: string, sign: 1 | -1): Answer => ({
        id,
        label: sign * amount > 0 ? `${name} owes the shop` : `the shop owes ${name}`,
        cells: (row) => balanceOf(sign * amountIn(row)),
      });
      // What holds for a customer doesn't for the suppliers of the same list. Each word is asked about then.
      const columns = about === 'party' ? groupingsOf(unclear).filter(([, words]) => words.length > 1) : [];
      const byColumn = columns.map(([column, words]): Answer => ({
        id: `by ${column}`,
        label: `that depends on ${column === OF_GROUP ? 'the heading above' : `“${column}”`}: ${inShort(words)}`,
        cells: (row) => ({ type: textBeside(row, column) || 'others' }),
      }));
      const text = `${formatNum(amount)} for ${name} (${about}) means that`;
      return {
        // Lists of customers and of suppliers may have the same headings. So the answer for one says nothing of the other.
        about: about === 'party' ? textIn(unclear, 'name') : about,
        rows: unclear,
        text,
        answers: [answer('owes', 1), answer('owed', -1), ...byColumn],
        usual: about.toLowerCase() === 'customer' ? 'owes' : undefined,
      };
    });
  },
};

const ABOUT_PARTIES: readonly Question[] = [
  TOTALS,
  BARE_NAMES,
  ...WHOLE_NAMES,
  otherNames(PARTY_FINDER, () => PARTIES),
  {
    id: 'same name',
    doubts(rows) {
      const isBare = ({ cells }: ListRow): boolean => marksIn(cells).length === 0;
      const several = gatherBy(rows, PARTY_FINDER).filter((party) => party.length > 1 && party.some(isBare));
      const [first = []] = several;
      const text = `“${textIn(first, 'name')}” stands in ${first.length} rows, which are`;
      const own = ({ number }: ListRow): Cells => ({ [NAMESAKE.key]: `row ${number}` });
      const answers = [
        { id: 'one', label: 'one party' },
        { id: 'each', label: 'different parties of that name', cells: (row: ListRow) => (isBare(row) ? own(row) : {}) },
      ];
      return [{ rows: several.flat(), text, answers }];
    },
    // What else is asked of a party depends on which one it is.
    find: (rows) => gatherBy(rows, PARTY_FINDER).flat(),
  },
  {
    id: 'two columns',
    doubts(rows, { debit = '', credit = '' }) {
      // Beside a balance, they are what a month has changed.
      const filled = rows.filter(
        ({ cells }) => !isFilled(cells.openingBalance) && (isFilled(cells.debit) || isFilled(cells.credit)),
      );
      // A single column may be called "Credit" for what customers owe.
      const side = (debit || credit).replace(/balance|opening|closing|\P{Letter}/giu, ' ').trim();
      const cells = ({ cells: own }: ListRow): Cells => {
        if (!debit || !credit) return { openingBalance: own.debit ?? own.credit, side };
        const [owes, isOwed] = [own.debit, own.credit].map((text = '') => (isFilled(text) ? figureIn(text) : 0));
        // With both, one of them may be about somebody else.
        const isClear = owes !== undefined && isOwed !== undefined && !(owes && isOwed);
        return isClear ? balanceOf(owes - isOwed) : { openingBalance: `${own.debit} and ${own.credit}` };
      };
      return [clear(filled, cells)];
    },
  },
  {
    id: 'phones',
    doubts(rows) {
      // A spreadsheet program drops the 0 in front.
      const phoneIn = (row: ListRow): string => codeIn(textIn([row], 'phone'));
      const without = rows.filter((row) => /^[1-9]\d{8,9}$/.test(phoneIn(row)) && partyOf(row)?.phone !== phoneIn(row));
      return [clear(without, (row) => ({ phone: `0${phoneIn(row)}` }))];
    },
  },
  {
    id: 'other phone',
    doubts(rows) {
      const shared = new Set(rows.flatMap(({ about, cells }) => (about === 0 ? normLower(cells.name ?? '') : [])));
      const others = rows.filter((row) => {
        const party = partyOf(row);
        if (!party) return false;
        // Of several in the list, any can be the one in the books.
        const isOneOfSeveral = shared.has(normLower(textIn([row], 'name'))) && !isSameParty(party, marksIn(row.cells));
        return isOneOfSeveral || (party.phone && textIn([row], 'phone') && isOtherParty(party, row.cells));
      });
      const phoneOf = (phone = ''): string => (phone ? `the phone ${phone}` : 'no phone');
      const answers: Answer[] = [
        { id: 'same', label: 'the same party' },
        { id: 'another', label: 'another one of that name', about: 0 },
      ];
      return byName(others).map(([name, ofName]) => {
        const [row] = ofName;
        const text = `“${textIn(ofName, 'name')}” has ${phoneOf(row && partyOf(row)?.phone)} in the books, and ${phoneOf(textIn(ofName, 'phone'))} in row ${row?.number}. It is`;
        return { about: name, rows: ofName, text, answers };
      });
    },
  },
  SIDES,
  { ...SIDES, after: 'side' },
  SEVERAL_ROWS,
  {
    id: 'balance',
    doubts(rows) {
      const listed = rows.filter(
        (row) => partyOf(row) && isFilled(row.cells.openingBalance) && balanceIn(row.cells) !== undefined,
      );
      const isToday = (row: ListRow): boolean => formatRs(balanceIn(row.cells)) === formatRs(partyOf(row)?.balance);
      const other = listed.filter((row) => !isToday(row));
      const [inList, inBooks] = other.slice(0, 1).flatMap((row) => [balanceIn(row.cells), partyOf(row)?.balance]);
      const today = (row: ListRow) => {
        const { balance = 0, openingBalance = 0 } = partyOf(row) ?? {};
        return balanceOf(withoutDust((balanceIn(row.cells) ?? 0) - balance + openingBalance));
      };
      return [
        clear(listed.filter(isToday), () => ({ openingBalance: '' })),
        {
          rows: other,
          text: `The list has another balance than the books: ${formatRs(inList)} instead of ${formatRs(inBooks)} for “${textIn(other, 'name')}”`,
          answers: [
            { id: 'leave', label: 'Leave the balances as they are', cells: () => ({ openingBalance: '' }) },
            { id: 'today', label: "Today's balance is the list's", cells: today },
            { id: 'opening', label: "The list's is from before the bills in the books" },
          ],
        },
      ];
    },
  },
];

const ABOUT_BILLS: readonly Question[] = [
  TOTALS,
  {
    // Reports of other programs have returns and estimates between the sales.
    id: 'kind',
    doubts(rows, _mapping, list) {
      const kinds = wordsIn(rows, (row) => textIn([row], 'kind'));
      if (kinds.length < 2) return [];
      return kinds.map(([about, ofKind]) => ({
        about,
        rows: ofKind,
        text: `Rows called “${about}” are`,
        answers: [
          { id: 'bills', label: list },
          // A return may have the number of a sale.
          { id: 'others', label: 'something else', leftOut: `it is called “${about}”`, cells: () => ({ ref: '' }) },
        ],
        usual: list.startsWith(about.toLowerCase()) ? 'bills' : undefined,
      }));
    },
  },
  ...WHOLE_NAMES,
  SIZES_AS_STORED,
  otherNames(ITEM_FINDER, () => ITEMS, 'item'),
  {
    // Sorting by item tears bills apart whose first row alone names them. Then the rows of each item stand together, and one
    // that names no bill stands first of all, or below its like. As they were written, bills hardly have an item twice.
    id: 'sorted',
    doubts(rows) {
      const items = rows.map((row) => normLower(textIn([row], 'item')));
      const isFirstOfItem = (item = '', at: number): boolean => item !== items[at - 1];
      const astray = rows.filter((row, at) => !namesBill(row) && (at === 0 || !isFirstOfItem(items[at], at)));
      const kinds = new Set(items).size;
      const isSorted = astray.length > 0 && kinds > 1 && items.filter(isFirstOfItem).length === kinds;
      const leftOut =
        "the list was sorted by item, so nobody can tell this row's bill. Import it as it was before, or with the bill's number in each row";
      const answers = [
        { id: 'above', label: 'of the bill above them' },
        { id: 'sorted', label: 'of other bills', leftOut },
      ];
      const text = `The list is sorted by item. Rows that name no bill, such as “${textIn(astray, 'item')}” in row ${astray[0]?.number}, are`;
      return [{ rows: isSorted ? rows : [], text, answers }];
    },
  },
  ...UNITS_BEHIND_FIGURES,
  ...UNITS_IN_HEADINGS,
  {
    id: 'no date',
    doubts(rows) {
      // A day book has each date once.
      const days = new Map<number, string>();
      let day = '';
      for (const row of rows) days.set(row.number, (day = textIn([row], 'date') || day));
      const undated = billsIn(rows).flatMap((bill) => {
        const { date, item } = billOf(bill);
        // Without an item, it is the sum below a list.
        return date || !item ? [] : bill.slice(0, 1);
      });
      return [clear(undated, ({ number }) => ({ date: days.get(number) }))];
    },
  },
  {
    // Two bills can't have one number, which the second gets with a 2 behind it.
    id: 'taken',
    doubts(rows, _mapping, list) {
      const given = new Set<string>();
      const tried = new Map<string, number>();
      const numbers = new Map<number, string>();
      const taken = billsIn(rows).filter((bill) => {
        const { ref = '', date = '' } = billOf(bill);
        const row = { number: 0, cells: { date } };
        const isFree = (number: string): boolean =>
          !given.has(number) &&
          storedBills(list, number).every((stored) => [dateIn(date), ...daysOf(row)].includes(stored.date));
        let number = ref;
        // A column that is no number of bills has the same text thousands of times.
        let next = tried.get(ref) ?? 2;
        for (; number && !isFree(number); next++) number = `${ref}-${next}`;
        tried.set(ref, next);
        given.add(number);
        for (const one of bill) numbers.set(one.number, number);
        return number !== ref;
      });
      return [clear(taken.flat(), ({ number }) => ({ ref: numbers.get(number) }))];
    },
  },
  {
    id: 'dates',
    doubts: (rows, mapping) => [false, true].map((areDays) => datesIn(rows, areDays, mapping)),
  },
  {
    id: 'one bill',
    doubts(rows) {
      const days = new Map<number, string>();
      let bill: ListRow[] = [];
      const unclear = rows.filter((row) => {
        const isUnclear = mayGoOn(bill, row);
        if (isUnclear || !namesBill(row)) bill.push(row);
        else bill = [row];
        days.set(row.number, textIn(bill, 'date'));
        return isUnclear;
      });
      const text = `Rows that could go on with the bill above them, such as “${textIn(unclear, 'item')}” in row ${unclear[0]?.number}, are`;
      const answers = [
        { id: 'one', label: 'of that bill', cells: () => ({ [WITH_ROW_ABOVE]: 'yes' }) },
        { id: 'each', label: 'bills of their own', cells: ({ number }: ListRow) => ({ date: days.get(number) }) },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  ...(['discount', 'tax'] as const).map((key): Question => ({
    id: key,
    doubts(rows, { [key]: heading = '' }) {
      // An export writes "Rs 50", and many a list "10%".
      const plain = rows.filter(({ cells: { [key]: text = '' } }) => figureIn(text) && !/\p{Letter}/u.test(text));
      const inPercent = ({ cells }: ListRow): Cells => ({ [key]: `${cells[key]}%` });
      if (/%|percent/i.test(heading)) return [clear(plain, inPercent)];
      const said = textIn(plain, key);
      const answers = [
        { id: 'rupees', label: `Rs ${said}` },
        { id: 'percent', label: `${said} %`, cells: inPercent },
      ];
      const isPercentage = plain.every(({ cells }) => (figureIn(cells[key]) ?? 0) <= 100);
      const text = `${said} for “${heading}” in row ${plain[0]?.number} means`;
      return isPercentage ? [{ rows: plain, text, answers }] : [];
    },
  })),
  ...(['discount', 'tax', 'paid', 'unpaid', 'total'] as const).map((key): Question => ({
    id: `${key} of`,
    doubts(rows, { [key]: heading = '' }) {
      const repeated = billsIn(rows).filter((bill) => {
        const figures = new Set(bill.map(({ cells }) => figureIn(cells[key]) ?? 0));
        return bill.length > 1 && figures.size === 1 && !figures.has(0);
      });
      const [first = []] = repeated;
      const firstRows = new Set(repeated.map(([row]) => row?.number));
      const text = `${textIn(first, key)} for “${heading}” in row ${first[0]?.number}, and in all others of its bill, is for`;
      const answers = [
        { id: 'rows', label: 'each row' },
        {
          id: 'bill',
          label: 'the whole bill',
          cells: ({ number }: ListRow) => (firstRows.has(number) ? {} : { [key]: '' }),
        },
      ];
      return [{ rows: repeated.flat(), text, answers }];
    },
  })),
  ...(['discount', 'tax'] as const).map((key): Question => ({
    id: `% ${key} of`,
    doubts(rows, { [key]: heading = '' }) {
      const once = billsIn(rows).flatMap((bill) => {
        const [row, ...others] = bill.filter(({ cells }) => isFilled(cells[key]));
        return bill.length > 1 && others.length === 0 && row?.cells[key]?.includes('%') ? [{ bill, row }] : [];
      });
      const written = new Map(once.flatMap(({ bill, row }) => bill.map(({ number }) => [number, row.cells[key]])));
      const { number, cells = {} } = once[0]?.row ?? {};
      const text = `${cells[key]} for “${heading}” in row ${number}, and in no other of its bill, is for`;
      const answers = [
        { id: 'item', label: `“${cells.item}”` },
        { id: 'bill', label: 'the whole bill', cells: (row: ListRow) => ({ [key]: written.get(row.number) }) },
      ];
      return [{ rows: once.flatMap(({ bill }) => bill), text, answers }];
    },
  })),
  {
    id: 'amounts',
    doubts(rows) {
      const unclear = rows.filter((row) => !textIn([row], 'price') && textIn([row], 'discount') && amountOf(row));
      const text = `${amountOf(unclear[0])} for “${textIn(unclear, 'item')}” is its amount`;
      const answers = [
        { id: 'before', label: `before the discount of ${textIn(unclear, 'discount')}` },
        { id: 'after', label: 'after it', cells: () => ({ discount: '' }) },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  {
    id: 'again',
    doubts(rows, _mapping, list) {
      const leftOut = 'it is in the books already. If it is another one, give it a number';
      return [{ rows: storedAlready(list, rows), text: '', answers: [{ id: 'leave', label: '', leftOut }] }];
    },
  },
  ...(['shelf', 'money'] as const).map((id): Question => ({
    id,
    doubts: (rows, _mapping, list) => [
      {
        rows: rows.filter(isNewIn(list)),
        text: id === 'shelf' ? "Today's stock" : "Today's cash and balances",
        answers: [
          { id: 'change', label: 'change with these bills' },
          { id: 'stay', label: 'have them already, and stay', cells: () => ({ [id]: 'stay' }) },
        ],
      },
    ],
  })),
  {
    id: 'payment',
    doubts: (rows, _mapping, list) =>
      wordsIn(
        // One row of a bill says it for all.
        billsIn(rows.filter(isNewIn(list))).flatMap((bill) => (bill[0] ? { ...bill[0], cells: billOf(bill) } : [])),
        ({ cells: { paymentMethod = '', party = '', paid = '', unpaid = '' } }) =>
          paymentMethod.trim() || (!isFilled(party) || isFilled(paid + unpaid) ? '' : NOTHING),
      ).map(([about, unclear]) => ({
        about,
        rows: unclear,
        text: about === NOTHING ? 'Without a word on its payment, a bill was' : `“${about}” means that a bill was`,
        answers: waysToPay(about, unclear),
      })),
  },
];

/** The questions about each list. */
const QUESTIONS: Readonly<Record<string, readonly Question[]>> = {
  products: ABOUT_PRODUCTS,
  parties: ABOUT_PARTIES,
  sales: ABOUT_BILLS,
  purchases: ABOUT_BILLS,
};

/** Columns that say nothing of a row alone. */
const OF_GROUPS = ['category', OF_GROUP];
/** What is no part of a unit: the 1 of "1 Dozen", and figures alone. */
const NO_UNIT = /^([1۱]\s*(?=\P{Number}+$)|\P{Letter}+$)/u;

/** What rows are called that sum up those above. */
const TOTAL =
  /(?<!\p{Letter})((sub|grand)?totals?|(net|closing) balance|kul|(brought|carried) forward|کل|ٹوٹل|میزان|مجموعہ)(?!\p{Letter})/iu;
const OF_RECORDS = ['unit', 'salePrice', 'purchasePrice', 'barcode', 'itemCode', 'phone'];

const textIn = ([row]: readonly ListRow[], key: string): string => row?.cells[key]?.trim() ?? '';

const amountOf = (row?: ListRow): string => (row ? textIn([row], 'amount') || textIn([row], 'total') : '');

const namesBill = (row: ListRow): boolean => ['date', 'party', 'ref'].some((key) => textIn([row], key));

/** What a row calls itself, in whichever column it does. */
const subjectOf = (row: ListRow): string =>
  ['item', 'name', 'party', 'date'].map((key) => textIn([row], key)).find(Boolean) ?? '';

/** The words that a column uses, each with its rows. With many of them, the wrong column was chosen, and its rows are refused. */
function wordsIn(rows: readonly ListRow[], wordOf: (row: ListRow) => string, most = 12): [string, ListRow[]][] {
  const words = new Map<string, [string, ListRow[]]>();
  for (const row of rows) {
    const word = wordOf(row).trim();
    const known = words.get(word.toLowerCase());
    if (known) known[1].push(row);
    else if (word) words.set(word.toLowerCase(), [word, [row]]);
  }
  return words.size > most ? [] : [...words.values()];
}

/** The rows of each name. What is answered for one person says nothing of another, unless there are too many to ask about. */
function byName(rows: readonly ListRow[]): (readonly [name: string | undefined, readonly ListRow[]])[] {
  const names = wordsIn(rows, (row) => textIn([row], 'name'));
  return names.length > 0 ? names : [[undefined, rows]];
}

/** Stands for an empty cell among the words of a column. */
const NOTHING = 'nothing';

const inShort = (words: readonly string[]): string =>
  words
    .filter((word) => word !== NOTHING)
    .slice(0, 3)
    .join(', ');

/** The columns without a field that put the rows into a few groups, with the words by which they do. */
const groupingsOf = (rows: readonly ListRow[]): [column: string, words: string[]][] =>
  Object.keys(rows[0]?.others ?? {}).flatMap((column) => {
    const words = wordsIn(rows, (row) => textBeside(row, column) || NOTHING).map(([word]) => word);
    const isOfWords = words.some((word) => word !== NOTHING) && words.every((word) => /\p{Letter}/u.test(word));
    return isOfWords ? [[column, words]] : [];
  });

/** What a word can mean that bills have for their payment. What came by bank is in one of the shop's accounts. */
const waysToPay = (about: string, [bill]: readonly ListRow[]): Answer[] =>
  METHODS.filter(({ method }) => !isKnownMethod(about) || method === about.toLowerCase()).flatMap(
    ({ method, label }) => {
      const accounts = goesThroughBank(method) && bill?.cells.money !== 'stay' ? BANK_ACCOUNTS : [];
      const ways = accounts.map(({ id, name }) => ({ id: `account ${id}`, name, account: `${id}` }));
      return (ways.length > 0 ? ways : [{ id: method, name: label, account: '' }]).map(({ id, name, account }) => ({
        id,
        label: isOnCredit(method) ? 'not paid yet' : `paid: ${name}`,
        cells: () => ({ paymentMethod: method, account }),
      }));
    },
  );

/** What a row says beside its name that may be part of it: a size for a unit, or a column that feeds no field. */
function textBeside({ cells: { unit = '', category = '' }, others = {} }: ListRow, column: string): string {
  const isSize = column === 'unit' && /\p{Number}/u.test(unit) && !unitCalled(unit);
  const text = { ...others, category, unit: isSize ? unit : '' }[column] ?? '';
  return isFilled(text) ? text.trim() : '';
}

/** Whether the name of a record begins so. */
function beginningsIn(records: readonly { name: string }[]): (name: string) => boolean {
  let beginnings: ReadonlySet<string> | undefined;
  const read = (): ReadonlySet<string> =>
    new Set(
      records.flatMap(({ name }) => {
        const words = withPlainSizes(name).split(' ');
        return words.map((_, place) => words.slice(0, place + 1).join(' '));
      }),
    );
  return (name) => (beginnings ??= read()).has(withPlainSizes(name));
}

const nameKeyIn = (list: string): 'item' | 'name' => (list === 'products' || list === 'parties' ? 'name' : 'item');

const stockUnitIn = ({ cells }: ListRow): string | undefined => cells[inUnitKey('stock')] ?? cells.unit;

/** A stock in the unit that its item is counted in; nothing where that can't be told. */
function stockIn(text = '', unit = '', ofItem: readonly ListRow[]): number | undefined {
  const item = ofItem[0] && itemOf(ofItem[0]);
  const [figure, size] = [figureIn(text), sizeIn(unit, item, ownUnitIn(ofItem, item), ofItem[0]?.cells)];
  return figure === undefined || !size ? undefined : withoutDust(figure * size);
}

/** Whether a row without a number may be of the bill above, or of another one of that day. No bill has an item twice. */
function mayGoOn(bill: readonly ListRow[], row: ListRow): boolean {
  const isSame = (key: string, one = bill[0]): boolean =>
    !!one && normLower(textIn([row], key)) === normLower(textIn([one], key));
  const [ref, date, party, method] = ['ref', 'date', 'party', 'paymentMethod'].map((key) => textIn([row], key));
  if (!ref && !date && !party) return !!method && !!textIn(bill, 'paymentMethod') && !isSame('paymentMethod');
  if (ref || bill.some((one) => isSame('item', one))) return false;
  return isSame('date') && !!textIn(bill, 'party') && (!party || isSame('party'));
}

const isNewIn =
  (list: string) =>
  ({ cells }: ListRow): boolean =>
    storedBills(list, cells.ref).length === 0;

/** The days that a date in figures can mean: in 12/05/2026, either figure may be the day. */
function daysOf(row: ListRow): readonly (string | undefined)[] {
  const typed = textIn([row], 'date');
  const written = isDayNumber(typed) ? (dateIn(typed) ?? '') : typed;
  const swapped = written.replace(/^(\d{1,2})([-/.])(\d{1,2})(?=\2)/, '$3$2$1');
  return swapped === written ? [] : [written, swapped].map(dateIn);
}

/**
 * A spreadsheet program that reads dates the other way makes another day of them when it opens a list, and leaves
 * 15/10/2026 a text. So cells with days are looked at apart from texts.
 */
function datesIn(rows: readonly ListRow[], areDays: boolean, { moved }: Mapping): Doubt {
  const isDay = (row: ListRow): boolean => isDayNumber(textIn([row], 'date'));
  const inFigures = rows.filter((row) => daysOf(row).some(Boolean));
  const dated = inFigures.filter((row) => isDay(row) === areDays);
  const first = dated.find((row) => daysOf(row).every(Boolean));
  const answers = [0, 1].map((place) => ({
    id: place === 0 ? 'written' : 'other',
    label: inWords((first && daysOf(first)[place]) ?? ''),
    cells: (row: ListRow) => ({ date: daysOf(row)[place] ?? daysOf(row)[1 - place] ?? '' }),
  }));
  // A date such as 15/10/2026 shows how the others are written.
  const [isFirst, isOther] = [0, 1].map((place) => dated.some((row) => !daysOf(row)[1 - place]));
  // An export of the program, which alone has this column, writes the day first.
  const known = moved && !areDays ? 0 : !first || isFirst !== isOther ? Number(!isFirst && isOther) : undefined;
  return {
    about: areDays ? 'days' : 'texts',
    rows: dated,
    text: areDays ? `The date in row ${first?.number} is` : `“${first?.cells.date}” is`,
    answers: known === undefined ? answers : answers.slice(known, known + 1),
  };
}
