import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { ensureHistory, write } from '#data/books';
import { connectionState } from '#device/connection';
import { notify, reasonOf } from '#kit';
import { getSession } from '#services/cloud/session';
import { setActiveSaleInProgress } from '#services/updates/activeSale';
import { whyNoValue } from './cellTexts';
import { rowsOf } from './columnMatching';
import type { FileTable, ImportExportDomain, Mapping, ResolvedRow, RowValues } from './domain';

export interface ImportResult {
  created: number;
  updated: number;
  skipped: number;
  /** The reasons for the rows that weren't imported, in the order of the rows. */
  errors: readonly string[];
}

/**
 * Imports rows one after another, each in a write of its own. So sales can be saved in between, and a row finds the
 * records that earlier rows created. The import goes on when its page is left, and never fails.
 */
export async function runImport(
  domain: ImportExportDomain,
  rows: FileTable['rows'],
  mapping: Mapping,
): Promise<ImportResult> {
  const counts = { create: 0, update: 0 };
  const errors: string[] = [];
  const importer = signedInUser();
  const listed = rowsOf(domain, { rows }, mapping);
  const misfits = domain.misfitsAmong?.(listed);
  // Nobody could tell which rows are in the books if the window closed now, and sales imported again are posted twice.
  setActiveSaleInProgress(true);
  for (const [index, values] of listed.entries()) {
    showProgress({ done: index, total: rows.length });
    try {
      if (signedInUser() !== importer) throw new Error('You signed out, which ended the import.');
      counts[await importRow(domain, values, misfits)]++;
    } catch (error) {
      errors.push(`Row ${index + 1}: ${reasonOf(error, 'failed')}`);
      // After a sign-out, or without the host, every further row would fail as well.
      if (signedInUser() === importer && connectionState() === 'connected') continue;
      if (index + 1 < rows.length)
        errors.push(
          `All rows from row ${index + 1} on were left out. Import them again from a file without the others.`,
        );
      break;
    }
  }
  setActiveSaleInProgress(false);
  showProgress(undefined);

  const { create: created, update: updated } = counts;
  const skipped = rows.length - created - updated;
  notify({
    title: `${domain.label}: ${created} created, ${updated} updated${skipped > 0 ? `, ${skipped} skipped` : ''}`,
    intent: skipped > 0 ? 'warning' : 'success',
  });
  return { created, updated, skipped, errors };
}

const signedInUser = () => getSession()?.user.id;

export type Misfits = ReadonlyMap<RowValues, string> | undefined;

/** What importing a row would do to the present books, or why it can't be imported. */
export function resolve(
  { dbColumns, resolveRow }: ImportExportDomain,
  values: RowValues,
  misfits: Misfits,
): ResolvedRow {
  const error = whyNoValue(values, dbColumns);
  if (error) return { error };
  const resolved = resolveRow(values);
  const misfit = misfits?.get(values);
  return misfit && !('error' in resolved) ? { error: misfit } : resolved;
}

async function importRow(
  domain: ImportExportDomain,
  values: RowValues,
  misfits: Misfits,
): Promise<'create' | 'update'> {
  // A new document's number follows from the history, which has to be loaded again after the host was restarted.
  await ensureHistory();
  const resolved = resolve(domain, values, misfits);
  if ('error' in resolved) throw new Error(resolved.error);
  await write(resolved.op);
  return resolved.action;
}

interface ImportProgress {
  done: number;
  total: number;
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
