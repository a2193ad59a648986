import { useSyncExternalStore } from 'react';
import { messageOf } from '#basics/errors';
import { notify } from '#kit/toasts/notify';
import type { ErpDelta, MasterChanges } from '#shared/erp/delta';
import { noRecords } from '#shared/erp/history';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { withOpening } from '#shared/rules/balances';
import { bankTxnsNet } from './accounts';
import { erpRepository } from './erpRepository';
import { forgetExcerpts, tellExcerpts } from './excerpts';
import { failHistory, historyState, isHistoryLoaded, loadHistory } from './history';
import { changesToMirror } from './historyChanges';
import { applyChanges, applyMasterData, reconcileAll } from './mirror';
import { tellReads, voidReads } from './slices';
import { bump, subscribe } from './versions';

/** The revision of the books that the mirror holds; 0 before it holds any. */
let revision = 0;
let ready = false;
let firstLoad: Promise<void> | undefined;

/** Loads the master data, once for each page. If that fails, the user is told, and the page opens all the same. */
export const ensureHydrated = (): Promise<void> => (firstLoad ??= load());

/** Whether the first load is over. */
export const isHydrated = (): boolean => ready;

export const useErpReady = (): boolean => useSyncExternalStore(subscribe, isHydrated, isHydrated);

/** Loads the history too, or tries again if that failed. From then on the page keeps it. */
export async function ensureHistory(): Promise<void> {
  await ensureHydrated();
  try {
    // Documents make no sense without their parties, items and accounts.
    if (revision === 0) await readMissed();
  } catch (error) {
    return failHistory(error);
  }
  if (!isHistoryLoaded()) await loadHistory();
}

/** Runs one business write. When it answers, the mirror shows the outcome; a failure was told to the user. */
export const runWrite = (op: ErpWriteOp, failMsg: string): Promise<boolean> => tellingFailure(failMsg, () => write(op));

/**
 * Runs a write that takes its number from the history, or after which a page reads on in it. The history is whole when
 * `opOf` is called, and is waited for again if it had to be loaded anew meanwhile. Not for the checkout, which never waits.
 */
export const runWriteOnHistory = (opOf: () => ErpWriteOp, failMsg: string, draftId?: string): Promise<boolean> =>
  tellingFailure(failMsg, async () => {
    await ensureHistory();
    const history = historyState();
    if (history.kind === 'failed') throw new Error(history.reason);
    await write(opOf(), draftId);
    await ensureHistory();
  });

/** Runs one business write. It fails, with the reason, only when the host refused it or never answered. */
export async function write(op: ErpWriteOp, draftId?: string): Promise<void> {
  const delta = await erpRepository.write(op, draftId);
  // It is stored. A caller that heard of a failure would store the same again.
  await takeIn(delta).catch((error: unknown) => tellFailure('Database error', error));
}

/** Answers whether work on the books was done. If not, the user is told, and the mirror shows what is stored. */
export async function tellingFailure(title: string, work: () => Promise<void>): Promise<boolean> {
  try {
    await work();
    return true;
  } catch (error) {
    tellFailure(title, error);
    await catchUp();
    return false;
  }
}

/** Tells people what became of those of their writes that were under way when TAVO stopped. */
export async function tellOfInterruptedWrites(): Promise<void> {
  for (const { what, isStored } of await erpRepository.takeInterrupted()) tellWhetherStored(what, isStored);
}

/** It stays until it is dismissed. */
export const tellWhetherStored = (what: string, isStored: boolean): void =>
  notify({
    title: isStored ? 'Saved before TAVO stopped' : 'Not saved before TAVO stopped',
    body: isStored ? `${what} is in the books. Don't enter it again.` : `${what} is not in the books. Enter it again.`,
    intent: isStored ? 'warning' : 'error',
    until: new Promise(() => undefined),
  });

/** Whether a draft that is open again is in the books already. With `isOwn`, only if this person has stored it. */
export const isDraftStored = (draftId: string, isOwn?: boolean): Promise<boolean> =>
  erpRepository.isStored(draftId, isOwn);

/** Shows the books that the host has put in the place of the last ones, and waits until nothing of these is left. */
export async function showOtherBooks(): Promise<void> {
  if (revision === 0) return;
  await readMissed();
  if (historyState().kind === 'loading') await loadHistory();
  bump();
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
  erpRepository.onErpChanged((delta) => void takeIn(delta));
}

/** Shows what was changed, or starts afresh when the page missed an earlier change. */
async function takeIn(delta: ErpDelta): Promise<void> {
  if (layOver(delta)) return bump();
  await catchUp();
  // It may have been read before this change.
  if (revision < delta.revision) await catchUp();
}

/** Set while the page reads what it missed. */
let catchingUp: Promise<void> | undefined;

/**
 * What is stored stays so if this fails, and the next change makes the page try again. Changes that come meanwhile wait
 * for the same answer: during an import, one for each of them would keep the host from everything else.
 */
const catchUp = (): Promise<void> =>
  (catchingUp ??= readMissed()
    .catch(() => undefined)
    .finally(() => (catchingUp = undefined)));

async function readMissed(): Promise<void> {
  if (layOver(await erpRepository.hydrate(revision))) bump();
}

/** Lays a change over the mirror. False when an earlier one is missing. */
function layOver(delta: ErpDelta): boolean {
  // After a restart the host may both push the books and answer with them.
  if (delta.revision === revision) return true;
  if (delta.follows === null) startAfresh(delta);
  else if (delta.follows === revision) follow(delta);
  else return delta.revision < revision;
  // Set last, so that a change that failed halfway counts as missed.
  revision = delta.revision;
  return true;
}

/** An earlier history stays in the mirror until the new one is whole, so that an open page keeps what it shows. */
function startAfresh({ changes }: ErpDelta): void {
  voidReads();
  forgetExcerpts();
  applyMasterData(withOpenings(changes));
  if (historyState().kind !== 'unasked') void loadHistory();
}

function follow({ changes, history }: ErpDelta): void {
  if (history) {
    tellReads(history);
    if (isHistoryLoaded()) forgetExcerpts();
    else tellExcerpts(history);
  }
  // The entries first: the opening balances of their accounts follow from them.
  if (isHistoryLoaded()) applyChanges(changesToMirror(history ?? { keys: {}, records: noRecords() }, changes));
  applyChanges(withOpenings(changes));
}

/** Bank accounts with their opening balances, which aren't stored: they follow from the entries in the mirror. */
function withOpenings({ bankAccounts, ...others }: MasterChanges): MasterChanges {
  const put = bankAccounts?.put?.map((account) => withOpening(account, bankTxnsNet(account.id)));
  return { ...others, bankAccounts: { ...bankAccounts, put } };
}

function tellFailure(title: string, error: unknown): void {
  notify({ title, body: messageOf(error), intent: 'error' });
}
