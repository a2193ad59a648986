// Opening, printing, sharing and deleting a stored document, for every list that shows some.
export { removeStoredDocument } from './storedDocument';
export { useStoredDocuments, type DocumentActions } from './useStoredDocuments';
