import { useMemo, useState, type ReactElement } from 'react';
import { useItemSettings } from '#data/settings/itemSettings';
import { ActionDialog, ConfirmDialog, onFirstUse } from '#kit';
import type { ItemRow } from '#shared/records/items';
import type { Form, Question } from './masterData';
import { OWN_QUICK_ADDS } from './ownQuickAdds';

const ItemFormDialog = onFirstUse(async () => (await import('#forms/item/ItemFormDialog')).ItemFormDialog);

/** Opens the page's dialogs. It is the same object on every render, so a memo can depend on it. */
export interface ItemDialogs {
  addItem(kind: ItemRow['kind']): void;
  editItem(item: ItemRow): void;
  fillIn(form: Form): void;
  askToDelete(question: Question): void;
}

type Subject =
  | { kind: 'item'; editing?: ItemRow; defaultKind?: ItemRow['kind'] }
  | { kind: 'form'; form: Form }
  | { kind: 'delete'; question: Question };

interface Outcomes {
  onItemAdded: (item: ItemRow) => void;
  onDeleted: () => void;
}

/** The page's dialogs, of which one is open at a time. The page has to render `dialog`. */
export function useItemDialogs({ onItemAdded, onDeleted }: Outcomes): {
  open: ItemDialogs;
  dialog: ReactElement | undefined;
} {
  const settings = useItemSettings();
  // The subject is kept after closing, because the dialog shows it until it has faded out.
  const [{ subject, isOpen }, setDialog] = useState<{ subject?: Subject; isOpen: boolean }>({ isOpen: false });
  const open = useMemo((): ItemDialogs => {
    const show = (next: Subject): void => setDialog({ subject: next, isOpen: true });
    return {
      addItem: (defaultKind) => show({ kind: 'item', defaultKind }),
      editItem: (editing) => show({ kind: 'item', editing }),
      fillIn: (form) => show({ kind: 'form', form }),
      askToDelete: (question) => show({ kind: 'delete', question }),
    };
  }, []);
  const frame = { open: isOpen, onOpenChange: (next: boolean) => setDialog((now) => ({ ...now, isOpen: next })) };

  function dialogOf(shown: Subject): ReactElement {
    switch (shown.kind) {
      case 'item': {
        const { editing, defaultKind } = shown;
        const onSaved = editing ? undefined : onItemAdded;
        return (
          <ItemFormDialog {...frame} {...{ editing, defaultKind, settings, onSaved }} quickAdds={OWN_QUICK_ADDS} />
        );
      }
      case 'form':
        return <ActionDialog {...frame} {...shown.form} />;
      case 'delete': {
        const { remove, ...texts } = shown.question;
        const confirm = async (): Promise<boolean> => {
          const isGone = await remove();
          if (isGone) onDeleted();
          return isGone;
        };
        return <ConfirmDialog {...frame} {...texts} icon="trash" confirmLabel="Delete" onConfirm={confirm} />;
      }
    }
  }
  return { open, dialog: subject && dialogOf(subject) };
}
