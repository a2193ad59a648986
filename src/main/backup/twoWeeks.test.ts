// Shops with different habits live two weeks. Then the computer is gone, and each has lost no more than the home page had said.
import { mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { isMoreThanADay, type MissingCopy } from '#shared/backup/copies';
import { apiFetch } from '#shared/sync/client';
import { SYNC_STEPS } from '#shared/sync/steps';
import type { Clock } from '../clock/clock';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { openSync, type Sync } from '../sync/sync';
import { startTestService, type TestService } from '../sync/testTills';
import { areBooksHere, openCopies } from './copies';
import { openBackupSchedule, type BackupSchedule } from './schedule';
import { startComputer, type Computer } from './testComputer';

/**
 * Hoisted, because the mock below is set up before the other statements of this module run. The
 * test flips the flag through this shared object.
 */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('./workerThread', async () => {
  const { runJob } = await import('./jobs');
  const runInWorker = async (name: string, input: never) => {
    // Only packing a shop meets the full disk. The other jobs run as usual.
    if (disk.isFull && name === 'packShop') throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
    return runJob({ name, input } as never);
  };
  return { runInWorker, endJobs: async () => undefined };
});
vi.mock('#platform/disks', () => ({
  // All folders of a test lie on one real disk. So the path decides: the data and the stick count
  // as two disks, and two folders beside the data as one.
  areOnDifferentDisks: async (one: string, other: string) => one.includes('stick') !== other.includes('stick'),
}));

/** A new stick has no such folder yet. */
const backupsOn = (stick: string): string => join(stick, 'Backups');

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

let service: TestService;
let root: string;
let computer: Computer | undefined;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.close());
// The database is closed before its folder goes, and the real date is back before the next shop
// takes its opening time from it.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  computer?.stop();
  rmSync(root, { recursive: true });
});

interface Habits {
  shop: string;
  /** What the home page says each evening: nothing (.), that there is no copy (N), or since when there has been none (S). */
  says: string;
  hasHost?: false;
  /** Where the backups go to. Else they lie beside the data. */
  hasStick?: true;
  isStickIn?(day: number): boolean;
  /** Whether another stick is put in each evening, in the same place. */
  hasTwoSticks?: true;
  signsOut?: true;
  isDiskFull?(day: number): boolean;
}

/**
 * Each `says` has 14 characters, one for each evening. A stick that is in on days 0 and 7 gives a
 * dot at these two places and an S at the others.
 */
const SHOPS: Habits[] = [
  { shop: 'one till', says: '.NNNNNNNNNNNNN' },
  { shop: 'one till with a stick that stays in', hasStick: true, says: '..............' },
  { shop: 'sign-out each evening, with a stick', hasStick: true, signsOut: true, says: '..............' },
  { shop: 'a stick on Sundays', hasStick: true, isStickIn: (day) => day % 7 === 0, says: '.SSSSSS.SSSSSS' },
  { shop: 'two sticks in turn', hasStick: true, hasTwoSticks: true, says: '..............' },
  { shop: 'a shared service on the same disk', signsOut: true, says: '.NNNNNNNNNNNNN' },
  { shop: 'browser only', hasHost: false, says: '.NNNNNNNNNNNNN' },
  {
    shop: 'a disk that is full from the sixth day on',
    hasStick: true,
    // Days count from 0, so day 5 is the sixth. That gives five dots and then nine S.
    isDiskFull: (day) => day > 4,
    says: '.....SSSSSSSSS',
  },
];

it.each(SHOPS)(
  '$shop',
  async (habits) => {
    const { hasHost = true, hasStick, isStickIn = () => true, signsOut, isDiskFull = () => false } = habits;
    root = mkdtempSync(join(tmpdir(), 'tavo-weeks-'));
    // In two weeks' time, the temporary files of other tests look like those of a run that was killed.
    vi.stubEnv('TMPDIR', root);
    const [data, stick, drawer] = ['data', 'stick', 'drawer'].map((name) => join(root, name)) as [
      string,
      string,
      string,
    ];
    mkdirSync(data);
    mkdirSync(stick);
    // Two sticks need the drawer from the start. For a stick that is taken home, the rename at
    // noon makes it.
    if (habits.hasTwoSticks) mkdirSync(drawer);
    const session = signsOut && (await service.openShop());

    // SQLite dates the records by the real time, so the two weeks begin now.
    const opening = Date.now();
    const time = createTestClock(opening);
    // Only the date is faked. Real timers go on, so that files and requests can still finish.
    vi.useFakeTimers({ toFake: ['Date'] });
    // Sets the date to the moment at which a scheduled run is due, as code that asks for the date
    // itself must see the same time as the clock.
    const dated = (run: () => unknown) => () => (vi.setSystemTime(time.now()), run());
    const clock: Clock = { ...time, after: (ms, run) => time.after(ms, dated(run)) };
    // Runs what falls due on the way. The date is then set once more, as the last run has left it
    // at its own time.
    const pass = async (until: number): Promise<void> => {
      await time.advanceTo(until);
      vi.setSystemTime(until);
    };

    const sold: { ref: string; at: number }[] = [];
    const sell = (): void => {
      const ref = `INV-${sold.length + 1}`;
      sold.push({ ref, at: time.now() });
      const sql = `INSERT INTO sales (reference_no, customer_id, customer, biller_id, biller, total, grand_total, paymentmethod)
      VALUES (?, 1, 'Asif', 1, '', 50, 50, 'cash')`;
      computer?.db().prepare(sql).run(ref);
    };

    let said: MissingCopy | null = null;
    let says = '';
    for (let day = 0; day < 14; day++) {
      const morning = opening + day * DAY;
      const isIn = isStickIn(day);
      disk.isFull = isDiskFull(day);
      await pass(morning);
      // Each day begins with a new start on the same data folder, so only what was written there
      // lasts from one day to the next.
      const shop = (computer = await startComputer(data));
      if (hasStick && day === 0) await shop.backups.saveBackupSettings({ folder: backupsOn(stick) });
      // The shop says once that the second stick is its own, too.
      if (habits.hasTwoSticks && day === 1) await shop.backups.createBackup('manual');
      const sync = openSyncOf(shop);
      const schedule = openBackupSchedule({
        backups: shop.backups,
        areBooksHere: () => areBooksHere(shop.db),
        clock,
        log: createLog([]),
      });
      if (hasHost) schedule.armScheduler(shop.backups.getBackupSettings());
      // The sync waits half an hour. After a sign-out the books were wiped the evening before, so
      // the schedule has to keep looking for them until the sync has brought them.
      await pass(morning + HOUR / 2);
      if (session) expect(await sync.engine.start(session)).toMatchObject({ lastError: null });
      for (let hour = 1; hour < 9; hour++) {
        await pass(morning + hour * HOUR);
        // Sells at each of the eight hours, with or without the stick, so day 0 has INV-1 to
        // INV-8.
        sell();
        // Whoever has the stick in on a Sunday takes it home at noon.
        if (hour === 4 && isIn && habits.isStickIn) renameSync(stick, drawer);
        if (hour === 2 && !isIn) continue;
        // From the second time on, the stick comes back only at hour 2 and leaves at hour 4. The
        // backup has to succeed in between, through the repeated tries of the schedule.
        if (hour === 2 && habits.isStickIn && day > 0) renameSync(drawer, stick);
      }
      if (habits.hasTwoSticks) {
        // Two folders can't trade names in one step, so one goes through a third name. The path in
        // the settings stays the same, while another stick lies behind it.
        renameSync(stick, join(root, 'hand'));
        renameSync(drawer, stick);
        renameSync(join(root, 'hand'), drawer);
      }
      said = hasHost ? await homePageOf(shop, schedule, clock) : await withoutHost(shop, clock);
      says += said === null ? '.' : said.since === null ? 'N' : 'S';
      // The computer is lost on the last evening before any sync or sign-out, so `said` is the
      // last word that the shop got.
      if (day === 13) break;
      if (session) {
        // Sends the sales of the day first, as the books are only wiped once they are synced.
        await sync.engine.start(session);
        expect(await sync.wipeIfSynced()).toEqual({ kind: 'wiped' });
      }
      // The schedule ends before the database closes, so that no backup begins on a closed one.
      schedule.stop();
      shop.stop();
    }
    expect(says).toBe(habits.says);

    computer?.stop();
    rmSync(data, { recursive: true });
    disk.isFull = false;
    // The newest archive may be on either stick. A folder that doesn't exist counts as empty, as
    // for a shop without a stick.
    const left = [stick, drawer].flatMap((folder) => {
      try {
        const archives = readdirSync(backupsOn(folder)).filter((name) => name.endsWith('.tavobackup'));
        return archives.map((name) => ({ name, path: join(backupsOn(folder), name) }));
      } catch {
        return [];
      }
    });
    // The last name counts as the newest, so this relies on archive names that sort by time.
    const newest = left.sort((a, b) => a.name.localeCompare(b.name)).at(-1)?.path;
    let saved: unknown[] = [];
    mkdirSync(data);
    computer = await startComputer(data);
    if (newest) {
      await computer.restore({ filePath: newest }, 'keep');
      saved = computer.db().prepare('SELECT reference_no FROM sales').pluck().all();
    }
    const lost = sold.filter(({ ref }) => !saved.includes(ref));
    // No message promises everything that is older than a day. On the last evening, at hour 8 of
    // day 13, that is all before hour 8 of day 12, so INV-1 to INV-103. Without any copy the
    // promise ends in 1970 and covers no sale.
    const promised = said === null ? time.now() - DAY : Date.parse(said.since ?? '1970-01-01');
    expect(lost.filter(({ at }) => at < promised).map(({ ref }) => ref)).toEqual([]);
    // Something is restored unless the page said that there is no copy at all. This also fails
    // when the page warns of a missing copy though there is one.
    expect(saved.length > 0).toBe(said?.since !== null);
  },
  120_000,
);

const homePageOf = (shop: Computer, schedule: BackupSchedule, clock: Clock): Promise<MissingCopy | null> =>
  openCopies({
    backups: shop.backups,
    schedule,
    exec: shop.erp.executor,
    sharedUntil: async () => null,
    maySeeBackups: async () => true,
    clock,
  })();

/**
 * Without a host no backup is ever made, so the answer is either nothing or that there is no copy,
 * never a date.
 */
const withoutHost = async ({ erp }: Computer, clock: Clock): Promise<MissingCopy | null> =>
  (await isMoreThanADay(null, erp.executor, clock.now())) ? { since: null, way: '' } : null;

const openSyncOf = ({ erp, settings }: Computer): Sync =>
  openSync({
    ...{ erp, settings, log: createLog([]), steps: SYNC_STEPS, deviceId: 'till', isSaleOpen: () => false },
    hasOtherTills: true,
    tellSettings: () => undefined,
    secrets: secretsInMemory(),
    addresses: { apiBaseUrl: service.cloud.origin, cloudApiBaseUrl: '', cloudApiKey: '' },
    images: { readImage: async () => null, hasImage: async () => true, keepImage: async () => undefined },
    readPassword: async () => null,
    send: apiFetch,
  });

/**
 * Each call makes an empty store, so the secrets of the sync don't outlast the day, unlike those
 * that the test computer keeps for its backups.
 */
function secretsInMemory() {
  const kept = new Map<string, string>();
  return {
    get: async (name: string) => kept.get(name),
    set: async (name: string, secret: string) => void kept.set(name, secret),
  };
}
