import type { SqlParams, SqlValue } from '#shared/db/executor';
import {
  FIND_APPLIED,
  READ_APPLIED,
  pendingAfter,
  textsToRun,
  type AppliedMigration,
  type ChecksummedMigration,
} from '#shared/db/migrations/migrate';
import type { BooksExecutor } from '#shared/erp/books/executor';
import type { PhoneSqlite, PhoneSqliteConnection } from '../phonePlugins';
import { bindParams } from './bindParams';
import { failAsSqlite } from './sqliteError';
import { stripSqlComments } from './stripSqlComments';

const DB_NAME = 'tavo';
const DB_VERSION = 1;

/** Opens the phone's database. The app keeps connections over a reload, so an existing one is used again. */
export async function openConnection(plugin: PhoneSqlite): Promise<PhoneSqliteConnection> {
  const connection =
    (await plugin.findConnection({ database: DB_NAME, readonly: false })) ??
    (await plugin.createConnection({
      database: DB_NAME,
      version: DB_VERSION,
      mode: 'no-encryption',
      readonly: false,
    }));
  const reached: PhoneSqliteConnection = {
    open: () => connection.open().catch(failAsSqlite),
    query: (...query) => connection.query(...query).catch(failAsSqlite),
    execute: (...text) => connection.execute(...text).catch(failAsSqlite),
    executeSet: (...set) => connection.executeSet(...set).catch(failAsSqlite),
  };
  await reached.open();
  return reached;
}

export async function runMigrations(
  connection: PhoneSqliteConnection,
  migrations: readonly ChecksummedMigration[],
): Promise<void> {
  const read = async <R extends object>(sql: string) => ((await connection.query(sql, [])).values ?? []) as R[];
  const isNew = (await read(FIND_APPLIED)).length === 0;
  const pending = pendingAfter(isNew ? [] : await read<AppliedMigration>(READ_APPLIED), migrations);
  if (pending.length === 0) return;
  for (const text of textsToRun(pending)) await connection.execute(stripSqlComments(text), { transaction: true });
}

/** Runs the data layer's statements on the phone's database. Each write is one call of the plugin. */
export function createPhoneExecutor(connection: PhoneSqliteConnection): BooksExecutor {
  const executor: BooksExecutor = {
    async query<R extends object>(sql: string, params?: SqlParams) {
      const { values = [] } = await connection.query(sql, bindParams(params));
      // SQLite doesn't know the types of a row's columns, so the caller names them.
      return values as R[];
    },
    async queryPacked(sql, params) {
      const rows = await executor.query<Record<string, SqlValue>>(sql, params);
      const columns = Object.keys(rows[0] ?? {});
      return { columns, rows: rows.map((row) => columns.map((column) => row[column] ?? null)) };
    },
    async writeTx(statements) {
      const set = statements.map(({ sql, params }) => ({ statement: sql, values: bindParams(params) }));
      if (set.length > 0) await connection.executeSet(set, { transaction: true });
    },
    execTemporary: (sql) => connection.execute(sql, { transaction: false }),
    compact: () => connection.execute('VACUUM', { transaction: false }),
    // Commits on a phone are fast, so joining several writes into one would gain nothing.
    inOneCommit: (work) => work(executor),
    connection: () => connection,
  };
  return executor;
}
