import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readFile, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import Database from 'better-sqlite3';
import { forMigrations, checksummedMigrations } from '#main/db/migrate';
import { runMigrations } from '#shared/db/migrations/migrate';
import { todayStr } from '#shared/rules/dates';
import { SYNCED } from '#shared/sync/sharing';
import { fillShop } from './fillShop';
import { tradeOf, type ShopSize } from './trade';

const FOLDER = fileURLToPath(new URL('../../.cache/shops', import.meta.url));
const GENERATOR = ['trade.ts', 'fillShop.ts', 'shopFile.ts'];

/** The path of a database file with a shop of this size. It is kept for the next run, so work on a copy. */
export async function shopFile(size: ShopSize): Promise<string> {
  const sizeName = `${size.neverSynced ? 'unsent-' : ''}${size.sales}-${size.items}-${size.parties}-`;
  const path = join(FOLDER, `${sizeName}${await fingerprint()}.db`);
  if (existsSync(path)) return path;

  await mkdir(FOLDER, { recursive: true });
  for (const outdated of await readdir(FOLDER)) if (outdated.startsWith(sizeName)) await rm(join(FOLDER, outdated));
  // The file gets its name when it is complete, so that a run that is stopped leaves no half shop behind.
  const unfinished = `${path}.unfinished`;
  const db = new Database(unfinished);
  db.pragma('synchronous = OFF');
  runMigrations(forMigrations(db), checksummedMigrations());
  await fillShop(db, tradeOf(size));
  if (!size.neverSynced) markSent(db);
  db.pragma('journal_mode = WAL');
  db.close();
  await rename(unfinished, path);
  return path;
}

/**
 * Replaces the books, but keeps the program's own notes. Without them it would take the books for those of another
 * service, and send everything again.
 */
export async function replaceBooks(databaseFile: string, by: string): Promise<void> {
  const empty = new Database(databaseFile);
  const notes = empty.prepare('SELECT key, value FROM app_kv').all();
  empty.close();
  await copyFile(by, databaseFile);
  const full = new Database(databaseFile);
  for (const note of notes) full.prepare('INSERT INTO app_kv (key, value) VALUES (:key, :value)').run(note);
  full.close();
}

/** Marks all rows as sent to the cloud, because sending the history would take far longer than the benchmarks. */
function markSent(db: Database.Database): void {
  for (const [table, { changedAt }] of Object.entries(SYNCED))
    db.exec(`UPDATE ${table} SET sync = 1${changedAt ? `, synced_last_updated = ${changedAt}` : ''}`);
  db.exec('UPDATE records SET told = version');
}

/**
 * Identifies a generated shop. It changes with the generator, the migrations and the day up to which the shop has
 * traded.
 */
async function fingerprint(): Promise<string> {
  const sources = await Promise.all(GENERATOR.map((file) => readFile(new URL(file, import.meta.url), 'utf8')));
  const parts = [sources, checksummedMigrations().map(({ checksum }) => checksum), todayStr()];
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 12);
}
