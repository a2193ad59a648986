import type { Database } from 'better-sqlite3';
import type { ErpExecutor } from '#shared/db/executor';

/**
 * Runs work whose writes reach the disk together, because the wait for the disk takes far longer than a write. Each of
 * them still holds whole or not at all, and those before a failure stay.
 */
export async function withOneCommit<T>(
  db: Database,
  exec: ErpExecutor,
  work: (exec: ErpExecutor) => Promise<T>,
): Promise<T> {
  let isBegun = false;
  try {
    return await work({
      query: exec.query,
      async writeTx(statements) {
        // Inside it, the executor's transactions become savepoints.
        if (!isBegun) db.exec('BEGIN');
        isBegun = true;
        await exec.writeTx(statements);
      },
    });
  } finally {
    if (isBegun) commit(db);
  }
}

function commit(db: Database): void {
  // SQLite takes all back by itself when the disk is full or fails.
  if (!db.inTransaction) throw new Error('The disk refused what was to be saved. Free some space and try again.');
  try {
    db.exec('COMMIT');
  } finally {
    if (db.inTransaction) db.exec('ROLLBACK');
  }
}
