// What records are called: in one column or in several, as in the books or otherwise.
import { ITEMS, PARTIES, getItemsByName, normLower } from '#data/books';
import { nameWithSize } from '#shared/records/items';
import { wordsOfName } from '#shared/rules/sameName';
import { withPlainSizes } from '#shared/rules/unitNames';
import { figureIn } from './cells';
import { OF_GROUP, type Cells, type ListRow } from './domain';
import { balanceIn } from './parties';
import { itemOf, ownUnitIn } from './products';
import { byName, clear, question, textBeside, textIn, wordsIn, type Answer, type Question } from './question';
import { NEW_NAME, recordsOf, type Finder } from './records';
import { sizeIn } from './units';

/** The questions whose answers last for all lists with the same headings. */
export const CALLED = 'called';
/** The answer of who has whole names in one column. */
const ALONE = 'alone';
/** The cell with what stands there where a name has more columns. */
const FIRST_PART = 'first part';

/**
 * A corrected name must not make a second record, with the balance or stock of the first. A publisher's bill has names of its
 * own, too.
 */
export const otherNames = <T extends { id: number; name: string }>(
  finder: Finder<T>,
  stored: () => readonly T[],
  key: 'name' | 'item' | 'party' = 'name',
): Question =>
  question({ id: key === 'party' ? 'other party' : 'other name' }, (rows, _mapping, list) => {
    const recordsIn = ({ cells }: ListRow) => recordsOf({ cells: { ...cells, name: cells[key] } }, finder);
    const unknown = rows.filter((row) => textIn(row, key) && recordsIn(row).length === 0);
    // Old bills may write the name of an item in several ways.
    const areBills = key !== 'name';
    const listed = new Set(areBills ? [] : rows.flatMap((row) => recordsIn(row).map(({ id }) => id)));
    const others = stored().filter(({ id }) => !listed.has(id));
    if (unknown.length === 0 || others.length === 0) return [];
    // A list of new ones alone has variants of many in the books.
    const hasMost = listed.size > others.length;
    const one = list === 'parties' || key === 'party' ? 'party' : 'product';
    const names = new Map<number, string>();
    const claims = new Map<number, string>();
    const beginnings = (row: ListRow): string[] => [
      ...(hasMost ? beginningsOf(textIn(row, key)) : []),
      withPlainSizes(textIn(row, FIRST_PART)),
    ];
    // What a record of another name can have in common with a row, as it stands in both.
    const kinds = [
      [finder.toldBy, finder.marksOf, ({ cells }: ListRow) => finder.marksIn(cells)],
      ['name', ({ name }: T) => spellingsOf(name), (row: ListRow) => spellingsOf(textIn(row, key))],
      ['beginning', ({ name }: T) => [withPlainSizes(name)], beginnings],
    ] as const;
    return kinds.flatMap(([about, marksOf, marksIn]) => {
      const holders = new Map<string, T | undefined>();
      // A family may share a phone.
      for (const record of others)
        for (const mark of new Set(marksOf(record))) holders.set(mark, holders.has(mark) ? undefined : record);
      const renamed = unknown.filter((row) => {
        const [holder] = marksIn(row).flatMap((mark) => holders.get(mark) ?? []);
        const name = normLower(textIn(row, key));
        if (!holder || names.has(row.number)) return false;
        // Of two new names, only one can be that of the stored record.
        if (!claims.has(holder.id)) claims.set(holder.id, name);
        if (!areBills && claims.get(holder.id) !== name) return false;
        names.set(row.number, holder.name);
        return true;
      });
      const same = (row: ListRow): Cells => ({ [key]: names.get(row.number) });
      const withNewName = (row: ListRow): Cells => ({ ...same(row), [NEW_NAME]: textIn(row, 'name') });
      const answers = [
        { id: 'renamed', label: `the same ${one}, with a new name`, cells: withNewName },
        { id: 'same', label: `the same ${one}, which keeps its name`, cells: same },
        // The tins of a shade may share its code.
        { id: 'another', label: `another ${one}`, cells: () => (about === finder.toldBy ? { itemCode: '' } : {}) },
      ];
      // One product may have a corrected name, and another one the number of what was sold out. A publisher's titles are alike.
      const alike = about === finder.toldBy && key === 'item' ? [[undefined, renamed] as const] : byName(renamed, key);
      return alike.map(([name, ofName]) => ({
        about: name ?? about,
        rows: ofName,
        text: `“${textIn(ofName[0], key)}” has ${about === 'name' ? 'almost ' : ''}the ${about} of “${names.get(ofName[0]?.number ?? 0)}” in the books. It is`,
        // A bill renames nothing.
        answers: areBills ? answers.slice(1) : answers,
      }));
    });
  });

/** What two names have in common that differ by a blank, a sign, or one letter of a long word. */
function spellingsOf(name: string): string[] {
  const words = wordsOfName(withPlainSizes(name));
  const whole = words.join('');
  const spellings = [whole];
  let end = 0;
  for (const word of words) {
    end += word.length;
    // "100 pages" is one word here.
    const [letters = ''] = /\p{Letter}{4,}$/u.exec(word) ?? [];
    for (let at = end - letters.length; at < end; at++) spellings.push(whole.slice(0, at) + whole.slice(at + 1));
  }
  return spellings;
}

/**
 * A list may have a name in several columns, such as "Silk", "White" and "4 Ltr", and the next one the grey tin alone. So it
 * is asked wherever more words stand beside a name, and the answer lasts for all lists with these headings.
 */
export const WHOLE_NAMES = [1, 2, 3].map((place) =>
  question({ id: `${CALLED} ${place}` }, (rows, mapping, list, given, headers) => {
    const key = nameKeyIn(list);
    const [said, ...chosen] = [place, ...[1, 2].slice(0, place - 1)].map((one) => given[`${CALLED} ${one}`]);
    const ofNames = wordsIn(rows, (row) => textIn(row, key), Infinity).map(([, ofName]) => ofName);
    const named = ofNames.toSorted((one, other) => other.length - one.length).flat();
    const [first] = named;
    if (!first || chosen.some((column) => !column || column === ALONE)) return [];
    // Nothing says how many quarters of a new paint are a gallon. So they may be tins of their own.
    const isApart = (ofName: readonly ListRow[]): boolean => {
      const own = ownUnitIn(ofName, undefined);
      return ofName.some((row) => !itemOf(row) && !sizeIn(textIn(row, 'unit'), undefined, own, row.cells));
    };
    const apart = new Set(list === 'products' ? ofNames.filter(isApart).flat() : []);
    const textOf = (row: ListRow, column: string): string =>
      column === 'unit' && apart.has(row) ? textIn(row, 'unit') : textBeside(row, column);
    const isInBooks = beginningsIn(() =>
      list === 'parties' ? PARTIES.map(({ name }) => name) : ITEMS.map(nameWithSize),
    );
    // "Berger" and the heading of a group stand before "Silk", and "4 Ltr" behind it.
    const isBefore = (column: string): boolean =>
      OF_GROUPS.includes(column) || headers.indexOf(mapping[column] ?? column) < headers.indexOf(mapping[key] ?? '');
    const nameWith = (row: ListRow, column: string): string => {
      const [name, text] = [textIn(row, key), textOf(row, column)];
      const has = withPlainSizes(` ${name} `).includes(withPlainSizes(` ${text} `));
      // Where the name is written once for the rows below it, a size alone names nothing.
      if (!name || !text || has) return name;
      const behind = `${name} ${text}`;
      return isBefore(column) && !isInBooks(behind) ? `${text} ${name}` : behind;
    };
    const isWord = (row: ListRow, column: string): boolean => {
      const [name, text] = [nameWith(row, column), textOf(row, column)];
      if (column === 'unit' ? !text || NO_UNIT.test(text) : name === textIn(row, key)) return false;
      // A bill has many other words, and sells only what is in the books.
      if (key === 'item') return isInBooks(name);
      const balance = list === 'parties' ? balanceIn({ openingBalance: text }) : undefined;
      const isAmount = (figureIn(text) ?? balance) !== undefined;
      return !OF_GROUPS.includes(column) && /\p{Letter}/u.test(text) && !isAmount;
    };
    // Rows of one name may differ in a figure, such as the size of a shoe.
    const differ = (column: string): boolean =>
      list === 'products' &&
      ofNames.some((ofName) => new Set(ofName.map((row) => textOf(row, column))).size > 1) &&
      // "Sr#" only counts the rows.
      rows.some((row, place) => textOf(row, column) !== String(place + 1));
    const columns = Object.keys({ ...first.cells, ...first.others }).filter(
      (column) =>
        !chosen.includes(column) && (column === said || named.some((row) => isWord(row, column)) || differ(column)),
    );
    const example = named.find((row) => columns.some((column) => isWord(row, column))) ?? first;
    const unit = chosen.includes('unit') ? '' : textOf(example, 'unit');
    const answers = columns.map((column): Answer => {
      const row = [example, ...named].find((one) => nameWith(one, column) !== textIn(one, key)) ?? example;
      const cells = (one: ListRow): Cells => ({
        [key]: nameWith(one, column),
        [FIRST_PART]: one.cells[FIRST_PART] ?? one.cells[key],
        ...(column === 'unit' && textOf(one, column) && { unit: '' }),
      });
      return { id: column, label: `“${nameWith(row, column)}”`, cells };
    });
    const alone = `“${textIn(example, key)}”${unit && `, by the ${unit}`}`;
    const all = list === 'parties' ? 'Parties' : 'Products';
    const text = place > 1 ? `In full, “${textIn(example, key)}” is called` : `${all} are called`;
    return [{ rows, text, answers: [{ id: ALONE, label: alone }, ...answers] }];
  }),
);

/** A product may be in the books as "Silk 4L", and in the list as "Silk 4 Ltr", or as "Silk" by the unit 4L. */
export const NAMES_AS_STORED = question({ id: 'as stored' }, (rows, _mapping, list) => {
  const key = nameKeyIn(list);
  const names = new Map(ITEMS.map(nameWithSize).map((name) => [withPlainSizes(name), name]));
  const others = rows.filter((row) => getItemsByName(textIn(row, key)).length === 0);
  const nameIn = (row: ListRow): string | undefined => names.get(withPlainSizes(textIn(row, key)));
  const withUnit = (row: ListRow): string | undefined =>
    textIn(row, 'unit') && names.get(withPlainSizes(`${textIn(row, key)} ${textIn(row, 'unit')}`));
  const byUnit = others.filter((row) => !nameIn(row) && withUnit(row));
  const [first] = byUnit;
  const same = (row: ListRow): Cells => ({ [key]: withUnit(row), unit: '' });
  const answers = [
    { id: 'same', label: `“${first && withUnit(first)}” in the books`, cells: same },
    // A box of pencils is no pencil box.
    { id: 'another', label: 'another product' },
  ];
  return [
    clear(others.filter(nameIn), (row) => ({ [key]: nameIn(row) })),
    {
      about: 'unit',
      rows: byUnit,
      text: `“${textIn(byUnit[0], key)}”, by the ${textIn(byUnit[0], 'unit')}, is`,
      answers,
    },
  ];
});

/** Columns that say nothing of a row alone. */
const OF_GROUPS = ['category', OF_GROUP];

/** What a name begins with, the longest first. */
function beginningsOf(name: string): string[] {
  const words = withPlainSizes(name).split(' ');
  return words.map((_, place) => words.slice(0, words.length - place).join(' '));
}

/** Whether the name of a record begins so. */
function beginningsIn(namesInBooks: () => readonly string[]): (name: string) => boolean {
  let beginnings: ReadonlySet<string> | undefined;
  const read = (): ReadonlySet<string> => new Set(namesInBooks().flatMap(beginningsOf));
  return (name) => (beginnings ??= read()).has(withPlainSizes(name));
}

const nameKeyIn = (list: string): 'item' | 'name' => (list === 'products' || list === 'parties' ? 'name' : 'item');

/** What is no part of a unit: the 1 of "1 Dozen", figures alone, and the 1's of a syrup. */
export const NO_UNIT = /^([1۱]\s*(['’]?s$|(?=\P{Number}+$))|\P{Letter}+$)/iu;
