import { randomUUID } from 'node:crypto';
import { constants, type Dirent } from 'node:fs';
import { access, lstat, mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path';
import { FILE_IS_THERE, type FileFilter, type FolderListing, type PageDialog } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import { OWN_DISKS, entriesIn, ifThere, isAnothers, look, namesIn } from '#platform/files';
import { assertMayKeepIn, isSavedKind, placeToSave } from './ownFiles';

type Asked = Omit<PageDialog, 'folder'>;

interface OpenDialog {
  dialog: Asked;
  caller: Caller;
  answer: (paths: string[]) => void;
}

export type FileDialogs = ReturnType<typeof registerFileDialogIpc>;

/**
 * Asks people for files, by dialogs that the page draws. Those of the system can also rename, delete and replace them, the program's own
 * too.
 */
export function registerFileDialogIpc(bridge: BridgeServer, dataFolder: string) {
  const open = new Map<string, OpenDialog>();
  /** Where somebody last chose or saved something. The next dialog begins there. */
  let place = homedir();
  bridge.onShift(() => (place = homedir()));
  const finish = (id: string, paths: string[]): void => {
    open.get(id)?.answer(paths);
    open.delete(id);
  };
  const find = (caller: Caller, id: string): Asked => {
    const found = open.get(id);
    // Folders are shown only to a page that the host itself has asked for a file.
    if (found?.caller !== caller) throw new Error('This dialog is closed already. Open it again.');
    return found.dialog;
  };
  /** A page may ask for a folder to which the dialog never leads. */
  const list = async (dialog: Asked, folder: string): Promise<FolderListing> => {
    await assertMayKeepIn(dataFolder, folder);
    return listFolder(dialog, folder);
  };
  /** Where something new can be kept. The page may answer without its user, and must not replace a file then. */
  const placeForNew = async (folder: string, name: string): Promise<string> => {
    if (!name) throw new Error('Type a name first.');
    if (NO_NAME.test(name)) throw new Error(`A name can't begin or end with a dot, nor have any of \\ / : * ? " < > |`);
    const path = await placeToSave(join(folder, name));
    await assertMayKeepIn(dataFolder, dirname(path));
    await access(dirname(path), constants.W_OK);
    // While a file is written, its name is longer.
    await ifThere(lstat(`${path}.partial`));
    if (await ifThere(lstat(path))) throw new Error(FILE_IS_THERE);
    return path;
  };

  bridge.onPage((page) => page.onGone(() => open.forEach(({ caller }, id) => caller === page && finish(id, []))));
  bridge.register('fileDialog', {
    listFolder: (caller, id, path) => list(find(caller, id), path),
    async makeFolder(caller, id, folder, name) {
      const dialog = find(caller, id);
      // Else anybody could put one where a program is about to make a file.
      if (dialog.mode !== 'folder') throw new Error('Only where a folder is chosen can a new one be made.');
      const path = await placeForNew(folder, name.trim());
      await mkdir(path);
      return list(dialog, path);
    },
    async answer(caller, id, paths, name = '') {
      const dialog = find(caller, id);
      const [first] = paths;
      if (first === undefined) return finish(id, []);
      if (dialog.mode === 'save') {
        const path = await placeForNew(first, withEnding(dialog, name.trim()));
        place = dirname(path);
        return finish(id, [path]);
      }
      place = dialog.mode === 'folder' ? resolve(first) : dirname(resolve(first));
      // Nor may it get a file then that wasn't asked for.
      finish(
        id,
        paths.map((path) => resolve(path)).filter((path) => dialog.mode === 'folder' || matches(dialog, path)),
      );
    },
  });

  /** Resolves with the chosen paths, none after a cancel. */
  async function ask(
    caller: Caller,
    question: Partial<Asked> & Pick<Asked, 'mode'>,
    startFolder = place,
  ): Promise<string[]> {
    const dialog = { id: randomUUID(), multiple: false, filters: [], name: '', ...question };
    const answered = new Promise<string[]>((answer) => open.set(dialog.id, { dialog, caller, answer }));
    // The folder may be gone by now, or on a stick that is.
    const folder = await list(dialog, startFolder).catch(() => list(dialog, homedir()));
    caller.push('fileDialog:opened', { ...dialog, folder });
    return answered;
  }

  return {
    open: (caller: Caller, asked: { filters: FileFilter[]; multiple: boolean }): Promise<string[]> =>
      ask(caller, { ...asked, mode: 'open' }),
    /** Null when they changed their mind. */
    async save(
      caller: Caller,
      { defaultPath, filters }: { defaultPath: string; filters: FileFilter[] },
    ): Promise<string | null> {
      const startFolder = isAbsolute(defaultPath) ? dirname(defaultPath) : undefined;
      return (await ask(caller, { mode: 'save', filters, name: basename(defaultPath) }, startFolder))[0] ?? null;
    },
    /** `now` is the folder that another one is to replace. */
    folder: async (caller: Caller, now?: string): Promise<string | null> =>
      (await ask(caller, { mode: 'folder' }, now))[0] ?? null,
  };
}

/** What Windows and most sticks refuse, also for lists that go there later. */
const NO_NAME = /^\.|\.$|[\\/:*?"<>|]/;

/** Somebody may type a name without its ending, or with that of another kind of file. */
function withEnding({ filters }: Asked, name: string): string {
  const endings = filters.flatMap(({ extensions }) => extensions);
  const isWhole = endings.length === 0 || endings.some((ending) => name.toLowerCase().endsWith(`.${ending}`));
  return !name || isWhole ? name : `${name}.${endings[0]}`;
}

/** "List 2" comes before "List 10". */
const NAMES = new Intl.Collator(undefined, { numeric: true });

/** Folders by name, then files, the newest first. */
async function listFolder(dialog: Asked, path: string): Promise<FolderListing> {
  const folder = resolve(path);
  const there = await entriesIn(
    folder,
    (entry) => !entry.name.startsWith('.') && (!entry.isFile() || isShown(dialog, entry.name)),
  );
  const found = await Promise.all(there.map((entry) => describe(folder, entry)));
  const entries = found
    .filter((entry) => entry !== undefined)
    .filter(({ isFolder, name }) => isFolder || isShown(dialog, name))
    .sort(
      (a, b) =>
        Number(b.isFolder) - Number(a.isFolder) ||
        (a.isFolder ? 0 : b.changedAt - a.changedAt) ||
        NAMES.compare(a.name, b.name),
    );
  const parent = dirname(folder);
  return { path: folder, parent: parent === folder ? null : parent, places: await places(), entries };
}

async function describe(folder: string, entry: Dirent): Promise<FolderListing['entries'][number] | undefined> {
  const { name } = entry;
  const path = join(folder, name);
  // It may be another computer's, which doesn't answer.
  if (entry.isDirectory()) return { name, path, isFolder: true, changedAt: 0 };
  try {
    // Others can lay out links that take so long to follow that no file of the shop gets its turn.
    if (entry.isSymbolicLink() && isAnothers(await lstat(path))) return undefined;
    const info = await look(path);
    return { name, path, isFolder: info.isDirectory(), changedAt: info.mtimeMs };
  } catch {
    // The file was deleted meanwhile, or it is a link that leads nowhere.
    return undefined;
  }
}

/** A page chooses the filters itself. Beside a new list it needs the names of no other files. */
const isShown = (dialog: Asked, name: string): boolean =>
  dialog.mode !== 'folder' && matches(dialog, name) && (dialog.mode === 'open' || isSavedKind(name));

function matches({ filters }: Asked, name: string): boolean {
  const extension = extname(name).slice(1).toLowerCase();
  const wanted = filters.flatMap((filter) => filter.extensions.map((one) => one.toLowerCase()));
  return wanted.length === 0 || wanted.includes('*') || wanted.includes(extension);
}

/** Where the system shows disks and sticks. */
const DISKS = process.platform === 'darwin' ? ['/Volumes'] : OWN_DISKS;
const DRIVES = process.platform === 'win32' ? [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`) : [];

const foldersIn = async (folder: string): Promise<FolderListing['places']> =>
  (await namesIn(folder, (entry) => entry.isDirectory()).catch(() => [])).sort(NAMES.compare).map((name) => ({
    name,
    path: join(folder, name),
  }));

async function places(): Promise<FolderListing['places']> {
  const home = homedir();
  const disks = await Promise.all(DISKS.map(foldersIn));
  const usual = [
    ...['Desktop', 'Documents', 'Downloads', 'Pictures'].map((name) => ({ name, path: join(home, name) })),
    ...DRIVES.map((path) => ({ name: path, path })),
  ];
  const there = await Promise.all(
    usual.map(async ({ path }) => (await look(path).catch(() => undefined))?.isDirectory() ?? false),
  );
  return [{ name: 'Home', path: home }, ...usual.filter((_place, index) => there[index]), ...disks.flat()];
}
