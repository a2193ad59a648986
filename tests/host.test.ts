/*
 * Runs the built program as a whole and checks what its host and its pages do together: settings,
 * shortcuts, menus, file dialogs, lost connections and windows. The shop is registered once, and
 * each test then starts the program on the same data folder, so stored settings carry over unless
 * a test resets them. The first group opens its pages through program.openPage. The second lets
 * the program open its own windows on a test display, and is skipped where the tools for that are
 * not installed.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { findBrowser as findInstalled } from '#platform/browser';
import { findProgram } from '#platform/programs';
import { openTestDisplay } from '#platform/testDisplay';
import { WELCOME_DISMISSED, passWelcome, registerShop, startProgram, type Program } from './program';

/**
 * Worked out once while the tests are collected, as describe.skipIf needs it then. Xvfb provides
 * the display, and openbox manages its windows, without which they could not be maximized or
 * minimized.
 */
const canShow =
  process.platform === 'linux' &&
  findInstalled('pages').executablePath &&
  findProgram('Xvfb') &&
  findProgram('openbox');

let program: Program;

// Registers the shop and stops again, so that each test begins with its own start of a program
// that already has a shop.
beforeAll(async () => {
  program = await startProgram();
  const page = await program.openPage();
  await registerShop(program, page);
  await page.close();
  await program.stop();
});
// Also runs after a failed test, and after those in which the program has already ended or been
// stopped.
afterEach(() => program.stop());
afterAll(() => program?.remove());

/**
 * The button's label carries the current theme. Without a name, the locator finds it whatever the
 * theme is.
 */
const theme = (page: Page, name = '') => page.getByRole('button', { name: `Theme: ${name}` });
const heading = (page: Page, name: string) => page.getByRole('banner').getByRole('heading', { name });
/** Whatever runs on the shop's folder, the host and the browser of its windows. */
const processes = (): string[] =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(program.dataFolder));

describe('without a display', () => {
  it('brings a change of settings to the other pages, and a shortcut to the page where it was pressed', async () => {
    await program.start();
    const [first, second] = [await program.openPage(), await program.openPage()];
    // Both pages have to be past the welcome before the click, since the second is to hear of the
    // change while it is open.
    await Promise.all([passWelcome(first), passWelcome(second)]);
    await theme(first, 'Light').click();
    await theme(second, 'Dark').waitFor();

    await second.keyboard.press('Alt+2');
    await heading(second, 'Parties').waitFor();
    // Settings are shared between pages, but a shortcut acts only where it was pressed.
    expect(await heading(first, 'Parties').count()).toBe(0);
    await first.close();

    // Notes each theme the document is given, from before the page's own scripts run. The notes
    // outlive the load in sessionStorage: a flash of the light theme would read " light dark"
    // instead of " dark".
    await second.addInitScript(() => {
      const note = (): void =>
        sessionStorage.setItem(
          'themes',
          `${sessionStorage.getItem('themes') ?? ''} ${document.documentElement.dataset.theme}`,
        );
      new MutationObserver(note).observe(document, { subtree: true, attributeFilter: ['data-theme'] });
    });
    await second.reload();
    await passWelcome(second);
    // The page was dark from the start.
    expect(await second.evaluate(() => sessionStorage.getItem('themes'))).toBe(' dark');
    await second.close();
  });

  it('files feedback as a support ticket, and says why when it could not', async () => {
    await program.start();
    const page = await program.openPage();
    await passWelcome(page);
    await page.keyboard.press('Alt+1');
    await page.getByRole('button', { name: 'Guide and more' }).click();
    await page.getByRole('menuitem', { name: 'Send feedback' }).click();
    const dialog = page.getByRole('dialog');
    await dialog.getByRole('textbox', { name: 'Your feedback' }).fill('The till is fast');

    // Breaks only the page's own request, so the service keeps running and the second attempt can
    // succeed once the route is lifted.
    await page.route('**/api/tickets', (route) => route.abort());
    await dialog.getByRole('button', { name: 'Send' }).click();
    await dialog.getByText("The TAVO service can't be reached. Start TAVO again").waitFor();
    await page.unroute('**/api/tickets');
    // The text isn't typed again, so the dialog has to have kept it after the failure.
    await dialog.getByRole('button', { name: 'Send' }).click();
    await dialog.getByRole('button', { name: 'Done' }).click();

    // Reads the service's database while it is in use, hence read-only. Exactly one row shows that
    // the failed attempt filed nothing.
    const cloud = new Database(join(program.dataFolder, 'cloud', 'cloud.db'), { readonly: true });
    expect(cloud.prepare('SELECT type, message FROM tickets').all()).toEqual([
      { type: 'feature', message: 'The till is fast' },
    ]);
    cloud.close();
    await page.close();
  });

  it('shows the application menu until something is chosen or the user turns elsewhere', async () => {
    await program.start();
    const page = await program.openPage();
    await passWelcome(page);
    const bar = page.getByRole('toolbar', { name: 'Application menu' });
    // Waits until the bar is gone, which is the proof that choosing an entry closes the menu.
    const choose = async (menu: string, entry: string): Promise<void> => {
      await page.keyboard.press('F10');
      await bar.getByRole('button', { name: menu }).click();
      await page.getByRole('menuitem', { name: entry }).click();
      await bar.waitFor({ state: 'detached' });
    };
    await choose('Navigation', 'Go to Parties');
    await heading(page, 'Parties').waitFor();

    // Only a checkout can begin a new sale.
    await page.keyboard.press('F10');
    await bar.getByRole('button', { name: 'Sale', exact: true }).click();
    expect(await page.getByRole('menuitem', { name: 'Save Sale' }).isDisabled()).toBe(true);
    // A disabled entry can't be chosen, so a click elsewhere in the page has to close the bar.
    await page.mouse.click(1200, 760);
    await bar.waitFor({ state: 'detached' });

    const zoom = () => page.evaluate(() => document.documentElement.style.zoom);
    await choose('View', 'Zoom In');
    await expect.poll(zoom).toBe('1.1');
    await page.keyboard.press('Control+0');
    expect(await zoom()).toBe('1');

    // Alt alone opens the bar just as F10 does.
    await page.keyboard.press('Alt');
    await bar.waitFor();
    await page.mouse.click(1200, 760);
    await bar.waitFor({ state: 'detached' });
    await page.close();
  });

  it("obeys the user's own key combinations, however they are spelt", async () => {
    await program.start();
    const page = await program.openPage();
    await page.evaluate(async () => {
      // F10 opens the application menu by default, so this shows that the user's own binding goes
      // first.
      await globalThis.api?.shortcuts.updateBinding('navigation.home', 'F10');
      await globalThis.api?.shortcuts.updateBinding('navigation.parties', 'Alt+,');
    });
    await page.reload();
    await passWelcome(page);
    await page.keyboard.press('Alt+,');
    await heading(page, 'Parties').waitFor();
    await page.keyboard.press('F10');
    await heading(page, 'Home').waitFor();
    // The bindings are stored in the shared data folder and would still hold in later tests, which
    // press F10 for the menu.
    await page.evaluate(() => globalThis.api?.shortcuts.resetBindings());
    await page.close();
  });

  it('asks in the page where to save a file, beginning in the suggested folder', async () => {
    await program.start();
    const page = await program.openPage();
    await passWelcome(page);
    const folder = await mkdtemp(join(tmpdir(), 'lists-'));
    await writeFile(join(folder, 'ordinary.csv'), '');
    await writeFile(join(folder, 'not listed.txt'), '');
    // Not awaited here: the promise settles only after the dialog below has been answered and the
    // file written.
    const saved = page.evaluate(
      async (defaultPath) => {
        const chosen = await globalThis.api?.files.pickSaveLocation({ defaultPath });
        await globalThis.api?.files.writeBase64(chosen?.path ?? '', btoa('Rice'));
      },
      join(folder, 'ordinary.csv'),
    );
    const dialog = page.getByRole('dialog', { name: 'Save as' });
    await dialog.getByText('ordinary.csv', { exact: true }).waitFor();
    const name = dialog.getByRole('textbox', { name: 'File name' });
    // The suggested file exists already, so the dialog proposes the next free name.
    await expect.poll(() => name.inputValue()).toBe('ordinary (2).csv');
    // A path typed as a name is refused, so the file can't end up outside the folder on show.
    await name.fill('/elsewhere/items.csv');
    await name.press('Enter');
    await dialog.getByText("A name can't").waitFor();
    // The list leaves this file out, yet its name is taken. The check therefore has to go by the
    // disk and not by what is shown.
    await name.fill('not listed.txt');
    await name.press('Enter');
    await dialog.getByText('is there already.').waitFor();
    await name.fill('items.csv');
    await name.press('Enter');
    await saved;
    expect(await readFile(join(folder, 'items.csv'), 'utf8')).toBe('Rice');
    // What is saved out of the books is for whoever saved it.
    expect((await stat(join(folder, 'items.csv'))).mode & 0o777).toBe(0o600);
    await rm(folder, { recursive: true });
    await page.close();
  });

  it('leads to files and folders by the keyboard alone', async () => {
    await program.start();
    const page = await program.openPage();
    await passWelcome(page);
    const folder = await mkdtemp(join(tmpdir(), 'lists-'));
    for (const name of ['prices 1.csv', 'prices 2.csv']) await writeFile(join(folder, name), '');
    await mkdir(join(folder, 'Till'));
    const focused = page.locator(':focus');
    // Presses the keys one after another and then waits until the focused element holds the given
    // text. With no keys, it just checks where the focus begins.
    const press = async (keys: string[], leadTo: string) => {
      for (const key of keys) await page.keyboard.press(key);
      await focused.filter({ hasText: leadTo }).waitFor();
    };

    const saved = page.evaluate(
      (path) => api!.files.pickSaveLocation({ defaultPath: path }),
      join(folder, 'items.csv'),
    );
    await page.getByRole('dialog', { name: 'Save as' }).waitFor();
    // Typing replaces only the part before the ending, as the next line shows: "items.csv" becomes
    // "May.csv".
    await page.keyboard.type('May');
    expect(await focused.inputValue()).toBe('May.csv');
    await press(['Shift+Tab'], 'Till');
    await page.keyboard.press('Enter');
    await page.getByText('Nothing to show here.').waitFor();
    // After a folder was opened, the focus returns to the name, so a second Enter saves there.
    await expect.poll(() => focused.inputValue()).toBe('May.csv');
    await page.keyboard.press('Enter');
    expect(await saved).toEqual({ canceled: false, path: join(folder, 'Till', 'May.csv') });

    const pick = () => page.evaluate(() => api!.files.pick());
    const opened = pick();
    // The dialog begins in Till, where the last file was to be saved. Going up puts the focus on
    // the folder just left.
    await press([], 'Go back up');
    await press(['Enter'], 'Till');
    // The typed letters lead to the file whose name begins with them. The space has to count as
    // part of the name, or "prices 1.csv" could not be told from "prices 2.csv".
    await press(['p', 'r', 'i', 'c', 'e', 's', 'Space', '2'], 'prices 2.csv');
    await page.keyboard.press('Enter');
    expect(await opened).toEqual({ canceled: false, paths: [join(folder, 'prices 2.csv')] });

    const givenUp = pick();
    // This time it begins in the folder of the file just picked, with the focus on Till.
    await press([], 'Till');
    await press(['Enter'], 'Go back up');
    await page.keyboard.press('Escape');
    expect(await givenUp).toEqual({ canceled: true, paths: [] });

    // The folder dialog is to begin at the folder in the backup settings, so that is set first.
    await page.evaluate((path) => api!.backup.setSettings({ folder: path }), folder);
    const chosen = page.evaluate(() => api!.backup.pickFolder());
    await page.getByRole('button', { name: 'New folder' }).press('Enter');
    await page.getByRole('dialog', { name: 'New folder' }).waitFor();
    await page.keyboard.type('Copies');
    await page.keyboard.press('Enter');
    // The new folder is entered as soon as it is made, so Choose gives back Copies and not its
    // parent.
    await page.getByText('Nothing to show here.').waitFor();
    await page.getByRole('button', { name: 'Choose' }).press('Enter');
    expect(await chosen).toEqual({ canceled: false, path: join(folder, 'Copies') });
    await rm(folder, { recursive: true });
    await page.close();
  });

  it('says that the connection broke, keeps what was typed, and goes on when it is back', async () => {
    await program.start();
    const page = await program.openPage();
    await passWelcome(page);
    const search = page
      .getByRole('searchbox')
      .or(page.getByPlaceholder(/^Search Anything/))
      .first();
    await search.fill('sugar');
    await program.kill();
    const notice = page.getByText('The connection to TAVO was lost.');
    await notice.waitFor();
    // The page isn't reloaded: it has to find the new host by itself, and the search text shows
    // that it was never rebuilt.
    await program.start();
    await notice.waitFor({ state: 'detached' });
    expect(await search.inputValue()).toBe('sugar');
    // A page opened after the restart serves as a witness: the theme clicked in the old page
    // reaches it only if the old one is really connected again.
    const other = await program.openPage();
    await passWelcome(other);
    const before = await theme(page).getAttribute('aria-label');
    await theme(page).click();
    await expect.poll(() => theme(other).getAttribute('aria-label')).not.toBe(before);
  });
});

describe.skipIf(!canShow)('with a display', () => {
  let display: Awaited<ReturnType<typeof openTestDisplay>>;
  beforeAll(async () => {
    display = await openTestDisplay();
  });
  afterAll(() => display?.close());

  it('opens tills beside the main window, and ends with the last of them', async () => {
    await program.start(process.env.DISPLAY);
    const [main] = await program.windows(1);
    await passWelcome(main!);
    // A double click has to open one till and not two, so two windows are expected here and three
    // after the single click.
    await main!.getByRole('button', { name: 'POS' }).dblclick();
    await program.windows(2);
    // An earlier third click would count as part of the double click.
    await main!.waitForTimeout(500);
    await main!.getByRole('button', { name: 'POS' }).click();
    const tills = (await program.windows(3)).filter((window) => window !== main);
    for (const till of tills) await till.getByPlaceholder(/^Scan or enter barcode/).waitFor();
    // dispatchEvent returns false when a handler prevented the default. Ctrl+R and F7, tried in
    // both tills, give four times false: the page keeps these keys from the browser.
    const browserKeys = (till: Page) =>
      till.evaluate(() =>
        [{ key: 'r', ctrlKey: true }, { key: 'F7' }].map((keys) =>
          document.body.dispatchEvent(new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true })),
        ),
      );
    expect((await Promise.all(tills.map(browserKeys))).flat()).toEqual([false, false, false, false]);
    // The main window goes first, as the program has to live on for the tills. It ends with code 0
    // once the last one is closed.
    await main!.close();
    for (const till of tills) await till.close();
    expect(await program.ended()).toBe(0);
    await expect.poll(processes).toEqual([]);

    // What its windows have stored stays, whichever port it has.
    await program.start(process.env.DISPLAY);
    const [again] = await program.windows(1);
    expect(await again!.evaluate((key) => localStorage.getItem(key), WELCOME_DISMISSED)).toBe('1');
    await program.stop();
  });

  it('comes to the front when it is started again, and leaves nothing behind when it is killed', async () => {
    await program.start(process.env.DISPLAY);
    const [main] = await program.windows(1);
    await passWelcome(main!);
    // A page can't tell whether its window is minimized, so the browser is asked through its
    // debugging protocol.
    const session = await main!.context().newCDPSession(main!);
    const state = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
    await expect.poll(state).toBe('maximized');
    await main!.evaluate(() => globalThis.api?.window.minimize());
    await expect.poll(state).toBe('minimized');
    // The second start ends at once with code 0 and leaves its message, while the window of the
    // first one returns to its maximized state.
    expect(await program.startSecond()).toEqual({
      exitCode: 0,
      output: expect.stringContaining('TAVO is running already.'),
    });
    await expect.poll(state).toBe('maximized');

    await program.kill();
    // The browser of the windows has to be gone too, although the host had no chance to close it.
    // The start after that shows that the folder is usable again.
    await expect.poll(processes).toEqual([]);
    await program.start(process.env.DISPLAY);
    const [again] = await program.windows(1);
    await passWelcome(again!);
  });
});
