import { LEDGER_DOC_KEYS } from '#shared/records/documents';
import { nameWithSize, type ItemRow } from '#shared/records/items';
import { txnsBetween } from './days';
import { itemNamesOf } from './documents';
import { listedName } from './items';
import { getItemById } from './mirror';
import { bump } from './versions';

/** The names of deleted items, by their former ids, as far as they were looked up. Empty if no document has one. */
const goneNames = new Map<number, string>();

/** Grows when names of deleted items were found. */
export const goneNamesVersion = (): number => goneNames.size;

/** The name of an item with its size, or that of a deleted one that was looked up. */
export const nameOfItem = (id: number): string => nameBy(nameWithSize, id);
/** The same as lists have it. */
export const listedNameOf = (id: number): string => nameBy(listedName, id);

function nameBy(nameOf: (item: ItemRow) => string, id: number): string {
  const item = getItemById(id);
  return item ? nameOf(item) : goneNames.get(id) || 'Deleted item';
}

/** Looks up what the deleted ones among these items were called, in documents that name them. Views hear of it. */
export async function lookUpGoneItems(ids: readonly number[]): Promise<void> {
  // A document from another till names no item that is gone, so the id 0 stands for several.
  const sought = new Set(ids.filter((id) => id && !getItemById(id) && !goneNames.has(id)));
  if (sought.size === 0) return;
  const found = new Map<number, string>();
  for (const txn of txnsBetween(LEDGER_DOC_KEYS, {})) {
    if (!txn.items.some(({ itemId }) => sought.has(itemId))) continue;
    const names = await itemNamesOf(txn);
    txn.items.forEach(({ itemId }, place) => {
      if (names[place] && sought.delete(itemId)) found.set(itemId, names[place]);
    });
    if (sought.size === 0) break;
  }
  for (const id of sought) found.set(id, '');
  for (const [id, name] of found) goneNames.set(id, name);
  bump();
}
