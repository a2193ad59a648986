import { listedName, useFromBooks } from '#data/books';
import type { PickOption } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { itemsMatching } from '../lookups';

/** An item in a list to pick from. The option without an item opens the form for a new one. */
export interface ItemOption extends PickOption {
  item?: ItemRow;
}

const ADD_ITEM = '__add_item__';

export const itemOption = (item: ItemRow): ItemOption => ({
  key: item.id,
  text: listedName(item),
  item,
  detail: item.barcode || item.itemCode || undefined,
});

/** The items that a row offers for a text, or all for a blank one. A purchase leaves out services. */
export function useItemOptions(mayAddItems: boolean, isSale: boolean): (typed: string) => readonly ItemOption[] {
  return useFromBooks(
    () => {
      const add = mayAddItems ? [{ key: ADD_ITEM, text: '+ Add New Item', isAction: true }] : [];
      return (typed: string): readonly ItemOption[] => {
        const found = itemsMatching(typed)
          .filter(({ kind }) => isSale || kind !== 'service')
          .map((item) => ({ key: item.id, text: listedName(item), item }));
        return typed.trim() ? [...found, ...add] : [...add, ...found];
      };
    },
    [mayAddItems, isSale],
    'items',
  );
}
