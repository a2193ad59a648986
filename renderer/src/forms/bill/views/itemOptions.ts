import { ITEMS, useFromBooks } from '#data/books';
import type { PickOption } from '#kit';
import type { ItemRow } from '#shared/records/items';

/** An item in a list to pick from. The option without an item opens the form for a new one. */
export interface ItemOption extends PickOption {
  item?: ItemRow;
}

const ADD_ITEM = '__add_item__';

export const itemOption = (item: ItemRow): ItemOption => ({
  key: item.id,
  text: item.name,
  item,
  detail: item.barcode || item.itemCode || undefined,
});

/**
 * The items that a row offers: a purchase leaves out services. The list is made when a row first asks for it,
 * and again after the books have changed.
 */
export function useItemOptions(mayAddItems: boolean, isSale: boolean): () => readonly ItemOption[] {
  return useFromBooks(
    () => {
      let options: readonly ItemOption[] | undefined;
      const add = mayAddItems ? [{ key: ADD_ITEM, text: '+ Add New Item', isAction: true }] : [];
      const pickerItems = () => (isSale ? ITEMS : ITEMS.filter(({ kind }) => kind !== 'service'));
      return () => (options ??= [...add, ...pickerItems().map((item) => ({ key: item.id, text: item.name, item }))]);
    },
    [mayAddItems, isSale],
    'items',
  );
}
