import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { ensureHistory, write } from '#data/books';
import { connectionState } from '#device/connection';
import { notify, reasonOf } from '#kit';
import { getSession } from '#services/cloud/session';
import { setActiveSaleInProgress } from '#services/updates/activeSale';
import type { ImportExportDomain, LeftOut } from './domain';
import type { ImportPlan, PlannedRecord } from './planImport';

export interface ImportResult {
  created: number;
  updated: number;
  skipped: number;
  /** The reasons for the rows that weren't imported, in the order of the rows. */
  errors: readonly string[];
}

/**
 * Imports records one after another, each in a write of its own. So sales can be saved in between. The import goes on when
 * its page is left, and never fails.
 */
export async function runImport(domain: ImportExportDomain, plan: ImportPlan): Promise<ImportResult> {
  const counts = { create: 0, update: 0, keep: 0 };
  const leftOut: LeftOut[] = [...plan.leftOut];
  const importer = signedInUser();
  const records = plan.records.filter(({ action }) => action !== 'keep');
  // Nobody could tell which rows are in the books if the window closed now.
  setActiveSaleInProgress(true);
  for (const [index, record] of records.entries()) {
    showProgress({ done: index, total: records.length, plan });
    try {
      if (signedInUser() !== importer) throw new Error('You signed out, which ended the import.');
      await importRecord(domain, record);
      counts[record.action]++;
    } catch (error) {
      leftOut.push(...record.rows.map(({ number }) => ({ row: number, why: reasonOf(error, 'failed') })));
      // After a sign-out, or without the host, every further row would fail as well.
      if (signedInUser() === importer && connectionState() === 'connected') continue;
      const others = records.slice(index + 1).flatMap(({ rows }) => rows);
      leftOut.push(...others.map(({ number }) => ({ row: number, why: 'the import ended before it' })));
      break;
    }
  }
  setActiveSaleInProgress(false);
  showProgress(undefined);

  const { create: created, update: updated } = counts;
  const skipped = new Set(leftOut.map(({ row }) => row)).size;
  notify({
    title: `${domain.label}: ${created} created, ${updated} updated${skipped > 0 ? `, ${skipped} skipped` : ''}`,
    intent: skipped > 0 ? 'warning' : 'success',
  });
  const errors = leftOut.sort((one, other) => one.row - other.row).map(({ row, why }) => `Row ${row}: ${why}`);
  return { created, updated, skipped, errors };
}

const signedInUser = () => getSession()?.user.id;

/** The books may have changed since the import was planned, so each record is looked at again. */
async function importRecord({ plan }: ImportExportDomain, { rows }: PlannedRecord): Promise<void> {
  // A new document's number follows from the history, which has to be loaded again after the host was restarted.
  await ensureHistory();
  // The till may sell what is in the list before its row is stored.
  const countedAt = Date.now();
  const { needs = [], write: op } = plan(rows);
  for (const needed of needs) await write(needed);
  const last = needs.length > 0 ? plan(rows).write : op;
  if (last) await write(last.kind === 'updateItem' ? { ...last, countedAt } : last);
}

interface ImportProgress {
  done: number;
  total: number;
  plan: ImportPlan;
}

/** Kept outside the page, which may be left and opened again while an import runs. */
let progress: ImportProgress | undefined;
let shownAt = 0;
const listeners = new Listeners();
const SHOW_EVERY_MS = 100;

function showProgress(next: ImportProgress | undefined): void {
  const now = performance.now();
  if (next && progress && now - shownAt < SHOW_EVERY_MS) return;
  [progress, shownAt] = [next, now];
  listeners.tell();
}

/** The progress of the running import; undefined when none runs. */
export const useImportProgress = (): ImportProgress | undefined => useSyncExternalStore(listeners.add, () => progress);
