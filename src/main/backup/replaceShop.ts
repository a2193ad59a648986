// A prepared shop takes the place of the one that is there. From the moment its folder has its final name this goes
// through, whatever ends the program meanwhile: the next start does the rest.
import { existsSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { moveIntoPlace, syncFolder } from '#platform/files';
import { openConnection } from '../db/connection';
import { databasePath } from '../db/database';

/** Where a backup is laid out. What a killed restore left there is removed by the next start. */
export const preparationFolder = (dataFolder: string): string => join(dataFolder, 'restoring');
const preparedFolder = (dataFolder: string): string => join(dataFolder, 'restored');

/** The step after which there is no way back. When it fails, nothing has changed. */
export async function decideForPrepared(dataFolder: string): Promise<void> {
  const folder = preparationFolder(dataFolder);
  await syncFolder(folder);
  try {
    await moveIntoPlace(folder, preparedFolder(dataFolder));
  } catch (error) {
    await rm(preparedFolder(dataFolder), { recursive: true, force: true });
    throw error;
  }
}

/** Goes on where an earlier run stopped. No database may be open. */
export async function putPreparedInPlace(dataFolder: string): Promise<void> {
  await rm(preparationFolder(dataFolder), { recursive: true, force: true });
  const prepared = preparedFolder(dataFolder);
  if (!existsSync(prepared)) return;
  const database = databasePath(dataFolder);
  const moved = await readdir(prepared);
  for (const name of moved.filter((one) => join(dataFolder, one) !== database)) {
    await rm(join(dataFolder, name), { recursive: true, force: true });
    await moveIntoPlace(join(prepared, name), join(dataFolder, name));
  }
  // It comes last: as long as it waits here, the journal beside the old one is the old one's, and must not be laid over
  // the new one.
  if (existsSync(databasePath(prepared))) {
    for (const end of ['-wal', '-shm', '-journal']) await rm(database + end, { force: true });
    await syncFolder(dataFolder);
    await moveIntoPlace(databasePath(prepared), database);
  }
  await rm(prepared, { recursive: true });
  await syncFolder(dataFolder);
}

/**
 * Has the prepared books go on numbering rows where the present ones stop. The cloud knows a sale by its device and its
 * row, and would take a new one for the one that had the number before.
 */
export function carryCountersOver(from: Database, to: Database): void {
  const counters = from.prepare<[], { name: string; seq: number }>('SELECT name, seq FROM sqlite_sequence').all();
  const raise = to.prepare('UPDATE sqlite_sequence SET seq = max(seq, :seq) WHERE name = :name');
  const begin = to.prepare(
    'INSERT INTO sqlite_sequence (name, seq) SELECT name, :seq FROM sqlite_master WHERE name = :name',
  );
  to.transaction(() => {
    for (const counter of counters) if (raise.run(counter).changes === 0) begin.run(counter);
  })();
}

export function changePrepared(dataFolder: string, change: (db: Database) => void): void {
  const db = openConnection(databasePath(preparationFolder(dataFolder)));
  try {
    change(db);
    // Only the file itself goes into its place. Closing alone would say nothing of a disk that is too full for that.
    db.pragma('wal_checkpoint(TRUNCATE)');
  } finally {
    db.close();
  }
}
