/*
 * Runs the program as an installed one against a feed of updates that the test serves itself. The
 * tests follow one version in order: a forged package is refused, a proper one waits for an open
 * sale and is then installed, and a last one is installed over an open sale by express wish. They
 * share the program, its data folder and the office page, and the sale that the second test leaves
 * open is the one that the third restarts over.
 */
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { unpackShop } from '#main/backup/unpack';
import { PACKAGE, startTestFeed, type TestFeed } from '#main/updates/testFeed';
import type { BackupEntry } from '#shared/backup/backups';
import { passWelcome, type Program } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf } from './till';

let feed: TestFeed;
let shop: Shop;
let program: Program;
let office: Page;

// The feed has to run first, as its address and key go into the environment that the shop starts
// with. Node loads the module named by `--import` before the program's own code.
beforeAll(async () => {
  feed = await startTestFeed();
  const NODE_OPTIONS = `--import=${new URL('./installedOnWindows.mjs', import.meta.url).href}`;
  shop = await startShop({
    env: { NODE_OPTIONS, TAVO_BUILD: 'installed', UPDATE_FEED_URL: feed.address, UPDATE_PUBLIC_KEY: feed.publicKey },
  });
  ({ program, office } = shop);
  await shop.addItems(['Tea', 'Rice']);
});
afterAll(async () => {
  feed?.close();
  await program?.remove();
});

/**
 * Each poll asks for a new check, for up to a minute, and the button is pressed once a check has
 * found the version.
 */
async function askForUpdate(): Promise<void> {
  // The first call may join a check that had begun before the new version was published.
  await expect
    .poll(() => office.evaluate(async () => (await api?.autoUpdate.check())?.state), { timeout: 60_000 })
    .toBe('available');
  await office.getByRole('button', { name: 'Update', exact: true }).click();
}
/**
 * `toContain` lets other lines stand beside the new one, as a second item joins the same sale
 * below.
 */
async function add(till: Page, item: string): Promise<void> {
  await till.getByLabel(SEARCH_BOX).fill(item);
  await till.getByLabel(SEARCH_BOX).press('Enter');
  await expect.poll(() => cartOf(till), { timeout: 60_000 }).toContain(`1 ${item} 250`);
}
const overlay = (page: Page) => page.getByRole('alert').getByText('Updating TAVO to version 99.0.0');
const inFolder = (...names: string[]): string => join(program.dataFolder, ...names);

/** The archives that updates have made. The program may have ended, or have made no backup yet. */
async function backupsBeforeUpdates(): Promise<string[]> {
  // A missing list counts as an empty one, so a test can ask before the first backup.
  const index = JSON.parse(await readFile(inFolder('backup-manifest.json'), 'utf8').catch(() => '[]')) as BackupEntry[];
  return index.filter(({ kind }) => kind === 'pre-update').map(({ path }) => path);
}

it('says why a package that was tampered with is not installed', async () => {
  feed.publish('99.0.0');
  // The false package is as long as the real one, so its length can't give it away. The folder
  // must be empty afterwards, with no refused file left behind.
  feed.files['/tavo-setup.exe'] = Buffer.alloc(PACKAGE.length, 'something else');
  await askForUpdate();
  await office.getByText("The update isn't signed by the maker").last().waitFor();
  expect(await readdir(inFolder('updates'))).toEqual([]);
});

it('waits for the sale in another window, which can be finished, and then covers every window and installs', async () => {
  const till = await shop.openTill();
  await add(till, 'Tea');

  // Wraps `install` in the page to overhear its first answer, while the page still gets the same
  // promise. The answer is handed out inside an object, because `evaluateHandle` would wait for a
  // bare promise, and no answer exists yet. A failure is passed on as well, so that it can't leave
  // the test waiting.
  const firstAnswer = await office.evaluateHandle(() => {
    const { autoUpdate } = api!;
    const { install } = autoUpdate;
    const answer = new Promise((heard) => {
      autoUpdate.install = (force) => {
        const outcome = install(force);
        void outcome.then(heard, heard);
        return outcome;
      };
    });
    return { answer };
  });
  feed.publish('99.0.0');
  await askForUpdate();
  expect(await firstAnswer.evaluate(({ answer }) => answer)).toEqual({ installed: false, blockedByActiveSale: true });

  // The blocked update must leave the sale usable: a second item goes in, no window is covered,
  // and no backup has been made.
  await add(till, 'Rice');
  expect([await overlay(office).count(), await overlay(till).count(), await backupsBeforeUpdates()]).toEqual([
    0,
    0,
    [],
  ]);
  // Saving the sale is all that the waiting update needs. Nobody presses Update again.
  await till.getByRole('button', { name: 'Save', exact: true }).click();

  expect(await program.ended()).toBe(0);
  for (const page of [office, till]) await overlay(page).waitFor();
  // The file must hold this one path and a line end, so a second entry would fail here.
  expect(await readFile(inFolder('installers.txt'), 'utf8')).toBe(`${inFolder('updates', 'tavo-setup.exe')}\n`);
  const [archive = ''] = await backupsBeforeUpdates();
  await unpackShop({ archive, into: inFolder('unpacked') });
  const backup = new Database(inFolder('unpacked', 'tavo.db'), { readonly: true });
  // Tea and Rice at 250 each make 500. The backup therefore has to be made after the sale is
  // saved, not when the update was first asked for.
  expect(backup.prepare('SELECT grand_total FROM sales').pluck().all()).toEqual([500]);
  backup.close();

  // These pages are browser tabs, which stay open when the program ends.
  await program.start();
  // The till finds the restarted program without being loaded anew, and can sell again.
  await overlay(till).waitFor({ state: 'detached' });
  await add(till, 'Tea');
});

it('fetches an update from the settings, and restarts over an open sale only when told to', async () => {
  const press = (name: string) => office.getByRole('button', { name, exact: true }).click();
  await passWelcome(office);
  await office.keyboard.press('Alt+=');
  await press('Check for Updates');
  await office.getByText('Version 99.0.0 is ready to install').waitFor();
  // The Tea from the end of the test before is still in the till, so the first press brings a
  // question and covers nothing yet.
  await press('Restart Now');
  await office.getByRole('dialog', { name: 'Restart and update now?' }).waitFor();
  expect(await overlay(office).count()).toBe(0);
  await press('Restart Anyway');
  expect(await program.ended()).toBe(0);
});
