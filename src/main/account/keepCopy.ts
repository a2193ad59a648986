import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rm } from 'node:fs/promises';
import { join, relative } from 'node:path';
import type { Database } from 'better-sqlite3';
import { allWritten, flush, moveIntoPlace, syncFolder } from '#platform/files';
import { runInWorker } from '../backup/workerThread';
import { databasePath } from '../db/database';
import { imagesDir } from '../files/storedImages';

/** Where copies of a shop's data lie that had to make room for another shop. No clean-up touches this folder. */
export const keptFolder = (dataFolder: string): string => join(dataFolder, 'kept');

/**
 * Copies all that a shop has here now but its passwords, and answers where the copy lies: a folder, laid out as a data
 * folder is. It answers only once the copy is whole, opens and is on the disk; when that fails, nothing is left of it.
 */
export async function keepShop(db: Database, dataFolder: string, owner: string): Promise<string> {
  const path = keptPath(dataFolder, owner);
  const partial = `${path}.partial`;
  try {
    await mkdir(imagesDir(partial), { recursive: true });
    await runInWorker('copyDatabase', { from: db.name, to: databasePath(partial), checked: true });
    await allWritten();
    for (const name of ['settings.json', 'reminders.json', ...(await picturesIn(dataFolder))])
      await copyIfThere(join(dataFolder, name), join(partial, name));
    for (const folder of [imagesDir(partial), partial]) await syncFolder(folder);
    await moveIntoPlace(partial, path);
    return path;
  } catch (error) {
    await rm(partial, { force: true, recursive: true });
    throw error;
  }
}

function keptPath(dataFolder: string, name: string): string {
  const time = new Date().toISOString().replace(/[:.]/g, '-');
  return join(keptFolder(dataFolder), `${name.replace(/[^a-z0-9]+/gi, '-').slice(0, 60)}-${time}`);
}

/** Their paths inside the data folder. */
async function picturesIn(dataFolder: string): Promise<string[]> {
  const folder = imagesDir(dataFolder);
  if (!existsSync(folder)) return [];
  return (await readdir(folder)).map((name) => relative(dataFolder, join(folder, name)));
}

async function copyIfThere(from: string, to: string): Promise<void> {
  if (!existsSync(from)) return;
  await copyFile(from, to);
  await flush(to);
}
