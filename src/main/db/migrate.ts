import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { MigrationDatabase, SealedMigration } from '#shared/db/migrations/migrate';
import { loadMigrations } from '#shared/db/migrations/migrations';

export function sealedMigrations(): SealedMigration[] {
  return loadMigrations().map((migration) => ({ ...migration, checksum: checksum(migration.sql) }));
}

/** The same for a text with Windows line ends. */
export function checksum(text: string): string {
  return createHash('sha256').update(text.replaceAll('\r\n', '\n')).digest('hex');
}

export function forMigrations(db: Database): MigrationDatabase {
  return {
    query: <R extends object>(sql: string) => db.prepare<[], R>(sql).all(),
    runWhole: (sql) => db.transaction(() => void db.exec(sql)).immediate(),
  };
}
