import Database from 'better-sqlite3';
import type { ErpExecutor } from '#shared/db/executor';
import { runMigrations } from '#shared/db/migrations/migrate';
import { createExecutor } from './executor';
import { forMigrations, checksummedMigrations } from './migrate';

export interface TestDatabase {
  db: Database.Database;
  exec: ErpExecutor;
  close(): void;
}

let template: Buffer | undefined;

/** A new, empty shop in memory, for tests. The first one is migrated; the others are copies of it and take no time. */
export function openTestDatabase(): TestDatabase {
  const db = new Database((template ??= migrateTemplate()));
  db.pragma('foreign_keys = ON');
  return { db, exec: createExecutor(() => db), close: () => void db.close() };
}

function migrateTemplate(): Buffer {
  const db = new Database(':memory:');
  runMigrations(forMigrations(db), checksummedMigrations());
  const image = db.serialize();
  db.close();
  return image;
}
