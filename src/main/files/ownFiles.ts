// A page may name any path as its answer to a file dialog, so the program's own files are guarded where they are used.
import { realpath } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { ownEntryOf, type OwnEntry } from '../dataFolder';

/** Refuses a file that holds a key of the program, by whatever name or link it is reached. */
export async function assertMayHandOut(dataFolder: string, path: string): Promise<void> {
  if ((await entriesAt(dataFolder, path)).includes('keys'))
    throw new Error("That file holds TAVO's own keys, and can't be opened here. Choose another one.");
}

/** Refuses all that the program keeps. The books and their backups hold more than most roles may read. */
export async function assertMayOpen(dataFolder: string, path: string): Promise<void> {
  if ((await entriesAt(dataFolder, path)).length > 0)
    throw new Error("That file belongs to TAVO itself, and can't be opened here. Choose another one.");
}

/** Refuses a place where the program keeps something of its own. */
export async function assertMayOverwrite(dataFolder: string, path: string): Promise<void> {
  if ((await entriesAt(dataFolder, path)).length > 0)
    throw new Error('TAVO keeps its own data there. Choose another folder or another name.');
}

/** Reading follows a link, and writing replaces it: both the link and where it leads count. */
async function entriesAt(dataFolder: string, given: string): Promise<OwnEntry[]> {
  const folder = await withoutLinks(resolve(dataFolder));
  const path = resolve(given);
  const places = [await withoutLinks(path), join(await withoutLinks(dirname(path)), basename(path))];
  return places.flatMap((place) => {
    // There Linux shows the program's memory and its environment as files.
    if (place.startsWith('/proc/')) return ['keys'];
    const [name = ''] = relative(folder, place).split(sep);
    return ownEntryOf(name) ?? [];
  });
}

/** Also for a path whose end doesn't exist yet. */
const withoutLinks = (path: string): Promise<string> =>
  realpath(path).catch(async () =>
    dirname(path) === path ? path : join(await withoutLinks(dirname(path)), basename(path)),
  );
