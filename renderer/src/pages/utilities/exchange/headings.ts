import type { ImportColumn, Mapping } from './domain';

/** Finds the header for each import column by what it says. Each header feeds one field at most. */
export function matchNames(columns: readonly ImportColumn[], texts: readonly string[]): Mapping {
  const headers = texts.map(readHeader);
  const mapping: Record<string, string> = {};
  const taken = new Set<string>();
  const undecided = new Set<string>();
  // The best likeness of all columns goes first, so that "Item Name" isn't gone when its own field is looked at.
  for (const likeness of LIKENESSES)
    for (const column of columns) {
      if (column.key in mapping || undecided.has(column.key)) continue;
      const free = headers.filter(({ header }) => !taken.has(header));
      const match = free.find(({ header }) => header === column.label) ?? bestOf(free, column, likeness);
      if (!match) continue;
      // Of an opening figure and a later one, only the user knows which one counts.
      if (isOutdated(match, headers)) {
        undecided.add(column.key);
        continue;
      }
      mapping[column.key] = match.header;
      taken.add(match.header);
    }
  return mapping;
}

/** Whether a header may name a column's figure, or as well another one: "Sale" for Sale Price. */
export function mayFeed(header: string, column: ImportColumn): boolean {
  const { names } = readHeader(header);
  const [whole = []] = names;
  return !!column.figure && ownNames(column).some((field) => isWithin(whole, field) || holds(names, field, column));
}

/** Whether a header is exactly one of a column's names. */
export const isCalled = (header: string, column: ImportColumn): boolean =>
  allNames(column).some((field) => isSame(readHeader(header).names, field, column));

type Words = readonly string[];

/** A header as its words: first the whole, then its parts, as in "Price / قیمت" or "Naam (Item Name)". */
interface ReadHeader {
  header: string;
  names: readonly Words[];
}

/**
 * Only Latin letters and digits are compared. "Item #" is an item's number, not the item. "In" matters in "Stock In",
 * and says nothing in "Stock in Hand".
 */
const wordsOf = (text: string): Words =>
  text
    .toLowerCase()
    .replaceAll('#', ' no ')
    .replace(/\bnumber\b/g, 'no')
    .replace(/\bbal\b/g, 'balance')
    .replace(/\b[io]n (?=hand|stock|rs|pkr)/g, '')
    .match(/[a-z0-9]+/g) ?? [];

/** The second of two equal headings was given a number when the file was read: "Price (2)". */
const asWritten = (header: string): string => header.replace(/ \(\d+\)$/, '');

function readHeader(header: string): ReadHeader {
  const text = asWritten(header);
  const names = [text, ...text.split(/[/|()[\]\r\n,;:،؛]| [-–—] /)].map(wordsOf);
  return { header, names: names.filter(({ length }) => length > 0) };
}

/** The header that is like the field's first name that any header is like. */
function bestOf(headers: readonly ReadHeader[], column: ImportColumn, likeness: Likeness): ReadHeader | undefined {
  for (const field of likeness.fields(column)) {
    const alike = headers.filter(({ names }) => likeness.isLike(names, field, column));
    // Of "Opening Stock" and "Closing Stock", or of two columns "Price", only the user knows which one counts.
    const isClear = alike.length === 1 || (likeness.isLike === isSame && !column.figure);
    if (alike.length > 0) return isClear ? alike[0] : undefined;
  }
  return undefined;
}

/** What a label has in brackets explains its field, as in "Type (Customer/Supplier)", and doesn't name it. */
const ownNames = ({ key, label }: ImportColumn): Words[] => [label.replace(/\(.*/, ''), key].map(wordsOf);
const otherNames = ({ alsoCalled = [] }: ImportColumn): Words[] => alsoCalled.map(wordsOf);
const allNames = (column: ImportColumn): Words[] => [...ownNames(column), ...otherNames(column)];

const joined = (words: Words): string => words.join('');

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));

/** Words that may stand beside a field's own name. With any other one, a heading may mean something else. */
const HARMLESS = {
  text: setOf('name no opening closing current available new qty quantity rs pkr hand'),
  money: setOf('new rs pkr'),
  count: setOf('opening closing current available qty quantity hand'),
};

/**
 * Words that name something else, wherever they stand: "Stock (Value)" holds no stock, and "Sale Price / Carton" isn't
 * the price of a piece.
 */
const OTHER_MATTERS = setOf(
  'value total min minimum max maximum low reorder alert level limit old discount disc tax date type category brand ' +
    'company supplier customer vendor in out sale sales purchase purchases sold received issued returned amount profit ' +
    'location shelf rack price cost rate stock code barcode wholesale carton ctn box pack packet case dozen doz',
);

function namesOtherMatter([whole = []]: readonly Words[], field: Words, column: ImportColumn): boolean {
  // What is harmless beside other fields, such as the "Rs" of a price, makes another figure of the stock.
  const isOther = (word: string) =>
    OTHER_MATTERS.has(word) || (HARMLESS.text.has(word) && !harmlessFor(column).has(word));
  return whole.some((word) => isOther(word) && !field.includes(word));
}

const harmlessFor = ({ figure = 'text' }: { figure?: keyof typeof HARMLESS }) => HARMLESS[figure];

interface Likeness {
  isLike: (names: readonly Words[], field: Words, column: ImportColumn) => boolean;
  fields: (column: ImportColumn) => Words[];
}

/** "SALE-PRICE" for Sale Price. */
const isSame: Likeness['isLike'] = ([whole = []], field) => joined(whole) === joined(field);

/** "Sale Price (Rs)" for Sale Price. */
const hasAsPart: Likeness['isLike'] = (names, field, column) =>
  names.some((name) => joined(name) === joined(field)) && !namesOtherMatter(names, field, column);

/** "Opening Stock" for Stock. */
const holds: Likeness['isLike'] = (names, field, column) =>
  !namesOtherMatter(names, field, column) &&
  names.some(
    (name) =>
      field.every((word) => name.includes(word)) &&
      name.every((word) => field.includes(word) || harmlessFor(column).has(word)),
  );

/**
 * "Code" for Item Code. The "Bill" of a sale isn't its Bill Date, nor its "Payment" the method: only the word that says
 * what a field is can stand for it. One or two letters are too few to tell: "S#" and "No." number the rows. A figure
 * needs its whole name: the "Sale" of a stock report is what was sold, and would overwrite every price. So does the side
 * of a balance: "Credit" may be an amount, or whether a customer gets any.
 */
const isPartOf: Likeness['isLike'] = (names, field, column) =>
  !column.figure &&
  !column.isOneOfTwo &&
  !namesOtherMatter(names, field, column) &&
  names.some((name) => isWithin(name, field) && name.includes(mainWord(field)));

const mainWord = (field: Words): string => field.findLast((word) => word !== 'no' && word !== 'name') ?? '';

const isWithin = (name: Words, field: Words): boolean =>
  joined(name).length > 2 && name.every((word) => field.includes(word));

const LIKENESSES: readonly Likeness[] = [
  { isLike: isSame, fields: ownNames },
  { isLike: hasAsPart, fields: ownNames },
  { isLike: isSame, fields: otherNames },
  { isLike: hasAsPart, fields: otherNames },
  { isLike: holds, fields: allNames },
  { isLike: isPartOf, fields: allNames },
];

/** A column of a report that says what became of the opening stock. */
const MOVED =
  /^((stock|qty|quantity) )?(in|out|sales?|purchases?|sold|received|issued|closing|balance)( (stock|qty|quantity))?$/;

/** A balance of a later day than the opening one, or what was added to that. */
const LATER_BALANCE = /^((closing|current|net) )?balance(?! type)\b|^(debit|dr)$/;

/** Whether a header names the stock or balance that a report begins with. It isn't the present one. */
function isOutdated({ names: [whole = []] }: ReadHeader, headers: readonly ReadHeader[]): boolean {
  const later = whole.includes('stock') ? MOVED : whole.includes('balance') ? LATER_BALANCE : undefined;
  return !!later && whole.includes('opening') && headers.some(({ names: [other = []] }) => later.test(other.join(' ')));
}
