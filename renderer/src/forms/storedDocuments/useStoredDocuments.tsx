import { useMemo, type ReactElement } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { ConfirmDialog, TONES, notify, useTarget, type DialogState, type RowMenuItem } from '#kit';
import { PrintDialog, ShareDialog, documentToShare, type GenericDoc, type Shared } from '#services/printing';
import { isLedgerDoc, type DocKey, type StoredDoc } from '#shared/records/documents';
import { TxnFormDialog } from '../document';
import { reprintOf } from './reprint';
import { isStillStored, removeStoredDocument } from './storedDocument';

/** The parts of a document's row menu that differ from list to list. */
export interface DocumentMenu {
  /** Makes what "Print" prints, if that isn't the document itself. */
  printed?: () => GenericDoc | Promise<GenericDoc>;
  canShare?: boolean;
  /** The list's own entries, which stand before "Delete". */
  more?: readonly RowMenuItem[];
  deleteQuestion: { title: string; message: string };
  onDeleted?: () => void;
}

/** It stays the same object until the user's rights change, so a `ListTable` can be memoised with it. */
export interface DocumentActions {
  /** The entries of a document's row that the user has the right to. */
  menuOf(doc: StoredDoc, menu: DocumentMenu): RowMenuItem[];
  /** The entries for a row of a report, where documents can't be deleted or shared. */
  viewMenuOf(doc: StoredDoc): RowMenuItem[];
  /** Opens the editor on a new document. */
  add(docKey: DocKey): void;
}

type Subject =
  | { kind: 'edit'; docKey: DocKey; doc?: StoredDoc }
  | { kind: 'print'; printed: GenericDoc }
  | { kind: 'share'; shared: Shared }
  | { kind: 'delete'; doc: StoredDoc; menu: DocumentMenu };

/** The actions of every list of stored documents on one of them. The list draws `dialogs` somewhere, once. */
export function useStoredDocuments(): { actions: DocumentActions; dialogs: ReactElement } {
  const rights = usePermissions();
  const { target, show, dialog } = useTarget<Subject>();

  const actions = useMemo((): DocumentActions => {
    const view = (doc: StoredDoc) => () => show({ kind: 'edit', docKey: doc.docKey, doc });
    const print = (printed: NonNullable<DocumentMenu['printed']>) => () =>
      void Promise.resolve(printed()).then((made) => show({ kind: 'print', printed: made }));
    return {
      add: (docKey) => show({ kind: 'edit', docKey }),
      viewMenuOf: (doc) =>
        rights.canForNavKey(doc.docKey)
          ? [
              { label: 'View', onClick: view(doc) },
              { label: 'Print', onClick: print(() => reprintOf(doc)) },
            ]
          : [],
      menuOf(doc, menu) {
        // A party's balance comes from all of its documents, so that its statement also lists those of other modules.
        if (!rights.canForNavKey(doc.docKey)) return [];
        const { printed = () => reprintOf(doc), canShare = false, more = [] } = menu;
        const share = async (): Promise<void> => {
          const shared = await documentToShare(await printed());
          if (shared) show({ kind: 'share', shared });
        };
        const askToDelete = () => show({ kind: 'delete', doc, menu });
        return [
          { label: 'View / Edit', onClick: view(doc) },
          { label: 'Print', onClick: print(printed) },
          ...(canShare ? [{ label: 'Share', onClick: () => void share() }] : []),
          ...more,
          ...(rights.canForNavKey(doc.docKey, 'delete')
            ? [{ label: 'Delete', color: TONES.red, onClick: askToDelete }]
            : []),
        ];
      },
    };
  }, [rights, show]);

  return { actions, dialogs: <>{target && dialogOf(target, dialog)}</> };
}

function dialogOf(subject: Subject, frame: DialogState): ReactElement {
  switch (subject.kind) {
    case 'edit':
      return <TxnFormDialog {...frame} docKey={subject.docKey} record={subject.doc} />;
    case 'print':
      return <PrintDialog {...frame} doc={subject.printed} />;
    case 'share':
      return <ShareDialog {...frame} {...subject.shared} />;
    case 'delete': {
      const { doc, menu } = subject;
      const remove = () => deleteAsAsked(doc, menu);
      const { title, message } = menu.deleteQuestion;
      const question = { title, message: `${message}${reportThatStays(doc)}` };
      return <ConfirmDialog {...frame} {...question} icon="trash" onConfirm={remove} />;
    }
  }
}

const reportThatStays = (doc: StoredDoc): string =>
  isLedgerDoc(doc) && doc.taxAuthorityInvoiceNo
    ? ` The tax authority keeps it as ${doc.taxAuthorityInvoiceNo}, because deletions aren't reported.`
    : '';

/** Answers whether the question can close. Another window may have edited or deleted the document meanwhile. */
async function deleteAsAsked(doc: StoredDoc, { onDeleted }: DocumentMenu): Promise<boolean> {
  if (!isStillStored(doc)) {
    const body = `${doc.ref} has been changed or deleted in the meantime. Look at the list again.`;
    notify({ title: 'Nothing was deleted', body, intent: 'warning' });
    return true;
  }
  const isGone = await removeStoredDocument(doc);
  if (isGone) onDeleted?.();
  return isGone;
}
