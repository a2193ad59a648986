// What the first cycle after a restore does before anything else. A note in the restored books asks for it, which comes
// into its place with them, so neither a kill nor a day without a network can skip it.
import { ApiError } from '../../apiError';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { linkToCloudBooks, type AttachedBooks } from '../cloudBooks';
import { runPull } from '../pull';
import { CycleEnded, type SyncRun } from '../run';
import { undoLaterChanges } from './undo';

const KEY = 'sync.restored';

type AfterRestore =
  /** The cursors that came with the backup, or stayed from before it, say nothing of these books. */
  | { kind: 'pullAll' }
  /** The same, and the books don't know yet what has changed since the backup. */
  | { kind: 'catchUp' }
  /**
   * The same, and the cloud has to follow these books. At the restore nobody knew what it holds. The answer of the user
   * was about the books of that name at the service, and about no others.
   */
  | { kind: 'compare'; cloudBooks: string | null };

export const noteAfterRestore = (due: AfterRestore): SqlStatement => ({
  sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)',
  params: [KEY, JSON.stringify(due)],
});

export const FORGET_RESTORE: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [KEY] };

async function dueAfterRestore(exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<AfterRestore | undefined> {
  const [note] = await exec.query<{ value: string }>(`SELECT value FROM ${books}.app_kv WHERE key = ?`, [KEY]);
  return note && (JSON.parse(note.value) as AfterRestore);
}

/** Until then the books hold changes that no row is marked with. */
export const isComparisonDue = async (exec: ErpExecutor): Promise<boolean> =>
  (await dueAfterRestore(exec))?.kind === 'compare';

/** Until the first cycle after a restore, the books may not tell what the cloud holds. */
export async function isBehindCloud(exec: ErpExecutor, books: AttachedBooks): Promise<boolean> {
  const due = await dueAfterRestore(exec, books);
  return due !== undefined && due.kind !== 'pullAll';
}

/** A second set of books, in which a pull can store what the cloud has. */
export interface BooksBeside {
  exec: ErpExecutor;
  /** Runs work on the shop's own books in one turn, with these attached as `cloud`, and removes these. */
  compare(work: (exec: ErpExecutor) => Promise<void>): Promise<void>;
  remove(): Promise<void>;
}

interface Device {
  clearCursors(): Promise<void>;
  openBooksBeside?(): Promise<BooksBeside>;
}

/**
 * Answers whether this is the first cycle after a restore. Fails when the cloud can't be asked. Then nothing else may be
 * synced, and the next cycle begins with this again.
 */
export async function beginAfterRestore(run: SyncRun, cloudBooks: string | null, device: Device): Promise<boolean> {
  const due = await run.inTurn(dueAfterRestore);
  if (!due) return false;
  await device.clearCursors();
  if (due.kind === 'compare' && due.cloudBooks === cloudBooks && device.openBooksBeside) {
    const beside = await device.openBooksBeside();
    try {
      await linkToCloudBooks(beside.exec, cloudBooks, async () => undefined);
      const unlisted = await pullInto(beside.exec, run);
      await beside.compare((exec) => undoLaterChanges(exec, { with: 'pulled', unlisted, along: [FORGET_RESTORE] }));
    } finally {
      await beside.remove();
    }
  } else if (due.kind === 'compare') await run.inTurn((exec) => exec.writeTx([FORGET_RESTORE]));
  return true;
}

/** Pulls all that the cloud has into empty books, and answers which tables it can't list. */
async function pullInto(exec: ErpExecutor, run: SyncRun): Promise<ReadonlySet<TableName>> {
  const cursors = new Map<string, string | null>();
  const unlisted = new Set<TableName>();
  const aside: SyncRun = {
    ...run,
    inTurn: (work) => work(exec),
    getCursor: (entity) => cursors.get(entity) ?? null,
    setCursor: async (entity, value) => void cursors.set(entity, value),
    unlisted,
    failed(step, error) {
      if (error instanceof CycleEnded || error instanceof ApiError) throw error;
      run.log.warn(`sync: the comparison after the restore passes over ${step}: ${String(error)}`);
    },
  };
  // A row can be listed before the one that it names. It comes with the second pass.
  for (let pass = 0; pass < 2; pass++) await runPull(aside);
  return unlisted;
}
