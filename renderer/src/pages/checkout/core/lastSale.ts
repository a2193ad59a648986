import { findStoredSale } from '#data/books';
import type { LedgerTxnRow } from '#shared/records/documents';

const KEY = 'tavo.lastSale';

/** Notes the sale that was saved last on this computer. The note outlives the page. */
export function noteLastSale(ref: string): void {
  try {
    localStorage.setItem(KEY, ref);
  } catch {
    // No sale fails for a browser that refuses its storage.
  }
}

/** Undefined if there is none, or it has been deleted since. */
export async function findLastSale(): Promise<LedgerTxnRow | undefined> {
  const ref = globalThis.localStorage?.getItem(KEY);
  return ref ? findStoredSale(ref) : undefined;
}
