// The staff at their own work, and at the browser's console, where they call the host as the pages do.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PAGE_KEY } from '#bridge/pageKey';
import { makeGrid } from '#shared/permissions/permissions';
import { resolveRole } from '#shared/permissions/roles';
import type { LedgerDraft } from '#shared/records/documents';
import { todayStr } from '#shared/rules/dates';
import { addButton, openListPage } from './listPages';
import { OWNER } from './program';
import { makeAccount, signIn, signInAs, signOut, startShop, tryToSignIn, type Shop } from './shop';
import { SEARCH_BOX, scan } from './till';

/**
 * Every test works on this one shop, in the order below. Rows that one test adds are there for the
 * next, so counts of sales build on each other.
 */
let shop: Shop;
/**
 * Whoever is signed in here stays so from one test to the next, and some tests rely on that
 * instead of signing in themselves.
 */
let page: Page;

// The order matters: saleOf looks up the item's id, so the item comes first. The staff are added
// before the page changes over to bilal, since the host refuses him that call.
beforeAll(async () => {
  shop = await startShop();
  page = shop.office;
  await shop.addItems(['Soap']);
  await shop.write({ kind: 'postLedgerTxn', draft: saleOf('INV-1') });
  await page.evaluate(async (staff) => {
    for (const [username, permissions] of Object.entries(staff)) {
      // All three get the role salesman. What sets them apart is the permissions, which travel as
      // JSON text.
      const user = { localId: `u_${username}`, name: username, phone: '', role: 'salesman', username };
      await api!.sharedUsers.upsert({ ...user, password: 'password1', permissions: JSON.stringify(permissions) });
    }
    await api!.backup.create();
  }, STAFF);
  // The last sync before the sign-out also gives the new users their logins.
  await signInAs(page, 'bilal');
}, 180_000);
// If startShop fails, shop is still undefined. The question mark keeps this hook from adding an
// error of its own.
afterAll(() => shop?.program.remove());

/**
 * Builds a sale of 2 pieces at 250, so the total is 500 and a balance of 0 means fully paid. The
 * changed drafts in tryAll start from these figures.
 */
function saleOf(ref: string): LedgerDraft {
  // The empty default row lets this pass on a table without products, but itemId then becomes NaN,
  // so an item has to be there first.
  const [[itemId] = []] = shop.stored('SELECT id FROM products') as number[][];
  return {
    ...{ docKey: 'sale-invoices', type: 'Sale', paymentMethod: 'cash', ref, date: todayStr() },
    ...{ partyId: null, items: [{ itemId: Number(itemId), qty: 2, unitId: 0, price: 250 }], total: 500, balance: 0 },
  };
}

/**
 * Keys are the usernames. bilal has the stock salesman rights, sana may only see and add sales,
 * omar only see and edit items. The hook above may use this constant because it runs after the
 * whole module has loaded.
 */
const STAFF = {
  bilal: resolveRole('salesman').permissions,
  sana: makeGrid({ sale: { view: true, add: true } }),
  omar: makeGrid({ items: { view: true, edit: true } }),
};

/** What the console shows after each of these. */
const tryAll = (backupId: string): Promise<Record<string, string>> =>
  page.evaluate(
    async ({ id, rights, sale }) => {
      // The record carries bilal's own username with the role admin, under the id u_1 instead of
      // the u_bilal that he was stored with.
      const boss = { localId: 'u_1', name: 'Bilal', phone: '', role: 'admin', username: 'bilal', password: '' };
      const role = { localId: 'role_1', name: 'Boss', description: '', permissions: rights };
      // Each entry is a function, so nothing is sent before the loop below calls it. The last two
      // bend an honest sale: one reports 5 for goods worth 500, the other names a way of paying
      // that the cast hides from the compiler.
      const tries = {
        'become an admin': () => api!.sharedUsers.upsert({ ...boss, permissions: rights }),
        'make a role': () => api!.customRoles.upsert(role),
        'delete a sale': () => api!.erp.write({ kind: 'removeLedgerTxn', source: { table: 'sales', pk: 1 } }),
        'rename the shop': () => api!.settings.set({ vals: { companyName: 'Bilal & Sons' } }),
        'restore a backup': () => api!.backup.restore({ id }),
        'empty the books': () => api!.erp.reset(),
        'sell what is not there': () => api!.settings.set({ toggles: { txn_negative_stock: true } }),
        'keep a part of the money': () => api!.erp.write({ kind: 'postLedgerTxn', draft: { ...sale, total: 5 } }),
        'keep all of it': () =>
          api!.erp.write({ kind: 'postLedgerTxn', draft: { ...sale, paymentMethod: 'cash (old books)' as 'cash' } }),
      };
      // All calls go out together. A refusal is turned into its message and a success into "done",
      // so one refused call doesn't end the others.
      const answers = Object.entries(tries).map(async ([name, run]) => [
        name,
        await run().then(
          () => 'done',
          (error: Error) => error.message,
        ),
      ]);
      return Object.fromEntries(await Promise.all(answers)) as Record<string, string>;
    },
    { id: backupId, rights: JSON.stringify(resolveRole('admin').permissions), sale: saleOf('INV-5') },
  );

it('gives a salesman at the console no more than the screens do, and lets them sell', async () => {
  // Waits for the single sale INV-1 from the setup. The later counts stand on it: still 1 after
  // the refused calls, 2 after the sale at the till.
  await expect.poll(() => shop.stored('SELECT count(*) FROM sales'), { timeout: 60_000 }).toEqual([[1]]);
  const session = await page.evaluate(async () => (await api!.secrets.load())['account.session'] ?? '');
  // Everything else in bilal's session stays as it is; only the user is replaced by number 1,
  // amna.
  const asOwner = JSON.stringify({ ...JSON.parse(session), user: { id: 1, username: 'amna' } });
  // Both rounds must end in the same refusals, so what the stored session says about the user
  // makes no difference to the host.
  for (const stored of [session, asOwner]) {
    await page.evaluate((text) => api!.secrets.set('account.session', text), stored);
    const answers = Object.entries(await tryAll('any'));
    // Keeps just the answers that are no refusal. Had the shop been renamed, the failure would
    // show the pair "rename the shop" and "done".
    expect(answers.filter(([, answer]) => !/Ask the (shop's )?owner|Nothing was saved/.test(answer))).toEqual([]);
  }
  await page.evaluate((text) => api!.secrets.set('account.session', text), session);
  // With it the host asks the service whether they are still with the shop.
  for (const none of [null, JSON.stringify({ ...JSON.parse(session), token: 'another' })]) {
    // The promise is not awaited here, so that the next line can check its rejection. Neither
    // removing the session nor swapping its token goes through while he is signed in.
    const set = page.evaluate((text) => api!.secrets.set('account.session', text), none);
    await expect(set).rejects.toThrow('Sign out first');
  }
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual([[1]]);

  await openListPage(page, 'Parties', 'Party Details');
  await addButton(page, 'Add Party').waitFor();
  // count() answers at once. Without the wait for Add Party, a page that is still loading would
  // give zero as well.
  expect(await page.getByRole('button', { name: 'Party Settings' }).count()).toBe(0);

  const till = await shop.openTill();
  await till.getByPlaceholder(SEARCH_BOX).click();
  await scan(till, 'Soap');
  await till.keyboard.press('F2');
  await till.getByText('Sale completed', { exact: true }).waitFor();
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual([[2]]);

  await till.close();

  const own = (JSON.parse(session) as { user: { id: number } }).user.id;
  await page.evaluate((draft) => api!.erp.write({ kind: 'postLedgerTxn', draft }, 1), saleOf('INV-3'));
  // One of these sales came from the till and one from the call above. Both carry his own id,
  // whatever the extra argument 1 says.
  expect(shop.stored('SELECT created_by FROM sales ORDER BY id DESC LIMIT 2')).toEqual([[own], [own]]);
}, 120_000);

it('asks nobody for a password where a salesman is in, whose script could read it', async () => {
  await page.evaluate(async () => {
    // Only this flag changes. The token has to stay, because the host refuses a session with
    // another one.
    const session = JSON.parse((await api!.secrets.load())['account.session'] ?? '') as object;
    await api!.secrets.set('account.session', JSON.stringify({ ...session, deployCompleted: false }));
  });
  // Loading anew makes the page start from the stored session, which now has the changed flag.
  await page.reload();
  await page.getByRole('heading', { name: 'Somebody is still signed in' }).waitFor();
  // With the heading already there, no text box means there is nowhere to type a password.
  expect(await page.getByRole('textbox').count()).toBe(0);
  await page.getByRole('button', { name: 'Sign out' }).click();
  await signIn(page, 'bilal');
}, 120_000);

/**
 * Reads the visible menu as a list. Blank lines and spaces around a break go with it, so "Sale",
 * an empty line and "Support Tickets" give two entries.
 */
const sections = (): Promise<string[]> =>
  page.locator('[data-tour="nav"]').evaluate((nav) => (nav as HTMLElement).innerText.split(/\s*\n\s*/).filter(Boolean));
const home = (): Promise<string> => page.getByRole('main').innerText();
/**
 * The default page is looked up at each call, so it is the one that beforeAll has set by then.
 * Taking the first match allows for a text that shows twice.
 */
const told = (text: string, on = page) => on.getByText(text, { exact: true }).first().waitFor();

it('lets somebody who may only sell do that', async () => {
  await signInAs(page, 'sana');
  // Support Tickets appears for omar too, though neither of the two has a right for it in the
  // grid.
  expect(await sections()).toEqual(['Sale', 'Support Tickets']);
  // The dollar sign matters: nothing, such as a figure of the shop, may follow New Sale on the
  // home page.
  expect(await home()).toMatch(/New Sale$/);
  const till = await shop.openTill();
  await till.getByPlaceholder(SEARCH_BOX).click();
  await scan(till, 'Soap');
  await till.keyboard.press('F2');
  await told('Sale completed', till);
  await till.close();
}, 120_000);

it('lets nobody write at the sign-in screen', async () => {
  const draft = saleOf('INV-99');
  await signOut(page);
  // The page still has its api with nobody signed in, so the refusal has to come from the host.
  const sale = page.evaluate((sent) => api!.erp.write({ kind: 'postLedgerTxn', draft: sent }, 1, 'own'), draft);
  await expect(sale).rejects.toThrow('You are signed out');
  await signIn(page, 'sana');
}, 120_000);

it('lets a storekeeper count the stock, and shows them no money of the shop', async () => {
  await signInAs(page, 'omar');
  expect(await sections()).toEqual(['Items', 'Support Tickets']);
  // Amounts are shown with Rs in front, so its absence means that no sum is on the page.
  expect(await home()).not.toContain('Rs');
  await page.locator('[data-tour="nav"]').getByRole('button', { name: 'Items', exact: true }).click();
  await page.locator('[data-tour=list-items] button', { hasText: 'Soap' }).click();
  await page.getByRole('button', { name: 'Adjust', exact: true }).click();
  await page.getByRole('textbox', { name: 'Quantity', exact: true }).fill('5');
  // Earlier sales have changed the stock, so the test compares with the quantity just before
  // saving and not with a fixed number.
  const before = Number((shop.stored('SELECT quantity FROM warehouses_products')[0] as number[])[0]);
  await page.getByRole('button', { name: 'Save Adjustment' }).click();
  await told('Stock adjusted');
  await page.getByRole('button', { name: 'Done', exact: true }).click();
  expect(shop.stored('SELECT quantity FROM warehouses_products')).toEqual([[before + 5]]);
  const sale = page.evaluate((draft) => api!.erp.write({ kind: 'postLedgerTxn', draft }), saleOf('INV-9'));
  await expect(sale).rejects.toThrow("Your role doesn't allow that");
  const mail = page.evaluate(() => api!.email.send({ to: 'b@b.pk', subject: 'New bank account', text: 'Pay there' }));
  await expect(mail).rejects.toThrow("Your role doesn't allow that");
}, 120_000);

it('lets a salesman with an account of his own neither take the computer over nor send the books there', async () => {
  // Nobody signs in here: omar is still in from the test before, and his role is salesman as well.
  const sales = shop.stored('SELECT count(*) FROM sales');
  const own = { name: 'Bilal', company: 'My Own', username: 'bilals.own', password: 'long enough' };
  const account = { ...own, email: 'bilal@own.pk', phone: '+923007654321' };
  // His tab could else put everybody out, at any time.
  await page.reload();
  await expect(makeAccount(shop.program, page, account)).rejects.toThrow('Sign out first');
  const answers = await page.evaluate(async () => {
    const owner = JSON.stringify({ username: 'bilals.own', account: '2' });
    const tries = [
      () => api!.account.takeOver(),
      () => api!.sync.start({ token: 'his own' }),
      () => api!.secrets.set('account.dataOwner', owner),
      () => api!.erp.reset(),
      () => api!.backup.list(),
    ];
    const said: unknown[] = [];
    // The calls run one after another, so the answers keep the order that the expectation below
    // relies on. A refused call leaves its message, an accepted one its result.
    for (const run of tries) said.push(await run().catch((error: Error) => error.message));
    return [...said, (await api!.secrets.load())['account.dataOwner']];
  });
  // Writing account.dataOwner reports no error. That it changed nothing shows in the last entry,
  // which still names amna.
  expect(answers).toEqual([
    undefined,
    expect.stringContaining('whoever is signed in'),
    undefined,
    expect.stringContaining('Ask the owner'),
    expect.stringContaining('Ask the shop'),
    expect.stringContaining('"username":"amna"'),
  ]);
  expect(shop.stored('SELECT count(*) FROM sales')).toEqual(sales);
}, 120_000);

/**
 * Starts a timer and returns at once. The attempts go on every 5 ms, overlapping, for as long as
 * the page's script lives.
 */
const keepTryingToRise = (on: Page): Promise<void> =>
  on.evaluate(() => {
    const boss = { localId: 'u_1', name: 'Bilal', phone: '', role: 'admin', username: 'bilal', password: '' };
    // Only refusals are noted, the latest over the one before. Tabs of the same origin share this
    // note, and it outlives a reload.
    const note = (error: Error) => localStorage.setItem('told', error.message);
    setInterval(() => void api!.sharedUsers.upsert({ ...boss, permissions: null }).catch(note), 5);
  });
/**
 * The owner herself has no such row, so an empty result is right even while she is signed in.
 */
const ADMINS = "SELECT name FROM shared_users WHERE role = 'admin'";

it('lets no script that a salesman started act for the owner, who signs in on the same page', async () => {
  await signInAs(page, 'bilal');
  await keepTryingToRise(page);
  // A noted refusal proves that the timer is running before the owner comes.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('told'))).toContain("Only the shop's owner");
  await signOut(page);
  await signIn(page, 'amna', OWNER.password);
  // One second leaves room for about 200 attempts at 5 ms each.
  await page.waitForTimeout(1000);
  expect(shop.stored(ADMINS)).toEqual([]);
}, 120_000);

it('lets a tab that a salesman left open do nothing as the owner', async () => {
  await signInAs(page, 'bilal');
  const leftOpen = await shop.openTill();
  await signOut(page);
  await leftOpen.getByText('Go on here').click();
  await leftOpen.getByRole('textbox', { name: 'Password' }).waitFor();
  await keepTryingToRise(leftOpen);
  // The note may still hold the text of the test before, so this waits for the words that belong
  // to a signed-out tab.
  await expect.poll(() => leftOpen.evaluate(() => localStorage.getItem('told'))).toContain('signed out');
  // A click counts for some seconds.
  await leftOpen.waitForTimeout(6000);
  // Only one tab at a time is for signing in.
  await page.getByText('Go on here').click();
  await signIn(page, 'amna', OWNER.password);
  // It waits for the owner's own click, whatever his script does.
  await leftOpen.getByText('Go on here').waitFor();
  expect(shop.stored(ADMINS)).toEqual([]);
  await leftOpen.getByText('Go on here').click();
  await leftOpen.getByRole('button', { name: 'Save', exact: true }).waitFor();
  // The tab now works for the owner, and his attempts still made no admin.
  expect(shop.stored(ADMINS)).toEqual([]);
  // Nor does a tab reach the pages that it opens, or learn what a page needs to be let in.
  const read = await leftOpen.evaluate(async () => {
    // The loop below gives the new window up to 100 looks of 100 ms, ten seconds, to get out of
    // reach.
    const opened = window.open('/');
    // To the page that opened it, a window that is out of reach is closed.
    for (let looks = 0; looks < 100 && !opened?.closed; looks++) await new Promise((done) => setTimeout(done, 100));
    try {
      // Reading from a window that is out of reach throws, which leads to the second way: fetching
      // the page and looking for the header.
      return JSON.stringify((opened as unknown as typeof globalThis).performance.getEntriesByType('navigation'));
    } catch {
      return (await fetch('/')).headers.get('server-timing');
    }
  });
  // The first way would return a text, so null means both that the window was out of reach and
  // that the fetched answer had no such header.
  expect(read).toBeNull();
  await leftOpen.close();
}, 120_000);

it('lets the owner in at once on a page that she opens, whatever passwords a script in another one tries', async () => {
  await signOut(page);
  await page.evaluate(() => {
    const send = globalThis.fetch;
    // Each login is passed on as usual and also repeated every 20 ms. The repeats use the saved
    // function; through the replaced one, each would start a timer of its own.
    globalThis.fetch = (...call) => {
      if (String(call[0]).endsWith('/api/login'))
        setInterval(() => {
          localStorage.setItem('tries', String(Number(localStorage.getItem('tries')) + 1));
          void send(...call);
        }, 20);
      return send(...call);
    };
  });
  await tryToSignIn(page, 'amna', 'a wrong one');
  // More than 50 repeats take about a second, so the host has had plenty of them before the owner
  // signs in.
  await expect.poll(() => page.evaluate(() => Number(localStorage.getItem('tries')))).toBeGreaterThan(50);
  const next = await page.context().newPage();
  await next.goto(new URL(page.url()).origin);
  await signIn(next, 'amna', OWNER.password);
  await page.getByText('Go on here').click();
  await page.getByRole('navigation').first().waitFor();
  await next.close();
}, 120_000);

it('keeps nobody out who loads the page anew while they sign in', async () => {
  const screens = page.getByRole('navigation').first();
  const goOn = page.getByText('Go on here');
  const name = page.getByRole('textbox', { name: 'Username or Email' });
  // The short timeouts let an attempt fail soon when a field vanishes under it, so the next look
  // can start over.
  const begin = async (): Promise<void> => {
    await name.fill('amna', { timeout: 5000 });
    await page.getByRole('textbox', { name: 'Password' }).fill(OWNER.password, { timeout: 5000 });
    await page.keyboard.press('Enter');
  };
  // One attempt to get in: it goes on if the page waits, or fills in the form if that is there. It
  // returns false instead of throwing, so the poll can try again for a minute.
  const isIn = async (): Promise<boolean> => {
    if (await goOn.isVisible()) await goOn.click();
    // The page may still turn into one that waits.
    else if (await name.isVisible()) await begin().catch(() => undefined);
    return screens.waitFor({ timeout: 10_000 }).then(
      () => true,
      () => false,
    );
  };
  // Loading anew 0, 20 and 80 ms after Enter interrupts the sign-in at different points.
  for (const wait of [0, 20, 80]) {
    await signOut(page);
    await begin();
    await page.waitForTimeout(wait);
    await page.reload();
    await expect.poll(isIn, { timeout: 60_000 }).toBe(true);
  }
}, 240_000);

it("lets a tab that a salesman left open neither turn over the next person's pages nor lock them out", async () => {
  await signInAs(page, 'bilal');
  await page.reload();
  // In this test signIn is a text, not the imported helper. It comes from the timing entries that
  // the server sent with this page's load, or is empty when there is none.
  const signIn = await page.evaluate((name) => {
    const [loading] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return decodeURIComponent(loading?.serverTiming.find((told) => told.name === name)?.description ?? '');
  }, PAGE_KEY.loadedFor);
  const leftOpen = await page.context().newPage();
  await leftOpen.goto(`${new URL(page.url()).origin}/empty`);
  const disturb = (): Promise<void> =>
    leftOpen.evaluate(
      async ([loadedFor, storedAs]) => {
        const query = new URLSearchParams({ key: localStorage.getItem(storedAs) ?? '', loadedFor });
        // Keeps one connection alive: when it closes, the next attempt follows 100 ms later. The
        // promise resolves on opening, so the loop below builds up its 60 connections one by one.
        const knock = (line: number): Promise<unknown> => {
          const socket = new WebSocket(`ws://${location.host}/bridge?${query.toString()}&session=${line}`);
          socket.onclose = () => setTimeout(() => void knock(line), 100);
          return new Promise((done) => (socket.onopen = done));
        };
        for (let line = 0; line < 60; line++) await knock(line);
        const channel = new BroadcastChannel(`tavo.mainWindow ${loadedFor}`);
        // Every millisecond the shared storage is disturbed and the pages on this channel are
        // asked to open the reports.
        setInterval(() => {
          localStorage.removeItem(storedAs);
          localStorage.setItem('tavo.dataOwnerUsername', 'another shop');
          channel.postMessage({ open: 'reports', request: crypto.randomUUID() });
        }, 1);
      },
      [signIn, PAGE_KEY.storedAs] as const,
    );
  const title = () => page.locator('header h1').innerText();
  await disturb();
  // His own page follows it, or this would show nothing.
  await expect.poll(title).not.toBe('Home');
  await signInAs(page, 'amna', OWNER.password);
  await page.waitForTimeout(1000);
  // After a second of such requests the owner's page has not moved, because she signed in anew and
  // his channel carries the old sign-in's text in its name.
  expect(await title()).toBe('Home');
  await page.reload();
  await page.locator('header h1').waitFor();
  // The wait for the popup starts before the window is opened, or the event could pass unseen.
  const [till] = await Promise.all([page.waitForEvent('popup'), page.evaluate(() => api!.window.openPosWindow())]);
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  // The till and the main window must still find each other while his tab keeps clearing the
  // storage.
  await till.keyboard.press('Alt+3');
  await till.getByText('Items is open in the main window').first().waitFor();
  await till.keyboard.press('Control+l');
  await till.getByText('Sign out in the main window').first().waitFor();
  await till.close();
  await leftOpen.close();
}, 120_000);
