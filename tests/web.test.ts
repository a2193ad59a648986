/*
 * Takes a shop that runs wholly in the browser through registering, selling, printing, going back,
 * refused storage, a second tab and a lost network. The tests build on each other: the item, the
 * sales INV-1 to INV-3 and the signed-in owner carry over from one to the next. `page` is the tab
 * in use and is replaced whenever a test closes it, which the helpers follow because they read it
 * at each call. What was really stored is read through `sales`, apart from what the screen shows.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { refuseStorage } from './browser';
import { addButton, chooseForRow, openListPage, rowsInGrid } from './listPages';
import { OWNER, passWelcome, registerShop } from './program';
import { signIn, signOut } from './shop';
import { SEARCH_BOX, cartOf } from './till';
import { addTea, startWebShop, type WebShop } from './webShop';

let shop: WebShop;
let page: Page;

beforeAll(async () => {
  shop = await startWebShop();
  page = await shop.openPage();
});
afterAll(() => shop?.close());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const box = (name: string) => page.getByRole('textbox', { name });
const sales = () => shop.stored('SELECT reference_no FROM sales ORDER BY id').then((rows) => rows.flat());

/** Presses Back, and waits for what comes of it. */
const back = () =>
  page.evaluate(() => {
    // The listener is added before going back, and 300 ms more let the page act on the event. Back
    // to another document would fire no `popstate` here, so leaving the program makes this call
    // fail instead of passing unnoticed.
    const isBack = new Promise<void>((answered) => addEventListener('popstate', () => setTimeout(answered, 300)));
    history.back();
    return isBack;
  });

/** Puts one packet into the sale, ready to be saved. */
async function scanTea(): Promise<void> {
  // Waits for the price, since Enter returns before the line is in the sale, and an early Save
  // would find nothing to save.
  await button('POS').click();
  await page.getByLabel(SEARCH_BOX).fill('Green tea');
  await page.getByLabel(SEARCH_BOX).press('Enter');
  await expect.poll(() => page.getByLabel('Price/Unit').first().inputValue()).toBe('250');
}

it('asks for the page anew each time, as an update leaves none of the files that an old one names', async () => {
  // This `fetch` runs in Node, not in the page, so no browser cache can answer in place of the
  // server.
  const kept = async (path: string) => (await fetch(shop.origin + path)).headers.get('cache-control');
  // Takes the first file below `/assets/` that the page names, up to the closing quote.
  const file = /\/assets\/[^"]+/.exec(await page.content())![0];
  expect([await kept('/'), await kept(file)]).toEqual(['no-store', expect.stringContaining('immutable')]);
});

it('keeps browsers from translating it, as they replace texts that the program still changes', async () => {
  expect(await page.evaluate(() => document.documentElement.translate)).toBe(false);
});

it('a shop registers, adds an item, sells it, and finds and prints the sale after a reload', async () => {
  await registerShop(shop, page);
  // No page was open before the profile, where a new owner begins. With something typed, Back doesn't leave it.
  await box('Address').fill('7 Mall Road');
  await back();
  expect(await box('Address').inputValue()).toBe('7 Mall Road');

  // The address typed above is still unsaved, so leaving for the items brings the question first.
  await button('Items').click();
  await button('Discard').click();
  await addTea(page, 100);

  await scanTea();
  await button('Save').click();
  await expect.poll(sales).toEqual(['INV-1']);

  // After the reload the list can come only from what the browser has stored.
  await page.reload();
  await passWelcome(page);
  await openListPage(page, 'Sale', 'Sale Invoices');
  await expect.poll(() => rowsInGrid(page)).toEqual([expect.stringContaining('INV-1 | Cash | Rs 250')]);

  // The page to be printed is in a frame. A test can't see the browser's print dialog, so `print` is replaced.
  await page.evaluate(() =>
    document.addEventListener(
      'load',
      ({ target }) => {
        // The `load` of a frame doesn't bubble, so the document hears it only in the capture
        // phase, which the `true` below asks for. The frame's `print` is replaced as soon as it
        // has loaded, and the console carries the printed text to the test.
        const frame = target instanceof HTMLIFrameElement && target.contentWindow;
        if (frame) frame.print = () => console.log(`printed: ${document.title}: ${frame.document.body.innerText}`);
      },
      true,
    ),
  );
  // Listening starts before the click, as a message that comes sooner would be missed.
  const printed = page.waitForEvent('console', (message) => message.text().startsWith('printed: '));
  await chooseForRow(page, 'INV-1', 'Print');
  await button('Export PDF').click();
  // A saved PDF gets the title as its name.
  expect((await printed).text()).toMatch(/^printed: Sale Invoice INV-1: [^]*Green tea/);

  // No printer is known here, so the till asks for one, too.
  await button('POS').click();
  await page.getByLabel(SEARCH_BOX).waitFor();
  // The page hasn't been loaded anew since, so the replaced `print` still works. The shortcut
  // prints the last sale, with the cart empty.
  const printedAgain = page.waitForEvent('console', (message) => message.text().startsWith('printed: '));
  await page.keyboard.press('Control+P');
  expect((await printedAgain).text()).toMatch(/^printed: Sale Invoice INV-1: [^]*Green tea/);
});

it('a second tab waits for the first to close, and then has its sales', async () => {
  const second = await shop.openPage();
  await second.getByText('TAVO is open in another tab').waitFor();
  // The first tab goes on selling while the second one waits.
  await scanTea();
  await button('Save').click();
  await expect.poll(sales).toEqual(['INV-1', 'INV-2']);

  // The second tab loads itself anew when the first closes. The wait for that has to begin before
  // the closing.
  const opened = second.waitForEvent('load');
  await page.close();
  await opened;
  // From here on the helpers and the later tests work in the second tab.
  page = second;
  await passWelcome(page);
  await openListPage(page, 'Sale', 'Sale Invoices');
  await expect.poll(() => rowsInGrid(page)).toHaveLength(2);
});

it('offers to load anew when an update has taken the code of a page away', async () => {
  await page.route('**/assets/ReportsPage-*.js', (route) => route.fulfill({ status: 404 }));
  // A page that has been open for a while has all code already.
  await page.reload();
  await passWelcome(page);
  await button('Reports').click();
  await page.getByText('This page could not be loaded').waitFor();
  // The file must be there again before the button is pressed, or the page would fail a second
  // time.
  await page.unroute('**/assets/ReportsPage-*.js');
  await button('Load TAVO again').click();
  await passWelcome(page);
  await button('Reports').click();
  await page.getByText('All sales invoices for the period').waitFor();
});

it('opens the shop at another try when the browser has refused its storage', async () => {
  // An init script runs at each later load of this page, before the page's own code. The mark in
  // `sessionStorage` survives a reload, so it can refuse the storage during the start, and once it
  // is cleared the calls go through.
  await page.addInitScript(() => {
    const { open } = IDBFactory.prototype;
    IDBFactory.prototype.open = function (name) {
      const isRefused = name === 'tavo.database' && sessionStorage['isRefused'];
      if (isRefused) throw new DOMException('Internal error opening backing store', 'UnknownError');
      return open.call(this, name, 1);
    };
  });
  await page.evaluate(() => (sessionStorage['isRefused'] = 'yes'));
  await page.reload();
  await page.getByRole('main').getByText("This browser doesn't open the shop's data.").waitFor();
  await page.evaluate(() => sessionStorage.clear());
  await button('Try again').click();
  await openListPage(page, 'Sale', 'Sale Invoices');
  await expect.poll(() => rowsInGrid(page)).toHaveLength(2);
});

it('goes back from what is open, then to the page before, and never out of the program with an open sale', async () => {
  const form = page.getByRole('dialog', { name: 'Add Item' });
  await button('Items').click();
  await addButton(page, 'Add Item').click();
  await box('Item Name').fill('Milk');
  // Back closes the form though a name was typed, and the items stay beneath it.
  await back();
  await form.waitFor({ state: 'detached' });
  await page.getByRole('main').getByText('Green tea').first().waitFor();
  await button('Quick add').click();
  await page.getByRole('menuitem', { name: 'Sale Invoices' }).waitFor();
  // The first Back takes just the menu away. The second leaves the items for the sale invoices,
  // where the test before ended, with their two rows.
  await back();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await page.getByRole('main').getByText('Green tea').first().waitFor();
  await back();
  await expect.poll(() => rowsInGrid(page)).toHaveLength(2);

  await openListPage(page, 'Parties', 'Party Details');
  await addButton(page, 'Add Party').click();
  const countries = page.getByRole('listbox', { name: 'Country' });
  await page.getByRole('button', { name: /^Country/ }).click();
  await countries.waitFor();
  await back();
  // With a list open inside a form, Back closes the list and leaves the form: none of the one, one
  // of the other.
  expect([await countries.count(), await page.getByRole('dialog', { name: 'Add Party' }).count()]).toEqual([0, 1]);
  await back();

  await page.reload();
  await passWelcome(page);
  await scanTea();
  await back();
  // Back ends at the page of the new owner, which shows one of these two buttons, and the sale is
  // still in the till afterwards.
  await button('Skip for now').or(button('Resume Setup')).first().waitFor();
  await button('POS').click();
  await expect.poll(() => cartOf(page)).toEqual(['1 Green tea 250']);
});

it('stays with a dialog while that works, whatever lies beneath', async () => {
  const dialog = page.getByRole('dialog', { name: 'New ticket' });
  let answer = (): void => undefined;
  // The function given to a promise runs at once, so `answer` is the real one before the route can
  // need it.
  const answered = new Promise<void>((done) => (answer = done));
  await page.route('**/api/tickets', async (route) => {
    // Only the sending of the ticket is held up. Other requests to this address pass, so the page
    // can still load its list.
    if (route.request().method() === 'POST') await answered;
    await route.continue();
  });
  await button('Support Tickets').click();
  await button('New ticket').first().click();
  await dialog.getByRole('textbox', { name: 'Subject' }).fill('Printer');
  await dialog.getByRole('textbox', { name: 'Details' }).fill('It prints twice.');
  await dialog.getByRole('button', { name: 'Submit' }).click();
  await back();
  // `back` has already given the page its time, so the dialog can be counted without polling.
  expect(await dialog.count()).toBe(1);
  answer();
  await dialog.waitFor({ state: 'detached' });
  await page.unroute('**/api/tickets');
});

it('promises no backup, and no sync of its sales', async () => {
  await openListPage(page, 'Sync, Share & Backup', 'Auto Backup');
  await page.getByRole('switch', { name: 'Automatic Backup' }).click();
  // The box for the frequency shows that the switch has taken effect. Only then does it mean
  // something that no promise is found.
  await expect.poll(() => page.getByRole('combobox', { name: 'Backup Frequency' }).isEnabled()).toBe(true);
  expect(await page.getByText(/Scheduled|Next backup|turned on/).count()).toBe(0);
  await openListPage(page, 'Sync, Share & Backup', 'Sync & Share');
  // Waits until the page is drawn, as a count of zero on an empty page would prove nothing.
  await page.getByText(/^New items and parties are shared/).waitFor();
  expect(await page.getByText(/Sales and stock stay in step/).count()).toBe(0);
});

it('says so where the browser stores nothing, instead of staying white', async () => {
  const blocked = await shop.context.newPage();
  // The storage has to be refused before the address is opened, so that the program meets it at
  // its start.
  await refuseStorage(blocked);
  await blocked.goto(shop.origin);
  await blocked.getByText(/allow cookies and site data for/).waitFor();
  await blocked.close();
});

it('says when a sale could not be stored, and keeps it on the screen for another try', async () => {
  await scanTea();
  // Makes each write to the browser's storage fail as if it were full. The original `put` stays
  // behind in the page, and the handle gives the test a way to bring it back.
  const refuse = await page.evaluateHandle(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
    return { end: () => (IDBObjectStore.prototype.put = put) };
  });
  await button('Save').click();
  await page.getByText("This browser didn't store the change, so nothing was saved.").last().waitFor();
  expect(await sales()).toEqual(['INV-1', 'INV-2']);

  // `void` drops the function that `end` returns, so the call answers nothing.
  await refuse.evaluate(({ end }) => void end());
  // The tea isn't scanned again, so the sale must still be on the screen. It becomes INV-3: the
  // failed try has used up no number.
  await button('Save').click();
  await expect.poll(sales).toEqual(['INV-1', 'INV-2', 'INV-3']);
});

it('keeps an open sale while another page is looked at, over a sign-out, and when its tab is closed', async () => {
  const openCart = async (opener = 'POS'): Promise<string[]> => {
    await button(opener).click();
    await page.getByLabel(SEARCH_BOX).waitFor();
    return cartOf(page);
  };
  await scanTea();
  await button('Reports').click();
  await page.getByText('All sales invoices for the period').waitFor();
  expect(await openCart()).toEqual(['1 Green tea 250']);

  await button('Reports').click();
  await signOut(page);
  await signIn(page, OWNER.email, OWNER.password);
  const isOpen = page.getByText('A sale is still open', { exact: true });
  await isOpen.waitFor();
  // After signing in, the notice leads to the sale that was left open, and goes away once it is.
  expect(await openCart('Go on with it')).toEqual(['1 Green tea 250']);
  await isOpen.waitFor({ state: 'detached' });

  // The new tab belongs to the same browser context, so it sees the storage of the closed one.
  await page.close();
  page = await shop.openPage();
  await passWelcome(page);
  expect(await openCart()).toEqual(['1 Green tea 250']);
  await button('Cancel').click();
  // A detour over another page shows that the cancelled sale doesn't come back. Left open, it
  // would also get into the sales of the next test.
  await button('Reports').click();
  await page.getByText('All sales invoices for the period').waitFor();
  expect(await openCart()).toEqual([]);
});

it('a page that is closed in the middle of a save loses no sale that it reported as saved', async () => {
  // Closes once right after the click and once 50 ms later, to hit the save at different moments.
  for (const delay of [0, 50]) {
    const before = await sales();
    await scanTea();
    await button('Save').click();
    await page.waitForTimeout(delay);
    // The program reports a sale as saved by emptying the cart.
    const isReported = (await cartOf(page)).length === 0;
    await page.close();

    const after = await sales();
    expect(after.slice(0, before.length)).toEqual(before);
    // After an emptied cart, at least one sale more must be stored: two before, three after. With
    // the cart still full, both outcomes are right, as the write may or may not have finished. The
    // sales from before must be unchanged in either case.
    expect(after.length - before.length).toBeGreaterThanOrEqual(isReported ? 1 : 0);
    expect(await shop.stored('PRAGMA integrity_check')).toEqual([['ok']]);
    page = await shop.openPage();
    await passWelcome(page);
  }
});

it('opens pages for the first time when the network is gone', async () => {
  await page.reload();
  await passWelcome(page);
  // A file with this name belongs to a page that isn't opened here, so its arrival shows that code
  // is being fetched ahead. Going offline sooner could leave the reports without theirs.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('Shortcuts')),
  );
  await shop.context.setOffline(true);
  await button('Reports').click();
  await page.getByRole('heading', { name: 'Reports' }).first().waitFor();
  await shop.context.setOffline(false);
});
