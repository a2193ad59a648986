import {
  getNonLedgerDocs,
  getPartyName,
  getTxnBySource,
  removeLedgerTxnAction,
  removeNonLedgerDocAction,
} from '#data/books';
import { isLedgerDoc, type StoredDoc } from '#shared/records/documents';

/** The party's name as it is now, or as it was stored with the document when the party is gone. */
export const partyNameOf = (doc: StoredDoc): string => getPartyName(doc.partyId) || doc.partyName || '';

/** No longer once it was deleted, or was stored anew by an edit. */
export const isStillStored = (doc: StoredDoc): boolean =>
  isLedgerDoc(doc) ? !!getTxnBySource(doc.__src) : getNonLedgerDocs(doc.docKey).some(({ id }) => id === doc.id);

/** Deletes a document with all that it moved. Answers whether it did; a refusal was told to the user. */
export const removeStoredDocument = (doc: StoredDoc): Promise<boolean> =>
  isLedgerDoc(doc) ? removeLedgerTxnAction(doc.__src) : removeNonLedgerDocAction(doc.__src);
