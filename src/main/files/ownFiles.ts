// A page may name any path as its answer to a file dialog. So here stands what pages may read and write at all.
import { constants, type Stats } from 'node:fs';
import { open, readlink, realpath, type FileHandle } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { ATTACHED, FILE_IS_THERE, assertListSize } from '#bridge/channels';
import { WITHOUT_WAITING, ifThere, isThere, look, whyNotOwn, writeFileWhole } from '#platform/files';
import { assertRoomFor } from './receivedFiles';

/** The lists that are imported. */
const LISTS = ['xlsx', 'xls', 'csv'];
/** A camera's largest photo has some 50. While a file is read and sent, no till gets an answer. */
const LARGEST_PICTURE_MB = 100;
/** Lists, documents, and the books for other programs. */
const SAVED = ['xlsx', 'csv', 'pdf', 'xml', 'iif'];

const PROGRAM_FOLDER = fileURLToPath(new URL('../..', import.meta.url));

/** Reads a file that a screen opens. Fails for one that no screen has a use for. */
export const readChosen = (dataFolder: string, path: string): Promise<Buffer> =>
  held(path, WITHOUT_WAITING.flag, async (file, place) => {
    const found = await file.stat();
    await assertMayOpen(dataFolder, place, found);
    // In a shared folder it may grow meanwhile.
    return buffer(file.createReadStream({ autoClose: false, end: found.size }));
  });

/**
 * Hands over an open file or folder, and where it really lies. In a shared folder another user may put a link in its place between a
 * look at it and its use.
 */
async function held<T>(path: string, flag: number, use: (file: FileHandle, place: string) => Promise<T>): Promise<T> {
  const file = await open(path, flag);
  try {
    // Only Linux tells where an open file lies.
    return await use(file, await readlink(throughHandle(file)).catch(() => withoutLinks(resolve(path))));
  } finally {
    await file.close();
  }
}

const throughHandle = ({ fd }: FileHandle): string => `/proc/self/fd/${fd}`;

async function assertMayOpen(dataFolder: string, place: string, found: Stats): Promise<void> {
  // A pipe of another user's could go on for ever.
  if (!found.isFile() || ![...ATTACHED.image.extensions, ...LISTS].includes(endingOf(place)))
    throw new Error('Only pictures, Excel workbooks and CSV files can be opened here. Choose another file.');
  if (await isWithin(dataFolder, place))
    throw new Error("That file belongs to TAVO itself, and can't be opened here. Choose another one.");
  assertSize(place, found.size);
}

function assertSize(place: string, bytes: number): void {
  if (LISTS.includes(endingOf(place))) assertListSize(bytes);
  else if (bytes > LARGEST_PICTURE_MB * 1024 * 1024)
    throw new Error(`This picture is larger than ${LARGEST_PICTURE_MB} MB. Choose a smaller one.`);
}

/** Writes a new file that a screen saves. */
export async function writeChosen(dataFolder: string, path: string, bytes: Uint8Array): Promise<void> {
  if (!isSavedKind(path))
    throw new Error(`Choose a name that ends with ${SAVED.map((ending) => `.${ending}`).join(' or ')}.`);
  const folder = dirname(resolve(path));
  const write = async (place: string, into = place): Promise<void> => {
    // In a shared folder another user may have put a link in its place since.
    if (place !== folder) throw new Error('That folder has become another one. Choose where to save the file again.');
    await assertMayKeepIn(dataFolder, place);
    await assertRoomFor(bytes.length, place, dataFolder);
    if (await isThere(join(into, basename(path)))) throw new Error(FILE_IS_THERE);
    await writeFileWhole(join(into, basename(path)), bytes);
  };
  // Elsewhere a folder can't be held open, or nothing tells where it lies.
  if (process.platform !== 'linux') return write(await withoutLinks(folder));
  await held(folder, constants.O_DIRECTORY | constants.O_NONBLOCK, (file, place) => write(place, throughHandle(file)));
}

export const isSavedKind = (path: string): boolean => SAVED.includes(endingOf(path));

/** Refuses the folders of the program, and those that the system hides: programs keep what they start with there. */
export async function assertMayKeepIn(dataFolder: string, folder: string): Promise<void> {
  // It may be missing yet, but has to answer.
  await ifThere(look(folder));
  const place = await withoutLinks(resolve(folder));
  if ((await isWithin(dataFolder, place)) || (await isWithin(PROGRAM_FOLDER, place)))
    throw new Error('TAVO keeps its own data there. Choose another folder.');
  if (place.split(sep).some((name) => name.startsWith('.') || name === 'AppData'))
    throw new Error('That folder is hidden, and belongs to other programs. Choose another one.');
}

/** The backups of the other shops on this computer are theirs. */
export async function assertMayRestore(dataFolder: string, path: string): Promise<void> {
  await ifThere(look(path));
  if ((await isWithin(dataFolder, path)) && !(await isWithin(join(dataFolder, 'backups'), path)))
    throw new Error("That file belongs to TAVO itself, and can't be restored. Choose another backup.");
  const why = await whyNotOwn(path);
  if (why) throw new Error(`${why}. Copy the backup to a folder of your own, then choose it there.`);
}

const endingOf = (path: string): string => extname(path).slice(1).toLowerCase();

export async function isWithin(folder: string, place: string): Promise<boolean> {
  const way = relative(await withoutLinks(resolve(folder)), await withoutLinks(resolve(place)));
  return way.split(sep)[0] !== '..' && !isAbsolute(way);
}

/** Where a file lies that is to be saved. A link of its own name counts as the file. */
export const placeToSave = async (path: string): Promise<string> =>
  join(await withoutLinks(dirname(resolve(path))), basename(path));

/** Also for a path whose end doesn't exist yet. */
const withoutLinks = (path: string): Promise<string> =>
  realpath(path).catch(async () =>
    dirname(path) === path ? path : join(await withoutLinks(dirname(path)), basename(path)),
  );
