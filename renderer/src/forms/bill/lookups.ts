import { ITEMS, getItemsByCode, getItemsByText, getPartyByName } from '#data/books';
import { getSettings, sellsWithoutStock } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { boxCodeOnPiece, codeKey } from '#shared/rules/itemCodes';
import type { BillKind } from './billKinds';

/**
 * The item that a text names exactly, in any letter case: by one of its codes, or else by its id or name. The oldest item
 * wins.
 */
export const findExactItemMatch = (text: string): ItemRow | undefined =>
  getItemsByCode(text)[0] ?? getItemsByText(text)[0];

/** Whether a text is the barcode on the item's box. One that a single piece carries too stands for the piece. */
export const isBoxScan = (item: ItemRow, text: string): boolean =>
  text.trim() !== '' && codeKey(item.boxBarcode) === codeKey(text) && boxCodeOnPiece(item) === undefined;

/** The party of this name, in any letter case. The oldest party wins. */
export const findExactPartyMatch = (text: string): PartyRow | undefined => getPartyByName(text);

const MOST_MATCHES = 20;

/** A sale can't take it, unless the shop sells what it doesn't have. */
const isSoldOut = ({ kind, stock }: ItemRow): boolean =>
  kind !== 'service' && stock !== null && stock <= 0 && !sellsWithoutStock();

const isOffered = (item: ItemRow, isSale: boolean): boolean => (isSale ? !isSoldOut(item) : item.kind !== 'service');

/**
 * The items that the search box offers for a text: the one that it names exactly, which Enter adds, and then those whose
 * name or a code contains it, at most 20; all of them for a blank text. Apart from the first, a sale leaves out products
 * that are out of stock, unless the shop sells them all the same, and a purchase leaves out services.
 */
export function matchedItems(text: string, { isSale }: { isSale: boolean }): readonly ItemRow[] {
  if (!getSettings().txnEntry.smartBarcodeSearch) return [];
  const wanted = text.trim().toLowerCase();
  if (wanted === '') return ITEMS.filter((item) => isOffered(item, isSale));
  const exact = findExactItemMatch(text);
  const found = exact ? [exact] : [];
  for (const item of ITEMS) {
    if (item === exact || !isOffered(item, isSale) || !searchTextOf(item).includes(wanted)) continue;
    found.push(item);
    if (found.length === MOST_MATCHES) break;
  }
  return found;
}

/**
 * What to tell of a text that only items have which `matchedItems` leaves out. A second item of that name is the last
 * thing that the shop needs.
 */
export function whyLeftOut(
  text: string,
  { isSale, isInvoice }: Pick<BillKind, 'isSale' | 'isInvoice'>,
): { title: string; body: string } | undefined {
  const wanted = text.trim().toLowerCase();
  if (!getSettings().txnEntry.smartBarcodeSearch || wanted === '') return undefined;
  const items = ITEMS.filter((item) => !isOffered(item, isSale) && searchTextOf(item).includes(wanted));
  const [only] = items;
  if (!only) return undefined;
  const isOne = items.length === 1;
  const subject = isOne ? `${only.name} is` : `All ${items.length} items with "${text.trim()}" are`;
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

/**
 * A cache, because each key in the search box searches all items, and a scanner types thirteen keys in a few hundredths
 * of a second.
 */
const searchTexts = new WeakMap<ItemRow, string>();

function searchTextOf(item: ItemRow): string {
  const known = searchTexts.get(item);
  if (known !== undefined) return known;
  const text = [item.name, item.barcode, item.itemCode, item.boxBarcode, ...item.altBarcodes].join('\n').toLowerCase();
  searchTexts.set(item, text);
  return text;
}
