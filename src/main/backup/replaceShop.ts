// Replaces the shop's data folder by a restored one. The restored shop is first prepared in a folder beside it. Once
// that folder has its final name, the replacement always completes: if the program is killed meanwhile, the next start
// does the rest.
import { existsSync } from 'node:fs';
import { copyFile, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { codeOf } from '#basics/errors';
import { flush, moveIntoPlace, syncFolder } from '#platform/files';
import { openConnection } from '../db/connection';
import { databasePath } from '../db/database';
import { imagesDir, picturesIn } from '../files/storedImages';

/** The folder in which a backup is unpacked. The next start removes what a killed restore left there. */
export const preparationFolder = (dataFolder: string): string => join(dataFolder, 'restoring');
const preparedFolder = (dataFolder: string): string => join(dataFolder, 'restored');

/** Gives the prepared folder its final name, after which the restore can't be undone. */
export async function commitPrepared(dataFolder: string): Promise<void> {
  const folder = preparationFolder(dataFolder);
  await syncFolder(folder);
  try {
    await moveIntoPlace(folder, preparedFolder(dataFolder));
  } catch (error) {
    await rm(preparedFolder(dataFolder), { recursive: true, force: true });
    throw error;
  }
}

/** Adds the pictures that were stored after the backup, for a shop that keeps the records which show them. */
export const addLaterPictures = (dataFolder: string): Promise<void> =>
  takePictures(dataFolder, (copy) => !existsSync(copy));

/** Keeps the pictures that the present settings show. The backup may hold another logo under the same name. */
export const keepPicturesIn = (dataFolder: string, settings: object): Promise<void> => {
  const shown = picturesIn(settings);
  return takePictures(dataFolder, (copy) => shown.includes(basename(copy)));
};

async function takePictures(dataFolder: string, isTaken: (copy: string) => boolean): Promise<void> {
  const [present, prepared] = [imagesDir(dataFolder), imagesDir(preparationFolder(dataFolder))];
  if (!existsSync(present) || !existsSync(prepared)) return;
  for (const name of await readdir(present)) {
    const copy = join(prepared, name);
    if (!isTaken(copy)) continue;
    const partial = `${copy}.partial`;
    try {
      await copyFile(join(present, name), partial);
      await flush(partial);
      await moveIntoPlace(partial, copy);
    } catch (error) {
      // A picture that the disk no longer gives must not keep the shop from being restored.
      if (codeOf(error) !== 'EIO') throw error;
      await rm(partial, { force: true });
    }
  }
}

/** Moves the prepared shop into its place, or completes an earlier run that was killed. No database may be open. */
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
  // Last, as the journal files belong to the old database until then, and must never be applied to the new one.
  if (existsSync(databasePath(prepared))) {
    for (const end of ['-wal', '-shm', '-journal']) await rm(database + end, { force: true });
    await syncFolder(dataFolder);
    await moveIntoPlace(databasePath(prepared), database);
  }
  await rm(prepared, { recursive: true });
  await syncFolder(dataFolder);
}

/** Makes the prepared books number rows on from the present ones: the cloud knows a sale by its row's number. */
export function carryCountersOver(from: (() => Database) | undefined, to: Database): void {
  const counters = presentCounters(from) ?? countersFarAhead(to);
  const raise = to.prepare('UPDATE sqlite_sequence SET seq = max(seq, :seq) WHERE name = :name');
  const begin = to.prepare(
    'INSERT INTO sqlite_sequence (name, seq) SELECT name, :seq FROM sqlite_master WHERE name = :name',
  );
  to.transaction(() => {
    for (const counter of counters) if (raise.run(counter).changes === 0) begin.run(counter);
  })();
}

interface Counter {
  name: string;
  seq: number;
}

/** More than any shop has ever numbered. The shop before this one on the computer may have had somebody who wrote another. */
export const MOST_ROWS = 1e12;

/** Undefined if the present books are too damaged to say. */
function presentCounters(from: (() => Database) | undefined): Counter[] | undefined {
  try {
    return from?.().prepare<[number], Counter>('SELECT name, seq FROM sqlite_sequence WHERE seq <= ?').all(MOST_ROWS);
  } catch {
    return undefined;
  }
}

/** Numbers that no shop has reached since its backup. */
const countersFarAhead = (books: Database): Counter[] =>
  books
    .prepare<[], Counter>(
      `SELECT name, coalesce(seq, 0) + 1000000 AS seq FROM sqlite_master LEFT JOIN sqlite_sequence USING (name)
        WHERE type = 'table' AND sql LIKE '%AUTOINCREMENT%'`,
    )
    .all();

export function changePrepared(dataFolder: string, change: (db: Database) => void): void {
  const db = openConnection(databasePath(preparationFolder(dataFolder)));
  try {
    change(db);
    // Only the database file is moved. Closing it writes the journal into it, too, but reports no full disk.
    db.pragma('wal_checkpoint(TRUNCATE)');
  } finally {
    db.close();
  }
}
