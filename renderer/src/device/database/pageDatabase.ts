import type { Database, SqlJsStatic, Statement } from 'sql.js';
import { SerialQueue } from '#basics/serialQueue';
import type { ErpExecutor, SqlParams, SqlStatement, SqlValue } from '#shared/db/executor';
import { pendingMigrations, runMigrations, type ChecksummedMigration } from '#shared/db/migrations/migrate';
import type { BooksExecutor } from '#shared/erp/books/executor';
import { unpack, type PackedRows } from '#shared/erp/read/reading';
import { bindParams } from './bindParams';
import type { ImageStore } from './imageStore';
import { failAsSqlite } from './sqliteError';

const NOT_STORED =
  "This browser didn't store the change, so nothing was saved. Free some space on this device and try again.";
const UNREADABLE =
  "This browser doesn't open the shop's data. Allow this site to store data, free some space on this device, and load the page again.";

/**
 * A database in the page's memory. After each write its file image is saved to the browser's storage. If that fails,
 * the write fails too, and the database returns to the last saved image.
 */
export class PageDatabase implements BooksExecutor {
  private db: Database;
  private readonly writes = new SerialQueue();
  /** Whether there are writes that aren't saved yet. */
  private isAhead = false;

  private constructor(
    private readonly engine: SqlJsStatic,
    private readonly store: ImageStore,
    private stored: Uint8Array | null,
  ) {
    this.db = this.openStored();
  }

  /** Opens the saved database, or a new one if there is none, and runs the missing migrations. */
  static async open(
    engine: SqlJsStatic,
    store: ImageStore,
    migrations: readonly ChecksummedMigration[],
  ): Promise<PageDatabase> {
    const stored = await store.load().catch((cause: unknown) => {
      throw new Error(UNREADABLE, { cause });
    });
    const database = new PageDatabase(engine, store, stored);
    try {
      if (database.migrate(migrations) || !database.stored) await database.save();
      return database;
    } catch (error) {
      database.db.close();
      throw error;
    }
  }

  async query<R extends object>(sql: string, params?: SqlParams): Promise<R[]> {
    // SQLite doesn't know the types of a row's columns, so the caller names them.
    return unpack(this.read(sql, params)) as R[];
  }

  async queryPacked(sql: string, params?: SqlParams): Promise<PackedRows> {
    return this.read(sql, params);
  }

  writeTx(statements: readonly SqlStatement[]): Promise<void> {
    return this.writes.run(async () => {
      this.run(statements);
      await this.save();
    });
  }

  inOneCommit<T>(work: (exec: ErpExecutor) => Promise<T>): Promise<T> {
    const joined: ErpExecutor = {
      query: (sql, params) => this.query(sql, params),
      writeTx: async (statements) => this.run(statements),
    };
    return this.writes.run(() => work(joined).finally(() => (this.isAhead ? this.save() : undefined)));
  }

  async execTemporary(sql: string): Promise<void> {
    this.db.run(sql);
  }

  compact(): Promise<void> {
    return this.writes.run(async () => {
      this.db.run('VACUUM');
      await this.save();
    });
  }

  connection(): object {
    return this.db;
  }

  private openStored(): Database {
    const db = new this.engine.Database(this.stored);
    db.run('PRAGMA foreign_keys = ON');
    return db;
  }

  /** Returns whether any migration was missing. */
  private migrate(migrations: readonly ChecksummedMigration[]): boolean {
    const database = {
      query: <R extends object>(sql: string) => unpack(this.read(sql)) as R[],
      runInTransaction: (sql: string) => this.inTransaction(() => void this.db.run(sql)),
    };
    const pending = pendingMigrations(database, migrations);
    if (pending.length > 0) runMigrations(database, pending);
    return pending.length > 0;
  }

  private read(sql: string, params?: SqlParams): PackedRows {
    let statement: Statement | undefined;
    try {
      statement = this.db.prepare(sql);
      statement.bind(bindParams(params));
      const rows: SqlValue[][] = [];
      // No table has a BLOB column, so the values are all of these types.
      while (statement.step()) rows.push(statement.get() as SqlValue[]);
      return { columns: statement.getColumnNames(), rows };
    } catch (error) {
      return failAsSqlite(error);
    } finally {
      statement?.free();
    }
  }

  private run(statements: readonly SqlStatement[]): void {
    this.inTransaction(() => {
      for (const { sql, params } of statements) this.db.run(sql, bindParams(params));
    });
    this.isAhead = true;
  }

  private inTransaction(work: () => void): void {
    this.db.run('BEGIN');
    try {
      work();
      this.db.run('COMMIT');
    } catch (error) {
      try {
        this.db.run('ROLLBACK');
      } catch {
        // After some errors SQLite has already rolled back by itself.
      }
      failAsSqlite(error);
    }
  }

  private async save(): Promise<void> {
    this.isAhead = false;
    try {
      const image = this.db.export();
      await this.store.save(image);
      this.stored = image;
    } catch (cause) {
      this.db.close();
      this.db = this.openStored();
      throw new Error(NOT_STORED, { cause });
    }
  }
}
