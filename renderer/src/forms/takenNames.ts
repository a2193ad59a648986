import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import {
  BANK_ACCOUNTS,
  ITEM_BRANDS,
  ITEM_CATEGORIES,
  UNITS,
  ITEMS,
  PARTIES,
  getItemsByText,
  normLower,
} from '#data/books';
import { nameWithSize } from '#shared/records/items';
import { wordsOfName } from '#shared/rules/sameName';

/** What only its name tells apart, so that no two can have the same. */
const LISTS = {
  account: () => BANK_ACCOUNTS,
  brand: () => ITEM_BRANDS,
  category: () => ITEM_CATEGORIES,
  unit: () => UNITS.map(({ id, short }) => ({ id, name: short })),
};

/** Says that a record other than `ownId` has the name, in any letter case; undefined when it is free. */
export function takenName(kind: keyof typeof LISTS, typed: string, ownId?: number): string | undefined {
  const name = normLower(typed);
  const others = LISTS[kind]().filter(({ id }) => id !== ownId);
  const isTaken = others.some((one) => normLower(one.name) === name);
  return isTaken ? `${kind === 'account' ? 'An' : 'A'} ${kind} with this name already exists` : undefined;
}

/** A name as people say it: "Panadol 500 mg" is "Panadol 500mg", and "Lays" is "Lay's". */
const spoken = (name: string): string => wordsOfName(normLower(name)).join('');

/** Asks before an item or party gets the name of another: two may be called Ali, but mostly one was overlooked. */
export function secondOfName(kind: 'item' | 'party', typed: string, ownId?: number): string | undefined {
  const said = spoken(typed);
  const isSaid = (...names: string[]): boolean => names.some((name) => spoken(name) === said);
  const found =
    kind === 'item'
      ? [...getItemsByText(typed), ...ITEMS.filter((item) => isSaid(item.name, nameWithSize(item)))]
      : PARTIES.filter(({ name }) => isSaid(name));
  const known = found.find(({ id }) => id !== ownId);
  if (!known) return undefined;
  const [name, sign] =
    'phone' in known ? [known.name, normalizeLocalPhoneForOutput(known.phone)] : [nameWithSize(known), known.itemCode];
  return `${name}${sign && ` (${sign})`} is there already. Save again if this is another one`;
}
