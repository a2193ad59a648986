import type { SqlParams } from '../executor';
import type { Migration } from './migrations';

/** A migration with the checksum of its text, which is how a database knows it again. */
export interface SealedMigration extends Migration {
  checksum: string;
}

/** What the runner needs of a database. */
export interface MigrationDatabase {
  /** Runs a text of any number of statements. */
  exec(sql: string): void;
  query<R extends object>(sql: string): R[];
  run(sql: string, params: SqlParams): void;
  /** Keeps all that `work` changes, or nothing if it fails. */
  transaction(work: () => void): void;
}

/**
 * The migrations that the database has not had yet. Fails, before anything is changed, when one that it has had reads
 * differently now. Names that only the database knows come from a newer release and do no harm.
 */
export function pendingMigrations(db: MigrationDatabase, migrations: readonly SealedMigration[]): SealedMigration[] {
  const applied = new Map(readApplied(db).map(({ name, checksum }) => [name, checksum]));
  const changed = migrations.find(({ name, checksum }) => applied.has(name) && applied.get(name) !== checksum);
  if (changed) {
    throw new Error(
      `Migration "${changed.name}" was modified after it was already applied to this database (checksum mismatch). ` +
        'Never edit an applied migration — add a new one instead.',
    );
  }
  return migrations.filter(({ name }) => !applied.has(name));
}

/** Applies them in order, each whole or not at all. */
export function runMigrations(db: MigrationDatabase, pending: readonly SealedMigration[]): void {
  ensureMigrationsTable(db);
  for (const { name, checksum, sql } of pending) {
    const start = Date.now();
    db.transaction(() => {
      db.exec(sql);
      db.run('INSERT INTO _migrations (name, checksum, duration_ms) VALUES (?, ?, ?)', [
        name,
        checksum,
        Date.now() - start,
      ]);
    });
  }
}

/** The migration that ran last, which need not be the one with the greatest name. */
export function latestMigrationName(db: MigrationDatabase): string | undefined {
  return readApplied(db).at(-1)?.name;
}

function readApplied(db: MigrationDatabase): { name: string; checksum: string }[] {
  const isNew = db.query("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = '_migrations'").length === 0;
  return isNew ? [] : db.query('SELECT name, checksum FROM _migrations ORDER BY id');
}

const ensureMigrationsTable = (db: MigrationDatabase): void =>
  db.exec(`
    CREATE TABLE IF NOT EXISTS _migrations (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      name TEXT NOT NULL UNIQUE,
      checksum TEXT NOT NULL,
      applied_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now')),
      duration_ms INTEGER NOT NULL
    )`);
