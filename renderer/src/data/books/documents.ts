import {
  type StoredDoc,
  LEDGER_DOC_KEYS,
  NON_LEDGER_DOC_KEYS,
  type DocKey,
  type LedgerDocKey,
  type LedgerTxnRow,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { formatReference, largestNumber } from '#shared/rules/numbering';
import { getSettings } from '../settings/settingsStore';
import { erpRepository } from './erpRepository';
import { NON_LEDGER_DOCS, REFERENCES, SAMPLE_TXNS, followLedger, getTxnsByRef } from './mirror';
import { sumOf } from './sums';

export const isLedgerDocKey = (key: string): key is LedgerDocKey => LEDGER_DOC_KEYS.some((one) => one === key);

/** What is open on all sale invoices. */
export const getUnpaidSales = (): number => unpaidSales().sum.value;
const unpaidSales = followLedger(() =>
  sumOf<LedgerTxnRow>(({ docKey, open = 0 }) => (docKey === 'sale-invoices' ? open : 0)),
);

/** The first ledger document with this reference: a sale, if there is one. */
export const getTxnByRef = (ref: string): LedgerTxnRow | undefined => getTxnsByRef(ref)[0];

/** The names that the items of a document had when it was stored, one for each line. None if they can't be read. */
export const itemNamesOf = ({ __src }: StoredDoc): Promise<string[]> => erpRepository.itemNames(__src).catch(() => []);

export const getNonLedgerDocs = (docKey: NonLedgerDocKey): NonLedgerDocRow[] => (NON_LEDGER_DOCS[docKey] ??= []);

/**
 * The next free number for a document of a kind, in the shop's format. References are unique among all documents that
 * are stored together, so all of them count, whatever their kind. `list` may add some that are not stored yet.
 */
export function nextFormattedRef(docKey: DocKey, list: Iterable<{ ref?: string }>, fallbackPrefix: string): string {
  const { prefix, after } = numberingOf(docKey, fallbackPrefix);
  const isStored = list === SAMPLE_TXNS || NON_LEDGER_DOC_KEYS.some((key) => list === NON_LEDGER_DOCS[key]);
  const largest = Math.max(
    REFERENCES[DOC_KINDS[docKey].table].largest(prefix),
    isStored ? 0 : largestNumber(prefix, list),
  );
  return after(largest);
}

/** The next free number for a sale invoice, by what is stored at this moment. It needs no history in the mirror. */
export async function nextSaleRef(): Promise<string> {
  const { prefix, after } = numberingOf('sale-invoices', 'INV');
  return after(await erpRepository.largestSaleNumber(prefix));
}

function numberingOf(docKey: DocKey, fallbackPrefix: string) {
  const { docNumberFormats, sync } = getSettings();
  const format = docNumberFormats[docKey];
  const { series } = sync;
  const typed = format?.prefix || fallbackPrefix;
  return {
    prefix: series ? `${typed}-${series}` : typed,
    after: (largest: number): string =>
      formatReference(typed, Math.max(largest + 1, format?.startNumber || 1), format?.digits || 1, series),
  };
}
