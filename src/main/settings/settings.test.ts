import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { createLog } from '../log';
import { openSettings, type Settings } from './settings';

let folder: string;
let warnings: string[];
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

test('a damaged file gives the defaults and a warning, and makes room for the next change without being lost', async () => {
  await save('{"checks": ');
  const settings = open();
  expect(settings.getSettings()).toEqual(HOST_DEFAULTS);
  expect(warnings.join()).toContain('corrupted or unreadable');
  expect(await readFile(join(folder, 'settings.json'), 'utf8')).toBe('{"checks": ');
  await Promise.all([
    settings.setSettings({ analyticsClientId: 'a' }),
    settings.setSettings({ vals: { companyName: 'Corner Shop' } }),
  ]);
  expect(open().getSettings()).toMatchObject({ analyticsClientId: 'a', vals: { companyName: 'Corner Shop' } });
  expect(await readFile(join(folder, 'settings.json.damaged'), 'utf8')).toBe('{"checks": ');
});
