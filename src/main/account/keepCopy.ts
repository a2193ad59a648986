import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { flush, moveIntoPlace } from '#platform/files';

/** Where copies of a shop's data lie that had to make room for another shop. No clean-up touches this folder. */
export const keptFolder = (dataFolder: string): string => join(dataFolder, 'kept');

/**
 * Copies the shop's database as it is now, and answers where the copy lies. It answers only once the copy is whole,
 * opens and is on the disk; when that fails, nothing is left of it.
 */
export async function keepCopy(db: Database.Database, dataFolder: string, owner: string): Promise<string> {
  const folder = keptFolder(dataFolder);
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  const path = join(folder, `${owner.replace(/[^a-z0-9]+/gi, '-').slice(0, 60)}-${time}.db`);
  const partial = `${path}.partial`;
  await mkdir(folder, { recursive: true });
  try {
    await db.backup(partial);
    check(partial);
    await flush(partial);
    await moveIntoPlace(partial, path);
    return path;
  } catch (error) {
    await Promise.all(['', '-wal', '-shm', '-journal'].map((end) => rm(partial + end, { force: true })));
    throw error;
  }
}

/** Also makes one file of it, which can be carried anywhere. */
function check(path: string): void {
  const copy = new Database(path);
  try {
    copy.pragma('journal_mode = DELETE');
    if (copy.pragma('quick_check', { simple: true }) !== 'ok') {
      throw new Error(
        'The copy of the data turned out damaged, so nothing was removed. Restore the newest backup, or try again.',
      );
    }
  } finally {
    copy.close();
  }
}
