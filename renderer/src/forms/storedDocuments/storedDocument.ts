import { getPartyName, isLedgerDocKey, removeLedgerTxnAction, removeNonLedgerDocAction } from '#data/books';
import type { LedgerTxnRow, NonLedgerDocRow } from '#shared/records/documents';

/** A document of any kind as the books hold it. Its `__src` names it for as long as it is stored. */
export type StoredDocument = LedgerTxnRow | NonLedgerDocRow;

export const isLedgerDocument = (doc: StoredDocument): doc is LedgerTxnRow => isLedgerDocKey(doc.docKey);

/** The party's name as it is now, or as it was stored with the document when the party is gone. */
export const partyNameOf = (doc: StoredDocument): string => getPartyName(doc.partyId) || doc.partyName || '';

/** Deletes a document with all that it moved. Answers whether it did; a refusal was told to the user. */
export const removeStoredDocument = (doc: StoredDocument): Promise<boolean> =>
  isLedgerDocument(doc) ? removeLedgerTxnAction(doc.__src) : removeNonLedgerDocAction(doc.__src);
