import { existsSync } from 'node:fs';
import type { Database, Statement } from 'better-sqlite3';
import type { SqlParams, SqlValue } from '#shared/db/executor';
import type { BooksExecutor } from '#shared/erp/books/executor';
import { assertWritable } from './database';
import { withOneCommit } from './oneCommit';

const KEPT_STATEMENTS = 500;

/** Runs statements on the connection that is open at the time, as the database may be closed and opened again. */
export function createExecutor(getDb: () => Database, checkWrite = assertWritable): BooksExecutor {
  const prepared = new WeakMap<Database, Map<string, Statement>>();

  function prepare(db: Database, sql: string): Statement {
    let statements = prepared.get(db);
    if (!statements || statements.size >= KEPT_STATEMENTS) prepared.set(db, (statements = new Map()));
    let statement = statements.get(sql);
    if (!statement) statements.set(sql, (statement = db.prepare(sql)));
    return statement;
  }

  const executor: BooksExecutor = {
    async query<R extends object>(sql: string, params?: SqlParams) {
      // SQLite doesn't know the types of a row's columns, so the caller names them.
      return prepare(getDb(), sql).all(...bind(params)) as R[];
    },
    async queryPacked(sql, params) {
      const statement = prepare(getDb(), sql).raw();
      try {
        return {
          columns: statement.columns().map(({ name }) => name),
          rows: statement.all(...bind(params)) as SqlValue[][],
        };
      } finally {
        statement.raw(false);
      }
    },
    async writeTx(statements) {
      checkWrite();
      const db = getDb();
      // Some systems let a program write to a deleted file for as long as it is open. Those sales would be lost.
      if (!db.memory && !existsSync(db.name))
        throw new Error(
          `The shop's database ${db.name} isn't there any more, so nothing was saved. Put its folder back, then start TAVO again.`,
        );
      db.transaction(() => {
        for (const { sql, params } of statements) prepare(db, sql).run(...bind(params));
      })();
    },
    execTemporary: async (sql) => void getDb().exec(sql),
    async compact() {
      getDb().exec('VACUUM');
      // The write-ahead log still holds the deleted rows, too.
      getDb().pragma('wal_checkpoint(TRUNCATE)');
    },
    inOneCommit: (work) => withOneCommit(getDb(), executor, work),
    connection: getDb,
  };
  return executor;
}

const bind = (params: SqlParams = []) => params.map((value) => value ?? null);
