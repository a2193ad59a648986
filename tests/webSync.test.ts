// A shop that is open in a browser and on a desktop till, with one service between the two.
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { STAFF_SIGN_IN_ENDED } from '#shared/permissions/signedIn';
import { apiFetch } from '#shared/sync/client';
import { syncNow } from './listPages';
import { OWNER, WELCOME_DISMISSED, passWelcome, startProgram, verifyShop } from './program';
import { makeAccount, signIn, signInOwner, signOut, tryToSignIn } from './shop';
import { SEARCH_BOX, cartOf } from './till';
import { addTea, startWebShop } from './webShop';

it(
  'an item made on either reaches the other, and a sign-out leaves the sales that are only here',
  { timeout: 300_000 },
  async () => {
    // The service belongs to the web shop, and the desktop program is pointed at the same one
    // through `API_BASE_URL`, so the two have a common place to sync with.
    const web = await startWebShop();
    onTestFinished(() => web.close());
    const browser = await signInOwner(web);
    const program = await startProgram({ env: { API_BASE_URL: web.cloud.origin } });
    onTestFinished(() => program.remove());
    const desktop = await program.openPage();
    await signIn(desktop, OWNER.email, OWNER.password);

    await browser.getByRole('button', { name: 'Items', exact: true }).click();
    await addTea(browser, 12);
    // The order matters: the side that made the change syncs first and the side that should
    // receive it second. The same holds, the other way round, for the sugar below.
    await syncNow(browser);
    await syncNow(desktop);
    const itemsOn = (page: Page) => page.locator('[data-tour=list-items] button').allTextContents();
    await desktop.getByRole('button', { name: 'Items', exact: true }).click();
    await expect.poll(() => itemsOn(desktop)).toEqual([expect.stringContaining('Green tea')]);
    // This reads what the desktop program itself holds, not what its list shows. The unit's id is
    // taken from there too, to check that the item still points at its unit after the journey, and
    // to give the next item a valid unit.
    const { changes } = await desktop.evaluate(() => api!.erp.hydrate());
    const unitId = changes.units?.put?.[0]?.id;
    expect(changes.items?.put).toMatchObject([{ stock: 12, salePrice: 250, unitId }]);

    const form = { name: 'Sugar', salePrice: 150, stock: 5, unitId };
    // The item is written through the program's interface instead of the form. The function runs
    // in the page, so `form` has to be handed over as an argument.
    await desktop.evaluate((made) => api!.erp.write({ kind: 'createItem', form: made }), form);
    await syncNow(desktop);
    await syncNow(browser);
    await browser.getByRole('button', { name: 'Items', exact: true }).click();
    await expect.poll(() => itemsOn(browser)).toHaveLength(2);

    await browser.getByRole('button', { name: 'POS', exact: true }).click();
    await browser.getByLabel(SEARCH_BOX).fill('Sugar');
    await browser.getByLabel(SEARCH_BOX).press('Enter');
    await expect.poll(() => cartOf(browser)).toEqual(['1 Sugar 150']);
    await browser.getByRole('button', { name: 'Save', exact: true }).click();
    // Rows come as lists of values, so one sale of one sugar at 150 reads `[[150]]`. The query
    // looks at the database image the browser has stored, which can lag behind the screen, hence
    // the poll.
    const sales = () => web.stored('SELECT grand_total FROM sales');
    await expect.poll(sales).toEqual([[150]]);
    // No `syncNow` comes between the sale and the sign-out, so the sale has to survive in the
    // browser's own storage.
    await signOut(browser);
    await browser.getByText('Your data stays on this device').first().waitFor();
    expect(await sales()).toEqual([[150]]);
  },
);

it('gives a shop its settings back after another one had the browser', { timeout: 120_000 }, async () => {
  const web = await startWebShop();
  onTestFinished(() => web.close());
  const page = await signInOwner(web);
  const openTaxes = async () => {
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await page.getByRole('main').getByText('Integration', { exact: true }).click();
  };
  const choose = async (field: number, option: string) => {
    await page.getByRole('main').getByRole('combobox').nth(field).click();
    await page.getByRole('option', { name: option, exact: true }).click();
  };
  const keyField = page.getByRole('textbox', { name: 'Production API Key' });
  // When the browser still holds another shop's data, signing in stops at this button. Both
  // changes of shop below go through it.
  const letIn = () => page.getByRole('button', { name: 'Remove and sign in' }).click();

  await openTaxes();
  await choose(0, 'Active');
  await choose(1, 'FBR');
  await page.getByPlaceholder('FBR POSID').fill('123456');
  await keyField.fill('the secret key');
  await page.getByRole('main').getByRole('button', { name: 'Save' }).click();
  await page.getByText('Tax Integration settings saved').first().waitFor();
  await signOut(page);

  // The spread keeps the remaining fields of the first owner, so only the ones listed here tell
  // the two shops apart.
  const other = { ...OWNER, name: 'Bilal Ahmed', company: 'Bilal & Sons', phone: '3017654321', email: 'bilal@shop.pk' };
  await verifyShop(web, page, other);
  await letIn();
  await passWelcome(page);
  const settingsNow = await page.evaluate((): string => localStorage['tavo.settings.v1']);
  // The number typed as the first shop's POSID must not show up in the settings of the second.
  expect(settingsNow).not.toContain('123456');
  // A tour would begin in front of the menu.
  const withoutTours = JSON.stringify({ ...JSON.parse(settingsNow), tour: { auto: false } });
  // The script that `startWebShop` adds to each page turns tours off only where no settings are
  // stored, so it leaves these alone. Here the rest of the settings is kept and only `tour`
  // replaced, and the reload makes the page start with them.
  await page.evaluate((text) => (localStorage['tavo.settings.v1'] = text), withoutTours);
  await page.reload();
  await passWelcome(page);
  await signOut(page);

  // The first owner returns to a browser that now belongs to the second shop, so this sign-in too
  // is held up until `letIn`.
  await tryToSignIn(page, OWNER.email, OWNER.password);
  await letIn();
  await passWelcome(page);
  await openTaxes();
  // The field may fill only after the page opens, so its value is polled.
  await expect.poll(() => keyField.inputValue()).toBe('the secret key');
});

it('follows what the owner changes about a member of the staff', { timeout: 120_000 }, async () => {
  const web = await startWebShop();
  onTestFinished(() => web.close());
  const page = await web.openPage();
  const owner = await makeAccount(web, page, { ...OWNER, phone: `+92${OWNER.phone}`, username: 'amna' });
  // Sends the member of staff to the service with the owner's token. The `client_uid` is the same
  // in each call, so the later calls change the one made first, and fields in `user` win over the
  // defaults, being spread last.
  const save = async (user: object): Promise<unknown> => {
    const to = { baseUrl: web.cloud.origin, token: String(owner.token), apiKey: '' };
    const sana = { name: 'Sana', username: 'sana', client_uid: 'sana', ...user };
    return apiFetch(to, '/api/sync/users-bulk', { method: 'POST', body: { users: [sana] } }, AbortSignal.timeout(9000));
  };
  // Part of each set of permissions below, so that what changes between the steps is only the
  // sections or the password.
  const SYNCS = { sync: { view: true } };
  await save({ password: 'open sesame', permissions: { ...SYNCS, parties: { view: true } } });
  // Stored before the sign-in, so that the welcome doesn't stand in front of the menu.
  await page.evaluate((key) => localStorage.setItem(key, '1'), WELCOME_DISMISSED);
  await signIn(page, 'sana', 'open sesame');
  const section = (name: string) => page.locator('[data-tour="nav"]').getByRole('button', { name, exact: true });
  await section('Parties').waitFor();

  // The new set takes the place of the old one and isn't merged with it: `parties` is left out
  // here, and its section has to vanish. Waiting for Items first makes the single count of Parties
  // reliable, since by then the change has arrived.
  await save({ permissions: { ...SYNCS, items: { view: true } } });
  await syncNow(page);
  await section('Items').waitFor();
  expect(await section('Parties').count()).toBe(0);

  // A new password has to end the sign-in made with the old one, although the page itself did
  // nothing.
  await save({ password: 'another one', permissions: SYNCS });
  // The first sync after a start tells.
  await page.reload();
  await page.getByText(STAFF_SIGN_IN_ENDED).waitFor();
});
