import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { latestMigrationName, pendingMigrations, runMigrations } from '#shared/db/migrations/migrate';
import type { Log } from '../log';
import { openConnection } from './connection';
import { forMigrations, checksummedMigrations } from './migrate';
import { backupBeforeMigrations } from './preMigrationCopy';
import { explainRefusal, needsBackup } from './refusals';

let open: Database | undefined;
/** Why there is no open database, for whoever asks for it. */
let whyClosed = 'Database not initialized — call initDatabase() before getDb().';

export const databasePath = (dataFolder: string): string => join(dataFolder, 'tavo.db');

/** Opens the shop's database and migrates it, with a copy kept first. The error tells the shop what to do. */
export function initDatabase(dataFolder: string, log: Pick<Log, 'info' | 'warn'>): Database {
  const path = databasePath(dataFolder);
  try {
    mkdirSync(dataFolder, { recursive: true });
    const db = (open ??= openConnection(path));
    bringUpToDate(db, log);
    return db;
  } catch (error) {
    throw explainRefusal(error, path);
  }
}

const DAMAGED =
  "The shop's database is damaged and can't be opened. Restore the newest backup; until then nothing can be saved.";

/** Opens the database at the start. One that is damaged stays closed: the way to the backups is on the screens. */
export function startDatabase(dataFolder: string, log: Pick<Log, 'info' | 'warn' | 'error'>): void {
  try {
    initDatabase(dataFolder, log);
  } catch (error) {
    if (!needsBackup(error)) throw error;
    log.error({ err: error }, 'The database is damaged — only a backup can be restored');
    closeDatabase();
    whyClosed = DAMAGED;
  }
}

/** Runs the missing migrations; a copy of the file is kept first. */
export function bringUpToDate(db: Database, log: Pick<Log, 'info' | 'warn'>): void {
  const database = forMigrations(db);
  const pending = pendingMigrations(database, checksummedMigrations());
  if (pending.length === 0) return;
  backupBeforeMigrations(db, pending.length, log);
  runMigrations(database, pending);
}

/** The host's one connection. */
export function getDb(): Database {
  if (!open) throw new Error(whyClosed);
  return open;
}

export function closeDatabase(): void {
  open?.close();
  open = undefined;
}

let refusal: string | undefined;

/** From now on every write fails with this sentence; undefined lifts that. */
export function refuseWrites(reason: string | undefined): void {
  refusal = reason;
}

export function assertWritable(): void {
  if (refusal) throw new Error(refusal);
}

/** The migration that ran last, or undefined on a database without any. */
export function getLatestMigrationName(db = getDb()): string | undefined {
  return latestMigrationName(forMigrations(db));
}
