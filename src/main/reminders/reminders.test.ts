/*
 * Runs the reminders against a clock that the tests move by hand and a file in a new folder for
 * each test. What is shown lands in `shown`, with the clock's local time. Calling `open` again on
 * the same folder stands for a new start of the program, and a new `clock` before it for the time
 * that has passed meanwhile, or for a clock that was set right. Local time is London's, which
 * changes in summer.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { createTestClock, type TestClock } from '../clock/testClock';
import { createLog } from '../log';
import { nextOccurrence } from './nextOccurrence';
import { openReminders, type Reminders } from './reminders';

const zone = process.env.TZ;
beforeAll(() => void (process.env.TZ = 'Europe/London'));
// Assigning undefined would store the text "undefined", so a variable that wasn't set is deleted.
afterAll(() => void (zone === undefined ? delete process.env.TZ : (process.env.TZ = zone)));

const HOUR = 3_600_000;
const local = (text: string): number => new Date(text).getTime();
let folder: string;
let clock: TestClock;
let shown: string[];
const open = (): Reminders =>
  openReminders({
    dataFolder: folder,
    clock,
    // The slice cuts `Sat Jan 31 2026 10:00:00` and what follows down to `Jan 31 2026 10:00`.
    showNotification: (title) => shown.push(`${title} ${new Date(clock.now()).toString().slice(4, 21)}`),
    log: createLog([]),
  });

beforeEach(async () => {
  folder = await mkdtemp(`${tmpdir()}/reminders-`);
  clock = createTestClock(local('2026-01-31T08:00'));
  shown = [];
});

test('a year of reminders keeps to the local clock through summer time', async () => {
  const reminders = open();
  await reminders.addReminder({ title: 'Open', body: '', at: local('2026-02-01T09:00'), repeat: 'daily' });
  await reminders.addReminder({ title: 'Rent', body: '', at: local('2026-01-31T10:00'), repeat: 'monthly' });
  await clock.advanceTo(local('2027-01-31T08:00'));
  // From 1 February to 30 January; on the 31st, the clock stops an hour before nine.
  expect(shown.filter((line) => line.startsWith('Open'))).toHaveLength(364);
  expect(shown.every((line) => /(Open .* 09|Rent .* 10):00$/.test(line))).toBe(true);
  // February 2026 has 28 days, so its 31st is 3 March. The next time is counted from there, and
  // the 3rd stays.
  expect(shown.filter((line) => line.startsWith('Rent')).slice(0, 3)).toEqual([
    'Rent Jan 31 2026 10:00',
    'Rent Mar 03 2026 10:00',
    'Rent Apr 03 2026 10:00',
  ]);
});

test('a machine that slept over two of them shows both when it wakes', async () => {
  const reminders = open();
  await reminders.addReminder({ title: 'Daily', body: '', at: local('2026-02-01T09:00'), repeat: 'daily' });
  await clock.sleepUntil(local('2026-02-02T23:00'));
  expect(shown).toHaveLength(2);
  expect((await reminders.listReminders())[0]?.triggerAt).toBe('2026-02-03T09:00:00.000Z');
});

test('a changed file with thousands of them, or one of 1970, holds up nothing and floods nobody', async () => {
  const due = { title: 'Rent', body: '', triggerAt: '2099-12-30T09:00:00.000Z', createdAt: '' };
  const repeated = (['daily', 'weekly', 'monthly'] as const).map((repeat) => ({ ...due, id: repeat, repeat }));
  const many = Array.from({ length: 20_000 }, (_, id) => ({ ...repeated[0], id: `${id}` }));
  // The list keeps the last 500, so the three at the end survive. Shown in 2098, they look as if a
  // clock had run ahead, and are brought back to the present.
  const stored = [...many, ...repeated].map((one) => ({ ...one, shownAt: '2098-01-01T00:00:00.000Z' }));
  await writeFile(`${folder}/reminders.json`, JSON.stringify(stored));
  const reminders = open();
  await reminders.initReminders();
  // The clock stands at Saturday morning, and the 30th of December 2099 is a Wednesday.
  const next = (await reminders.listReminders()).slice(-3).map(({ triggerAt }) => triggerAt.slice(0, 13));
  // Daily: nine o'clock today is still to come. Weekly: (3 - 6 + 7) % 7 is 4 days on. Monthly: 30
  // January has passed, and 30 February is 2 March.
  expect(next).toEqual(['2026-01-31T09', '2026-02-04T09', '2026-03-02T09']);

  const old = () => reminders.addReminder({ title: 'Old', body: '', at: 0, repeat: 'daily' });
  await expect(old()).rejects.toThrow('Cancel one first.');
  await reminders.cancelReminder('daily');
  // It takes the place just freed. Shown once, it moves on to the present instead of going through
  // every day since 1970.
  await old();
  await clock.advance(0);
  expect(shown.filter((title) => title.startsWith('Old'))).toHaveLength(1);
});

test('a single one shows when little late at the next start, and is dropped when very late', async () => {
  await open().addReminder({ title: 'Call', body: '', at: clock.now() + HOUR });
  await open().addReminder({ title: 'Old', body: '', at: clock.now() + HOUR / 2 });
  // One minute past nine: "Call" is a minute late, "Old" 31 minutes, and the limit is 15.
  clock = createTestClock(clock.now() + HOUR + 60_000);
  const reminders = open();
  await reminders.initReminders();
  await clock.advance(0);
  expect(shown.map((line) => line.slice(0, 4))).toEqual(['Call']);
  expect(await reminders.listReminders()).toEqual([]);
});

test('a daily one comes back after a clock that ran two months ahead is set right', async () => {
  await open().addReminder({ title: 'Daily', body: '', at: local('2026-02-01T09:00'), repeat: 'daily' });
  await clock.sleepUntil(local('2026-04-01T12:00'));
  shown = [];
  // The last showing, on 1 April, now lies in the future, so the reminder returns to today at
  // nine.
  clock = createTestClock(local('2026-02-05T08:00'));
  const reminders = open();
  await reminders.initReminders();
  expect((await reminders.listReminders())[0]?.triggerAt).toBe('2026-02-05T09:00:00.000Z');
  await clock.advance(2 * HOUR);
  expect(shown).toHaveLength(1);
});

test('cancelling one of weeks ahead stops it, and a date that is none is refused', async () => {
  const reminders = open();
  const { id } = await reminders.addReminder({ title: 'Far', body: '', at: clock.now() + 40 * 24 * HOUR });
  expect([await reminders.cancelReminder(id), await reminders.cancelReminder(id)]).toEqual([
    { removed: true },
    { removed: false },
  ]);
  await clock.advance(50 * 24 * HOUR);
  expect(shown).toEqual([]);
  await expect(reminders.addReminder({ title: '', body: '', at: 'soon' })).rejects.toThrow('Choose a date and time');
});

test('one that is cancelled while it shows never shows again', async () => {
  const reminders = open();
  const { id } = await reminders.addReminder({ title: 'Daily', body: '', at: clock.now() + HOUR, repeat: 'daily' });
  // Not awaited, so that the cancelling comes in while the reminder is still being shown and set
  // again.
  const showing = clock.advance(HOUR);
  expect(await reminders.cancelReminder(id)).toEqual({ removed: true });
  await showing;
  await clock.advance(48 * HOUR);
  expect(shown).toHaveLength(1);
});

test('a monthly one on a day that the next month lacks carries over', () => {
  // In a leap year, 31 February is 2 March.
  expect(nextOccurrence('2028-01-31T10:00:00.000Z', 'monthly')).toBe('2028-03-02T10:00:00.000Z');
});
