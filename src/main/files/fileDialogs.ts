import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { lstat, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path';
import { FILE_IS_THERE, type FileFilter, type FolderListing, type PageDialog } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import { OWN_DISKS, isAnothers, namesIn } from '#platform/files';
import { isSavedKind, placeToSave } from './ownFiles';

interface OpenDialog {
  dialog: PageDialog;
  caller: Caller;
  answer: (paths: string[]) => void;
}

export type FileDialogs = ReturnType<typeof registerFileDialogIpc>;

/**
 * Asks people for files, by dialogs that the page draws. Those of the system can also rename, delete and replace them, the program's own
 * too.
 */
export function registerFileDialogIpc(bridge: BridgeServer) {
  const open = new Map<string, OpenDialog>();
  /** Where somebody saved last. The next file is offered there. */
  let place = '';
  bridge.onShift(() => (place = ''));
  const finish = (id: string, paths: string[]): void => {
    open.get(id)?.answer(paths);
    open.delete(id);
  };
  const find = (caller: Caller, id: string): OpenDialog => {
    const found = open.get(id);
    // Folders are shown only to a page that the host itself has asked for a file.
    if (found?.caller !== caller) throw new Error('This dialog is closed already. Open it again.');
    return found;
  };

  bridge.onPage((page) => page.onGone(() => open.forEach(({ caller }, id) => caller === page && finish(id, []))));
  bridge.register('fileDialog', {
    listFolder: (caller, id, path) => listFolder(find(caller, id).dialog, path),
    answer: async (caller, id, paths) => {
      const { dialog } = find(caller, id);
      if (dialog.mode === 'save' && paths.length > 1) throw new Error('Choose one file.');
      const chosen = await Promise.all(
        paths.map(async (path) => (dialog.mode === 'save' ? placeToSave(withEnding(dialog, path)) : resolve(path))),
      );
      // The page may answer without its user, and must then neither replace a file nor get one that wasn't asked for.
      if (dialog.mode === 'save' && chosen.some((path) => existsSync(path))) throw new Error(FILE_IS_THERE);
      finish(id, dialog.mode === 'open' ? chosen.filter((path) => matches(dialog, path)) : chosen);
    },
  });

  /** Resolves with the chosen paths, none after a cancel. */
  const ask = (caller: Caller, question: Partial<PageDialog> & Pick<PageDialog, 'mode'>): Promise<string[]> =>
    new Promise((answer) => {
      const dialog = { id: randomUUID(), multiple: false, filters: [], startFolder: homedir(), name: '', ...question };
      open.set(dialog.id, { dialog, caller, answer });
      caller.push('fileDialog:opened', dialog);
    });

  return {
    open: (caller: Caller, asked: { filters: FileFilter[]; multiple: boolean }): Promise<string[]> =>
      ask(caller, { ...asked, mode: 'open' }),
    /** Null when they changed their mind. */
    async save(
      caller: Caller,
      { defaultPath, filters }: { defaultPath: string; filters: FileFilter[] },
    ): Promise<string | null> {
      const folder = isAbsolute(defaultPath) ? dirname(defaultPath) : place;
      const startFolder = existsSync(folder) ? folder : homedir();
      const [path = null] = await ask(caller, { mode: 'save', filters, startFolder, name: basename(defaultPath) });
      if (path !== null) place = dirname(path);
      return path;
    },
    folder: async (caller: Caller): Promise<string | null> => (await ask(caller, { mode: 'folder' }))[0] ?? null,
  };
}

/** Somebody may type a name without its ending, or with that of another kind of file. */
function withEnding({ filters }: PageDialog, path: string): string {
  const endings = filters.flatMap(({ extensions }) => extensions);
  const hasOne = endings.some((ending) => path.toLowerCase().endsWith(`.${ending}`));
  return endings.length === 0 || hasOne ? path : `${path}.${endings[0]}`;
}

async function listFolder(dialog: PageDialog, path: string): Promise<FolderListing> {
  const folder = resolve(path);
  const there = await namesIn(
    folder,
    (entry) => !entry.name.startsWith('.') && (!entry.isFile() || isShown(dialog, entry.name)),
  );
  const found = await Promise.all(there.map((name) => describe(join(folder, name), name)));
  const entries = found
    .filter((entry) => entry !== undefined)
    .filter(({ isFolder, name }) => isFolder || isShown(dialog, name))
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
  const parent = dirname(folder);
  return { path: folder, parent: parent === folder ? null : parent, places: await places(), entries };
}

async function describe(path: string, name: string): Promise<FolderListing['entries'][number] | undefined> {
  try {
    const link = await lstat(path);
    // Others can lay out links that take so long to follow that no file of the shop gets its turn.
    if (link.isSymbolicLink() && isAnothers(link)) return undefined;
    const info = await stat(path);
    return { name, path, isFolder: info.isDirectory(), size: info.size };
  } catch {
    // The file was deleted meanwhile, or it is a link that leads nowhere.
    return undefined;
  }
}

/** A page chooses the filters itself. Beside a new list it needs the names of no other files. */
const isShown = (dialog: PageDialog, name: string): boolean =>
  dialog.mode !== 'folder' && matches(dialog, name) && (dialog.mode === 'open' || isSavedKind(name));

function matches({ filters }: PageDialog, name: string): boolean {
  const extension = extname(name).slice(1).toLowerCase();
  const wanted = filters.flatMap((filter) => filter.extensions.map((one) => one.toLowerCase()));
  return wanted.length === 0 || wanted.includes('*') || wanted.includes(extension);
}

/** Where the system shows disks and sticks. */
const DISKS = process.platform === 'darwin' ? ['/Volumes'] : OWN_DISKS;
const DRIVES = process.platform === 'win32' ? [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`) : [];

const foldersIn = async (folder: string): Promise<FolderListing['places']> =>
  (await namesIn(folder, (entry) => entry.isDirectory()).catch(() => [])).map((name) => ({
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
    usual.map(async ({ path }) => (await stat(path).catch(() => undefined))?.isDirectory() ?? false),
  );
  return [{ name: 'Home', path: home }, ...usual.filter((_place, index) => there[index]), ...disks.flat()];
}
