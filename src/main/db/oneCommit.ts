import type { Database } from 'better-sqlite3';
import type { ErpExecutor } from '#shared/db/executor';

/** Runs work whose writes share one commit, as that takes far longer than a write. A failed one undoes no other. */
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
        // With a transaction open, the executor's own transactions become savepoints in it.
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
  // When the disk is full or fails, SQLite rolls the whole transaction back by itself.
  if (!db.inTransaction) throw new Error('The disk refused what was to be saved. Free some space and try again.');
  try {
    db.exec('COMMIT');
  } finally {
    if (db.inTransaction) db.exec('ROLLBACK');
  }
}
