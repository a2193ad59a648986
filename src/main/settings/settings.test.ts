/*
 * Checks the settings document against real files, in a new temporary folder for each test.
 * Opening the folder a second time shows what is on disk, while the first instance shows what is
 * in memory, so comparing the two tells a waiting change from a written one. The last two tests
 * catch the handlers that `registerSettingsIpc` passes to `register`, and call them as a page
 * would.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { PermissionGrid } from '#shared/permissions/permissions';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import type { HostSettings } from '#shared/settings/settings';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { JOIN_MS } from './joinWrites';
import { openSettings, registerSettingsIpc, type Settings } from './settings';

let folder: string;
let warnings: string[];
/**
 * The file is read before this returns, so `save` has to be awaited first. The closure looks up
 * `warnings` at each line logged, and so fills the array of the running test.
 */
const open = (): Settings => openSettings(folder, createLog([{ stream: { write: (line) => warnings.push(line) } }]));
const save = (text: string): Promise<void> => writeFile(join(folder, 'settings.json'), text);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'settings-'));
  warnings = [];
});

test('what the file names lies over the defaults', async () => {
  await save('{"checks": {"it_barcode": true}, "taxRates": [], "syncCursors": {"items": "2026"}}');
  const settings = open().getSettings();
  expect(settings.checks).toEqual({ ...HOST_DEFAULTS.checks, it_barcode: true });
  expect(settings).toMatchObject({ taxRates: [], syncCursors: { items: '2026' } });
});

test('changes that come together all reach the file, and a reset drops everything', async () => {
  const settings = open();
  // None waits for the one before. `keep` puts the merged document into memory before its first
  // await, so each patch lands on top of the earlier ones.
  await Promise.all([
    settings.setSettings({ print: { color: '#000000' } }),
    settings.setSettings({ vals: { companyName: 'Corner Shop' } }),
    settings.setSettings({ analyticsClientId: 'a' }),
  ]);
  expect(open().getSettings()).toMatchObject({
    print: { color: '#000000', tab: 'thermal' },
    vals: { companyName: 'Corner Shop' },
    analyticsClientId: 'a',
  });
  await settings.resetSettings();
  expect(open().getSettings()).toEqual(HOST_DEFAULTS);
});

test('a change that could not be saved is not in effect either', async () => {
  const settings = open();
  await settings.setSettings({ backup: { frequency: 'weekly' } });
  await rm(join(folder, 'settings.json'));
  // A folder in the file's place makes the write fail, even for a user who may write anywhere.
  await mkdir(join(folder, 'settings.json', 'in the way'), { recursive: true });
  await expect(settings.setSettings({ backup: { autoEnabled: false } })).rejects.toThrow();
  // The weekly plan was saved earlier and stays. `autoEnabled` is gone, because `setSettings` put
  // the former document back.
  expect(settings.getSettings().backup).toEqual({ frequency: 'weekly' });
});

test('typed changes count at once and share a write, which the end of the pause or of the program starts', async () => {
  const clock = createTestClock(0);
  const settings = openSettings(folder, createLog([]), clock);
  const type = (companyName: string) => settings.setSettingsJoined({ vals: { companyName } });
  // The name in memory, then the name on disk.
  const names = () => [settings, open()].map((each) => each.getSettings().vals.companyName);
  // Written at once, which starts the pause that the next three fall into.
  await type('C');
  // The three calls get the same promise, so the set holds 1. Memory already says 'Corn' while the
  // file still says 'C'.
  const writes = new Set(['Co', 'Cor', 'Corn'].map(type));
  expect([writes.size, ...names()]).toEqual([1, 'Corn', 'C']);
  await clock.advance(JOIN_MS);
  await Promise.all(writes);
  expect(names()).toEqual(['Corn', 'Corn']);
  // The joined write began a pause of its own, so this change waits too, until `flush` starts it
  // without the clock moving.
  const last = type('Corner');
  settings.flush();
  await last;
  expect(names()).toEqual(['Corner', 'Corner']);
});

test('a reset spares the backup plan and the staff with their roles, and no waiting change outlives it', async () => {
  const settings = open();
  const backup = { retentionCount: 30, folder: '/safe' };
  const role = { id: 'role_1', name: 'Boss', description: '', builtIn: false, permissions: {} };
  const user = { id: 'u_1', name: 'Ali', phone: '', role: 'role_1', isOwner: false };
  const sync = { users: [user], roles: [role] };
  // The first patch is written at once and the second waits. `resetSettings` flushes the second
  // before it writes the defaults, so both promises settle and the company name can't come back
  // afterwards.
  const writes = [{ backup, sync }, { vals: { companyName: 'Corner Shop' } }].map(settings.setSettingsJoined);
  await Promise.all([...writes, settings.resetSettings()]);
  expect(open().getSettings()).toEqual({ ...HOST_DEFAULTS, backup, sync });
});

test('a damaged file gives the defaults and a warning, and makes room for the next change without being lost', async () => {
  await save('{"checks": ');
  const settings = open();
  expect(settings.getSettings()).toEqual(HOST_DEFAULTS);
  expect(warnings.join()).toContain('corrupted or unreadable');
  // Opening alone leaves the damaged file in place. It is moved aside by the next change.
  expect(await readFile(join(folder, 'settings.json'), 'utf8')).toBe('{"checks": ');
  // The first change renames the damaged file and clears `isUnread` before it awaits anything, so
  // the second can't rename a good file over the rescued one.
  await Promise.all([
    settings.setSettings({ analyticsClientId: 'a' }),
    settings.setSettings({ vals: { companyName: 'Corner Shop' } }),
  ]);
  expect(open().getSettings()).toMatchObject({ analyticsClientId: 'a', vals: { companyName: 'Corner Shop' } });
  expect(await readFile(join(folder, 'settings.json.damaged'), 'utf8')).toBe('{"checks": ');
});

test('nobody makes the settings so long that every window waits for them', async () => {
  const settings = open();
  let set = async (_page: unknown, _patch: object): Promise<unknown> => expect.unreachable();
  const bridge = { push: () => undefined, register: (_area: string, own: { set: typeof set }) => void ({ set } = own) };
  registerSettingsIpc(bridge as never, settings, {
    rights: async () => ({ kind: 'signedOut', why: '' }),
    onChange: () => undefined,
  });
  const seen = { ['x'.repeat(2_000_000)]: true };
  // The limit of 200,000 bytes counts a whole group, so it doesn't matter under which key of
  // `tour` the long text lies. `set` throws before it returns a promise, and the async wrapper
  // turns that into a rejection.
  for (const tour of [{ seen }, { another: seen }])
    await expect(async () => set(null, { tour })).rejects.toThrow('too long');
  await set(null, { tour: { seen: { home: true } } });
  expect(settings.getSettings()).toMatchObject({ tour: { seen: { home: true } } });
});

/**
 * None of these groups is in `HOST_DEFAULTS`, so one that turns up in the answer was let through
 * by `shownTo`.
 */
const OWNERS_PAGES = ['backup', 'drive', 'importChoices', 'syncCursors', 'analyticsClientId'];
// Each row gives the person, their rights, the phone numbers they see and the groups above that
// they see. A single empty phone is the owner's entry with the number blanked, which is what
// remains of the staff for somebody who may not look at them.
test.each<[string, PermissionGrid | undefined, string[], string[]]>([
  ['at the sign-in screen', undefined, [''], []],
  ['who only sells', { sale: { add: true } }, [''], []],
  ['who imports lists', { utilities: { view: true, edit: true } }, [''], ['importChoices']],
  ['who may look at the staff', { sync: { view: true } }, ['0301', '0302'], []],
  ['who may restore backups', { sync: { view: true, edit: true } }, ['0301', '0302'], ['backup', 'drive']],
])('somebody %s gets only the settings that their screens need', async (_who, grid, phones, groups) => {
  const settings = open();
  const person = { name: 'Ali', role: 'admin' };
  const users = [
    { ...person, id: 'owner', phone: '0301', isOwner: true },
    { ...person, id: 'u_1', phone: '0302', isOwner: false },
  ];
  await settings.setSettings({
    sync: { users },
    backup: { folder: '/media/stick' },
    drive: { accountEmail: 'amna@shop.pk' },
    importChoices: { 'parties | Ahmed Khan | 03001234999 | 52000': { mapping: {}, answers: {} } },
    syncCursors: { products: '2026' },
    analyticsClientId: 'a',
  });
  let get = async (): Promise<HostSettings> => expect.unreachable();
  registerSettingsIpc(
    { register: (_area: string, own: { get: typeof get }) => void ({ get } = own) } as never,
    settings,
    {
      rights: async () => (grid ? { kind: 'limited', grid, why: '' } : { kind: 'signedOut', why: '' }),
      onChange: () => undefined,
    },
  );
  const { sync, ...told } = await get();
  expect(sync?.users?.map(({ phone }) => phone)).toEqual(phones);
  expect(OWNERS_PAGES.filter((group) => group in told)).toEqual(groups);
  expect(told).toMatchObject(HOST_DEFAULTS);
});
