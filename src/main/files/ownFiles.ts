// A page may name any path as its answer to a file dialog. So here stands what pages may read and write at all.
import { realpath } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Pictures, and the lists that are imported. */
const OPENED = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'xlsx', 'xls', 'csv'];
/** Lists, and the books for other programs. */
const SAVED = ['xlsx', 'csv', 'xml', 'iif'];

const PROGRAM_FOLDER = fileURLToPath(new URL('../..', import.meta.url));

/** Answers where a file that a screen opens really lies. Fails for one that no screen has a use for. */
export async function placeToOpen(dataFolder: string, path: string): Promise<string> {
  const place = await withoutLinks(resolve(path));
  if (!OPENED.includes(endingOf(place)))
    throw new Error('Only pictures, Excel workbooks and CSV files can be opened here. Choose another file.');
  if (await isWithin(dataFolder, place))
    throw new Error("That file belongs to TAVO itself, and can't be opened here. Choose another one.");
  return place;
}

/**
 * Answers where a file that a screen saves really goes. A link of its name is replaced: in a shared folder, another user's could
 * lead to a file of this one.
 */
export async function placeToSave(dataFolder: string, path: string): Promise<string> {
  const place = join(await withoutLinks(dirname(resolve(path))), basename(path));
  if (!isSavedKind(place))
    throw new Error(`Choose a name that ends with ${SAVED.map((ending) => `.${ending}`).join(' or ')}.`);
  await assertMayKeepIn(dataFolder, dirname(place));
  return place;
}

export const isSavedKind = (path: string): boolean => SAVED.includes(endingOf(path));

/** Refuses the folders of the program, and those that the system hides: programs keep what they start with there. */
export async function assertMayKeepIn(dataFolder: string, folder: string): Promise<void> {
  const place = await withoutLinks(resolve(folder));
  if ((await isWithin(dataFolder, place)) || (await isWithin(PROGRAM_FOLDER, place)))
    throw new Error('TAVO keeps its own data there. Choose another folder.');
  if (place.split(sep).some((name) => name.startsWith('.')))
    throw new Error('That folder is hidden, and belongs to other programs. Choose another one.');
}

/** The backups of the other shops on this computer are theirs. */
export async function assertMayRestore(dataFolder: string, path: string): Promise<void> {
  if ((await isWithin(dataFolder, path)) && !(await isWithin(join(dataFolder, 'backups'), path)))
    throw new Error("That file belongs to TAVO itself, and can't be restored. Choose another backup.");
}

const endingOf = (path: string): string => extname(path).slice(1).toLowerCase();

export async function isWithin(folder: string, place: string): Promise<boolean> {
  const way = relative(await withoutLinks(resolve(folder)), await withoutLinks(resolve(place)));
  return way.split(sep)[0] !== '..' && !isAbsolute(way);
}

/** Also for a path whose end doesn't exist yet. */
const withoutLinks = (path: string): Promise<string> =>
  realpath(path).catch(async () =>
    dirname(path) === path ? path : join(await withoutLinks(dirname(path)), basename(path)),
  );
