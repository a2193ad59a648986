import { closeSync, copyFileSync, fsyncSync, openSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { latestMigrationName } from '#shared/db/migrations/migrate';
import type { Log } from '../log';
import { forMigrations } from './migrate';

const PRE_MIGRATION_BACKUPS_TO_KEEP = 3;

/** Copies a database before it is migrated, unless it is new. Without a copy the migrations still run. */
export function backupBeforeMigrations(db: Database, pending: number, log: Pick<Log, 'info' | 'warn'>): void {
  try {
    const latest = latestMigrationName(forMigrations(db));
    if (!latest) return;
    const prefix = `${db.name}.pre-migration-`;
    const copy = `${prefix}${latest.replace(/\.sqm$/, '')}-${new Date().toISOString().replace(/[:.]/g, '-')}.bak`;
    copyDatabase(db, copy);
    log.info(`db: ${pending} pending migration(s) — backed up to ${copy}`);
    removeOldCopies(prefix);
  } catch (error) {
    log.warn({ err: error }, 'db: pre-migration backup failed — continuing with migrations');
  }
}

function copyDatabase(db: Database, to: string): void {
  // Only the main file is copied, so the write-ahead log has to be merged into it first.
  const [checkpoint] = db.pragma('wal_checkpoint(TRUNCATE)') as { busy: number }[];
  if (checkpoint?.busy) throw new Error('Another program is reading the database.');
  // The copy gets its final name once it is complete. What a killed process left behind is overwritten.
  const partial = `${db.name}.copy.partial`;
  try {
    copyFileSync(db.name, partial);
    flush(partial);
    renameSync(partial, to);
  } catch (error) {
    rmSync(partial, { force: true });
    throw error;
  }
}

function flush(path: string): void {
  const file = openSync(path, 'r+');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** Deletes the copies of the oldest schemas first, whatever their age. */
function removeOldCopies(prefix: string): void {
  const folder = dirname(prefix);
  const copies = readdirSync(folder).filter((name) => name.startsWith(basename(prefix)));
  for (const name of copies.sort().slice(0, -PRE_MIGRATION_BACKUPS_TO_KEEP)) rmSync(join(folder, name));
}
