/*
 * Opens the shortcut store anew on an empty temporary folder for each test, and checks what comes
 * back as bindings, as a menu or as an error. Some tests write `shortcuts.json` themselves, so
 * they also show how the store reads a file that it did not write.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { buildMenu } from './menu';
import { openShortcuts, type Shortcuts } from './shortcuts';

let folder: string;
let shortcuts: Shortcuts;
const accelerator = async (id: string): Promise<string | undefined> =>
  (await shortcuts.getBindings()).find((one) => one.id === id)?.accelerator;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'shortcuts-'));
  shortcuts = openShortcuts(folder);
});

test('the menu of a new shop holds the shortcuts by category between Edit and View', async () => {
  const menu = buildMenu(await shortcuts.getBindings());
  // Counts only entries with an id outside `page.`. So "Edit 0" is no empty menu: a later test
  // finds 7 entries in it.
  expect(
    menu.map(({ label, submenu }) => `${label} ${submenu?.filter(({ id }) => id && !id.startsWith('page.')).length}`),
  ).toEqual(['Edit 0', 'Sale 5', 'Device 2', 'Navigation 11', 'System 2', 'View 0', 'Window 0']);
});

test('changes made at the same time all last, and a refused one changes nothing', async () => {
  // If two of these edits began from the same stored state, the later write would drop the earlier
  // change.
  await Promise.all([
    shortcuts.updateBinding('sale.new', 'F6'),
    shortcuts.updateBinding('sale.void', 'F7'),
    shortcuts.addBinding({ label: ' Stock ', navKey: 'items', accelerator: 'Alt+Shift+3' }),
  ]);
  await expect(shortcuts.updateBinding('sale.payment', 'F6')).rejects.toThrow(
    '"F6" already exists — it\'s assigned to "Save Sale"',
  );
  // A second store on the same folder has only the file to go by. F4 shows that the refused F6
  // never reached it.
  shortcuts = openShortcuts(folder);
  expect([await accelerator('sale.new'), await accelerator('sale.void'), await accelerator('sale.payment')]).toEqual([
    'F6',
    'F7',
    'F4',
  ]);
  expect((await shortcuts.getBindings()).at(-1)).toMatchObject({ label: 'Stock', navKey: 'items' });
});

test('a changed file with a category for each of its shortcuts adds none to the menu, and no more than anybody has', async () => {
  const own = { label: 'x', accelerator: '', menu: true };
  const custom = Array.from({ length: 20_000 }, (_, id) => [
    { ...own, id: `k${id}`, category: `k${id}` },
    { ...own, id: `n${id}`, category: 'navigation' },
  ]).flat();
  await writeFile(join(folder, 'shortcuts.json'), JSON.stringify({ custom }));
  const menu = buildMenu(await shortcuts.getBindings());
  // Filtering by category comes before the cut to 200, so the last 200 `n` entries stay and no `k`
  // entry does: 11 + 200 = 211.
  expect(menu.map(({ submenu }) => submenu?.length)).toEqual([7, 5, 2, 211, 2, 5, 2]);
});

test('an older file of overrides alone is understood, and a damaged one is said and kept', async () => {
  const path = join(folder, 'shortcuts.json');
  await writeFile(path, '{"sale.new": "F9"}');
  expect(await accelerator('sale.new')).toBe('F9');
  // JSON cut off in the middle must fail the change, not count as an empty file.
  await writeFile(path, '{"sale.new": ');
  await expect(shortcuts.updateBinding('sale.new', 'F8')).rejects.toThrow(`The file ${path} is damaged.`);
});
