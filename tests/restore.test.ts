/*
 * Moves a shop between computers by its backup file, and checks that books of two shops never mix.
 * The first test makes the backup of Carried Shop and keeps it in a temporary folder, from where
 * the other two drop it on a shop that already has an item. The third goes on with the shop that
 * the second leaves, so the tests depend on their order. In each, restoreDropped stops at the
 * first confirmation, because what follows depends on whose books are there.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openListPage } from './listPages';
import { goOn, passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { scan } from './till';

/**
 * The fixed order lets the rows before and after the move be compared as they are.
 */
const SALES = 'SELECT id, reference_no, grand_total, date FROM sales ORDER BY id';
const LOGO = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

let folder: string;
/** Of the shop called Carried Shop. */
let archive: string;
let shop: Shop | undefined;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tavo-carried-'));
});
afterAll(async () => {
  await shop?.program.remove();
  await rm(folder, { recursive: true });
});

/** Drops a file on the page for restores, and agrees to it. */
async function restoreDropped(office: Page, path: string): Promise<void> {
  await openListPage(office, 'Sync, Share & Backup', 'Restore Backup');
  const text = (await readFile(path)).toString('base64');
  // A DataTransfer can't cross from the page to Node, so it stays in the page and only a handle
  // comes back. The file goes in as base64 text and is turned into bytes there.
  const dataTransfer = await office.evaluateHandle((base64) => {
    const dropped = new DataTransfer();
    dropped.items.add(new File([Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))], 'carried.tavobackup'));
    return dropped;
  }, text);
  await office.getByText('Drop a backup file here').dispatchEvent('drop', { dataTransfer });
  // The list is sorted by date. Below this backup stands the automatic one of the first start.
  await office.getByRole('button', { name: 'Restore', exact: true }).first().click();
  const dialog = office.getByRole('dialog');
  // The dialog names the shop in the backup before anything is replaced, which also shows that the
  // dropped file was read.
  await dialog.getByText('Your books afterwards: Carried Shop, as of').waitFor();
  await dialog.getByRole('button', { name: 'Restore', exact: true }).click();
}

it('a shop moves to a new computer by its backup, and its new owner there stays signed in', async () => {
  shop = await startShop();
  await shop.addItems(['Tea', 'Soap']);
  const till = await shop.openTill();
  for (const name of ['Tea', 'Soap']) {
    await scan(till, name);
    await till.keyboard.press('F2');
    await till.getByText('Sale completed').last().waitFor();
  }
  const { fileName } = await shop.office.evaluate((logo) => api!.files.saveStoredImage(logo, 'logo.png', 'logo'), LOGO);
  await shop.office.evaluate(
    (companyLogo) => api!.settings.set({ vals: { companyName: 'Carried Shop', companyLogo } }),
    fileName,
  );
  const made = await shop.office.evaluate(() => api!.backup.create());
  archive = join(folder, made.fileName);
  // The copy lies outside the program's folders, so it outlasts the removal of this shop below.
  await writeFile(archive, await readFile(made.path));
  const sales = shop.stored(SALES);
  expect(sales).toHaveLength(2);
  await shop.program.remove();

  shop = await startShop();
  const { office, program } = shop;
  // The new computer has no sales yet, so those found after the restore can only come from the
  // backup.
  expect(shop.stored(SALES)).toEqual([]);
  await restoreDropped(office, archive);
  await office.getByRole('dialog', { name: 'Your backup is restored' }).getByText('enter the tax key again').waitFor();
  await office.getByRole('button', { name: 'OK' }).click();
  expect(shop.stored(SALES)).toEqual(sales);

  // Whoever opens the shop now finds it as it was, without a sign-in and without a question about its owner.
  const next = await program.openPage();
  await passWelcome(next);
  expect((await next.evaluate(() => api!.settings.get())).vals.companyName).toBe('Carried Shop');
  // The picture is asked for by the name it had on the old computer, so both the name and the
  // bytes have to come along.
  const logo = await next.evaluate((name) => api!.files.readStoredImageAsDataUrl(name), fileName);
  expect(logo).toBe(`data:image/png;base64,${LOGO}`);
  // The books that were replaced are kept as a backup of their own.
  expect((await next.evaluate(() => api!.backup.list())).map(({ kind }) => kind)).toContain('pre-restore');
});

it('a backup of another shop is never mixed into this one', async () => {
  await shop?.program.remove();
  shop = await startShop();
  await shop.addItems(['Rice']);
  const { office } = shop;
  await restoreDropped(office, archive);
  const question = office.getByRole('dialog', { name: 'A backup of another shop' });
  await question.getByText('This backup is of Carried Shop').waitFor();
  expect(await question.getByRole('button').allTextContents()).toEqual([
    expect.stringContaining('Replace the shop that is here'),
    'Cancel',
  ]);
  // Enter must not replace anything: the question closes and Rice is still there.
  await office.keyboard.press('Enter');
  await question.waitFor({ state: 'detached' });
  expect(shop.stored('SELECT name FROM products')).toEqual([['Rice']]);
});

it('what was typed for one shop is never written into the one that took its place', async () => {
  const { office, program, stored } = shop!;
  const other = await program.openPage();
  await passWelcome(other);
  await openListPage(other, 'Utilities', 'Update Items In Bulk');
  const price = (item: string) => other.getByRole('textbox', { name: `Sale Price of ${item}`, exact: true });
  // The price is typed but not saved. This is the entry that must hold up the restore and must not
  // reach the other shop.
  await price('Rice').fill('999');

  await restoreDropped(office, archive);
  await office
    .getByText(/still being entered/)
    .first()
    .waitFor();
  // Leaving the page asks about the unsaved price. Only after it is discarded can the restore go
  // on.
  await other.keyboard.press('Alt+1');
  await other.getByRole('button', { name: 'Discard', exact: true }).click();
  await price('Rice').waitFor({ state: 'detached' });
  // Loading the page again drops the restore that was held up, so the next one starts from the
  // file.
  await office.reload();
  await passWelcome(office);
  await restoreDropped(office, archive);
  await office.getByRole('button', { name: 'Replace the shop that is here' }).click();
  await goOn(other, other.getByText('This window shows other books now').last());
  await passWelcome(other);
  await openListPage(other, 'Utilities', 'Update Items In Bulk');
  // The same number stood for Rice before.
  expect(await price('Tea').inputValue()).toBe('250');
  // Nothing was typed since the books changed, so there must be nothing to save. A leftover 999
  // would show up as a change here.
  await other.getByRole('button', { name: 'Save Changes', exact: true }).click();
  await other.getByText('No changes to save').last().waitFor();
  // The stored prices are checked as well, since the message alone doesn't prove that nothing was
  // written.
  expect(stored('SELECT name, price FROM products')).toEqual([
    ['Tea', 250],
    ['Soap', 250],
  ]);

  // The page that replaced them needs no word about it.
  await goOn(office, office.getByRole('dialog', { name: 'Your backup is restored' }));
  expect(await office.getByText('This window shows other books now').count()).toBe(0);
});
