import { existsSync } from 'node:fs';
import type { Database, Statement } from 'better-sqlite3';
import type { SqlParams, SqlValue } from '#shared/db/executor';
import type { BooksExecutor } from '#shared/erp/books/executor';
import { assertWritable } from './database';
import { withOneCommit } from './oneCommit';

const KEPT_STATEMENTS = 500;

/**
 * The data layer's way to the host's database. It asks for the open connection at every call, so it goes on working
 * when the database was closed and opened again.
 */
export function createExecutor(getDb: () => Database): BooksExecutor {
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
      // What a row holds is the caller's to name; SQLite itself knows no types.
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
      assertWritable();
      const db = getDb();
      // The system would let a deleted file be written as long as it is open.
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
      // The log beside the file has them, too.
      getDb().pragma('wal_checkpoint(TRUNCATE)');
    },
    inOneCommit: (work) => withOneCommit(getDb(), executor, work),
    connection: getDb,
  };
  return executor;
}

const bind = (params: SqlParams = []) => params.map((value) => value ?? null);
