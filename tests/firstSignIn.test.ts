// Who gets in on a computer that the shop's owner hasn't used yet, and who stays in when the program ends.
import { mkdirSync, rmdirSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { accountNamed } from '#cloud/accounts';
import { setNewPassword } from '#cloud/newPassword';
import { startTestService, type TestService } from '#main/sync/testTills';
import { resolveRole } from '#shared/permissions/roles';
import { OWNER_FIRST } from '#shared/sync/tillKey';
import { startProgram, type Program } from './program';
import { makeAccount, signIn, signOut, tryToSignIn } from './shop';

/**
 * This one object is handed to startProgram and changed later, never replaced: it holds the first
 * service's address at the first start, no address at the restarts in the middle, and the other
 * service's address in the last test.
 */
const env: Record<string, string> = {};
let service: TestService;
let program: Program;
let page: Page;

beforeAll(async () => {
  service = await startTestService();
  // The token belongs to the shop just opened, and authorises the request below that adds the
  // salesman to it.
  const { token } = await service.openShop();
  const { permissions } = resolveRole('salesman');
  const sana = { name: 'Sana', phone: '', role: 'salesman', username: 'sana', password: 'open sesame', permissions };
  await fetch(`${service.cloud.origin}/api/sync/users-bulk`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body: JSON.stringify({ users: [sana] }),
  });
  env.API_BASE_URL = service.cloud.origin;
  program = await startProgram({ env });
  // From then on the till knows its service, and none of these people could sign in at another one.
  delete env.API_BASE_URL;
  page = await program.openPage();
});
// Vitest runs this even when beforeAll failed halfway, when either variable may still be unset,
// hence the optional calls. The program goes before the service that it talks to.
afterAll(async () => {
  await program?.remove();
  await service?.close();
});

/**
 * Reads the shared page at each call, so it follows the page that a restart puts there. The field
 * showing up is the tests' sign that nobody is signed in.
 */
const signInForm = () => page.getByRole('textbox', { name: 'Username or Email' });
/**
 * Syncs from inside the page with the token of the stored session, so somebody has to be signed
 * in. It gives the last error, and null stands for a sync that went well.
 */
const sync = () =>
  page.evaluate(async () => {
    const { token } = JSON.parse((await api!.secrets.load())['account.session'] ?? '') as { token: string };
    return (await api!.sync.start({ token })).lastError;
  });

it('shares the books for a salesman once the owner has signed in there, and tells them so before', async () => {
  await signIn(page, 'sana', 'open sesame');
  await page.getByText(OWNER_FIRST).first().waitFor();
  await signOut(page);
  await signIn(page, 'shop1', 'long enough');
  // Each poll starts another sync until one ends without an error. The salesman's sync below is
  // tried just once, because by then the owner's has succeeded.
  await expect.poll(sync, { timeout: 30_000 }).toBeNull();
  await signOut(page);
  await signIn(page, 'sana', 'open sesame');
  expect(await sync()).toBeNull();
}, 180_000);

it('asks for the password after a start only who did not want to be remembered', async () => {
  // The shared variable has to be given the new page, since signInForm and the steps after a
  // restart read it.
  const startAgain = async (): Promise<void> => {
    await program.stop();
    await program.start();
    page = await program.openPage();
  };
  // The salesman is still signed in from the test before, so the Profile button has to appear
  // without a password.
  await startAgain();
  await page.getByRole('button', { name: 'Profile', exact: true }).waitFor();
  await signOut(page);
  await page.getByRole('checkbox', { name: 'Remember me' }).uncheck();
  await signIn(page, 'shop1', 'long enough');
  // A reload alone keeps the owner signed in, even without being remembered. Only the restart
  // below brings the form back.
  await page.reload();
  await page.getByRole('button', { name: 'Profile', exact: true }).waitFor();
  await startAgain();
  await signInForm().waitFor();
  // The form could be a matter of the page alone. This asks the host directly, which has to refuse
  // the books as well.
  await expect(page.evaluate(() => api!.erp.hydrate())).rejects.toThrow('You are signed out');
}, 180_000);

it('keeps out who starts it anew after a sign-out that found no room on the disk', async () => {
  await signIn(page, 'shop1', 'long enough');
  // Nothing can be written in the place of this folder.
  const inTheWay = `${program.dataFolder}/secrets.json.partial`;
  // The folder stands in the way during both the sign-out and the stop, so the ending program
  // can't make up for the failed write either.
  mkdirSync(inTheWay);
  await signOut(page);
  await program.stop();
  // Removed before the start, so that the program finds a disk it can write to again and the form
  // isn't owed to a lasting failure.
  rmdirSync(inTheWay);
  await program.start();
  page = await program.openPage();
  await signInForm().waitFor();
}, 180_000);

it('lets somebody else in where what is stored of the last one stops every window', async () => {
  await signIn(page, 'sana', 'open sesame');
  // The host takes no such session from a page. An earlier version may have stored one.
  await page.addInitScript(() => {
    // The real function is kept because the replacement calls it. Only a value whose user is the
    // salesman is spoilt, so the owner's session on the same page stays whole.
    const read = JSON.parse;
    JSON.parse = (...given) => {
      const value = read(...given) as { user?: { username?: unknown } } | null;
      if (value?.user?.username === 'sana') value.user.username = { no: 'text' };
      return value;
    };
  });
  // An init script takes effect from the next load on.
  await page.reload();
  await page.getByRole('button', { name: 'Sign out', exact: true }).click();
  await signIn(page, 'shop1', 'long enough');
  await page.getByRole('button', { name: 'Profile', exact: true }).waitFor();
}, 180_000);

it("lets no new shop in beside one with staff, also once a sign-out has emptied that one's books", async () => {
  // The owner is still signed in from the test before. A sync without an error comes first, and
  // only then the sign-out that empties the books.
  await expect.poll(sync, { timeout: 30_000 }).toBeNull();
  await signOut(page);
  await service.openShop();
  await tryToSignIn(page, 'shop2', 'long enough');
  await page.getByRole('button', { name: 'Put it away and sign in' }).click();
  await page.getByText('This shop has staff').waitFor();
}, 180_000);

it('lets only the owner in at another service, and with no password that they have replaced', async () => {
  const other = await startTestService();
  // Registered at once, so the second service is closed even when a later step fails.
  onTestFinished(() => other.close());
  env.API_BASE_URL = other.cloud.origin;
  await program.stop();
  await program.start();
  page = await program.openPage();
  const made = { name: 'Sana', company: 'Shop', phone: '+923001234567', username: 'shop1', email: 'shop1@shop.pk' };
  const registration = makeAccount(program, page, { ...made, password: 'of somebody else' });
  await expect(registration).rejects.toThrow('the owner comes first');
  await page.getByText('Go on here').click();
  await other.openShop('shop1@shop.pk');
  // Writes straight into the other service's store. The account has to be there already, which is
  // why openShop comes first.
  const setPassword = (password: string) =>
    setNewPassword(other.cloud.store, accountNamed(other.cloud.store, 'shop1')!.id, password);
  // The same username isn't enough: with a password that this computer doesn't know from its
  // owner, the sign-in is refused. With the known one, set next, it succeeds.
  await setPassword('of somebody else');
  await tryToSignIn(page, 'shop1', 'of somebody else');
  await page.getByText('the owner comes first').waitFor();
  await setPassword('long enough');
  await signIn(page, 'shop1', 'long enough');
  await expect.poll(sync, { timeout: 30_000 }).toBeNull();
  await signOut(page);
  await setPassword('brand new one');
  // This sign-in matters for the end of the test: once the new password has been used here, the
  // old one is refused, although the service itself would take it again.
  await signIn(page, 'shop1', 'brand new one');
  await signOut(page);
  // As in an older copy of the service's files.
  await setPassword('long enough');
  await tryToSignIn(page, 'shop1', 'long enough');
  await page.getByText('This password was replaced').waitFor();
}, 180_000);
