import { getNonLedgerDocs, getTxnBySource, removeLedgerTxnAction, removeNonLedgerDocAction } from '#data/books';
import { isLedgerDoc, type StoredDoc } from '#shared/records/documents';

/**
 * Whether the document is still in the books as it is here. An edit stores a sale or purchase as a new one, so the old
 * one is gone then too. Any other document stays in its place, and says something else.
 */
export function isStillStored(doc: StoredDoc): boolean {
  const now = isLedgerDoc(doc)
    ? getTxnBySource(doc.__src)
    : getNonLedgerDocs(doc.docKey).find(({ id }) => id === doc.id);
  return now !== undefined && now.__src.said === doc.__src.said;
}

/** Deletes a document, and undoes what it did to stock and money. If that fails, the user is told. */
export const removeStoredDocument = (doc: StoredDoc): Promise<boolean> =>
  isLedgerDoc(doc) ? removeLedgerTxnAction(doc.__src) : removeNonLedgerDocAction(doc.__src);
