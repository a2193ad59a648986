import { useMemo, type ReactElement } from 'react';
import { usePermissions } from '#data/rights/usePermissions';
import { ConfirmDialog, TONES, notify, useDialog, type RowMenuItem } from '#kit';
import { PrintDialog, ShareDialog, documentToShare, type GenericDoc } from '#services/printing';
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

/** The actions of every list of stored documents on one of them. The list draws `dialog` somewhere, once. */
export function useStoredDocuments(): { actions: DocumentActions; dialog: ReactElement | undefined } {
  const rights = usePermissions();
  const { show, dialog } = useDialog();

  const actions = useMemo((): DocumentActions => {
    const edit = (docKey: DocKey, doc?: StoredDoc): void =>
      show((frame) => <TxnFormDialog {...frame} docKey={docKey} record={doc} />);
    const view = (doc: StoredDoc) => () => edit(doc.docKey, doc);
    const print = (printed: NonNullable<DocumentMenu['printed']>) => () =>
      void Promise.resolve(printed()).then((made) => show((frame) => <PrintDialog {...frame} doc={made} />));
    return {
      add: edit,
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
          if (shared) show((frame) => <ShareDialog {...frame} {...shared} />);
        };
        const askToDelete = (): void => {
          const { title, message } = menu.deleteQuestion;
          const question = { title, message: `${message}${reportThatStays(doc)}` };
          const remove = () => deleteAsAsked(doc, menu);
          show((frame) => <ConfirmDialog {...frame} {...question} icon="trash" onConfirm={remove} />);
        };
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

  return { actions, dialog };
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
