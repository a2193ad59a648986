import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  copyFileSync,
  createWriteStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
  type StatsFs,
} from 'node:fs';
import { statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fillShop } from '../../../tests/shops/fillShop';
import { tradeOf } from '../../../tests/shops/trade';
import { allWritten } from '#platform/files';
import { findProgram } from '#platform/programs';
import { canStartStranger } from '#platform/testStranger';
import type { BackupEntry, BackupKind } from '#shared/backup/backups';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { explain } from '../failures';
import { noteShop } from '../shopHere';
import { MANIFEST_FILE_NAME, openBackupList } from './backupList';
import { openBackupSchedule } from './schedule';
import { tryFolder } from './pack';
import { startComputer, type Computer } from './testComputer';
import { unpackShop } from './unpack';
import { openUploads } from './uploads';

vi.mock('./workerThread', () => import('./testWorkerThread'));
vi.mock('#platform/disks', () => ({
  areOnDifferentDisks: async (one: string, other: string) => one.includes('stick') !== other.includes('stick'),
}));
vi.mock('node:fs/promises', { spy: true });
vi.mock('node:fs', async (load) => {
  const real = await load<typeof import('node:fs')>();
  return { ...real, createWriteStream: vi.fn(real.createWriteStream) };
});

let root: string;
let folder: string;
let shop: Computer;
const inFolder = (...names: string[]) => join(folder, ...names);
const outside = (name: string) => join(root, name);

beforeEach(async () => {
  root = mkdtempSync(join(tmpdir(), 'tavo-backups-'));
  folder = join(root, 'data');
  mkdirSync(folder);
  shop = await startComputer(folder);
});
afterEach(() => {
  vi.useRealTimers();
  shop.stop();
  rmSync(root, { recursive: true });
});

const archivesIn = (path: string) => readdirSync(path).filter((name) => name.endsWith('.tavobackup'));
const trade = () => fillShop(shop.db(), tradeOf({ sales: 300, items: 20, parties: 20 }));
const SALE = `INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, grand_total, paymentmethod)
  VALUES (hex(randomblob(8)), 1, 'Asif', 1, '', 50, 50, 'cash')`;
const sellTea = () => shop.db().exec(SALE);

const hasJudges = ['unzip', 'sha256sum', 'sqlite3'].every((name) => findProgram(name));

test.skipIf(!hasJudges)(
  'an archive made while the shop sells holds one moment of it, and other programs read it',
  async () => {
    await trade();
    await shop.settings.setSettings({ vals: { companyName: 'Corner Shop', companyLogo: 'logo-1.png' } });
    shop.db().exec("UPDATE products SET image = '/products/tea.png' WHERE id = 1");
    mkdirSync(inFolder('images', 'old'), { recursive: true });
    writeFileSync(inFolder('images', 'logo-1.png'), 'a logo');
    writeFileSync(inFolder('images', 'logo-2.png'), 'never chosen');
    writeFileSync(inFolder('images', 'old', 'tea.png'), 'tea');
    writeFileSync(inFolder('gmail-account.json'), '{}');

    let isDone = false;
    const backup = shop.backups.createBackup('manual').finally(() => (isDone = true));
    // One sale waits for the other, which leaves a busy computer time for the backup. As the sync does, each notes in the
    // settings how many sales the books have.
    for (let sold = 1; !isDone; sold++) {
      sellTea();
      await shop.settings.setSettings({ syncCursors: { sales: '1'.repeat(sold) } });
      await setTimeout(1);
    }
    const made = await backup;
    await allWritten();
    expect(made).toEqual({
      id: expect.stringMatching(/^[0-9a-f-]{36}$/),
      fileName: `tavo-backup-${made.createdAt.replace(/[:.]/g, '-')}.tavobackup`,
      path: inFolder('backups', made.fileName),
      kind: 'manual',
      sales: expect.any(Number),
      isOutside: false,
      createdAt: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/),
      sizeBytes: readFileSync(made.path).length,
      dbChecksum: expect.stringMatching(/^[0-9a-f]{64}$/),
    });
    expect(JSON.parse(readFileSync(inFolder(MANIFEST_FILE_NAME), 'utf8'))).toEqual([made]);
    expect(readdirSync(inFolder('backups'))).toEqual([made.fileName]);

    expect(execFileSync('unzip', ['-t', made.path], { encoding: 'utf8' })).toContain('No errors detected');
    const names = execFileSync('unzip', ['-Z1', made.path], { encoding: 'utf8' }).trim().split('\n');
    expect([names[0], names[1], names.at(-1)]).toEqual(['tavo.db', 'settings.json', 'manifest.json']);
    expect(names.slice(2, -1).sort()).toEqual(['images/logo-1.png', 'images/old/tea.png']);
    execFileSync('unzip', ['-q', made.path, '-d', inFolder('out')]);
    expect(execFileSync('sha256sum', [inFolder('out', 'tavo.db')], { encoding: 'utf8' })).toContain(made.dbChecksum);
    expect(JSON.parse(readFileSync(inFolder('out', 'manifest.json'), 'utf8'))).toEqual({
      version: 1,
      appVersion: '1.2.3',
      seal: expect.any(String),
      createdAt: made.createdAt,
      kind: 'manual',
      sales: made.sales,
      dbChecksum: made.dbChecksum,
    });
    const query = 'PRAGMA integrity_check; SELECT count(*) FROM products; SELECT count(*) - 300 FROM sales;';
    expect(made.sales).toBeGreaterThanOrEqual(300);
    const answer = execFileSync('sqlite3', [inFolder('out', 'tavo.db'), query], { encoding: 'utf8' }).split('\n');
    expect(answer.slice(0, 2)).toEqual(['ok', '20']);
    const { syncCursors } = JSON.parse(readFileSync(inFolder('out', 'settings.json'), 'utf8'));
    expect(syncCursors?.sales.length ?? 0).toBeLessThanOrEqual(Number(answer[2]));
  },
);

/** Makes backups on successive days, and answers the days of those that are kept. */
async function make(
  kinds: (BackupKind | 'empty')[],
  retentionCount: number,
  into = inFolder('backups'),
): Promise<string[]> {
  vi.useFakeTimers({ toFake: ['Date'] });
  await shop.backups.saveBackupSettings({ retentionCount });
  for (const [day, kind] of kinds.entries()) {
    vi.setSystemTime(new Date(Date.UTC(2026, 0, day + 1)));
    shop.db().exec('DELETE FROM sales');
    if (kind !== 'empty') sellTea();
    await shop.backups.createBackup(kind === 'empty' ? 'auto' : kind);
  }
  const left = await shop.backups.listBackups();
  expect(archivesIn(into).sort().reverse()).toEqual(left.map(({ fileName }) => fileName));
  return left.map(({ createdAt }) => String(new Date(createdAt).getUTCDate()));
}

test.each<{ what: string; kinds: (BackupKind | 'empty')[]; keep: number; left: string }>([
  {
    what: 'the newest stay, whoever made them, and those before a restore or an update',
    kinds: ['pre-update', 'manual', 'auto', 'manual', 'pre-restore', 'auto', 'manual'],
    keep: 2,
    left: '7 6 5 1',
  },
  { what: 'a count of 0 keeps the one just made', kinds: ['manual', 'manual'], keep: 0, left: '2' },
  { what: 'a fraction counts as its whole part', kinds: ['auto', 'auto', 'auto'], keep: 2.9, left: '3 2' },
  { what: 'an empty shop pushes out nothing', kinds: ['auto', 'empty', 'empty', 'empty'], keep: 1, left: '4 3 2 1' },
  {
    what: 'nor do its backups once there is trade again',
    kinds: ['auto', 'auto', 'empty', 'empty', 'empty', 'auto'],
    keep: 2,
    left: '6 5 2',
  },
])('$what', async ({ kinds, keep, left }) => {
  expect((await make(kinds, keep)).join(' ')).toBe(left);
});

test('several backups of one day push out no earlier day', async () => {
  await make(['manual', 'manual', 'auto'], 3);
  for (const _again of [1, 2, 3, 4]) await shop.backups.createBackup('manual');
  const left = await shop.backups.listBackups();
  expect(left.map(({ createdAt }) => new Date(createdAt).getUTCDate())).toEqual([3, 2, 1]);
});

test('the newest backups are kept, and come first, even if the clock ran ahead before', async () => {
  await make(['manual', 'manual'], 2);
  const made: BackupEntry[] = [];
  for (const day of [0, 1]) {
    vi.setSystemTime(day * 86_400_000);
    made.push(await shop.backups.createBackup('manual'));
  }
  expect((await shop.backups.listBackups()).map(({ id }) => id)).toEqual(made.map(({ id }) => id).reverse());
});

test.each([
  ['ran ahead', Date.UTC(2026, 1, 20)],
  ['was behind', Date.UTC(2015, 0, 1)],
])(
  'a restore under a clock that %s keeps all backups for a week from the next one, also without the safety copy',
  async (_clock, restoredAt) => {
    await make(['manual', 'manual'], 5);
    await shop.backups.saveBackupSettings({ retentionCount: 1 });
    vi.setSystemTime(restoredAt);
    const { id } = await shop.backups.replaceShop((backUp) => backUp());
    await shop.backups.deleteBackup(id);
    const leftOn = async (day: number) => {
      vi.setSystemTime(Date.UTC(2026, 0, day));
      await shop.backups.createBackup('auto');
      return (await shop.backups.listBackups()).map(({ kind }) => kind).join(' ');
    };
    expect(await leftOn(3)).toBe('auto manual manual');
    expect(await leftOn(9)).toBe('auto auto manual manual');
    expect(await leftOn(11)).toBe('auto');
  },
);

test('backups on a disk that is unplugged stay in the list, and are pruned once it is back', async () => {
  const [stick, drawer] = [outside('stick'), outside('drawer')];
  await shop.backups.saveBackupSettings({ folder: stick });
  await make(['manual', 'manual', 'manual'], 5, stick);
  renameSync(stick, drawer);
  vi.setSystemTime(Date.UTC(2026, 0, 4));
  await shop.backups.saveBackupSettings({ folder: '', retentionCount: 1 });
  const here = await shop.backups.createBackup('manual');
  const [first, ...away] = await shop.backups.listBackups();
  expect(first).toEqual(here);
  expect(away.map(({ isDisconnected }) => isDisconnected)).toEqual([true, true, true]);

  renameSync(drawer, stick);
  rmSync(away[0]?.path ?? '');
  expect((await shop.backups.listBackups()).map(({ id, isDisconnected }) => [id, isDisconnected])).toEqual([
    [here.id, undefined],
    [away[1]?.id, undefined],
    [away[2]?.id, undefined],
  ]);
  const last = await shop.backups.createBackup('manual');
  expect((await shop.backups.listBackups()).map(({ id }) => id)).toEqual([last.id, away[1]?.id]);
  expect(archivesIn(stick)).toEqual([away[1]?.fileName]);
});

test('no backup makes a folder where TAVO keeps its own files, whatever the settings say', async () => {
  await shop.settings.setSettings({ backup: { folder: inFolder('exchange.json') } });
  await expect(shop.backups.createBackup('manual')).rejects.toThrow('TAVO keeps its own data there');
  expect(existsSync(inFolder('exchange.json'))).toBe(false);
});

test('a stick that is pulled out right after its backup gets no folder on this computer in its place', async () => {
  const stick = outside('stick');
  const list = openBackupList({ dataFolder: folder, folder: () => stick, isOutside: async () => true, log: console });
  const [fileName, createdAt] = ['shop.tavobackup', '2026-01-03T09:00:00.000Z'];
  const path = join(stick, fileName);
  await list.add({ id: '1', kind: 'manual', fileName, path, createdAt, sizeBytes: 1, dbChecksum: '', sales: 0 });
  expect(existsSync(stick)).toBe(false);
  expect(await list.read()).toMatchObject([{ id: '1', isDisconnected: true }]);
});

test('each folder keeps its newest, whatever lies in another, and none goes for one dated later than now', async () => {
  await noteShop(folder, { username: 'amna', account: '1' });
  await make(['manual', 'manual'], 3);
  const stick = outside('stick');
  await shop.backups.saveBackupSettings({ folder: stick });
  const made: string[] = [];
  const makeOn = async (month: number, day: number) => {
    vi.setSystemTime(Date.UTC(2026, month, day));
    made.push((await shop.backups.createBackup('auto')).fileName);
  };
  await makeOn(1, 1);
  for (const day of [3, 4]) await makeOn(0, day);
  // The list is made anew by what the backups say of themselves.
  writeFileSync(inFolder(MANIFEST_FILE_NAME), '');
  await makeOn(0, 5);
  expect(archivesIn(inFolder('backups'))).toHaveLength(2);
  expect(archivesIn(stick)).toEqual(made.toSorted());
});

test.each([
  ['of any length', `[${'"",'.repeat(500_000)}""]`],
  ['of no names', `${'['.repeat(100_000)}${']'.repeat(100_000)}`],
])('a list %s on a stick counts as none', async (_what, content) => {
  await noteShop(folder, { username: 'amna', account: '1' });
  const stick = outside('stick');
  await shop.backups.saveBackupSettings({ folder: stick });
  const made = await shop.backups.createBackup('manual');
  const list = readdirSync(stick).find((name) => name.endsWith('.json')) ?? '';
  writeFileSync(join(stick, list), content);
  expect(await shop.backups.listBackups()).toEqual([made]);
  const next = await shop.backups.createBackup('manual');
  expect(JSON.parse(readFileSync(join(stick, list), 'utf8'))).toEqual([made.fileName, next.fileName]);
});

test('two sticks in turn each keep as many backups, and the latest of either is known', async () => {
  const [stick, drawer] = [outside('stick'), outside('drawer')];
  mkdirSync(stick);
  mkdirSync(drawer);
  await shop.backups.saveBackupSettings({ folder: stick, retentionCount: 2 });
  sellTea();
  const made: string[] = [];
  for (let day = 0; day < 10; day++) {
    // Any stick could be called so. The shop says once that the second one is its own, too.
    if (day === 1) await expect(shop.backups.createBackup('auto')).rejects.toThrow("None of the shop's backups");
    made.push((await shop.backups.createBackup(day === 1 ? 'manual' : 'auto')).fileName);
    renameSync(stick, outside('other'));
    renameSync(drawer, stick);
    renameSync(outside('other'), drawer);
    const left = await shop.backups.listBackups();
    expect(left.map(({ fileName }) => fileName)).toEqual(made.slice(-4).reverse());
    expect(left.filter(({ isDisconnected }) => !isDisconnected)).toHaveLength(Math.min(2, (day + 1) >> 1));
  }
  expect([stick, drawer].map(archivesIn)).toEqual([
    [made[6], made[8]],
    [made[7], made[9]],
  ]);
});

test('a folder that was renamed is made anew, unless it was on a disk that is away', async () => {
  sellTea();
  for (const [name, outcome] of [
    ['Documents', 'made'],
    ['stick', `The backup folder ${outside('stick')} isn't connected.`],
  ] as const) {
    await shop.backups.saveBackupSettings({ folder: outside(name) });
    await shop.backups.createBackup('auto');
    renameSync(outside(name), outside('elsewhere'));
    const again = shop.backups.createBackup('auto').then(() => 'made', explain);
    expect(await again).toContain(outcome);
    rmSync(outside('elsewhere'), { recursive: true });
  }
});

test('with a full disk in the computer, what reaches the stick is known and pruned', async () => {
  await shop.backups.saveBackupSettings({ folder: outside('stick'), retentionCount: 2 });
  sellTea();
  await shop.backups.createBackup('auto');
  // Nothing can be written in the place of this folder.
  mkdirSync(inFolder(`${MANIFEST_FILE_NAME}.partial`));
  const made: string[] = [];
  for (let day = 0; day < 3; day++) made.push((await shop.backups.createBackup('auto')).fileName);
  expect((await shop.backups.listBackups()).map(({ fileName }) => fileName)).toEqual([made[2], made[1]]);
  expect(archivesIn(outside('stick'))).toEqual([made[1], made[2]]);
});

test('backups that overlap with each other and with a delete all keep their entries', async () => {
  sellTea();
  const first = await shop.backups.createBackup('manual');
  const kinds: BackupKind[] = ['auto', 'manual', 'pre-update'];
  const [made] = await Promise.all([
    Promise.all(kinds.map((kind) => shop.backups.createBackup(kind))),
    shop.backups.deleteBackup(first.id),
  ]);
  expect(await shop.backups.listBackups()).toEqual(made.reverse());
  expect(await shop.backups.deleteBackup('unknown')).toEqual({ removed: false });
  rmSync(made[1]?.path ?? '');
  expect(await shop.backups.listBackups()).toEqual([made[0], made[2]]);
  expect(JSON.parse(readFileSync(inFolder(MANIFEST_FILE_NAME), 'utf8'))).toEqual([made[2], made[0]]);
});

test.each(['[{', '{}', ''])('a damaged list, here "%s", is made anew from the backups themselves', async (damaged) => {
  await shop.backups.createBackup('auto');
  sellTea();
  await shop.backups.createBackup('manual');
  writeFileSync(inFolder('backups', 'photo.tavobackup'), 'no archive');
  const without = (list: object[]) => list.map((entry) => ({ ...entry, id: '', isOutside: false }));
  const before = without(await shop.backups.listBackups());
  writeFileSync(inFolder(MANIFEST_FILE_NAME), damaged);
  expect(without(await shop.backups.listBackups())).toEqual(before);
  await shop.backups.createBackup('manual');
  expect(await shop.backups.listBackups()).toHaveLength(3);
  // What is no archive is left as it was found, closed.
  if (process.platform === 'linux')
    expect(execFileSync('ls', ['-l', `/proc/${process.pid}/fd`], { encoding: 'utf8' })).not.toContain(
      'photo.tavobackup',
    );
});

test('a damaged shop makes no backup that passes for a good one', async () => {
  await trade();
  shop.stop();
  const bytes = readFileSync(inFolder('tavo.db'));
  bytes.fill(7, bytes.length >> 1, (bytes.length >> 1) + 20_000);
  writeFileSync(inFolder('tavo.db'), bytes);
  shop = await startComputer(folder);
  await expect(shop.backups.createBackup('manual')).rejects.toThrow("The shop's database is damaged");
  // A restore still makes a backup of the damaged shop, which the owner may need later.
  expect(await shop.backups.replaceShop((backUp) => backUp())).toMatchObject({
    kind: 'pre-restore',
    isDamaged: true,
  });
});

test.skipIf(!existsSync('/dev/full'))(
  'a backup to a full stick says which disk is full, and leaves nothing there',
  async () => {
    const stick = outside('stick');
    mkdirSync(stick);
    await shop.backups.saveBackupSettings({ folder: stick });
    const { createWriteStream: write } = await vi.importActual<typeof import('node:fs')>('node:fs');
    vi.mocked(createWriteStream).mockImplementationOnce(() => write('/dev/full'));
    const failure = await shop.backups.createBackup('auto').catch(explain);
    expect(failure).toContain(`the disk with ${stick} is full. Free some space there, or choose another folder`);
    expect(readdirSync(stick)).toEqual([]);
  },
);

test('what pages ask for leaves sales their room on the disk, and the daily backup is made all the same', async () => {
  vi.mocked(statfs).mockResolvedValue({ bavail: 400, bsize: 1024 * 1024 } as StatsFs);
  const caller = { id: 'page', windowId: undefined, push: () => undefined, onGone: () => undefined };
  await expect(shop.backups.createBackup('manual')).rejects.toThrow('nearly full');
  await expect(openUploads(folder).receive(caller, null, Uint8Array.of(1))).rejects.toThrow('nearly full');
  const { path: archive } = await shop.backups.createBackup('auto');
  await expect(unpackShop({ archive, into: inFolder('restoring') })).rejects.toThrow('nearly full');
  vi.mocked(statfs).mockReset();
});

test.skipIf(process.platform !== 'linux')('no backup goes to a folder that others may change', async () => {
  const shared = outside('shared');
  mkdirSync(shared);
  await shop.backups.saveBackupSettings({ folder: shared });
  sellTea();
  const { path, fileName } = await shop.backups.createBackup('manual');
  chmodSync(root, 0o755);
  chmodSync(shared, 0o777);
  await expect(shop.backups.createBackup('auto')).rejects.toThrow(`can change what is in ${shared}`);
  // Nor does what lies there by now pass for a backup of the shop.
  copyFileSync(path, join(shared, 'forged.tavobackup'));
  const list = readdirSync(shared).find((name) => name.endsWith('.json')) ?? '';
  writeFileSync(join(shared, list), JSON.stringify([fileName, 'forged.tavobackup']));
  expect(await shop.backups.listBackups()).toMatchObject([{ fileName, isDisconnected: true }]);
});

test.skipIf(!canStartStranger)('what others left in a folder is no backup of the shop once it is closed', async () => {
  const shared = outside('shared');
  mkdirSync(shared, { mode: 0o700 });
  await shop.backups.saveBackupSettings({ folder: shared });
  sellTea();
  const replaced = await shop.backups.createBackup('manual');
  const { path, fileName } = await shop.backups.createBackup('manual');
  const leave = (name: string, write: (place: string) => void) => {
    const place = join(shared, name);
    rmSync(place, { force: true });
    write(place);
    chownSync(place, 65_534, 65_534);
  };
  for (const name of ['forged.tavobackup', replaced.fileName]) leave(name, (place) => copyFileSync(path, place));
  const listed = async () => (await shop.backups.listBackups()).filter((one) => !one.isDisconnected);
  expect(await listed()).toMatchObject([{ fileName }]);
  const list = readdirSync(shared).find((name) => name.endsWith('.json')) ?? '';
  copyFileSync(path, join(shared, 'own copy.tavobackup'));
  leave(list, (place) => writeFileSync(place, JSON.stringify(['own copy.tavobackup', 'forged.tavobackup'])));
  expect((await listed()).map((one) => one.fileName)).not.toContain('forged.tavobackup');
});

test.skipIf(process.platform !== 'linux')('no books go to a disk on which others can read every file', async () => {
  const disk = outside('disk');
  mkdirSync(disk);
  await shop.backups.saveBackupSettings({ folder: disk });
  const { createWriteStream: write } = await vi.importActual<typeof import('node:fs')>('node:fs');
  const makeBackup = () => {
    vi.mocked(createWriteStream).mockImplementationOnce((path) => write(path, { mode: 0o755 }));
    return shop.backups.createBackup('auto');
  };
  // Such as a stick, which the system connects below a folder that only its owner can enter.
  chmodSync(root, 0o700);
  const { fileName } = await makeBackup();
  chmodSync(root, 0o755);
  const refusal = `can read every file in ${disk}`;
  await expect(makeBackup()).rejects.toThrow(refusal);
  // Nor is it chosen.
  vi.mocked(createWriteStream).mockImplementationOnce((path) => write(path, { mode: 0o755 }));
  await expect(tryFolder(disk)).rejects.toThrow(refusal);
  expect(archivesIn(disk)).toEqual([fileName]);
});

test('what a killed run has left is removed', async () => {
  const left = [inFolder('packing'), inFolder('received')];
  for (const path of left) mkdirSync(join(path, 'shop'), { recursive: true });
  await openUploads(folder).removeAll();
  await shop.backups.createBackup('manual');
  expect(left.map(existsSync)).toEqual([false, false]);
});

test('without any settings a shop is backed up daily to its data folder', async () => {
  const defaults = {
    folder: inFolder('backups'),
    autoEnabled: true,
    frequency: 'daily',
    retentionCount: 5,
    lastBackupAt: null,
    lastBackupResult: null,
  };
  expect(shop.backups.getBackupSettings()).toEqual(defaults);
  await shop.backups.saveBackupSettings({ folder: '', autoEnabled: false });
  expect(await shop.backups.saveBackupSettings({ retentionCount: 3 })).toEqual({
    ...defaults,
    autoEnabled: false,
    retentionCount: 3,
  });
});

test('the schedule backs up as soon as there are books, then a day or a week later, and tries again what failed', async () => {
  const HOUR = 3_600_000;
  const clock = createTestClock(Date.UTC(2026, 0, 1));
  const runs: string[] = [];
  const failures: Error[] = [];
  let hasBooks = false;
  const backups = {
    ...shop.backups,
    createBackup: async (kind: BackupKind) => {
      runs.push(`${kind} ${new Date(clock.now()).toISOString().slice(5, 13)}`);
      const failure = failures.pop();
      if (failure) throw failure;
      return {} as never;
    },
  };
  const schedule = openBackupSchedule({ backups, areBooksHere: () => hasBooks, clock, log: createLog([]) });
  const set = async (patch: Parameters<typeof backups.saveBackupSettings>[0]) =>
    schedule.armScheduler(await backups.saveBackupSettings(patch));
  const ranWithin = async (hours: number) => {
    await clock.advance(hours * HOUR);
    return runs.splice(0);
  };

  await set({});
  expect(await ranWithin(1)).toEqual([]);
  hasBooks = true;
  expect(await ranWithin(1)).toEqual(['auto 01-01T01']);
  failures.push(new Error('The disk is full.'), new Error('The stick is away.'));
  expect(await ranWithin(47)).toEqual(['auto 01-02T01', 'auto 01-02T01', 'auto 01-02T01']);
  expect(await ranWithin(3)).toEqual(['auto 01-03T01']);
  await set({ frequency: 'weekly' });
  expect(await ranWithin(6 * 24)).toEqual([]);
  expect(await ranWithin(24)).toEqual(['auto 01-10T01']);
  await set({ autoEnabled: false });
  expect(await ranWithin(1000)).toEqual([]);
  // The second one comes from a clock that ran ahead.
  for (const lastBackupAt of ['long ago', '2040-01-01T00:00:00.000Z']) {
    await set({ autoEnabled: true, lastBackupAt });
    expect(await ranWithin(0)).toHaveLength(1);
  }
  schedule.stop();
  expect(await ranWithin(1000)).toEqual([]);
  expect(existsSync(inFolder('backups'))).toBe(false);
});

test.each([undefined, 'The disk is full.'])(
  'a stick that is chosen while the backup runs gets its copy at once, whether that one fails (%s) or not',
  async (failure) => {
    const clock = createTestClock(Date.UTC(2026, 0, 1));
    const into: string[] = [];
    const choose = async (folder: string) =>
      schedule.armScheduler(await shop.backups.saveBackupSettings({ folder, lastBackupAt: null }));
    const backups = {
      ...shop.backups,
      createBackup: async () => {
        into.push(shop.backups.getBackupSettings().folder);
        if (into.length > 1) return {} as never;
        await choose(outside('stick'));
        if (failure) throw new Error(failure);
        return {} as never;
      },
    };
    const schedule = openBackupSchedule({ backups, areBooksHere: () => true, clock, log: createLog([]) });
    schedule.armScheduler(shop.backups.getBackupSettings());
    await clock.advance(60_000);
    expect(into).toEqual([inFolder('backups'), outside('stick')]);
    expect(schedule.whyFailed()).toBeUndefined();
    await clock.advance(23 * 3_600_000);
    expect(into).toHaveLength(2);
  },
);
