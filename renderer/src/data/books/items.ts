import { comparable } from '#basics/comparable';
import { finderFor } from '#basics/textSearch';
import type { LedgerTxnRow } from '#shared/records/documents';
import { nameWithSize, saysWhole, type CategoryRow, type ItemRow, type UnitRow } from '#shared/records/items';
import {
  asScanned,
  codeIsTaken,
  codeKey,
  codesOfItem,
  newCodesOf,
  whyCodesClash,
  type ItemCodes,
} from '#shared/rules/itemCodes';
import { tellingName } from '#shared/rules/unitNames';
import { erpRepository } from './erpRepository';
import type { Id } from './lists';
import {
  ITEMS,
  SAMPLE_TXNS,
  categoriesByName,
  followItems,
  getBrandById,
  getCategoryById,
  getItemById,
  getUnitById,
  itemsByName,
  itemsByText,
  normLower,
  unitsByName,
  unitsByShort,
} from './mirror';
import { sumOf } from './sums';

export const getItemName = (id: Id): string => getItemById(id)?.name ?? '';

/** What labels and bills call an item. The same medicine of two makers is told apart by their names. */
export function fullName(item: ItemRow): string {
  const name = nameWithSize(item);
  const isOfOneMaker = getItemsByText(name).every(({ brandId }) => brandId === item.brandId);
  const maker = isOfOneMaker ? '' : getBrandName(item.brandId);
  return maker && !saysWhole(name, maker) ? `${name} ${maker}` : name;
}

/** What lists call an item. Two editions of a book differ in nothing but their codes. */
export function listedName(item: ItemRow): string {
  const name = fullName(item);
  const isAlone = getItemsByText(nameWithSize(item)).every((one) => one.id === item.id || fullName(one) !== name);
  return isAlone ? name : `${name} ${shownCode(item)}`.trim();
}

/** The code that people find on an item. Beside one that the shop has given it, that is the one of its maker. */
export const shownCode = ({ altBarcodes, barcode, itemCode }: ItemRow): string => altBarcodes[0] || barcode || itemCode;

/** An item in a list to choose from. */
export const itemChoice = (item: ItemRow) => ({
  value: String(item.id),
  label: listedName(item),
  others: codesOfItem(item).join(' '),
});

/**
 * The items that a text names exactly, in any letter case: by one of their codes, their name, or that with its size. One
 * without any code is also found by what its label says. By ascending id.
 */
export const getItemsByText = (text: string): readonly ItemRow[] =>
  text.trim() ? itemsByText(comparable(asScanned(text))) : [];

/** Those of them that carry the text as a code, not just as their name or on a label. */
export const getItemsByCode = (text: string): readonly ItemRow[] =>
  getItemsByText(text).filter((item) => codesOfItem(item).some((code) => codeKey(code) === codeKey(text)));

/** What a list of items is searched for. A scanned code stands for the name of its item, unless it is part of some name. */
export function soughtName(search: string): string {
  const [item] = getItemsByCode(search);
  const isFound = finderFor(search);
  return item && !ITEMS.some((one) => isFound(comparable(listedName(one)))) ? listedName(item) : search;
}

/**
 * Makes what tells whether a search finds the item of that name. A scanned code finds no other: the words of "Kurta M
 * Maroon" are in "Kurta L Maroon", too.
 */
export function itemFinder(search: string): (name: string) => boolean {
  const sought = soughtName(search);
  const whole = comparable(sought);
  return sought === search ? finderFor(search) : (name) => name === whole;
}

/**
 * Says that another item carries one of the entered codes already; undefined when all are free. `stored` is the item
 * that is edited, which may keep the codes it has. Storing an item refuses the same.
 */
export function takenCode(entered: ItemCodes, stored?: ItemRow): { code: string; message: string } | undefined {
  for (const code of newCodesOf(entered, stored)) {
    const holder = getItemsByCode(code).find(({ id }) => id !== stored?.id);
    if (holder) return { code, message: codeIsTaken(code, listedName(holder)) };
  }
  return whyCodesClash({ ...stored, ...entered }, stored);
}

/** The cost of an item's stock at today's purchase price. A service has none. */
export const stockValueOf = ({ kind, stock, purchasePrice }: ItemRow): number =>
  kind === 'product' ? (stock ?? 0) * purchasePrice : 0;

/** The same for all items. Stock that was sold before it was entered lowers it. */
export const getTotalStockValue = (): number => stockValue().sum.value;
const stockValue = followItems(() => sumOf(stockValueOf));

// By name, in any letter case, and by ascending id. An item is also found by the name that lists have it by, with its size.
export const getItemsByName = (name: string): readonly ItemRow[] => itemsByName(normLower(name));
export const getCategoriesByName = (name: string): readonly CategoryRow[] => categoriesByName(normLower(name));
/** The full name or the short one. */
export const getUnitsByName = (name: string): readonly UnitRow[] => unitsByName(normLower(name));

export const getCategoryName = (id: Id): string => getCategoryById(id)?.name ?? '';
export const getBrandName = (id: Id): string => getBrandById(id)?.name ?? '';
export const getUnitShort = (id: Id): string => getUnitById(id)?.short ?? '';
/** The name that says what the unit is, of which the rules on packs go. */
export function getTellingUnitName(id: Id): string {
  const unit = getUnitById(id);
  return unit ? tellingName(unit) : '';
}
/** The first unit with exactly this short name; letter case counts. */
export const getUnitIdByShort = (short: string): number | null => unitsByShort(short)[0]?.id ?? null;

/**
 * The ledger documents with a line for the item. It walks the whole ledger, so it is for one item, not for each of a
 * list. An index of all items would take as long to build as many such walks, and the first item would wait for it.
 */
export const txnsForItem = (itemId: number): LedgerTxnRow[] =>
  SAMPLE_TXNS.filter((txn) =>
    txn.items.length > 0 ? txn.items.some((line) => line.itemId === itemId) : txn.itemId === itemId,
  );
/** Also those that whoever asks may not see. */
export const itemRefCount = (itemId: number): Promise<number> => erpRepository.countNaming('item', itemId);
