import { useSyncExternalStore } from 'react';
import { UnansweredError } from '#bridge/client';
import { notify } from '#kit/toasts/notify';
import { applyDelta, noBooks } from '#shared/erp/books';
import type { ErpDelta } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { messageOf } from '#shared/errors';
import { erpRepository } from './erpRepository';
import { applyChanges, applyHydration, reconcileAll } from './mirror';
import { bump, subscribe } from './versions';

/** The revision of the books that the mirror holds. */
let revision = 0;
let ready = false;
let firstLoad: Promise<void> | undefined;

/** Loads the books, once for each page. It never fails: the user is told, and the page opens on what there is. */
export const ensureHydrated = (): Promise<void> => (firstLoad ??= load());

/** Whether the first load is over. */
export const isHydrated = (): boolean => ready;

export const useErpReady = (): boolean => useSyncExternalStore(subscribe, isHydrated, isHydrated);

/**
 * What else there is to do about a write that failed: nothing, nothing as it is in the books after all, or another
 * write in its place. The write is unanswered when the host ended while it had it.
 */
export type Mend = (isUnanswered: boolean) => boolean | ErpWriteOp;

/** Runs one business write. When it answers, the mirror shows the outcome; a failure was told to the user. */
export async function runWrite(op: ErpWriteOp, failMsg: string, mend: Mend = () => false): Promise<boolean> {
  try {
    await takeIn(await erpRepository.write(op));
    return true;
  } catch (error) {
    const isUnanswered = error instanceof UnansweredError;
    if (isUnanswered) await reload().catch(() => undefined);
    const mended = mend(isUnanswered);
    if (mended) return mended === true || runWrite(mended, failMsg, mend);
    tellFailure(failMsg, error);
    await reload().catch(() => undefined);
    return false;
  }
}

/** Empties the books and the mirror. Answers whether it did; a failure was told to the user. */
export async function resetAndRehydrate(): Promise<boolean> {
  try {
    await takeIn(await erpRepository.reset());
    return true;
  } catch (error) {
    tellFailure('Database error', error);
    bump();
    return false;
  }
}

async function load(): Promise<void> {
  try {
    layOver(await erpRepository.hydrate());
  } catch (error) {
    reconcileAll();
    tellFailure('Database error', error);
  }
  ready = true;
  bump();
  if (globalThis.api) erpRepository.onErpChanged((delta) => void takeIn(delta));
}

/**
 * Shows what was changed, or everything when the page missed an earlier change. What is stored stays so if that fails.
 */
async function takeIn(delta: ErpDelta): Promise<void> {
  if (layOver(delta)) bump();
  else await reload().catch(() => undefined);
}

async function reload(): Promise<void> {
  layOver(await erpRepository.hydrate(revision));
  bump();
}

/** Lays a change over the mirror. False when an earlier one is missing. */
function layOver(delta: ErpDelta): boolean {
  const { follows, changes } = delta;
  if (follows === null) {
    const books = applyDelta(noBooks(), delta);
    if (books) applyHydration(books.data);
  } else if (delta.revision <= revision) {
    return true;
  } else if (follows === revision) {
    applyChanges(changes);
  } else {
    return false;
  }
  revision = delta.revision;
  return true;
}

function tellFailure(title: string, error: unknown): void {
  notify({ title, body: messageOf(error), intent: 'error' });
}
