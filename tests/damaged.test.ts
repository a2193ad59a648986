/*
 * Damages the database file of a shop in several places and checks that its people get from the
 * error page back to a working shop by keyboard. One shop with a sale, a manual backup and an
 * unsaved cart is set up once. Each case then stops the program, spoils the file, starts it again
 * and restores that same backup, so the sales and parties noted at the start must come back each
 * time.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { goOn } from './program';
import { startShop, type Shop } from './shop';
import { scan } from './till';

const SALES = 'SELECT id, reference_no, grand_total FROM sales ORDER BY id';
const PARTIES = 'SELECT name FROM companies ORDER BY id';

let shop: Shop;
let sales: unknown[];
let parties: unknown[];
const path = () => join(shop.program.dataFolder, 'tavo.db');

beforeAll(async () => {
  shop = await startShop();
  await shop.addItems(['Tea']);
  const till = await shop.openTill();
  await scan(till, 'Tea');
  await till.keyboard.press('F2');
  await till.getByText('Sale completed').last().waitFor();
  sales = shop.stored(SALES);
  parties = shop.stored(PARTIES);
  expect(sales).toHaveLength(1);
  // Made after the sale was noted and before the second scan, so the backup holds exactly what the
  // cases compare with.
  await shop.office.evaluate(() => api!.backup.create());
  await scan(till, 'Tea');
  // Closing the till before the draft is on the disk could lose it, and the first case expects to
  // be told about it.
  await vi.waitFor(() => expect(readFileSync(join(shop.program.dataFolder, 'drafts.json'), 'utf8')).toContain('Tea'));
  await till.close();
});
afterAll(() => shop?.program.remove());

/** Fills the page of the file on which a table begins with nonsense. */
function spoilTable(table: string): void {
  const db = new Database(path());
  const pageSize = Number(db.pragma('page_size', { simple: true }));
  // The table list has to be read while it is still whole. An SQL table's root page is where its
  // tree begins, so without it nothing in the table can be found.
  const root = Number(db.prepare('SELECT rootpage FROM sqlite_master WHERE name = ?').pluck().get(table));
  db.close();
  // SQLite counts pages from 1. With pages of 4096 bytes, root page 5 begins at byte 16384.
  spoil((root - 1) * pageSize, pageSize);
}

function spoil(from: number, length: number): void {
  // Rewrites the whole file with the range replaced. A range that runs past the end is cut there,
  // so the file keeps its length.
  const file = readFileSync(path());
  writeFileSync(path(), file.fill(0x5a, from, from + length));
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

// The first 100 bytes of an SQLite file are its header, and the list of tables begins right behind
// them. So the last two cases hit one each.
it.each([
  { what: 'its sales', damage: () => spoilTable('sales'), leftOpen: 'Sale' },
  { what: 'its items', damage: () => spoilTable('products') },
  { what: 'the list of its tables', damage: () => spoil(100, 3000) },
  { what: 'the head of its file', damage: () => spoil(0, 100) },
])('a shop gets from the message about $what to its backup, by keyboard', async ({ damage, leftOpen }) => {
  // The file may only be changed while the program doesn't have it open.
  await shop.program.stop();
  damage();
  await shop.program.start();
  const office = await shop.program.openPage();
  await office.setViewportSize({ width: 1366, height: 768 });
  await office.getByRole('heading', { name: 'Your history could not be loaded' }).waitFor();
  await office.getByRole('main').getByText('Restore the newest backup').waitFor();
  await button(office, 'Restore a backup').press('Enter');
  await office.getByText('Available Backups').waitFor();
  // The newest backups are those of the damaged shops that were restored before.
  const made = office.getByRole('listitem').filter({ hasText: 'tavo-backup' });
  await expect.poll(() => made.count()).toBeGreaterThan(0);
  // Looks for the manual backup by its kind, because its place in the list changes as the cases
  // add others.
  const { list, wanted } = await office.evaluate(async () => {
    const list = await api!.backup.list();
    return { list: list.length, wanted: list.find(({ kind }) => kind === 'manual')?.fileName ?? '' };
  });
  expect(await made.count()).toBe(list);
  // Each backup has a Restore button, so this takes the one that is also inside the wanted entry.
  await button(office, 'Restore')
    .and(made.filter({ hasText: wanted }).getByRole('button'))
    .press('Enter');
  const question = office.getByRole('dialog');
  if (leftOpen) await question.getByText(`What was left open and never saved is lost: ${leftOpen}.`).waitFor();
  await question.getByRole('button', { name: 'Restore', exact: true }).press('Enter');
  // Damaged books can't tell what the account holds, so the usual answer for them has the focus.
  const keep = office.getByRole('button', { name: 'Keep the later changes' });
  await expect.poll(() => keep.evaluate((one) => one === document.activeElement)).toBe(true);
  // Starts to listen before the key is pressed, or a quick reload could be missed.
  const startedAgain = office.waitForEvent('load');
  await office.keyboard.press('Enter');
  await startedAgain;
  await goOn(office, office.getByRole('main'));
  await office.getByText('Starting up…').waitFor({ state: 'detached' });
  expect(shop.stored(SALES)).toEqual(sales);
  expect(shop.stored(PARTIES)).toEqual(parties);
  await office.evaluate(() => api!.erp.write({ kind: 'createParty', form: { name: 'Came after the damage' } }));
  // The party from the case before is gone with the restore, so it is one more than at the start
  // in each case.
  expect(shop.stored(PARTIES)).toHaveLength(parties.length + 1);
  // No receipt gets a number that may be on one already.
  const series = () => office.evaluate(async () => (await api!.settings.get()).sync?.series);
  await expect.poll(series).toMatch(/^[A-Z]{2}$/);
});
