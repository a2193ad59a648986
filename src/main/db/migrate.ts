import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { MigrationDatabase, ChecksummedMigration } from '#shared/db/migrations/migrate';
import { loadMigrations } from '#shared/db/migrations/migrations';

export function checksummedMigrations(): ChecksummedMigration[] {
  return loadMigrations().map((migration) => ({ ...migration, checksum: checksum(migration.sql) }));
}

/** The checksum of a text. It is the same whether the lines end as on Windows or as on Linux. */
export function checksum(text: string): string {
  return createHash('sha256').update(text.replaceAll('\r\n', '\n')).digest('hex');
}

export function forMigrations(db: Database): MigrationDatabase {
  return {
    query: <R extends object>(sql: string) => db.prepare<[], R>(sql).all(),
    runInTransaction: (sql) => db.transaction(() => void db.exec(sql)).immediate(),
  };
}
