// The dialogs of the items page, for its `show`.
import { useFromBooks } from '#data/books';
import { ActionDialog, ConfirmDialog, onFirstUse, type DialogState, type DrawDialog } from '#kit';
import type { ItemRow } from '#shared/records/items';
import type { Form, Question } from './masterData';
import { OWN_QUICK_ADDS } from './ownQuickAdds';

const ItemFormDialog = onFirstUse(async () => (await import('#forms/item/ItemFormDialog')).ItemFormDialog);

interface ItemFormOptions {
  editing?: ItemRow;
  defaultKind?: ItemRow['kind'];
  onSaved?: (item: ItemRow) => void;
}

/**
 * The fixed props come after the options, so a caller can't override them. Without `editing`, the
 * form is for a new item.
 */
export const itemDialog =
  (options: ItemFormOptions): DrawDialog =>
  (frame) => <ItemFormDialog {...frame} {...options} isFull quickAdds={OWN_QUICK_ADDS} />;

/** The form follows the books while it is open. */
export const formDialog =
  (formNow: () => Form): DrawDialog =>
  (frame) => <FormFromBooks {...frame} formNow={formNow} />;

function FormFromBooks({ formNow, ...frame }: DialogState & { formNow: () => Form }) {
  // `formNow` has to stay the same function while the dialog is open. It does, because
  // `formDialog` captures it once, when the dialog is requested.
  const form = useFromBooks(formNow, [formNow], 'items', 'categories', 'brands', 'units');
  return <ActionDialog {...frame} {...form} />;
}

/**
 * `onDeleted` runs only when `remove` resolves to true. With false, the dialog gets that result
 * and the caller stays where it is.
 */
export function deletionDialog({ remove, ...texts }: Question, onDeleted: () => void): DrawDialog {
  const confirm = async (): Promise<boolean> => {
    const isGone = await remove();
    if (isGone) onDeleted();
    return isGone;
  };
  return (frame) => <ConfirmDialog {...frame} {...texts} icon="trash" onConfirm={confirm} />;
}
