import { bestMatches, closenessOf } from '#basics/bestMatches';
import { comparable } from '#basics/comparable';
import { inLatinDigits } from '#basics/inLatinDigits';
import { hasWord } from '#basics/textSearch';
import { ITEMS, PARTIES, getItemsByCode, getItemsByText, fullName, normLower } from '#data/books';
import { getSettings, sellsWithoutStock } from '#data/settings/settingsStore';
import { soughtText } from '#shared/phoneNumbers/phoneNumbers';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { boxCodeOnPiece, codeKey, codesOfItem } from '#shared/rules/itemCodes';
import { partyNumbers } from '#shared/rules/partyNumbers';
import { figureProblem, moneyProblem, typedFigure } from '#shared/rules/typedFigures';
import type { FigureAnswers } from '#shared/settings/settings';
import type { BillKind } from './billKinds';
import { waitingRow, type CartRow, type Rows } from './rows';

/** The items that a text names exactly, in any letter case: by one of their codes, then by their label or name. */
export const itemsNamed = (text: string): readonly ItemRow[] => [
  ...new Set([...getItemsByCode(text), ...getItemsByText(text)]),
];

/** The oldest of them. */
export const findExactItemMatch = (text: string): ItemRow | undefined => itemsNamed(text)[0];

/** Whether a text can only be the end of a code, which people type when a label doesn't scan. Its middle is in many others. */
const isEndOfCode = (text: string): boolean => /^\d{4,}$/.test(text.trim()) && itemsNamed(text).length === 0;

/** Whether a text means several of the listed items alike, so that one has to be chosen. */
export const isOfSeveral = (text: string, listed: readonly ItemRow[]): boolean =>
  listed.length > 1 && (itemsNamed(text).length > 1 || isEndOfCode(text));

/** The quantity that a text can stand for. A longer number may be a code. */
export function typedQty(text: string): string | undefined {
  const typed = inLatinDigits(text.trim());
  const qty = typedFigure(typed, '×');
  const isQty = qty === typed ? /^(\d{1,3}|\d{0,3}\.\d+)$/.test(typed) : figureProblem(qty) === undefined;
  return isQty ? qty : undefined;
}

export interface Piece {
  item: ItemRow;
  serialNo: string;
  isSold: boolean;
}

/**
 * What a figure can count that is entered alone: one of an item, what was added last, or else the next item. A scanned one may also
 * be a piece.
 */
export interface FigureMeaning {
  says: string;
  item?: ItemRow;
  piece?: Piece;
  /** With the quantity that it comes to. */
  row?: CartRow;
  /** The money, if it is that. */
  received?: string;
  /** What the till remembers of this answer. */
  kept?: FigureAnswers;
}

/** Whether a text is a figure, and this till takes figures for codes, but no item has that one. */
export const isWrongCode = (text: string): boolean =>
  getSettings().txnEntry.shortCodes === true && typedQty(text) === text.trim() && itemsNamed(text).length === 0;

/**
 * What a figure means at this till, on every bill. There are several answers until somebody has chosen one, and none for
 * another text, for a wrong code, or where no item is there to be counted. A sign, as in "5*", always counts the next item.
 */
export function figureMeanings(text: string, bill: Rows): FigureMeaning[] {
  const qty = typedQty(text);
  if (qty === undefined) return [];
  const ofNext = `${qty} of the next item`;
  if (qty !== text.trim()) return [{ says: ofNext }];
  const { quantityFirst, shortCodes } = getSettings().txnEntry;
  const item = shortCodes === false ? undefined : findExactItemMatch(qty);
  const place = bill.rows.findIndex(({ key }) => key === bill.lastAddedKey);
  const last = bill.rows[place];
  const alike = bill.rows.filter((one) => one !== last && one.itemId === last?.itemId && one.unit === last.unit);
  const others = alike.reduce((sum, { qty: counted }) => sum + num(counted), 0);
  const beside = bill.rows[place - 1]?.itemId === last?.itemId ? others : 0;
  const had = last?.had ?? 0;
  // Of an item that was there already, the figure may count all, or only what came last.
  const mayCountAll = beside + had > 0 && num(qty) > beside;
  const noCode = item && { shortCodes: false };
  const meanings: FigureMeaning[] = [];
  if (item) meanings.push({ says: `1 × ${fullName(item)}, code ${qty}`, item, kept: { shortCodes: true } });
  if (shortCodes) return meanings;
  if (last && !quantityFirst)
    for (const count of [...(mayCountAll ? [num(qty) - beside] : []), num(qty) + had])
      meanings.push({
        says: `${withoutDust(count + others)} × ${last.item} in all`,
        row: { ...last, qty: String(withoutDust(count)) },
        kept: quantityFirst === undefined ? { quantityFirst: false, ...noCode } : noCode,
      });
  // On an empty bill it can't count anything else, which tells nothing of the shop's habit.
  if (quantityFirst !== false || bill.rows.every(({ itemId }) => itemId === null))
    meanings.push({ says: ofNext, kept: last ? { quantityFirst: true, ...noCode } : noCode });
  return meanings;
}

/** The same where the key for the money follows. A figure that can't be a quantity is money then, unless an item is called so. */
export function meaningsBeforeMoney(text: string, bill: Rows): FigureMeaning[] {
  const received = typedFigure(text.trim());
  const counts = figureMeanings(text, bill);
  const isMoney = num(received) >= 1 && received.length < SHORTEST_BARCODE && !moneyProblem(received);
  // What holds for 500 doesn't hold for 1.5.
  const isWhole = Number.isInteger(num(received));
  const moneyFirst = isWhole ? getSettings().txnEntry.moneyFirst : undefined;
  if (!isMoney || moneyFirst === false || (counts.length === 0 && itemsNamed(text).length > 0)) return counts;
  const money = { says: `Rs ${received} received`, received, kept: isWhole ? { moneyFirst: true } : undefined };
  if (moneyFirst) return [money];
  return [
    money,
    ...counts.map((count) => ({ ...count, kept: { ...count.kept, ...(isWhole && { moneyFirst: false }) } })),
  ];
}

/** In digits. Shops give codes of their own that are shorter, and can be figures. */
export const SHORTEST_BARCODE = 8;

/** Those answers in words. */
export const wordsOf = (text: string, bill: Rows): string =>
  figureMeanings(text, bill)
    .map(({ says }) => says)
    .join(' or ');

/** A customer who exchanges a piece needs two documents. */
const BROUGHT_BACK = 'What comes back is entered as a return, not with a minus.';

/** Why a text can't be the quantity of something that is sold. */
export const soldQtyProblem = (text: string): string | undefined =>
  text.trim().startsWith('-') ? BROUGHT_BACK : figureProblem(text);

/**
 * Why a text in the search box with a quantity in it can't be taken so, such as "0,5" or "bread 3". Before a name a figure may
 * count it, so that "2 pepsi" isn't the bottle of 2 litres, unless the name has it there or a star has counted already. "2 kg
 * nails" is no new item.
 */
export function qtyProblem(text: string, bill: Rows): string | undefined {
  if (wordsOf(text, bill)) return undefined;
  if (isWrongCode(text))
    return `No item has the code ${text}. For ${text} of an item, type ${text}* and its name or code`;
  if (typedQty(text)) return `${text} counts the item before it, and there is none. Type ${text}* for the next item`;
  const typed = text.trim();
  const [, before, rest = ''] = /^(\d*\.?\d+)(?: |(?=\p{L}+ ))(.*\p{L}.*)$/u.exec(typed) ?? [];
  const [, name, behind] = /^(.*\p{L}.*) (\d{1,3}|\d*\.\d+)$/u.exec(typed) ?? [];
  // Before a star that would have gone if it were a quantity, or alone. It is at most as long as "1 1/2" then, or else a code.
  const [figure] = /^-?\d[\d.,/ ]*\*|^-?\d{1,3}([.,/ ]+\d{0,3}){0,2}[x×]?$/i.exec(typed) ?? [];
  const qty = figure ? undefined : (before ?? behind);
  // Each search goes through all items, and this is asked at each key.
  if (!qty && !figure) return undefined;
  const [found] = itemsMatching(text);
  const isMeant = (item: ItemRow): boolean =>
    before ? isOfName(before, rest, item) : itemsNamed(name ?? '').length === 0;
  if (found && (waitingRow(bill) || isMeant(found))) return undefined;
  if (!qty) return soldQtyProblem(typedFigure(figure ?? '', '×'));
  const [one] = before ? [] : itemsMatching(name ?? '');
  // Behind something that comes in sizes it is a new one.
  if (!before && (!one || one.size)) return undefined;
  const problem = found ? `Which item is "${typed}"?` : `Nothing is called "${typed}".`;
  return `${problem} For ${qty} of an item, type ${qty}* and its name`;
}

/**
 * Whether a figure before the rest of a text belongs to the name of the item that was found: "7 up" to "Diet 7-Up", "5 kg sugar"
 * to "Sugar 5kg". Where the rest alone is another item, it may count that: "2 egg" isn't only "Omelette 2 Egg".
 */
function isOfName(figure: string, rest: string, found: ItemRow): boolean {
  const [sought, name] = [comparable(rest), comparable(fullName(found))];
  const [next = ''] = sought.split(/\s+/);
  const isIn = (text: string, part: string): boolean => hasWord(joined(text), joined(`${figure} ${part}`));
  if (!isIn(name, next) && !isIn(codeTextOf(found), sought)) return false;
  const [other = ''] = itemsMatching(rest).map((item) => comparable(fullName(item)));
  return !other.startsWith(sought) || closenessOf(other, sought) < closenessOf(name, sought);
}

const joined = (text: string): string => text.replace(/(\d)[^\p{L}\p{N}\n]+(?=\p{L})/gu, '$1');

/** Whether a text is the barcode on the item's box. One that a single piece carries too stands for the piece. */
export const isBoxScan = (item: ItemRow, text: string): boolean =>
  text.trim() !== '' && codeKey(item.boxBarcode) === codeKey(text) && boxCodeOnPiece(item) === undefined;

/** The party with this whole name or number. None if several have it: the bill would be somebody else's. */
export function findExactPartyMatch(text: string, among: readonly PartyRow[] = PARTIES): PartyRow | undefined {
  const [name, number] = [normLower(text), soughtText(text.trim())];
  const isMeant = (party: PartyRow): boolean =>
    normLower(party.name) === name || partyNumbers(party).split('\n').includes(number);
  const found = name === '' ? [] : among.filter(isMeant);
  return found.length === 1 ? found[0] : undefined;
}

const MOST_MATCHES = 20;

/** A sale can't take it, unless the shop sells what it doesn't have. */
const isSoldOut = ({ kind, stock }: ItemRow): boolean =>
  kind !== 'service' && stock !== null && stock <= 0 && !sellsWithoutStock();

const isOffered = (item: ItemRow, isSale: boolean): boolean => (isSale ? !isSoldOut(item) : item.kind !== 'service');

/**
 * The items that the search box offers for a text: those that it names exactly, and then those whose name or a code contains
 * it, best matches first, at most 20; all of them for a blank text. Apart from the named ones, a sale leaves out products that
 * are out of stock, unless the shop sells them all the same, and a purchase leaves out services.
 */
export function matchedItems(text: string, { isSale }: { isSale: boolean }): readonly ItemRow[] {
  if (!getSettings().txnEntry.smartBarcodeSearch) return [];
  const found = itemsMatching(text, (item) => isOffered(item, isSale));
  return text.trim() === '' ? found : found.slice(0, MOST_MATCHES);
}

/**
 * What to tell of a text that fits none as closely as what `matchedItems` leaves out. Whoever asks for a size or a strength
 * that is sold out wants no other one, and a second item of that name is the last thing that the shop needs.
 */
export function whyLeftOut(
  text: string,
  { isSale, isInvoice }: Pick<BillKind, 'isSale' | 'isInvoice'>,
): { title: string; body: string } | undefined {
  const sought = comparable(text.trim());
  if (!getSettings().txnEntry.smartBarcodeSearch || sought === '' || itemsNamed(text).length > 0) return undefined;
  const closeness = (item: ItemRow): number => closenessOf(comparable(fullName(item)), sought);
  const found = itemsMatching(text);
  const [only] = found;
  if (!only) return undefined;
  const least = closeness(only);
  if (found.some((item) => isOffered(item, isSale) && closeness(item) >= least)) return undefined;
  const items = found.filter((item) => closeness(item) >= least);
  const isOne = items.length === 1;
  const subject = isOne ? `${fullName(only)} is` : `All ${items.length} items with "${text.trim()}" are`;
  if (!isSale)
    return {
      title: `${subject} ${isOne ? 'a service' : 'services'}`,
      body: 'A purchase lists products only. To buy a service all the same, enter its whole name.',
    };
  // A return, an offer and an order take nothing off the stock, so there is nothing to put right in it.
  const body = isInvoice
    ? 'Enter a purchase or adjust the stock under Items, then it can be sold.'
    : 'Only what is in stock is listed. To enter an item all the same, type its whole name or scan its code.';
  return { title: `${subject} out of stock`, body };
}

/** Whether a text was to find this item. One that names another item is for that. */
export function isSought(item: ItemRow | undefined, text: string): boolean {
  if (!item || text.trim() === '') return false;
  const named = itemsNamed(text);
  return (named.length > 0 ? named : itemsMatching(text)).includes(item);
}

/** Almost every barcode has a 4 in it. */
const SHORTEST_PART_OF_CODE = 3;

/**
 * The items that a text names exactly, and then the wanted ones whose name or a code contains it, best matches first; all of
 * them for a blank text.
 */
export function itemsMatching(text: string, isWanted = (_: ItemRow): boolean => true): readonly ItemRow[] {
  const named = itemsNamed(text);
  const end = isEndOfCode(text) ? `${text.trim()}\n` : '';
  const codesOf = (item: ItemRow): string => (codeTextOf(item).includes(end) ? codeTextOf(item) : '');
  const codes = text.trim().length < SHORTEST_PART_OF_CODE ? undefined : codesOf;
  const found = bestMatches(ITEMS, text, fullName, codes);
  return [...named, ...found.filter((item) => !named.includes(item) && isWanted(item))];
}

/** Whether the code of some item begins so. */
export function beginsCode(text: string): boolean {
  const typed = `\n${comparable(text.trim())}`;
  return ITEMS.some((item) => `\n${codeTextOf(item)}`.includes(typed));
}

/** A cache, because each key in the search box searches all items. */
const codeTexts = new WeakMap<ItemRow, string>();

function codeTextOf(item: ItemRow): string {
  const known = codeTexts.get(item);
  if (known !== undefined) return known;
  const text = `${codesOfItem(item).join('\n')}\n`.toLowerCase();
  codeTexts.set(item, text);
  return text;
}
