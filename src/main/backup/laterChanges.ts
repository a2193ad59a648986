// A restore replaces the books of this computer. The cloud still holds what was changed after the backup, and so do the
// shop's other tills. Either the cloud follows the restored books, or they catch up with the cloud.
import Database from 'better-sqlite3';
import type { LaterChanges } from '#shared/backup/backups';
import type { ErpExecutor, SqlParams } from '#shared/db/executor';
import { linkedCloudBooks, type AttachedBooks } from '#shared/sync/cloudBooks';
import { hasSentAny } from '#shared/sync/onlyHere';
import { countPending } from '#shared/sync/push';
import { noteAfterRestore } from '#shared/sync/restored/comparison';
import { hasLaterChanges, haveSameKeys, keptStaff, undoLaterChanges } from '#shared/sync/restored/undo';
import { SYNCED, type SyncedTable } from '#shared/sync/sharing';
import { openConnection } from '../db/connection';
import { isEmptyShop } from './pack';

/** The paths of two databases. */
export interface Exchange {
  restored: string;
  replaced: string;
}

/**
 * What to suggest when the user has to say what becomes of later changes. Null when there are none, as far as this
 * computer knows.
 */
export const suggestForLaterChanges = (exchange: Exchange): Promise<LaterChanges | null> =>
  withBoth(exchange, false, async (exec, known) => {
    if (known === 'none') return null;
    // On a new computer, or one with damaged books, the owner wants all that the cloud has.
    if (known === 'unknown') return 'keep';
    if (await isMovedHere(exec, exchange)) return null;
    const usual = (await haveSameKeys(exec)) ? 'undo' : 'keep';
    return (await hasLaterChanges(exec)) ? usual : null;
  });

/** Prepares the restored books for their first sync. */
export const settleLaterChanges = ({ answer, ...exchange }: Exchange & { answer: LaterChanges }): Promise<void> =>
  withBoth(exchange, true, async (exec, known) => {
    const pullAll = noteAfterRestore({ kind: 'pullAll' });
    if (known === 'all' && !(await isMovedHere(exec, exchange))) {
      if (answer === 'undo') return undoLaterChanges(exec, { with: 'replaced', along: [pullAll] });
      assertAllSent(await pendingIn(exchange.replaced));
      return exec.writeTx([...(await keptStaff(exec)), pullAll]);
    }
    if (known === 'all' || answer === 'keep') return exec.writeTx([pullAll]);
    return exec.writeTx([
      known === 'none' ? pullAll : noteAfterRestore({ kind: 'compare', cloudBooks: await nameOfCloudBooks(exec) }),
    ]);
  });

/** A shop without records that has another account than the backup. There the restored books are simply new. */
const isMovedHere = async (exec: ErpExecutor, { replaced }: Exchange): Promise<boolean> =>
  (await linkedCloudBooks(exec)) !== (await linkedCloudBooks(exec, 'cloud')) && isEmptyShop(replaced);

async function pendingIn(path: string): Promise<number> {
  const db = new Database(path, { readonly: true });
  try {
    return await countPending(executorOf(db));
  } finally {
    db.close();
  }
}

/** What was never sent is neither in the backup nor in the cloud. */
function assertAllSent(pending: number): void {
  if (pending === 0) return;
  const changes = pending === 1 ? 'One change on this computer has' : `${pending} changes on this computer have`;
  throw new Error(
    `${changes} not been synced yet, so they can't be kept. Sync in Sync, Share & Backup, then restore the backup.`,
  );
}

/** Damaged books may still say it. */
const nameOfCloudBooks = (exec: ErpExecutor): Promise<string | null> =>
  linkedCloudBooks(exec, 'cloud').then(
    (name) => name ?? linkedCloudBooks(exec),
    () => linkedCloudBooks(exec),
  );

/**
 * What the replaced books tell of the cloud's: all that this till has heard of them, nothing because there are none, or
 * nothing although there are some. Then only the cloud itself can be asked.
 */
type Knowledge = 'all' | 'none' | 'unknown';

/** Opens the restored books with the replaced ones attached as `cloud`. What the work writes stays only with `saves`. */
async function withBoth<T>(
  { restored, replaced }: Exchange,
  saves: boolean,
  work: (exec: ErpExecutor, known: Knowledge) => Promise<T>,
): Promise<T> {
  const db = openConnection(restored);
  try {
    const exec = executorOf(db);
    const known = await knowledgeOf(db, exec, replaced);
    db.exec('BEGIN');
    const answer = await work(exec, known);
    db.exec(saves ? 'COMMIT' : 'ROLLBACK');
    // Only the database file is moved into its place, without its journal.
    db.pragma('wal_checkpoint(TRUNCATE)');
    return answer;
  } finally {
    db.close();
  }
}

async function knowledgeOf(db: Database.Database, exec: ErpExecutor, replaced: string): Promise<Knowledge> {
  const isRestoredShared = await isShared(exec, 'main');
  try {
    db.prepare('ATTACH ? AS cloud').run(replaced);
    const isWhole = db.pragma('cloud.quick_check', { simple: true }) === 'ok';
    if (isWhole && (await isShared(exec, 'cloud'))) return 'all';
  } catch (error) {
    if (!(error instanceof Database.SqliteError)) throw error;
  }
  return isRestoredShared ? 'unknown' : 'none';
}

const isShared = async (exec: ErpExecutor, books: AttachedBooks): Promise<boolean> =>
  (await linkedCloudBooks(exec, books)) !== null ||
  (await hasSentAny(exec, Object.keys(SYNCED) as SyncedTable[], books));

/** The host's own executor refuses all writes during a restore. */
const executorOf = (db: Database.Database): ErpExecutor => ({
  query: async <R extends object>(sql: string, params: SqlParams = []) =>
    db.prepare(sql).all(...params.map((value) => value ?? null)) as R[],
  writeTx: async (statements) =>
    db.transaction(() => {
      for (const { sql, params = [] } of statements) db.prepare(sql).run(...params.map((value) => value ?? null));
    })(),
});
