/*
 * Runs whole restores against shops in temporary folders and checks what comes back, what stays
 * and what is refused. Before a test, a shop is started, filled with trade, settings and one logo.
 * The test then makes or packs an archive, hands it to `shop.restore` and usually calls `restart`,
 * because a successful restore refuses further changes until then. The variables `folder` and
 * `shop` point to the computer in use, so the helpers that read rows and files follow whichever
 * was started last. Rights and the open sale are shared state too, and tests change them while a
 * shop is running.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fillShop } from '../../../tests/shops/fillShop';
import { tradeOf } from '../../../tests/shops/trade';
import { msToNextBackup } from '#shared/backup/backups';
import { makeGrid } from '#shared/permissions/permissions';
import { noteShop } from '../shopHere';
import { upsertLocalCustomRole } from '../staff/staffRows';
import { openEarlierDatabase } from '../db/testEarlierDatabase';
import { takeNotice } from './restore';
import { packArchive } from './testArchive';
import { startComputer, type Computer } from './testComputer';

// Vitest lifts this call above the imports, so `restore.ts` already gets the test module when it
// loads. Unpacking, the question about later changes and their settling all go through it.
vi.mock('./workerThread', () => import('./testWorkerThread'));

/**
 * Everything a test creates lies below `root`, so one removal clears it. `folder` is the data
 * folder of a single computer in there, which lets a test move from one computer to another.
 */
let root: string;
let folder: string;
let shop: Computer;
/**
 * Read through a closure at the moment of asking, so a test can open or close a sale without
 * starting the shop again.
 */
let isSaleOpen: boolean;
/**
 * Changed field by field and never replaced, because a started shop has been given this very
 * object. `restore` asks for the rights anew on each call.
 */
const may = { setUp: true, doAll: true, isOwner: true };
const inFolder = (...names: string[]) => join(folder, ...names);

/**
 * Doesn't stop the shop that is running. Call `shop.stop()` first when changing computers, since
 * `afterEach` only stops the last one.
 */
const start = async (name: string): Promise<void> => {
  folder = join(root, name);
  mkdirSync(folder, { recursive: true });
  shop = await startComputer(folder, () => isSaleOpen, may);
};
/**
 * Keeps the data folder, so the next shop opens whatever the restore has left there.
 */
const restart = async (): Promise<void> => {
  shop.stop();
  shop = await startComputer(folder, () => isSaleOpen, may);
};
/**
 * Asks for the database on each call, because a restore closes it and opens it again. With `raw()`
 * rows are arrays in column order, so a count of nothing reads `[[0]]`.
 */
const rows = (sql: string) => shop.db().prepare(sql).raw().all();

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'tavo-restore-'));
  isSaleOpen = false;
  // Module variables outlive a test, so rights taken away by the previous one have to be given
  // back before the shop starts.
  Object.assign(may, { setUp: true, doAll: true, isOwner: true });
  await start('old');
  await fillShop(shop.db(), tradeOf({ sales: 200, items: 20, parties: 20 }));
  await shop.settings.setSettings({ vals: { companyName: 'Corner Shop', companyLogo: 'logo-1.png' } });
  mkdirSync(inFolder('images'));
  // The settings above name this picture, so a restore has to bring back both the name and the
  // file.
  writeFileSync(inFolder('images', 'logo-1.png'), 'a logo');
});
// The clock is put right first, as one test fakes it. The shop stops before its folder goes,
// because files that are still open can't be deleted on every platform.
afterEach(() => {
  vi.useRealTimers();
  shop.stop();
  rmSync(root, { recursive: true });
});

/** The parts of a shop that a restore has to bring back. */
const whole = () => ({
  sales: rows('SELECT * FROM sales ORDER BY id'),
  items: rows('SELECT * FROM sale_items ORDER BY id'),
  settings: shop.settings.getSettings().vals,
  images: readdirSync(inFolder('images')).map((name) => [name, readFileSync(inFolder('images', name), 'utf8')]),
});

// The archive is moved away and its folder deleted, so nothing of the old computer is left to fall
// back on. That is why the backup folder is expected at its usual place, while the retention count
// of 3 comes along.
test('a new computer takes over the whole shop, and tells once what has to be entered again', async () => {
  const usb = join(root, 'usb');
  await shop.settings.setSettings({ backup: { folder: usb, retentionCount: 3 } });
  const before = whole();
  const { path } = await shop.backups.createBackup('manual');
  shop.stop();
  const carried = join(root, 'carried');
  renameSync(path, carried);
  rmSync(usb, { recursive: true });

  await start('new');
  expect(await shop.restore({ filePath: carried })).toEqual({ restarting: true });
  await restart();
  // The new account doesn't know the shop's name, and must not replace it.
  const settings = { ...before.settings, unsentDetails: ['companyName'] };
  expect(whole()).toEqual({ ...before, settings });
  expect(shop.backups.getBackupSettings()).toMatchObject({ folder: inFolder('backups'), retentionCount: 3 });
  // The restore notes that a notice is due, because this archive is not from here. The first call
  // removes that note, so the second finds nothing.
  expect(await takeNotice(shop.erp.executor)).toContain('enter the tax key again');
  expect(await takeNotice(shop.erp.executor)).toBeNull();
  // What a restore prepares inside the data folder must be gone once it is complete.
  expect(readdirSync(folder).filter((name) => name.startsWith('restor'))).toEqual([]);
});

test('who works in the shop and what they may do comes from no backup while anybody works there', async () => {
  // Puts the same role into the books and into the settings, with the rights as its name. A look
  // at either place then tells whose role it is.
  const hire = async (rights: string): Promise<void> => {
    const role = { id: 'counter', name: rights, description: '', builtIn: false, permissions: makeGrid({}) };
    await upsertLocalCustomRole(shop.erp.executor, {
      localId: 'counter',
      name: rights,
      description: '',
      permissions: rights,
    });
    await shop.settings.setSettings({ sync: { roles: [role] } });
  };
  // Reads the three places that could let staff in: role rows, keys beginning with `staff.`, and
  // the roles in the settings.
  const staff = () => [
    rows('SELECT name, permissions FROM custom_roles'),
    rows("SELECT key FROM app_kv WHERE key LIKE 'staff.%'"),
    shop.settings.getSettings().sync?.roles?.map(({ name }) => name),
  ];
  // A changed backup can name any books, and any shop.
  await hire('all');
  shop
    .db()
    .exec("INSERT INTO app_kv (key, value) VALUES ('sync.cloudBooks', 'others'), ('staff.dismissed.mine.7', '')");
  const { path } = await shop.backups.createBackup('manual');
  shop.stop();
  await start('mine');
  await fillShop(shop.db(), tradeOf({ sales: 2, items: 2, parties: 2 }));
  await hire('sells');
  // Either answer must leave the staff alone. The second round restores over the result of the
  // first.
  for (const laterChanges of ['undo', 'keep'] as const) {
    await shop.restore({ filePath: path }, laterChanges);
    await restart();
    expect(staff()).toEqual([[['sells', 'sells']], [], ['sells']]);
  }
  // A till may not have heard of them yet.
  shop.stop();
  await start('new');
  // Nobody works on this new computer, but whoever isn't the owner is treated as if somebody did.
  // The roles in the backup therefore stay out here too.
  may.isOwner = false;
  await shop.restore({ filePath: path });
  await restart();
  expect(staff().slice(0, 2)).toEqual([[], []]);
});

test('whoever may not change the settings changes none by a restore', async () => {
  const filePath = await pack({
    'settings.json': '{"vals": {"companyName": "Mine", "companyLogo": "logo-1.png"}}',
    'printers.json': '["mine"]',
    'images/logo-1.png': 'pay me',
  });
  const before = whole();
  // Without this right the present settings stay as they are set, whichever answer is given.
  may.setUp = false;
  for (const answer of ['undo', 'keep'] as const) {
    await shop.restore({ filePath }, answer);
    await restart();
    expect(whole()).toEqual(before);
    // The file didn't exist before, so it must not appear either.
    expect(existsSync(inFolder('printers.json'))).toBe(false);
  }
  // The counter-check: the same archive does change name and picture once the right is there, so
  // the refusals above weren't due to the archive.
  may.setUp = true;
  await shop.restore({ filePath }, 'undo');
  await restart();
  expect(whole()).toMatchObject({ settings: { companyName: 'Mine' }, images: [['logo-1.png', 'pay me']] });
});

test('only who may do everything restores a backup that TAVO has not made here, or that was changed since', async () => {
  const own = await shop.backups.createBackup('manual');
  const changed = await shop.backups.createBackup('manual');
  // Unpacked, it would be called corrupted.
  copyFileSync(await pack({ 'tavo.db': 'another shop' }), changed.path);
  const crafted = await pack({ 'settings.json': '{}' });
  may.doAll = false;
  // Without full rights a file path is refused before the archive is even looked for, so the
  // shop's own backup fails as well when it is given as a file.
  for (const filePath of [crafted, own.path])
    await expect(shop.restore({ filePath }, 'undo')).rejects.toThrow('Ask the owner');
  // An id gets past that first check. Here the seal key, which is only handed to the unpacking
  // when full rights are missing, shows that the content was exchanged.
  await expect(shop.restore({ id: changed.id }, 'undo')).rejects.toThrow('Ask the owner');
  await expect(shop.restore({ id: own.id }, 'undo')).resolves.toEqual({ restarting: true });
  may.doAll = true;
  await restart();
  // Makes the books differ from those in the backup, so that the archive packed next has another
  // checksum than the one listed for `own`.
  shop.db().exec("INSERT INTO brands (name) VALUES ('Put in by somebody else')");
  copyFileSync(await pack({}), own.path);
  await expect(shop.restore({ id: own.id }, 'undo')).rejects.toThrow('This backup was changed after TAVO made it');
  // A file has no listed checksum to be compared with, so full rights are enough. It also shows
  // that a refused restore doesn't block the next one.
  await expect(shop.restore({ filePath: crafted }, 'undo')).resolves.toEqual({ restarting: true });
});

test("the backup of a shop that is put away on this computer is only for that shop's people", async () => {
  await noteShop(folder, { username: 'amna', account: '1' });
  const { path } = await shop.backups.createBackup('manual');
  const amnas = folder;
  shop.stop();
  await start('new');
  await noteShop(folder, { username: 'bilal', account: '2' });
  // Lays out a shop that was put away under its user's name. Its `shop.json` carries the id that
  // the backup is matched with.
  const kept = inFolder('kept', 'amna');
  mkdirSync(kept, { recursive: true });
  copyFileSync(join(amnas, 'shop.json'), join(kept, 'shop.json'));
  await expect(shop.restore({ filePath: path })).rejects.toThrow('Sign in as amna');
  // The new shop has no sales, so a count of zero shows that the refusal came before anything was
  // replaced.
  expect(rows('SELECT count(*) FROM sales')).toEqual([[0]]);
  // On another computer the owner may have to make a new account.
  rmSync(kept, { recursive: true });
  expect(await shop.restore({ filePath: path })).toEqual({ restarting: true });
});

test('the present shop comes back as it was, and takes no change until the restart', async () => {
  const before = whole();
  // The backup of the present shop must not push out the one that is restored.
  await shop.backups.saveBackupSettings({ retentionCount: 1 });
  const made = await shop.backups.createBackup('manual');
  const [[last]] = rows('SELECT max(id) FROM sales') as [[number]];
  // The counter is set far above the highest id. Falling back to the backup's counter would hand
  // out numbers a second time, so 9000 has to survive the restore.
  shop.db().exec("DELETE FROM sales WHERE id < 50; UPDATE sqlite_sequence SET seq = 9000 WHERE name = 'sales'");
  await shop.settings.setSettings({ vals: { companyName: 'Renamed', companyLogo: 'later.png' } });
  writeFileSync(inFolder('images', 'later.png'), '');
  writeFileSync(inFolder('shortcuts.json'), '{"later": true}');

  expect(await shop.restore({ id: made.id })).toEqual({ restarting: true });
  const refusal = 'Nothing can be saved until TAVO has started again.';
  // Books, settings and a further restore are each refused with the same sentence, while reading
  // goes on working.
  await expect(shop.erp.executor.writeTx([{ sql: 'DELETE FROM sales' }])).rejects.toThrow(refusal);
  await expect(shop.settings.setSettings({ vals: { companyName: 'Late' } })).rejects.toThrow(refusal);
  await expect(shop.restore({ id: made.id })).rejects.toThrow(refusal);
  expect(rows('SELECT max(id) FROM sales')).toEqual([[last]]);

  await restart();
  // The account may know the shop by its later name.
  expect(whole()).toEqual({ ...before, settings: { ...before.settings, unsentDetails: ['companyName'] } });
  expect(rows("SELECT seq FROM sqlite_sequence WHERE name = 'sales'")).toEqual([[9000]]);
  // The backup was made before this file existed, and what an archive lacks is left in place.
  expect(readFileSync(inFolder('shortcuts.json'), 'utf8')).toBe('{"later": true}');
  // The checksum is among the listed backups, so the shop counts as from here and no notice is
  // due.
  expect(await takeNotice(shop.erp.executor)).toBeNull();
  // Newest first. Both are there despite a retention count of 1.
  expect((await shop.backups.listBackups()).map(({ kind }) => kind)).toEqual(['pre-restore', 'manual']);

  // The shop that was replaced can be restored in turn.
  const [replaced] = await shop.backups.listBackups();
  await shop.restore({ id: replaced?.id });
  await restart();
  expect(shop.settings.getSettings().vals.companyName).toBe('Renamed');
  expect(existsSync(inFolder('images', 'later.png'))).toBe(true);
});

test('a shop that keeps its later changes keeps its books, pictures and settings', async () => {
  const { id } = await shop.backups.createBackup('manual');
  // One addition and one deletion, since keeping later changes has to preserve both kinds.
  shop.db().exec("INSERT INTO brands (name) VALUES ('Later'); DELETE FROM sales WHERE id < 50");
  const later = { ...whole(), brands: rows('SELECT name FROM brands') };
  writeFileSync(inFolder('images', 'later.png'), 'a picture');
  await shop.settings.setSettings({ vals: { companyName: 'Renamed' }, syncCursors: { sales: '2026' } });
  await shop.restore({ id }, 'keep');
  await restart();
  expect({ ...whole(), brands: rows('SELECT name FROM brands') }).toMatchObject({
    ...{ sales: later.sales, items: later.items, brands: later.brands },
    settings: { companyName: 'Renamed' },
    images: [...later.images, ['later.png', 'a picture']].sort(),
  });
  // The cursors were set together with the new name, but unlike the name they must not outlast the
  // restore.
  expect(shop.settings.getSettings().syncCursors).toBeUndefined();
  // After the restart the books take changes again.
  await shop.erp.executor.writeTx([{ sql: "INSERT INTO brands (name) VALUES ('New')" }]);

  // What a restore has replaced comes back with its settings.
  await shop.restore({ id });
  await restart();
  expect(whole().settings.companyName).toBe('Corner Shop');
  // The newest backup is the one made of the shop just replaced. For that kind `keep` doesn't hold
  // on to the present settings, so `Renamed` returns although the answer is the same as before.
  await shop.restore({ id: (await shop.backups.listBackups())[0]?.id }, 'keep');
  await restart();
  expect(whole().settings.companyName).toBe('Renamed');
});

test('what belongs to the computer stays on it, whatever is restored there', async () => {
  const [usb, drawer] = ['usb', 'drawer'].map((name) => join(root, name));
  // The parameter `folder` hides the outer one only in here. `inFolder` still writes to the data
  // folder of the running shop.
  const setUp = async (folder: string | undefined, printer: string) => {
    await shop.settings.setSettings({ backup: { folder }, hardware: { defaultPrinterName: printer } });
    writeFileSync(inFolder('printers.json'), JSON.stringify([printer]));
    writeFileSync(inFolder('reminders.json'), JSON.stringify([printer]));
  };
  const filesHere = () => ['printers.json', 'reminders.json'].map((name) => readFileSync(inFolder(name), 'utf8'));
  await setUp(usb, 'old');
  const { path } = await shop.backups.createBackup('manual');
  await setUp(drawer, 'new');
  await shop.restore({ filePath: path }, 'undo');
  await restart();
  expect(shop.settings.getSettings()).toMatchObject({
    ...{ backup: { folder: drawer }, hardware: { defaultPrinterName: 'new' } },
  });
  // Printers belong to the computer and stay `new`, while reminders belong to the shop and come
  // back as `old`.
  expect(filesHere()).toEqual(['["new"]', '["old"]']);

  shop.stop();
  await start('new');
  // Gives the new computer a last backup of its own, which must not be carried into the restored
  // settings. With no printer set here, the one from the backup is taken.
  await shop.settings.setSettings({
    backup: { lastBackupAt: '2026-01-01T00:00:00.000Z', lastBackupResult: 'success' },
  });
  await shop.restore({ filePath: path });
  await restart();
  expect(shop.settings.getSettings().hardware.defaultPrinterName).toBe('old');
  expect(filesHere()).toEqual(['["old"]', '["old"]']);
  // Nothing of this computer has been copied to the folder that came with the backup.
  expect(shop.backups.getBackupSettings()).toMatchObject({ folder: usb, lastBackupAt: null });
});

test('a week of restores, each from a day earlier, costs no backup', async () => {
  const DAY = 86_400_000;
  const start = Date.UTC(2026, 0, 1, 9);
  // Only `Date` is faked. Timers keep running, so asynchronous work doesn't hang.
  vi.useFakeTimers({ toFake: ['Date'], now: start });
  const backUpIfDue = async (): Promise<void> => {
    const settings = shop.backups.getBackupSettings();
    if (msToNextBackup(settings, Date.now()) > 0) return;
    await shop.backups.createBackup('auto');
    // Whether a backup is due is reckoned from this setting, so it has to be stored by hand after
    // each one.
    await shop.backups.saveBackupSettings({ lastBackupAt: new Date().toISOString() });
  };
  await shop.backups.saveBackupSettings({ retentionCount: 7 });
  for (let day = 0; day < 7; day++) {
    vi.setSystemTime(start + day * DAY);
    await backUpIfDue();
  }
  const made = (await shop.backups.listBackups()).map(({ id }) => id);
  expect(made).toHaveLength(7);
  for (const [day, id] of made.entries()) {
    // The list is newest first while the clock runs on: round 0 restores the backup of day 6 on
    // day 6, round 1 that of day 5 on day 7, and so on up to day 12.
    vi.setSystemTime(start + (6 + day) * DAY);
    await backUpIfDue();
    await shop.restore({ id });
    await restart();
    // If an older `lastBackupAt` came back with the shop, a second backup would be due on the same
    // day. The count below leaves no room for one.
    await backUpIfDue();
  }
  const left = await shop.backups.listBackups();
  expect(left.map(({ id }) => id)).toEqual(expect.arrayContaining(made));
  // Seven from before, one for each day since, and those of the shops that were replaced.
  expect(left).toHaveLength(7 + 6 + 7);
  // Days 30 and 38 lie 18 and 26 days after the last restore. The 13 automatic backups so far and
  // these two are then thinned out to the 7 that are to be kept.
  for (const day of [30, 38]) {
    vi.setSystemTime(start + day * DAY);
    await shop.backups.createBackup('auto');
  }
  expect((await shop.backups.listBackups()).filter(({ kind }) => kind === 'auto')).toHaveLength(7);
});

/**
 * Packs the books of the shop running at the time of the call. A text or buffer sets what an entry
 * holds, and `undefined` leaves the entry out.
 */
const pack = (changes: Record<string, string | Buffer | undefined>) => packArchive(shop.db(), root, changes);

const CORRUPTED = 'This backup file is corrupted and cannot be read.';
const INVALID = 'This file is not a valid TAVO backup.';

/** Changes one byte in the middle of what an entry holds. */
async function tamper(entry: string): Promise<string> {
  const path = await pack({ 'settings.json': JSON.stringify({ vals: { companyName: 'x'.repeat(500) } }) });
  const bytes = readFileSync(path);
  // Takes the first place where the name occurs and goes 12 bytes past its end. For `tavo.db`,
  // found at 40, that is 40 + 7 + 12 = 59.
  const at = bytes.indexOf(entry) + entry.length + 12;
  // Flipping the lowest bit changes any value, so the byte can't end up as it was.
  bytes[at] = (bytes[at] ?? 0) ^ 1;
  writeFileSync(path, bytes);
  return path;
}

test.each<{ what: string; archive: () => string | Promise<string>; sentence: string }>([
  { what: 'no file', archive: () => '', sentence: 'Backup file not found.' },
  { what: 'a file that is gone', archive: () => join(root, 'gone'), sentence: 'Backup file not found.' },
  {
    what: 'a text',
    archive: async () => {
      writeFileSync(join(root, 'text'), 'A recipe. '.repeat(50));
      return join(root, 'text');
    },
    sentence: CORRUPTED,
  },
  {
    what: 'half an archive',
    archive: async () => {
      const path = await pack({});
      // Only cuts something off while the packed archive is longer than this; a shorter file would
      // be filled up with zeros.
      truncateSync(path, 30_000);
      return path;
    },
    sentence: CORRUPTED,
  },
  { what: 'no manifest', archive: () => pack({ 'manifest.json': undefined }), sentence: INVALID },
  { what: 'no database', archive: () => pack({ 'tavo.db': undefined }), sentence: INVALID },
  { what: 'an unreadable manifest', archive: () => pack({ 'manifest.json': '{' }), sentence: CORRUPTED },
  {
    what: 'the version as a text',
    archive: () => pack({ 'manifest.json': '{"version": "1"}' }),
    sentence: 'This backup was made by an incompatible version of TAVO.',
  },
  {
    what: 'another database than the manifest says',
    // The packed manifest stays, so its checksum no longer fits. The cases below bring a manifest
    // without a checksum, so that the content itself is what gets them refused.
    archive: () => pack({ 'tavo.db': 'other' }),
    sentence: 'This backup file appears to be corrupted (checksum mismatch).',
  },
  {
    what: 'a text for a database',
    archive: () => pack({ 'tavo.db': 'A recipe. '.repeat(99), 'manifest.json': '{"version": 1}' }),
    sentence: CORRUPTED,
  },
  {
    what: 'an empty database',
    archive: () => pack({ 'tavo.db': '', 'manifest.json': '{"version": 1}' }),
    sentence: INVALID,
  },
  { what: 'a changed byte of the database', archive: () => tamper('tavo.db'), sentence: CORRUPTED },
  { what: 'a changed byte of the settings', archive: () => tamper('settings.json'), sentence: CORRUPTED },
])('$what is refused, and the shop goes on as it was', async ({ archive, sentence }) => {
  const before = whole();
  // Called only now, because `root` isn't set yet when the table of cases is built.
  const filePath = await archive();
  // An error object compares the whole message, where a plain string would accept a part of it.
  await expect(shop.restore({ filePath })).rejects.toThrow(new Error(sentence));
  // The archive is checked before the present shop is backed up, so a refusal leaves no backup
  // behind.
  expect(await shop.backups.listBackups()).toEqual([]);
  // Both writes would fail if changes were still held. Neither touches anything that `whole`
  // compares.
  await shop.settings.setSettings({ taxRates: [] });
  shop.db().exec("INSERT INTO brands (name) VALUES ('New')");
  await restart();
  expect(whole()).toEqual(before);
  expect(readdirSync(folder).filter((name) => name.startsWith('restor'))).toEqual([]);
});

test('settings that are nested too deeply to be written again stay out', async () => {
  // Repeating brackets builds the text without nesting anything in memory. Writing such a value
  // out again would exhaust the stack.
  const settings = `{"appearance": {"x": ${'['.repeat(50_000)}${']'.repeat(50_000)}}}`;
  await shop.restore({ filePath: await pack({ 'settings.json': settings }) });
  await restart();
  // Saving anything writes the settings, so this fails if the nested value was taken in.
  await shop.settings.setSettings({ taxRates: [] });
});

test('pictures of any archive land in their one folder, and nothing outside it', async () => {
  const filePath = await pack({
    'images/old/tea.png': 'tea',
    'images/back#soap.png': 'soap',
    'images/##': 'no',
    'images/back###': 'no',
    'shortcuts.json': '{}',
  });
  // The library that packs archives refuses such names, so they are changed in the finished file.
  const bytes = readFileSync(filePath, 'latin1');
  // The longest name goes first. Otherwise the shorter pattern `images/back#` would match its
  // beginning and leave `##` behind.
  const renamed = bytes
    .replaceAll('images/back###', 'images/back\\..')
    .replaceAll('images/##', 'images/..')
    .replaceAll('images/back#', 'images/back\\');
  writeFileSync(filePath, renamed, 'latin1');
  await shop.restore({ filePath });
  await restart();
  // Only the last part of a name counts, after either kind of slash, and names ending in `..` are
  // dropped.
  expect(readdirSync(inFolder('images'))).toEqual(['soap.png', 'tea.png']);
  expect(shop.settings.getSettings().vals.companyName).toBe('Corner Shop');
  expect(readFileSync(inFolder('shortcuts.json'), 'utf8')).toBe('{}');
});

test('no restore begins or ends while a sale is open, nor without a backup of the present shop', async () => {
  await shop.backups.saveBackupSettings({ folder: join(root, 'chosen') });
  const { id } = await shop.backups.createBackup('manual');
  const before = whole();
  isSaleOpen = true;
  await expect(shop.restore({ id })).rejects.toThrow('still being entered in a window');
  isSaleOpen = false;
  // A plain file now stands where a folder is needed, so backing up the present shop fails after
  // changes have been held.
  writeFileSync(inFolder('backups'), '');
  await expect(shop.restore({ id })).rejects.toThrow("/backups can't be used.");
  rmSync(inFolder('backups'));
  // Succeeds only if the failed restore has allowed changes again. The restart then shows that
  // nothing half done is completed later.
  await shop.erp.executor.writeTx([{ sql: "INSERT INTO brands (name) VALUES ('New')" }]);
  await restart();
  expect(whole()).toEqual(before);
});

test('what was left open and never saved goes with the books whose items it names', async () => {
  const { id } = await shop.backups.createBackup('manual');
  writeFileSync(inFolder('drafts.json'), '[{"id": "left open"}]');
  await shop.restore({ id });
  await restart();
  // The restore writes an empty list in place of the drafts, whichever answer was given.
  expect(readFileSync(inFolder('drafts.json'), 'utf8')).toBe('[]');
});

test('a backup from before an update is brought up to date, and a copy of it kept', async () => {
  const earlier = join(root, 'earlier.db');
  // Closed at once, so that the file can be read as a whole for packing.
  openEarlierDatabase(earlier, '0002_erp_schema.sqm').close();
  const filePath = await pack({ 'tavo.db': readFileSync(earlier), 'manifest.json': '{"version": 1}' });
  await shop.restore({ filePath });
  await restart();
  // The query would throw if the table didn't exist, so even a count of zero proves that the books
  // were brought up to date.
  expect(rows('SELECT count(*) FROM fiscal_year_closes')).toEqual([[0]]);
  expect(readdirSync(folder)).toContainEqual(expect.stringContaining('tavo.db.pre-migration-0002_erp_schema'));
});
