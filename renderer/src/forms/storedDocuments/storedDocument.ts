import { removeLedgerTxnAction, removeNonLedgerDocAction, storedNow } from '#data/books';
import { isLedgerDoc, type StoredDoc } from '#shared/records/documents';

/** Whether the document is still in the books as it is here. An offer or order stays in its place when it is edited. */
export function isStillStored(doc: StoredDoc): boolean {
  const now = storedNow(doc);
  return now !== undefined && now.__src.said === doc.__src.said;
}

/** Deletes a document, and undoes what it did to stock and money. If that fails, the user is told. */
export const removeStoredDocument = (doc: StoredDoc): Promise<boolean> =>
  isLedgerDoc(doc) ? removeLedgerTxnAction(doc.__src) : removeNonLedgerDocAction(doc.__src);
