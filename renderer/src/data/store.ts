import { useSyncExternalStore } from 'react';
import type { ErpDomain, ErpSnapshot } from '../../../src/shared/erp/snapshot';
import type { ErpWriteOp } from '../../../src/shared/erp/writeOp';
import { erpRepository } from './erpRepository';
import { applyHydration, reconcileAll } from './mirror';

export const MIGRATED_DOMAINS = [
  'parties',
  'items',
  'categories',
  'units',
  'unitConversions',
  'brands',
  'ledger',
  'expenseCategories',
  'expenseTxns',
  'bankAccounts',
  'bankTxns',
  'cashTxns',
  'loanAccounts',
  'loanTxns',
  'cheques',
  'nonLedgerDocs',
  'fiscalYearClose',
  'adjustments',
] as const satisfies readonly ErpDomain[];

let version = 0;
let ready = false;
let firstLoad: Promise<void> | undefined;
const listeners = new Set<() => void>();

/** Loads the books, once for each page. It never fails: the user is told, and the page opens on what there is. */
export const ensureHydrated = (): Promise<void> => (firstLoad ??= load());

/** Whether the first load is over. */
export const isHydrated = (): boolean => ready;

export function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Tells every view that the mirror changed. */
export function bump(): void {
  version++;
  for (const listener of [...listeners]) listener();
}

/** Grows with every change of the mirror. A view that reads it is drawn again and reads the mirror afresh. */
export const useErpVersion = (): number => useSyncExternalStore(subscribe, () => version, () => version);
export const useErpReady = (): boolean => useSyncExternalStore(subscribe, isHydrated, isHydrated);

/** The parts of a snapshot that the mirror holds. */
export const migratedOnly = (snapshot: ErpSnapshot): ErpSnapshot =>
  Object.fromEntries(MIGRATED_DOMAINS.filter((domain) => snapshot[domain] !== undefined).map((domain) => [domain, snapshot[domain]]));

/** Runs one business write. When it answers, the mirror shows the outcome; a failure was told to the user. */
export async function runWrite(op: ErpWriteOp, failMsg: string): Promise<boolean> {
  try {
    adopt(await erpRepository.write(op));
    return true;
  } catch (error) {
    await tellFailure(failMsg, error);
    await erpRepository.hydrate().then(adopt, () => undefined);
    return false;
  }
}

/** Empties the books and the mirror. Answers whether it did; a failure was told to the user. */
export async function resetAndRehydrate(): Promise<boolean> {
  try {
    applyHydration(migratedOnly(await erpRepository.reset()));
    return true;
  } catch (error) {
    await tellFailure('Database error', error);
    return false;
  } finally {
    bump();
  }
}

async function load(): Promise<void> {
  try {
    applyHydration(migratedOnly(await erpRepository.hydrate()));
  } catch (error) {
    reconcileAll();
    await tellFailure('Database error', error);
  }
  ready = true;
  bump();
  if (globalThis.api) erpRepository.onErpChanged(adopt);
}

function adopt(snapshot: ErpSnapshot): void {
  applyHydration(migratedOnly(snapshot));
  bump();
}

async function tellFailure(title: string, error: unknown): Promise<void> {
  // Toasts bring all widgets with them, and the books must also run where there is no screen.
  const { notify } = await import('../kit/toasts');
  notify({ title, body: error instanceof Error ? error.message : String(error), intent: 'error' });
}
