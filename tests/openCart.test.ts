// A sale that is open outlives whatever takes its page away: a crash, a sign-out, or a look at another page.
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { findBrowser as findInstalled } from '#platform/browser';
import { openTestDisplay } from '#platform/testDisplay';
import { resolveRole } from '#shared/permissions/roles';
import { addButton, openListPage } from './listPages';
import { OWNER, passWelcome } from './program';
import { signInAs, startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

/**
 * Opened while the tests are being collected, because `skipIf` below needs the answer then.
 * Without an installed browser it stays undefined and the window tests are skipped.
 */
const display = findInstalled('pages').executablePath ? await openTestDisplay() : undefined;
afterAll(() => display?.close());

let shop: Shop;
beforeAll(async () => {
  shop = await startShop();
  await shop.addItems(['Bread', 'Milk']);
});
afterAll(() => shop?.program.remove());

const SALES = 'SELECT reference_no, round(grand_total) FROM sales ORDER BY id';
/**
 * Allows 20 seconds, as a cart may first have to come back with a window that is opened again.
 */
const cartIs = (till: Page, rows: string[]) => expect.poll(() => cartOf(till), { timeout: 20_000 }).toEqual(rows);
/**
 * The cart must empty and exactly one sale be added. The count is read without waiting, so the
 * sale has to be stored by the time the cart is empty.
 */
const save = async (till: Page): Promise<void> => {
  const before = shop.stored(SALES).length;
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await cartIs(till, []);
  expect(shop.stored(SALES)).toHaveLength(before + 1);
};
/** A moment after the last key, as crashes are. */
const kept = (till: Page) => till.waitForTimeout(800);

/**
 * Save alone is not enough: the start-up notice must be gone as well before the cart is read or
 * scanned into.
 */
const ready = async (till: Page): Promise<Page> => {
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  await till.getByText('Starting up…').waitFor({ state: 'detached' });
  return till;
};

describe.skipIf(!display)('a sale that is open in a window of the program', () => {
  const start = async (): Promise<Page> => {
    await shop.program.start(process.env.DISPLAY);
    const [main = expect.unreachable()] = await shop.program.windows(1);
    await passWelcome(main);
    return main;
  };
  const isTill = (window: Page): boolean => window.url().includes('view=tavo');
  // Takes the till from among the windows by its address, and fails at once if none of them is
  // one.
  const till = async (): Promise<Page> => ready((await shop.program.windows(2)).find(isTill) ?? expect.unreachable());
  const openTill = async (main: Page): Promise<Page> => {
    await main.getByRole('button', { name: 'POS' }).click();
    return till();
  };
  /** The browser's first process, from which all others come. */
  const browserProcess = (): number => {
    const lines = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
    // Child processes of Chromium carry a `--type=` argument and the first one does not. The data
    // folder in the path keeps other browsers on the machine out of it.
    const own = lines.find((line) => line.includes(`${shop.program.dataFolder}/browser`) && !line.includes('--type='));
    return Number.parseInt(own ?? '');
  };
  const toldOfCrash = (page: Page) => page.getByText('TAVO opened this window again').waitFor();

  it('comes back after a crash of its page, of the browser and of the host', async () => {
    // `startShop` left the program running; it has to stop before it can start again with windows
    // on the test display.
    await shop.program.stop();
    const first = await openTill(await start());
    await scan(first, 'Bread');
    await cartIs(first, ['1 Bread 250']);
    await kept(first);

    // Listening starts before the crash is caused, or the event could pass unseen.
    const gone = first.waitForEvent('crash');
    const session = await first.context().newCDPSession(first);
    // Not awaited, and its failure is swallowed, since a page that crashes may not answer the
    // command that crashed it.
    session.send('Page.crash').catch(() => undefined);
    await gone;
    shop.program.lookAnew();
    const second = await till();
    await toldOfCrash(second);
    await cartIs(second, ['1 Bread 250']);
    // Adding an item after each return shows that the restored sale goes on being kept, and is not
    // just a copy of the first state.
    await scan(second, 'Milk');
    await cartIs(second, ['1 Bread 250', '1 Milk 250']);
    await kept(second);

    // SIGKILL leaves the browser no moment to save anything on its way out, so the sale must have
    // been kept before.
    process.kill(browserProcess(), 'SIGKILL');
    // The lost connection has to be noticed first, so that the search below does not start while
    // the old browser still counts as there.
    await expect.poll(() => second.context().browser()?.isConnected()).toBe(false);
    shop.program.lookAnew();
    const third = await till();
    await toldOfCrash(third);
    await cartIs(third, ['1 Bread 250', '1 Milk 250']);
    await scan(third, 'Milk');
    await cartIs(third, ['1 Bread 250', '2 Milk 250']);
    await kept(third);

    await shop.program.kill();
    const main = await start();
    // After the host itself was killed, the till does not open by itself: the main window tells of
    // the sale, and the test opens the till.
    await main.getByText('A sale is still open', { exact: true }).waitFor();
    const fourth = await openTill(main);
    await cartIs(fourth, ['1 Bread 250', '2 Milk 250']);
    await save(fourth);
    // A saved sale must not come back, so the cart has to stay empty after a reload.
    await fourth.reload();
    await ready(fourth);
    expect(await cartOf(fourth)).toEqual([]);
    await shop.program.stop();
  }, 300_000);
});

it('waits for who began it while somebody else is at the till, who is asked first', async () => {
  const { program, office } = shop;
  const { origin } = new URL(office.url());
  // The window tests end with the program stopped, but when they are skipped it still runs.
  // Stopping and starting leads to the same state either way.
  await program.stop();
  await program.start();
  await office.goto(origin);
  await passWelcome(office);
  const ali = { localId: 'u_ali', name: 'Ali', phone: '', role: 'cashier', username: 'ali', password: 'password1' };
  const permissions = JSON.stringify(resolveRole('cashier').permissions);
  await office.evaluate((user) => api!.sharedUsers.upsert(user), { ...ali, permissions });
  // The page that wrote the items is a till, too, and would take what is open.
  for (const page of office.context().pages()) if (page !== office) await page.close();
  const question = (till: Page) => till.getByRole('dialog', { name: /^A sale of .* is still open$/ });

  // Begun by the owner and closed unsaved, so that the cashier finds it next.
  const first = await shop.openTill();
  await scan(first, 'Bread');
  await cartIs(first, ['1 Bread 250']);
  await kept(first);
  await first.close();

  await signInAs(office, 'ali');
  const second = await program.openPage('/?view=tavo');
  await question(second).getByText('Bread, Rs 250.').waitFor();
  // Scanned while the question is still unanswered. The milk must neither get lost nor join the
  // owner's bread, so the cart holds just the milk once the question is answered.
  await scan(second, 'Milk');
  await question(second)
    .getByRole('button', { name: /^Leave it for/ })
    .click();
  await cartIs(second, ['1 Milk 250']);
  await kept(second);
  await second.close();

  // Each of the two finds their own.
  await signInAs(office, 'amna', OWNER.password);
  const third = await shop.openTill();
  // The owner gets the bread back without a question. Only when that is saved does the reload
  // offer the cashier's milk, which the owner then takes over and saves.
  await cartIs(third, ['1 Bread 250']);
  await save(third);
  await third.reload();
  await question(third).getByRole('button', { name: 'Go on with it' }).click();
  await cartIs(third, ['1 Milk 250']);
  await save(third);
});

it('waits for its author in the editor of documents too, and nobody else saves it unasked', async () => {
  const { office } = shop;
  const openEditor = async (): Promise<void> => {
    await openListPage(office, 'Sale', 'Estimate/ Quotation');
    await addButton(office, 'Add Estimate').click();
  };
  await openEditor();
  await office.getByPlaceholder(SEARCH_BOX).click();
  await scan(office, 'Bread');
  await cartIs(office, ['1 Bread 250']);
  await kept(office);
  await office.reload();
  await passWelcome(office);

  await signInAs(office, 'ali');
  await openEditor();
  const question = office.getByRole('dialog', { name: /^An unsaved estimate of Amna is still open$/ });
  await question.getByText('Bread, Rs 250.').waitFor();
  await question.getByRole('button', { name: 'Leave it for Amna' }).click();
  await office.getByPlaceholder(SEARCH_BOX).waitFor();
  // Leaving the estimate to its author gives the cashier an empty editor.
  expect(await cartOf(office)).toEqual([]);
  await office.getByRole('button', { name: 'Cancel', exact: true }).click();
  // The editor must be closed before the next sign-in. Cancelling it here must not throw away the
  // estimate left for the owner, as the last step checks.
  await office.getByPlaceholder(SEARCH_BOX).waitFor({ state: 'detached' });

  await signInAs(office, 'amna', OWNER.password);
  await openEditor();
  await cartIs(office, ['1 Bread 250']);
});
