/*
 * Keeps track of which dialog the page has open and renders it. The opening methods put a subject
 * into one shared target, and dialogOf turns that subject into an element. A new subject replaces
 * the one before it. Saving a new item and deleting a record are reported back through the two
 * outcome callbacks.
 */
import { useMemo, type ReactElement } from 'react';
import { useFromBooks } from '#data/books';
import { useItemSettings } from '#data/settings/itemSettings';
import { ActionDialog, ConfirmDialog, onFirstUse, useTarget, type DialogState } from '#kit';
import type { ItemRow } from '#shared/records/items';
import type { Form, Question } from './masterData';
import { OWN_QUICK_ADDS } from './ownQuickAdds';

/**
 * The form's module is imported inside the function, so it is not loaded together with the page.
 */
const ItemFormDialog = onFirstUse(async () => (await import('#forms/item/ItemFormDialog')).ItemFormDialog);

/** Opens the page's dialogs. It is the same object on every render, so a memo can depend on it. */
export interface ItemDialogs {
  addItem(kind: ItemRow['kind']): void;
  editItem(item: ItemRow): void;
  /** The form follows the books while it is open. */
  fillIn(form: () => Form): void;
  askToDelete(question: Question): void;
}

/**
 * The kind decides which dialog is drawn. A kind added here does not compile until dialogOf
 * returns an element for it.
 */
type Subject =
  | { kind: 'item'; editing?: ItemRow; defaultKind?: ItemRow['kind'] }
  | { kind: 'form'; form: () => Form }
  | { kind: 'delete'; question: Question };

interface Outcomes {
  onItemAdded: (item: ItemRow) => void;
  onDeleted: () => void;
}

/** The page's dialogs, of which one is open at a time. The page has to render `dialog`. */
export function useItemDialogs({ onItemAdded, onDeleted }: Outcomes) {
  const settings = useItemSettings();
  const { target, show, dialog: frame } = useTarget<Subject>();
  // Depends on show alone, so a change of settings or callbacks does not give the page a new
  // object.
  const open = useMemo(
    (): ItemDialogs => ({
      addItem: (defaultKind) => show({ kind: 'item', defaultKind }),
      editItem: (editing) => show({ kind: 'item', editing }),
      fillIn: (form) => show({ kind: 'form', form }),
      askToDelete: (question) => show({ kind: 'delete', question }),
    }),
    [show],
  );

  function dialogOf(shown: Subject): ReactElement {
    switch (shown.kind) {
      case 'item': {
        const { editing, defaultKind } = shown;
        // An edited item is not reported, so onItemAdded runs only for new ones.
        const onSaved = editing ? undefined : onItemAdded;
        return (
          <ItemFormDialog {...frame} {...{ editing, defaultKind, settings, onSaved }} quickAdds={OWN_QUICK_ADDS} />
        );
      }
      case 'form':
        return <FormFromBooks {...frame} formNow={shown.form} />;
      case 'delete': {
        // The remove function is taken out so that only the texts are spread into the dialog.
        const { remove, ...texts } = shown.question;
        const confirm = async (): Promise<boolean> => {
          const isGone = await remove();
          // Runs after the deletion has succeeded. A failed one leaves the page as it was.
          if (isGone) onDeleted();
          return isGone;
        };
        return <ConfirmDialog {...frame} {...texts} icon="trash" onConfirm={confirm} />;
      }
    }
  }
  return { open, dialog: target && dialogOf(target) };
}

/**
 * Calls formNow again whenever one of the named parts of the books changes. Form builders that
 * look their record up by id then show its present state, such as a new stock figure in the
 * adjustment dialog.
 */
function FormFromBooks({ formNow, ...frame }: DialogState & { formNow: () => Form }) {
  const form = useFromBooks(formNow, [formNow], 'items', 'categories', 'brands', 'units');
  return <ActionDialog {...frame} {...form} />;
}
