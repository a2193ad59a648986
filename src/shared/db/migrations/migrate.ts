import type { Migration } from './migrations';

/** A migration with the checksum of its text, which is how a database knows it again. */
export interface SealedMigration extends Migration {
  checksum: string;
}

/** What the runner needs of a database. */
export interface MigrationDatabase {
  query<R extends object>(sql: string): R[];
  /** Runs a text of any number of statements. Keeps all that they change, or nothing if one fails. */
  runWhole(sql: string): void;
}

export interface AppliedMigration {
  name: string;
  checksum: string;
}

/** Answers a row exactly for a database that has a table of its migrations. */
export const FIND_APPLIED = "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = '_migrations'";
export const READ_APPLIED = 'SELECT name, checksum FROM _migrations ORDER BY id';

/**
 * The migrations that the database has not had yet. Fails, before anything is changed, when one that it has had reads
 * differently now. Names that only the database knows come from a newer release and do no harm.
 */
export const pendingMigrations = (db: MigrationDatabase, migrations: readonly SealedMigration[]): SealedMigration[] =>
  pendingAfter(readApplied(db), migrations);

/** The same for a database whose applied migrations were read already. */
export function pendingAfter(
  applied: readonly AppliedMigration[],
  migrations: readonly SealedMigration[],
): SealedMigration[] {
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

/** Applies them in order, each whole or not at all. */
export function runMigrations(db: MigrationDatabase, pending: readonly SealedMigration[]): void {
  for (const text of textsToRun(pending)) db.runWhole(text);
}

/**
 * The texts that bring a database up to date. Each is to be run whole or not at all, and asked for only then: it notes
 * with a migration how long that took, and that it was applied.
 */
export function* textsToRun(pending: readonly SealedMigration[]): Generator<string, void> {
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
