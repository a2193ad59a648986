import { existsSync } from 'node:fs';
import type { Database, Statement } from 'better-sqlite3';
import type { ErpExecutor, SqlParams, SqlValue } from '#shared/db/executor';
import type { PackedRows } from '#shared/erp/read/reading';

const KEPT_STATEMENTS = 500;

export interface HostExecutor extends ErpExecutor {
  /** As `query`, for rows that only pass through the host. */
  queryPacked(sql: string, params?: SqlParams): PackedRows;
}

/**
 * The data layer's way to the host's database. It asks for the open connection at every call, so it goes on working
 * when the database was closed and opened again.
 */
export function createExecutor(getDb: () => Database): HostExecutor {
  const prepared = new WeakMap<Database, Map<string, Statement>>();

  function prepare(db: Database, sql: string): Statement {
    let statements = prepared.get(db);
    if (!statements || statements.size >= KEPT_STATEMENTS) prepared.set(db, (statements = new Map()));
    let statement = statements.get(sql);
    if (!statement) statements.set(sql, (statement = db.prepare(sql)));
    return statement;
  }

  return {
    async query<R extends object>(sql: string, params?: SqlParams) {
      // What a row holds is the caller's to name; SQLite itself knows no types.
      return prepare(getDb(), sql).all(...bind(params)) as R[];
    },
    queryPacked(sql, params) {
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
  };
}

const bind = (params: SqlParams = []) => params.map((value) => value ?? null);
