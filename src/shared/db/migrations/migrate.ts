import type { Migration } from './migrations';

/** A migration with the checksum of its text, by which a database tells whether the text has changed. */
export interface ChecksummedMigration extends Migration {
  checksum: string;
}

/** A database, as far as the runner needs it. */
export interface MigrationDatabase {
  query<R extends object>(sql: string): R[];
  /** Runs a text of any number of statements in one transaction. */
  runInTransaction(sql: string): void;
}

export interface AppliedMigration {
  name: string;
  checksum: string;
}

/** Returns a row only if the database has the table of applied migrations. */
export const FIND_APPLIED = "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = '_migrations'";
export const READ_APPLIED = 'SELECT name, checksum FROM _migrations ORDER BY id';

/** The migrations that haven't run yet. Throws if an applied one has changed. Unknown ones are a newer release's. */
export const pendingMigrations = (
  db: MigrationDatabase,
  migrations: readonly ChecksummedMigration[],
): ChecksummedMigration[] => pendingAfter(readApplied(db), migrations);

/** The same for a database whose applied migrations have already been read. */
export function pendingAfter(
  applied: readonly AppliedMigration[],
  migrations: readonly ChecksummedMigration[],
): ChecksummedMigration[] {
  const checksums = new Map(applied.map(({ name, checksum }) => [name, checksum]));
  const changed = migrations.find(({ name, checksum }) => checksums.has(name) && checksums.get(name) !== checksum);
  if (changed) {
    throw new Error(
      `Migration "${changed.name}" was modified after it was already applied to this database (checksum mismatch). ` +
        'Never edit an applied migration — add a new one instead.',
    );
  }
  return migrations.filter(({ name }) => !checksums.has(name));
}

/** Runs them in order, each in a transaction of its own. */
export function runMigrations(db: MigrationDatabase, pending: readonly ChecksummedMigration[]): void {
  for (const text of textsToRun(pending)) db.runInTransaction(text);
}

/** The SQL texts that bring a database up to date. Run each in a transaction before asking for the next. */
export function* textsToRun(pending: readonly ChecksummedMigration[]): Generator<string, void> {
  yield CREATE_MIGRATIONS_TABLE;
  for (const { name, checksum, sql } of pending) {
    const elapsed = `CAST((julianday('now') - 2440587.5) * 86400000 AS INTEGER) - ${Date.now()}`;
    yield `${sql}
;INSERT INTO _migrations (name, checksum, duration_ms) VALUES ('${name}', '${checksum}', max(0, ${elapsed}));`;
  }
}

/** The migration that ran last, which need not be the one with the greatest name. */
export const latestMigrationName = (db: MigrationDatabase): string | undefined => readApplied(db).at(-1)?.name;

const readApplied = (db: MigrationDatabase): AppliedMigration[] =>
  db.query(FIND_APPLIED).length === 0 ? [] : db.query<AppliedMigration>(READ_APPLIED);

const CREATE_MIGRATIONS_TABLE = `
  CREATE TABLE IF NOT EXISTS _migrations (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL UNIQUE,
    checksum TEXT NOT NULL,
    applied_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now')),
    duration_ms INTEGER NOT NULL
  );`;
