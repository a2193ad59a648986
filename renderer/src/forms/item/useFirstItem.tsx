import type { ReactElement } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { onFirstUse, useTarget, type FirstRecord } from '#kit';

const ItemFormDialog = onFirstUse(async () => (await import('./ItemFormDialog')).ItemFormDialog);

/**
 * For a page that has nothing to do in a shop without items: the button that adds the first one, and the form that it
 * opens. Keep the form in the page when the item is there, so that it can close.
 */
export function useFirstItem(): { first: FirstRecord | undefined; form: ReactElement | undefined } {
  const mayAdd = usePermissions().can('items', 'add');
  const { show, dialog } = useTarget();
  return {
    first: mayAdd ? { label: 'Add Item', onAdd: () => show() } : undefined,
    form: dialog.open ? <ItemFormDialog {...dialog} isFull /> : undefined,
  };
}
