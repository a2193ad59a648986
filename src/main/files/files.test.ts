import { execFileSync } from 'node:child_process';
import { existsSync, renameSync, type StatsFs } from 'node:fs';
import {
  mkdir,
  mkdtemp,
  open,
  readFile,
  readdir,
  stat,
  statfs,
  symlink,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { AreaHandlers, FolderListing, PageDialog } from '#bridge/channels';
import { BridgeServer, type Caller } from '#bridge/server';
import { makeNewFilesPrivate } from '#platform/files';
import { findProgram } from '#platform/programs';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { registerFileDialogIpc, type FileDialogs } from './fileDialogs';
import { registerFilesIpc } from './files';

// With `spy` the real functions still run, but a test can replace a single call, as with `open`
// and `statfs`, or see which paths `stat` was called with.
vi.mock('node:fs/promises', { spy: true });

const caller: Caller = { id: 'page', windowId: undefined, push: () => undefined, onGone: () => undefined };
let folder: string;
let shop: string;
let chosen: string;
let bridge: BridgeServer;
let files: AreaHandlers<'files', Caller>;

beforeEach(async () => {
  folder = await mkdtemp(`${tmpdir()}/files-`);
  shop = join(folder, 'shop');
  await mkdir(shop);
  chosen = join(folder, 'chosen.csv');
  await writeFile(chosen, 'hello');
  // These read `chosen` when they are called, so a test can change it between two picks.
  const dialogs: FileDialogs = { open: async () => [chosen], save: async () => chosen, folder: async () => folder };
  bridge = new BridgeServer(String);
  // Must be replaced before `registerFilesIpc` runs, as that is when the handlers are passed in.
  bridge.register = (_area, handlers) => void (files = handlers as unknown as typeof files);
  registerFilesIpc(bridge, {
    dataFolder: shop,
    dialogs,
    clock: createTestClock(1_800_000_000_000),
    log: createLog([]),
  });
});

test('only what a dialog returned is read or written', async () => {
  await expect(files.readAsBase64(caller, chosen)).rejects.toThrow('Choose the file');
  await files.pick(caller);
  expect(await files.readAsBase64(caller, chosen)).toBe(btoa('hello'));
  // The same path, but asked for by a page with another id: a choice counts just for the page that
  // made it.
  await expect(files.readAsBase64({ ...caller, id: 'next' }, chosen)).rejects.toThrow('Choose the file');
  await expect(files.readAsBase64(caller, join(folder, 'other.csv'))).rejects.toThrow('Choose the file');
  const old = chosen;
  chosen = join(folder, 'new.csv');
  // Takes `chosen` at the time of the call, which from here on is the new file.
  const write = () => files.writeBase64(caller, chosen, btoa('new'));
  await expect(write()).rejects.toThrow('Choose where');
  await files.pickSaveLocation(caller);
  await write();
  expect(await readFile(chosen, 'utf8')).toBe('new');
  // One choice of a place allows one write.
  await expect(write()).rejects.toThrow('Choose where');
  // Chosen afresh, so that the refusal at the end comes from the new shift and not from a place
  // used up already.
  await files.pickSaveLocation(caller);
  bridge.openShift('next');
  await expect(files.readAsBase64(caller, old)).rejects.toThrow('Choose the file');
  await expect(write()).rejects.toThrow('Choose where');
});

test('a file that no screen can take in is refused before it is read', async () => {
  for (const [name, refusal] of [
    ['huge.csv', 'larger than 5 MB. Split its rows'],
    ['huge.png', 'Choose a smaller one'],
  ] as const) {
    chosen = join(folder, name);
    await writeFile(chosen, '');
    // Sets the length without writing any data, so the file claims 1.9 GB at little cost.
    await truncate(chosen, 1_900_000_000);
    await files.pick(caller);
    await expect(files.readAsBase64(caller, chosen)).rejects.toThrow(refusal);
  }
});

test('a file that grows while it is read takes no more memory than was looked at', async () => {
  await files.pick(caller);
  const file = await open(chosen);
  // The size is noted while the file has 5 bytes. Below it grows to 500,000, and the opened file
  // is made to report the old size, as if it had grown just after the look.
  const found = await file.stat();
  await file.close();
  await writeFile(chosen, 'hello'.repeat(100_000));
  const grown = await open(chosen);
  grown.stat = (async () => found) as typeof grown.stat;
  // The next `open`, which is the one for reading, gets the prepared handle.
  vi.mocked(open).mockResolvedValueOnce(grown);
  expect(atob(await files.readAsBase64(caller, chosen)).length).toBeLessThan(10);
});

test('of the places that a page was given, the latest are kept', async () => {
  const first = chosen;
  await files.pick(caller);
  // With the first pick that makes 1001 places, one of which at least has to be forgotten.
  for (let count = 0; count < 1000; count++) {
    chosen = join(folder, `${count}.csv`);
    await files.pick(caller);
  }
  await expect(files.readAsBase64(caller, first)).rejects.toThrow('Choose the file');
  // This file was never written. That the error is about the missing file shows that the place
  // itself is still remembered.
  await expect(files.readAsBase64(caller, chosen)).rejects.toThrow('no such file');
});

test('neither a list nor a picture takes the room that sales need on the disk', async () => {
  // 400 blocks of 1 MiB each, so 400 MiB are left.
  vi.mocked(statfs).mockResolvedValue({ bavail: 400, bsize: 1024 * 1024 } as StatsFs);
  await files.pickSaveLocation(caller);
  await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow('nearly full');
  await expect(files.saveStoredImage(caller, btoa('new'), 'tea.png', 'product')).rejects.toThrow('nearly full');
  vi.mocked(statfs).mockReset();
  // The refused write left the old content alone.
  expect(await readFile(chosen, 'utf8')).toBe('hello');
});

test.skipIf(process.platform === 'win32')('a saved file that is made a link at once opens no other one', async () => {
  makeNewFilesPrivate();
  const [diary, link] = [join(folder, 'diary'), join(folder, 'link')];
  await writeFile(diary, 'private');
  await symlink(diary, link);
  chosen = join(folder, 'list.csv');
  await files.pickSaveLocation(caller);
  const saved = files.writeBase64(caller, chosen, btoa('new'));
  // The write isn't awaited, so that the file can be swapped as soon as its name appears. Each
  // turn of the loop lets the write go on.
  while (!existsSync(chosen)) await new Promise(setImmediate);
  // Renaming puts the link in the place of the saved file. A change of mode by path would from now
  // on reach the diary.
  renameSync(link, chosen);
  await saved;
  expect((await stat(diary)).mode & 0o777).toBe(0o600);
});

test.skipIf(process.platform === 'win32')(
  'a file that is there by now is not replaced, nor one to which a link in a shared folder leads',
  async () => {
    const accounts = join(folder, 'accounts.xlsx');
    await writeFile(accounts, 'private');
    chosen = join(folder, 'parties.xlsx');
    await symlink(accounts, chosen);
    await files.pickSaveLocation(caller);
    await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow('there already');
    expect(await readFile(accounts, 'utf8')).toBe('private');
  },
);

// Opening a pipe to read normally waits until somebody opens it to write, which nobody does here.
// The test would then run into its time limit.
test.skipIf(!findProgram('mkfifo'))("another user's pipe in a shared folder doesn't hold up the program", async () => {
  chosen = join(folder, 'logo.png');
  execFileSync('mkfifo', [chosen]);
  await files.pick(caller);
  // An open pipe would also keep this process from ending, and one that never runs dry would fill its memory.
  await expect(files.readAsBase64(caller, chosen)).rejects.toThrow('Only pictures');
  chosen = join(folder, 'Reports', 'list.csv');
  // The place is chosen while "Reports" doesn't exist. Only then does a pipe take that name, where
  // the write would need a folder.
  await files.pickSaveLocation(caller);
  execFileSync('mkfifo', [join(folder, 'Reports')]);
  await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow();
});

describe('a dialog', () => {
  type Handlers = AreaHandlers<'fileDialog', Caller>;
  let answers: Handlers;
  let dialogs: FileDialogs;
  // Set anew by each call of `opened`, so it always belongs to the dialog asked for last.
  let show: (dialog: PageDialog) => void;
  const page: Caller = { ...caller, push: (_channel, value) => show(value as PageDialog) };
  const CSV = [{ name: 'CSV', extensions: ['csv'] }];
  beforeEach(() => {
    bridge = new BridgeServer(String);
    bridge.register = (_area, handlers) => void (answers = handlers as unknown as Handlers);
    dialogs = registerFileDialogIpc(bridge, shop);
  });
  /** Answers the dialog as it shows, and what the page is to answer it with. */
  async function opened<T>(ask: () => Promise<T>): Promise<{ dialog: PageDialog; answered: Promise<T> }> {
    // `show` has to be set before `ask` runs, since the dialog is pushed to the page through it.
    const shown = new Promise<PageDialog>((done) => (show = done));
    const answered = ask();
    return { dialog: await shown, answered };
  }
  const openSave = () => opened(() => dialogs.save(page, { defaultPath: 'list.csv', filters: CSV }));
  // When the answer is refused, this rejects and the dialog stays open, its own promise unsettled.
  const save = async (name: string, into = folder): Promise<string | null> => {
    const { dialog, answered } = await openSave();
    await answers.answer(page, dialog.id, [into], name);
    return answered;
  };
  const namesIn = ({ entries }: FolderListing) => entries.map(({ name }) => name);

  test('gives out only what was asked for, and shows what may be chosen, the newest file first', async () => {
    const filters = [{ name: 'Images', extensions: ['png'] }];
    const { dialog, answered } = await opened(() => dialogs.open(page, { multiple: true, filters }));
    // The page answers with a CSV file too, though only PNG was asked for. It is dropped by its
    // ending; the PNG needn't exist.
    await answers.answer(page, dialog.id, [chosen, join(folder, 'logo.png')]);
    expect(await answered).toEqual([join(folder, 'logo.png')]);
    for (const name of ['diary.txt', 'a.csv', 'b.csv']) await writeFile(join(folder, name), '');
    // Times are in seconds since 1970: `a.csv` gets 1, `chosen.csv` gets 2, and `b.csv` keeps the
    // present. Newest first is therefore b, chosen, a.
    await utimes(join(folder, 'a.csv'), 1, 1);
    await utimes(chosen, 2, 2);
    for (const name of ['list 10', 'list 2']) await mkdir(join(folder, name));
    const saving = await openSave();
    const listed = await answers.listFolder(page, saving.dialog.id, folder);
    // Folders come first, with numbers compared as numbers, so 2 is before 10. `diary.txt` is
    // missing as its ending isn't wanted.
    expect(namesIn(listed)).toEqual(['list 2', 'list 10', 'shop', 'b.csv', 'chosen.csv', 'a.csv']);
    // A folder may be a drive that never answers.
    const looks = ['a.csv', 'list 2'].map((name) =>
      vi.mocked(stat).mock.calls.some(([path]) => path === join(folder, name)),
    );
    // The file was looked at for its time, the folder wasn't.
    expect(looks).toEqual([true, false]);
  });

  test('gives a name the ending of its kind, and replaces no file', async () => {
    // The spaces around the name go. ".05" isn't an ending that the dialog asked for, so ".csv" is
    // added.
    expect(await save(' sales 12.05 ')).toBe(join(folder, 'sales 12.05.csv'));
    expect(await save('prices.xlsx')).toBe(join(folder, 'prices.xlsx.csv'));
    // Endings are compared without regard to case, so nothing is added here.
    expect(await save('Prices.CSV')).toBe(join(folder, 'Prices.CSV'));
    // "chosen" becomes "chosen.csv" before the check, and so meets the same file.
    for (const name of ['chosen.csv', 'chosen']) await expect(save(name)).rejects.toThrow('there already');
  });

  // The long name has 248 characters, which most file systems would take. With ".partial" added it
  // has 256, one more than the usual limit of 255, so it is refused before any writing begins.
  test.each([
    { name: ' ', reason: 'Type a name first.' },
    ...['../new', 'May/new', 'C:\\new', 'May: new', 'new?', '.new', 'May.'].map((name) => ({
      name,
      reason: "A name can't",
    })),
    { name: 'n'.repeat(248), reason: 'ENAMETOOLONG' },
  ])('refuses the name "$name" while another can be typed', async ({ name, reason }) => {
    const { dialog } = await opened(() => dialogs.save(page, { defaultPath: '', filters: [] }));
    await expect(answers.answer(page, dialog.id, [folder], name)).rejects.toThrow(reason);
    const choosing = await opened(() => dialogs.folder(page));
    await expect(answers.makeFolder(page, choosing.dialog.id, folder, name)).rejects.toThrow(reason);
    // Goes through because the refusals above left the dialog open.
    await answers.answer(page, dialog.id, [folder], 'new.csv');
  });

  test('makes a folder where one is chosen, but none among what belongs to programs', async () => {
    const { dialog } = await opened(() => dialogs.folder(page));
    const made = await answers.makeFolder(page, dialog.id, folder, 'May');
    expect([made.path, made.entries]).toEqual([join(folder, 'May'), []]);
    await expect(answers.makeFolder(page, dialog.id, folder, 'May')).rejects.toThrow('there already');
    // `shop` is the data folder that the dialogs were registered with.
    await expect(answers.makeFolder(page, dialog.id, shop, 'May')).rejects.toThrow('TAVO keeps');
    await mkdir(join(folder, '.config'));
    await expect(answers.makeFolder(page, dialog.id, join(folder, '.config'), 'May')).rejects.toThrow('hidden');
    // The mode counts, not the folder: the same folder took "May" from a dialog that chooses
    // folders.
    const saving = await openSave();
    await expect(answers.makeFolder(page, saving.dialog.id, folder, 'June')).rejects.toThrow('Only where');
    expect(existsSync(join(folder, 'June'))).toBe(false);
  });

  test('begins where the same person last chose or saved something, or in the folder to be replaced', async () => {
    // Opens a dialog just to see where it begins, and leaves it unanswered.
    const place = async () => (await openSave()).dialog.folder.path;
    expect(await place()).toBe(homedir());
    await save('new.csv');
    expect(await place()).toBe(folder);
    // A refused answer must not move the starting place, which is set after the checks.
    await expect(save('new.csv', shop)).rejects.toThrow();
    expect(await place()).toBe(folder);
    const documents = join(folder, 'documents');
    await mkdir(documents);
    const { dialog } = await opened(() => dialogs.folder(page, documents));
    expect(dialog.folder.path).toBe(documents);
    for (const hidden of [shop, join(folder, '.trash')])
      await expect(answers.listFolder(page, dialog.id, hidden)).rejects.toThrow('Choose another');
    // The answer is accepted though no such folder exists. The next dialog can't list it and falls
    // back to the home folder.
    await answers.answer(page, dialog.id, [join(folder, 'gone')]);
    expect(await place()).toBe(homedir());
    // Moves the starting place away from home first, so that the last line shows the effect of the
    // new shift.
    await save('newer.csv');
    bridge.openShift('next');
    expect(await place()).toBe(homedir());
  });
});

// A page that draws the dialog itself can answer it with any path.
describe.skipIf(process.platform !== 'linux')('whatever a page has "chosen"', () => {
  // The parent of this test's folder, which holds the program's own code.
  const program = join(import.meta.dirname, '..');
  // Runs after the outer `beforeEach`, which has made `folder` and `shop`.
  beforeEach(async () => {
    for (const name of ['other till', 'shop/kept', 'shop/images', '.config']) await mkdir(join(folder, name));
    for (const name of ['other till/secrets.key', 'backup.tavobackup', 'cloud.db', 'notes.txt', 'shop/kept/logo.png'])
      await writeFile(join(folder, name), 'own');
    await symlink(join(folder, 'other till/secrets.key'), join(folder, 'link.csv'));
    // "same" is a second way into the data folder, and "shown" a visible name for a hidden one.
    // Checks on the spelling of a path alone would miss both.
    await symlink(shop, join(folder, 'same'));
    await symlink(join(folder, '.config'), join(folder, 'shown'));
  });
  // Chooses the path for reading and for writing, so that a later refusal is due to the file and
  // not to a missing choice. `resolve` leaves absolute names such as those under /proc as they
  // are.
  const choose = async (name: string): Promise<void> => {
    chosen = resolve(folder, name);
    await Promise.all([files.pick(caller), files.pickSaveLocation(caller)]);
  };

  test.each([
    ...['other till/secrets.key', 'backup.tavobackup', 'cloud.db', 'notes.txt', 'link.csv', '/proc/self/environ'],
    ...['shop/kept/logo.png', 'same/kept/logo.png'],
  ])('%s is not handed out', async (name) => {
    await choose(name);
    await expect(files.readAsBase64(caller, chosen)).rejects.toThrow(/can be opened here|can't be opened here/);
  });

  test.each([
    ...['other till/secrets.key', 'cloud.db', 'run.sh', join(program, 'index.ts')],
    ...['shop/new.csv', 'same/images/new.csv', '.config/new.csv', 'shown/new.csv', join(program, 'new.csv')],
  ])('%s is not written', async (name) => {
    await choose(name);
    // The pattern leaves out "Choose where", the refusal for a place that was never chosen.
    await expect(files.writeBase64(caller, chosen, btoa('new'))).rejects.toThrow(
      /^(Choose a name|TAVO keeps|That folder)/,
    );
    // Holds for each name, also where the key wasn't the target.
    expect(await readFile(join(folder, 'other till/secrets.key'), 'utf8')).toBe('own');
  });
});

test('pictures stored in one moment keep names of their own', async () => {
  const stored = await Promise.all(
    ['a', 'b', 'c'].map((text) => files.saveStoredImage(caller, btoa(text), 'C:\\Logo.JPG', 'product')),
  );
  const shown = await Promise.all(stored.map(({ fileName }) => files.readStoredImageAsDataUrl(caller, fileName)));
  expect(shown).toEqual(['a', 'b', 'c'].map((text) => `data:image/jpeg;base64,${btoa(text)}`));
  // The test clock starts at 1,800,000,000,000, and the three names end in that number and the two
  // after it. They are sorted because it doesn't matter which picture got which. The ending is in
  // small letters though "Logo.JPG" was given.
  expect(stored.map(({ fileName }) => fileName).sort()).toEqual(
    [0, 1, 2].map((one) => `/products/product-180000000000${one}.jpg`),
  );
  // Just the three pictures, with no partly written file left beside them.
  expect(await readdir(join(shop, 'images'))).toHaveLength(3);
});

test.each(['../settings.json', '..', '', 'missing.png', 'C:\\images\\missing.png'])(
  'the reference %j leads to no picture',
  async (reference) => {
    // Answers null instead of failing, for a path that leads out of the folder as for a picture
    // that is missing.
    expect(await files.readStoredImageAsDataUrl(caller, reference)).toBeNull();
  },
);

test('a picture may be no heavier than the screens make it', async () => {
  // One byte more than six million, which makes 8,000,004 characters in base64.
  const heavy = Buffer.alloc(6_000_001).toString('base64');
  await expect(files.saveStoredImage(caller, heavy, 'a.png', 'logo')).rejects.toThrow('too large');
});

test('a category may only have letters and digits', async () => {
  // The category becomes part of the file's name, where "../" would lead to another folder.
  await expect(files.saveStoredImage(caller, btoa('x'), 'a.png', '../x')).rejects.toThrow('letters and digits');
  // Without a name to take the ending from, it is ".png".
  expect((await files.saveStoredImage(caller, btoa('x'), '', 'logo')).fileName).toMatch(/^logo-\d+\.png$/);
});
