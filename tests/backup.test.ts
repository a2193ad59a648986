/*
 * Takes one shop through its backup pages: settings, making and deleting, a bad file, going back,
 * and the page for Google Drive. The tests build on each other, because the number of listed
 * backups carries over: one made by itself, three after two clicks, two after a deletion, and
 * three again after a restore. Archives are counted in a temporary folder that the second test
 * sets as the place for backups, so the first backup is listed but doesn't lie there.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { openListPage, rowsInGrid } from './listPages';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';

// All tests of this file use one shop, in this order.
let shop: Shop;
let office: Page;
let folder: string;

beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Soap']);
  folder = mkdtempSync(join(tmpdir(), 'usb-'));
  // The first backup comes by itself, as soon as there is something to back up.
  await vi.waitFor(async () => expect(await office.evaluate(() => api!.backup.list())).toHaveLength(1), 20_000);
  await office.bringToFront();
});
afterAll(async () => {
  await shop?.program.remove();
  rmSync(folder, { recursive: true });
});

const open = (page: string) => openListPage(office, 'Sync, Share & Backup', page);
/**
 * Keeps `button` to the page itself, so that a button of the same name in a dialog isn't pressed
 * instead.
 */
const main = () => office.getByRole('main');
const button = (name: string) => main().getByRole('button', { name, exact: true });
const dialog = () => office.getByRole('dialog');
const toast = (text: string) => office.getByText(text, { exact: true }).first().waitFor();
const settings = () => office.evaluate(() => api!.backup.getSettings());
const archives = () => readdirSync(folder).filter((name) => name.endsWith('.tavobackup'));

it('keeps what the owner chooses for the automatic backups', async () => {
  await open('Auto Backup');
  const count = office.getByRole('spinbutton', { name: 'Backups to Keep' });
  await count.fill('12');
  await expect.poll(settings).toMatchObject({ retentionCount: 12 });
  // Zero is not accepted: once the cursor leaves the box, the last stored number, 12, is back.
  await count.fill('0');
  await count.press('Tab');
  expect(await count.inputValue()).toBe('12');

  await office.getByRole('combobox', { name: 'Backup Frequency' }).click();
  await office.getByRole('option', { name: 'Weekly' }).click();
  // With this off, the rows that the next test counts come from its own clicks and not from an
  // automatic backup.
  await office.getByRole('switch', { name: 'Automatic Backup' }).click();
  await toast('Automatic backup turned off');
  expect(await settings()).toMatchObject({ retentionCount: 12, frequency: 'weekly', autoEnabled: false });
  await main().getByText('Next backup: Automatic backup is off').waitFor();
});

it('makes a backup, lists it and deletes it', async () => {
  await office.evaluate((path) => api!.backup.setSettings({ folder: path }), folder);
  await open('Backup To Computer');
  await expect.poll(() => rowsInGrid(office)).toHaveLength(1);
  await button('Backup Now').click();
  await expect.poll(() => rowsInGrid(office)).toHaveLength(2);
  await toast('Backup completed');
  await button('Backup Now').click();
  await expect.poll(() => rowsInGrid(office)).toHaveLength(3);
  // Relies on archive names that sort by time, so the last name in order is the newest backup. The
  // grid has to show that one in its first row, which is also the row that gets deleted.
  const [newest] = archives().sort().reverse();
  expect((await rowsInGrid(office))[0]).toContain(newest);

  await office.getByRole('button', { name: 'Row actions' }).first().click();
  await office.getByRole('menuitem', { name: 'Delete' }).click();
  await dialog().getByRole('button', { name: 'Delete' }).click();
  await toast('Backup deleted');
  expect(archives()).toHaveLength(1);
  expect(archives()).not.toContain(newest);
  expect(await rowsInGrid(office)).toHaveLength(2);
});

it('says why a dropped file can’t be restored', async () => {
  await open('Restore Backup');
  // A DataTransfer can exist only inside the page, so the test holds a handle to it and passes
  // that to the drop event. The file is accepted at first and refused only when it is restored.
  const dropped = await office.evaluateHandle(() => {
    const transfer = new DataTransfer();
    transfer.items.add(new File(['no archive'], 'photo.jpg'));
    return transfer;
  });
  await office.getByText('Drop a backup file here').dispatchEvent('drop', { dataTransfer: dropped });
  await toast('Backup file loaded');
  await button('Restore').first().click();
  await dialog().getByText('photo.jpg').waitFor();
  await dialog().getByRole('button', { name: 'Restore' }).click();
  await dialog().getByText('This backup file is corrupted and cannot be read.').waitFor();
  await dialog().getByRole('button', { name: 'Cancel' }).click();
});

it('goes back to a listed backup, and shows the shop as it was then', async () => {
  await shop.write({ kind: 'createParty', form: { name: 'Came after the backup' } });
  await open('Backup To Computer');
  await office.getByRole('button', { name: 'Row actions' }).first().click();
  await office.getByRole('menuitem', { name: 'Restore' }).click();
  await dialog().getByRole('button', { name: 'Restore' }).click();
  // The wait begins before the click, or a quick reload could be over before anyone listens for
  // it.
  const startedAgain = office.waitForEvent('load');
  await office.getByRole('button', { name: 'Go back to the backup' }).click();
  await startedAgain;
  await passWelcome(office);
  expect(shop.stored(`SELECT name FROM companies WHERE name LIKE 'Came%'`)).toEqual([]);
  await open('Backup To Computer');
  // The restore has also made a backup of the shop that it replaced.
  await expect.poll(() => rowsInGrid(office)).toHaveLength(3);
});

it('never claims that anything went to Google Drive', async () => {
  await open('Backup To Drive');
  await button('Connect Account').click();
  const reason = "Google Drive backup isn't available in this build yet. Use Backup To Computer.";
  await main().getByRole('note', { name: reason }).waitFor();
  // Reads the stored settings too, since the page alone could say one thing while the account is
  // kept as connected. Settings without a drive count as not connected.
  const { drive } = await office.evaluate(() => api!.settings.get());
  expect(drive?.connected ?? false).toBe(false);
});
