import {
  type StoredDoc,
  isLedgerDoc,
  LEDGER_DOC_KEYS,
  NON_LEDGER_DOC_KEYS,
  type DocKey,
  type LedgerDocKey,
  type LedgerTxnRow,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { largestNumber, numberingOf } from '#shared/rules/numbering';
import { DEFAULTS } from '#shared/settings/defaults';
import { getSettings } from '../settings/settingsStore';
import { erpRepository } from './erpRepository';
import { NON_LEDGER_DOCS, REFERENCES, SAMPLE_TXNS, followLedger, getTxnBySource, getTxnsByRef } from './mirror';
import { sumOf } from './sums';

export const isLedgerDocKey = (key: string): key is LedgerDocKey => LEDGER_DOC_KEYS.some((one) => one === key);

/** What is open on all sale invoices. */
export const getUnpaidSales = (): number => unpaidSales().sum.value;
const unpaidSales = followLedger(() =>
  sumOf<LedgerTxnRow>(({ docKey, open = 0 }) => (docKey === 'sale-invoices' ? open : 0)),
);

/** The first ledger document with this reference: a sale, if there is one. */
export const getTxnByRef = (ref: string): LedgerTxnRow | undefined => getTxnsByRef(ref)[0];

/** Whether a document of a kind has just this number. */
export const isDocumentNumber = (docKey: DocKey, ref: string): boolean =>
  isLedgerDocKey(docKey)
    ? getTxnsByRef(ref).some((txn) => txn.docKey === docKey)
    : getNonLedgerDocs(docKey).some((doc) => doc.ref === ref);

/** The document as it is in the books now. An edit stores a ledger document as a new one, so there is none after that. */
export const storedNow = (doc: StoredDoc): StoredDoc | undefined =>
  isLedgerDoc(doc) ? getTxnBySource(doc.__src) : getNonLedgerDocs(doc.docKey).find(({ id }) => id === doc.id);

/** The names that the items of a document had when it was stored, one for each line. None if they can't be read. */
export const itemNamesOf = ({ __src }: StoredDoc): Promise<string[]> => erpRepository.itemNames(__src).catch(() => []);

export const getNonLedgerDocs = (docKey: NonLedgerDocKey): NonLedgerDocRow[] => NON_LEDGER_DOCS[docKey];

/**
 * The next free number for a document of a kind, in the shop's format. References are unique among all documents that
 * are stored together, so all of them count, whatever their kind. `list` may add some that are not stored yet.
 */
export function nextFormattedRef(docKey: DocKey, list: Iterable<{ ref?: string }>, fallbackPrefix: string): string {
  const numbering = numberingOf(getSettings(), docKey, fallbackPrefix);
  const { prefix } = numbering;
  const isStored = list === SAMPLE_TXNS || NON_LEDGER_DOC_KEYS.some((key) => list === NON_LEDGER_DOCS[key]);
  const largest = Math.max(
    REFERENCES[DOC_KINDS[docKey].table].largest(prefix),
    isStored ? 0 : largestNumber(prefix, list),
  );
  return refAfter(largest, numbering);
}

/** The next free number for what is stored among the sales, by what is there at this moment. It needs no history in the mirror. */
export async function nextSaleRef(docKey: DocKey): Promise<string> {
  const numbering = numberingOf(getSettings(), docKey, DEFAULTS.docNumberFormats[docKey]?.prefix);
  return refAfter(await erpRepository.largestSaleNumber(numbering.prefix), numbering);
}

const refAfter = (largest: number, { start, refOf }: ReturnType<typeof numberingOf>): string =>
  refOf(Math.max(largest + 1, start));
