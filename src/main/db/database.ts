import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { latestMigrationName, pendingMigrations, runMigrations } from '#shared/db/migrations/migrate';
import type { Log } from '../log';
import { openConnection } from './connection';
import { forMigrations, sealedMigrations } from './migrate';
import { backupBeforeMigrations } from './preMigrationCopy';
import { explainRefusal } from './refusals';

let open: Database | undefined;

export const databasePath = (dataFolder: string): string => join(dataFolder, 'tavo.db');

/**
 * Opens the shop's database and brings it up to date; a copy of the file is kept first. What makes this impossible is
 * said in a sentence for the shop, and nothing that was stored is lost by it.
 */
export function initDatabase(dataFolder: string, log: Pick<Log, 'info' | 'warn'>): Database {
  const path = databasePath(dataFolder);
  try {
    mkdirSync(dataFolder, { recursive: true });
    const db = (open ??= openConnection(path));
    const port = forMigrations(db);
    const pending = pendingMigrations(port, sealedMigrations());
    if (pending.length > 0) {
      backupBeforeMigrations(db, pending.length, log);
      runMigrations(port, pending);
    }
    return db;
  } catch (error) {
    throw explainRefusal(error, path);
  }
}

/** The host's one connection. */
export function getDb(): Database {
  if (!open) throw new Error('Database not initialized — call initDatabase() before getDb().');
  return open;
}

export function closeDatabase(): void {
  open?.close();
  open = undefined;
}

/** The migration that ran last, or undefined on a database without any. */
export function getLatestMigrationName(db = getDb()): string | undefined {
  return latestMigrationName(forMigrations(db));
}
