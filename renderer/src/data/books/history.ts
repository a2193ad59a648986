import { useEffect, useSyncExternalStore } from 'react';
import { messageOf } from '#basics/errors';
import { Listeners } from '#basics/listeners';
import { sleep } from '#basics/sleep';
import { historyOf } from '#shared/erp/read/historyLists';
import { totalBetween } from './days';
import { BANK_ACCOUNTS, LOAN_ACCOUNTS, applyHydration, txnsByKind } from './mirror';
import { readHistory } from './slices';
import { bump } from './versions';

/**
 * Whether the mirror holds the history: documents, entries, cheques and adjustments, and the balances and totals that
 * follow from them. Nothing may be computed from these unless it is `whole`. A window that only sells never asks for it.
 */
export type HistoryState =
  { kind: 'unasked' } | { kind: 'loading'; percent: number } | { kind: 'whole' } | { kind: 'failed'; reason: string };

let state: HistoryState = { kind: 'unasked' };
let load: Promise<void> = Promise.resolve();
const listeners = new Listeners();

export const historyState = (): HistoryState => state;
export const isHistoryLoaded = (): boolean => state.kind === 'whole';

/** For a view that can't show without the history. While one is on the screen, the load doesn't pause for keys and clicks. */
export function useHistory(): HistoryState {
  useEffect(() => {
    waitingViews++;
    return () => void waitingViews--;
  }, []);
  return useSyncExternalStore(listeners.add, historyState, historyState);
}

/** Loads the history, or joins the load that is under way. It never fails; the state tells how it ended. */
export function loadHistory(): Promise<void> {
  if (state.kind === 'loading') return load;
  set({ kind: 'loading', percent: 0 });
  globalThis.window?.addEventListener('keydown', noteInput, true);
  globalThis.window?.addEventListener('pointerdown', noteInput, true);
  return (load = readHistory(
    { kind: 'all' },
    (records) => {
      applyHydration(historyOf(records, { bankAccounts: BANK_ACCOUNTS, loanAccounts: LOAN_ACCOUNTS }));
      // Lists of documents, the search and the home page begin with these indexes, which take a moment in a large shop.
      txnsByKind('sale-invoices');
      totalBetween('sale-invoices', {});
      set({ kind: 'whole' });
      bump();
      for (const prepare of preparations) prepare();
    },
    showAndGiveWay,
  ).catch(failHistory));
}

const preparations: (() => void)[] = [];

/** Has something made of the history as the last step of its load, so that nobody waits for it later. */
export const prepareWithHistory = (prepare: () => void): void => void preparations.push(prepare);

export const failHistory = (error: unknown): void => set({ kind: 'failed', reason: messageOf(error) });

/** How long the load rests after a key or a click, when nobody waits for it: the cashier comes first. */
const REST_MS = 1500;
const LOOK_AGAIN_MS = 100;
let waitingViews = 0;
let lastInput = -Infinity;

const noteInput = (): void => void (lastInput = performance.now());

async function showAndGiveWay(share: number): Promise<void> {
  const percent = Math.floor(share * 100);
  if (state.kind === 'loading' && percent !== state.percent) set({ kind: 'loading', percent });
  while (waitingViews === 0 && performance.now() - lastInput < REST_MS) await sleep(LOOK_AGAIN_MS);
}

function set(next: HistoryState): void {
  state = next;
  listeners.tell();
}
