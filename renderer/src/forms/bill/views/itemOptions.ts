import { fullName, shownCode, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import type { PickOption } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { isOfSeveral, itemsMatching } from '../lookups';

/** An item in a list to pick from. The option without an item opens the form for a new one. */
export interface ItemOption extends PickOption {
  item?: ItemRow;
}

const ADD_ITEM = '__add_item__';
const WHICH_ITEM = '__which_item__';

export const itemOption = (item: ItemRow): ItemOption => ({
  key: item.id,
  text: fullName(item),
  item,
  detail: shownCode(item) || undefined,
});

/** Asks for one of several items that a text means alike. Enter takes none of them. */
export const whichItem = (typed: string, items: readonly ItemRow[]): ItemOption[] =>
  isOfSeveral(typed, items)
    ? [{ key: WHICH_ITEM, text: `Which item is "${typed.trim()}"?`, isAction: true, isNotice: true }]
    : [];

/** The items that a row offers for a text, or all for a blank one. A purchase leaves out services. */
export function useItemOptions(isSale: boolean): (typed: string) => readonly ItemOption[] {
  const mayAddItems = usePermissions().can('items', 'add');
  return useFromBooks(
    () => {
      const add = mayAddItems ? [{ key: ADD_ITEM, text: '+ Add New Item', isAction: true }] : [];
      return (typed: string): readonly ItemOption[] => {
        const items = itemsMatching(typed).filter(({ kind }) => isSale || kind !== 'service');
        const found = items.map(itemOption);
        return typed.trim() ? [...whichItem(typed, items), ...found, ...add] : [...add, ...found];
      };
    },
    [mayAddItems, isSale],
    'items',
  );
}
