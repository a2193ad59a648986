// The owner gives somebody a login on one till, who uses it on another.
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from '#main/sync/testTills';
import { openSecrets } from '#platform/secrets';
import { ROLE_FORBIDS, STAFF_SIGN_IN_ENDED } from '#shared/permissions/signedIn';
import type { PermissionGrid } from '#shared/permissions/permissions';
import type { SyncSession } from '#shared/sync/status';
import { openListPage } from './listPages';
import { WELCOME_DISMISSED, startProgram, type Program } from './program';
import { signIn, signOut, tryToSignIn } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

/**
 * The searches below look for this exact text, so it must be one that files, logs and page storage
 * wouldn't contain by chance.
 */
const PASSWORD = 'open-sesame-4711';

/**
 * Both tests share the service, the two programs and their pages, and run in order. The second
 * counts on the first to leave the owner signed in at the office and nobody at the counter.
 */
let service: TestService;
/**
 * Starts as an empty list, so that the clean-up also works when the set-up fails before any
 * program runs.
 */
let programs: Program[] = [];
let office: Page;
let counter: Page;

beforeAll(async () => {
  service = await startTestService();
  await service.openShop();
  const env = { API_BASE_URL: service.cloud.origin };
  // Two programs with separate data folders and one service, so what one till learns about the
  // other's users comes through the service.
  programs = await Promise.all([startProgram({ env }), startProgram({ env })]);
  const open = async (program: Program): Promise<Page> => {
    const page = await program.openPage();
    await page.evaluate((key) => localStorage.setItem(key, '1'), WELCOME_DISMISSED);
    return page;
  };
  [office, counter] = await Promise.all([open(programs[0]!), open(programs[1]!)]);
  await signIn(office, 'shop1', 'long enough');
  await openSyncShare(office);
  // The second till gets its key while the owner is signed in there.
  await signIn(counter, 'shop1', 'long enough');
  // Leaves the counter at its sign-in screen for the first test.
  await signOut(counter);
});
afterAll(async () => {
  await Promise.all(programs.map((program) => program.remove()));
  await service?.cloud.close();
});

/**
 * These helpers stand below the hooks that use them. That works because hooks run after the whole
 * module has been loaded.
 */
const openSyncShare = (page: Page) => openListPage(page, 'Sync, Share & Backup', 'Sync & Share');
const button = (name: string, page = office) => page.getByRole('button', { name, exact: true });
/**
 * Locators are looked up again at each use, so these find whichever dialog is open at the time.
 */
const dialog = () => office.getByRole('dialog');
const box = (name: string) => dialog().getByRole('textbox', { name });
/**
 * Takes the first match, because a text that appears twice would otherwise make the wait fail.
 */
const told = (text: string, page = office) => page.getByText(text, { exact: true }).first().waitFor();
const userRow = (page = office) =>
  page.getByRole('region', { name: 'Shared Users' }).getByRole('listitem').filter({ hasText: 'Bilal Ahmed' });

/**
 * Returns when the dialog has closed. Steps that the program is expected to refuse click the
 * button directly, because their dialog stays open and this would time out.
 */
async function confirm(name: string): Promise<void> {
  await dialog().getByRole('button', { name, exact: true }).click();
  await dialog().waitFor({ state: 'detached' });
}

async function syncNow(): Promise<void> {
  // The page must show unsent changes or an error first, and then lose it. Otherwise the message
  // of an earlier sync could pass for this one. With nothing to send, the first wait times out.
  const waiting = office.getByText(/waiting to sync|Last sync error/);
  await waiting.waitFor();
  await button('Sync Now').click();
  await waiting.waitFor({ state: 'detached' });
  await told('Sync complete');
}

/** Runs in the page, and answers what a box showed until it was gone. */
function textsUntilGone(input: Element): Promise<string[]> {
  // A set keeps each text once, in order of appearance, however many frames show it.
  const texts = new Set<string>();
  return new Promise((resolve) => {
    const look = (): void => {
      // An element that has left the document ends the watch. Until then the promise stays open.
      if (!input.isConnected) return resolve([...texts]);
      texts.add((input as HTMLInputElement).value);
      requestAnimationFrame(look);
    };
    look();
  });
}

/** All places of the two tills where the password can be read: files, terminals and the storage of pages. */
async function placesWithPassword(): Promise<string[]> {
  // Pairs of a name and a content. Only names are returned, so a failed check tells where the
  // password is.
  const places: [name: string, content: string | Buffer][] = [];
  for (const { dataFolder, output } of programs) {
    places.push(['terminal', output()]);
    // The listing also contains folders, which can't be read as files and count as empty. Files
    // are read as bytes, so the search works in the binary database too.
    for (const name of await readdir(dataFolder, { recursive: true }))
      places.push([name, await readFile(join(dataFolder, name)).catch(() => '')]);
  }
  for (const page of [office, counter]) {
    // Includes the secrets that the program hands to its page, since a script there could read
    // them.
    const readable = async () => JSON.stringify([localStorage, sessionStorage, await api!.secrets.load()]);
    places.push(['page', await page.evaluate(readable)]);
  }
  // Proves that the search has reached the database and a log. Without it, an empty folder would
  // look like a password well kept.
  expect(places.map(([name]) => name)).toEqual(expect.arrayContaining(['tavo.db', expect.stringMatching(/\.log$/)]));
  return places.filter(([, content]) => content.includes(PASSWORD)).map(([name]) => name);
}

async function isInProtectedStorage(): Promise<boolean> {
  // Looks in the protected storage of both tills for a value that equals the password. One match
  // is enough.
  const vaults = programs.map(({ dataFolder }) => openSecrets({ folder: dataFolder, service: 'TAVO' }).all());
  return (await Promise.all(vaults)).some((secrets) => [...secrets.values()].includes(PASSWORD));
}

it('lets a new user in on the second till with the rights of a new role, until they are removed', async () => {
  // Users can't be added until sync is switched on in the next step.
  expect(await button('Add User').isDisabled()).toBe(true);
  await office.getByRole('switch', { name: 'Enable Sync' }).check();

  await button('Add Role').click();
  await box('Role Name').fill('admin');
  for (const right of ['View Parties', 'View Sync, Share & Backup'])
    await dialog().getByRole('checkbox', { name: right }).check();
  // The name is refused, so the dialog stays open with its ticked rights, and just the name is
  // replaced before the second attempt.
  await button('Create Role').click();
  await told('A role with this name already exists');
  await box('Role Name').fill('Rider');
  await confirm('Create Role');

  // Refusing the new user makes the till keep the password for a later attempt, which is the state
  // that the checks below need.
  service.cloud.trouble('/api/sync/users-bulk', { kind: 'refuse', status: 503, body: '{"message":"Back at noon."}' });
  await button('Add User').click();
  await box('Full Name').fill('Bilal Ahmed');
  await box('Phone Number').fill('3001112223');
  await box('Password').fill(PASSWORD);
  // Enter goes on to the role instead of saving without it.
  await box('Password').press('Enter');
  // Typed to whatever has the focus, so this works only if Enter has moved on to the role. Lower
  // case must find "Rider" as well.
  await office.keyboard.type('rider');
  await office.keyboard.press('Enter');
  // Not awaited here, because the promise ends when the dialog closes, and the next line closes
  // it. A single text in the result means that the username stayed the same throughout.
  const usernames = box('Username').evaluate(textsUntilGone);
  await confirm('Add User');
  // The suggested username must not change while the dialog closes, because the owner passes it on to the new user.
  expect(await usernames).toEqual(['bilal.ahmed']);
  await told('Last sync error: Back at noon.');
  // While the user is unsent, the password must be in the protected storage and in none of the
  // readable places.
  expect([await isInProtectedStorage(), await placesWithPassword()]).toEqual([true, []]);
  await button('Sync Now').click();
  await told('Sync finished with errors');
  service.cloud.trouble('/api/sync/users-bulk');
  await syncNow();
  // Polled, because the password may be removed a moment after the page reports success.
  await expect.poll(isInProtectedStorage).toBe(false);

  await signIn(counter, 'bilal.ahmed', PASSWORD);
  const sections = counter.locator('[data-tour="nav"]');
  // Answers at once without waiting, so a section that is absent gives false instead of a timeout.
  const isOffered = async (name: string) => (await sections.getByRole('button', { name, exact: true }).count()) > 0;
  expect(await Promise.all(['Parties', 'Sale', 'Items'].map(isOffered))).toEqual([true, false, false]);
  // Opens for this user because the role includes the right to view this page. Seeing it must not
  // bring the right to edit users.
  await openSyncShare(counter);
  await told('Account owner', counter);
  await counter.getByRole('switch', { name: 'Enable Sync' }).check();
  await told('Only the account owner can add, edit, or remove shared users.', counter);
  expect(await userRow(counter).getByRole('button', { name: 'Edit user' }).isDisabled()).toBe(true);
  // Without this refusal, the new user would be stored on that till and sent to the cloud at the owner's next sign-in
  // there.
  const boss = { localId: 'u_9', name: 'Boss', phone: '', role: 'admin', username: 'boss', password: 'mine' };
  // Calls the program directly, past the disabled button, to show that the rule doesn't depend on
  // the window.
  await expect(
    counter.evaluate((user) => api!.sharedUsers.upsert({ ...user, permissions: null }), boss),
  ).rejects.toThrow("Only the shop's owner");
  // Searched again, now that the password has also been typed at the counter.
  expect(await placesWithPassword()).toEqual([]);

  await button('Delete role').click();
  await told(`1 user currently have "Rider" — they'll be moved to Salesman.`);
  await confirm('Delete');
  await userRow().getByText('Salesman / Biller').waitFor();

  // The removal fails first. The dialog must stay open and warn that the login still works, and
  // the same dialog then completes the removal.
  service.cloud.trouble('/api/sync/users-delete', { kind: 'break' });
  await userRow().getByRole('button', { name: 'Remove user' }).click();
  await dialog().getByRole('button', { name: 'Remove', exact: true }).click();
  await dialog().getByText('the old login still works on your other devices').waitFor();
  service.cloud.trouble('/api/sync/users-delete');
  await confirm('Remove');
  expect(await userRow().count()).toBe(0);

  // The counter learns of the removal by its own sync, which ends the sign-in there. The old login
  // must then fail as well.
  await button('Sync Now', counter).click();
  await told(STAFF_SIGN_IN_ENDED, counter);
  await tryToSignIn(counter, 'bilal.ahmed', PASSWORD);
  await told('Login failed. Please check your username and password.', counter);
}, 120_000);

/** Runs a sync as the timer does, whatever the window shows. */
const sync = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    // Takes the session from the page's secrets, so somebody must be signed in on that page.
    const { token, cloudBooks } = JSON.parse((await api!.secrets.load())['account.session'] ?? '') as SyncSession;
    await api!.sync.start({ token, cloudBooks: cloudBooks ?? null });
  });

/**
 * Answers the first column of each row as a plain list. The file is opened read-only beside the
 * running program, and is closed even if the query fails.
 */
function stored(program: Program | undefined, query: string): unknown[] {
  const db = new Database(join(program?.dataFolder ?? '', 'tavo.db'), { readonly: true });
  try {
    return db.prepare(query).pluck().all();
  } finally {
    db.close();
  }
}

it('applies what the owner changes about a cashier at the next sync, and keeps the sale that is open', async () => {
  const SELLS = { sale: { view: true, add: true }, items: { view: true } };
  // Gives the role and its user the same rights, then syncs the office so that the counter can
  // fetch them. The fixed ids make each call change the same two records. The first and last calls
  // also set a password.
  const change = async (rights: PermissionGrid, password = ''): Promise<void> => {
    await office.evaluate(
      async ([permissions, password]) => {
        const role = { localId: 'role_1', name: 'Till', description: '', permissions };
        const sana = { localId: 'u_1', name: 'Sana', phone: '', role: 'role_1', username: 'sana', password };
        await api!.customRoles.upsert(role);
        await api!.sharedUsers.upsert({ ...sana, permissions });
      },
      [JSON.stringify(rights), password] as const,
    );
    await sync(office);
  };
  await office.evaluate(() => api!.erp.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' }));
  // The highest id belongs to the unit created just before.
  const [unitId] = stored(programs[0], 'SELECT max(id) FROM units');
  await office.evaluate((form) => api!.erp.write({ kind: 'createItem', form }), {
    name: 'Soap',
    itemCode: 'soap',
    salePrice: 100,
    stock: 9,
    unitId: Number(unitId),
  });
  await change(SELLS, PASSWORD);
  await signIn(counter, 'sana', PASSWORD);
  await sync(counter);
  const till = await programs[1]!.openPage('/?view=tavo');
  // Fills the cart but leaves the sale open. F2 completes it.
  const sell = async (): Promise<void> => {
    await till.getByPlaceholder(SEARCH_BOX).click();
    await scan(till, 'soap');
    await expect.poll(() => cartOf(till)).toEqual(['1 Soap 100']);
  };
  const section = counter.locator('[data-tour="nav"]').getByRole('button', { name: 'Sale', exact: true });
  await section.waitFor();

  await sell();
  // The right to sell goes while the cart is full: F2 is refused, but the cart stays. When the
  // right is back, the same cart is sold without another scan.
  await change({ items: { view: true } });
  await sync(counter);
  await till.keyboard.press('F2');
  await told(ROLE_FORBIDS, till);
  await change(SELLS);
  await sync(counter);
  await till.keyboard.press('F2');
  await told('Sale completed', till);
  // The same loss of rights with no sale open. Now the section and the till's search box both
  // disappear.
  await change({ items: { view: true } });
  await sync(counter);
  await section.waitFor({ state: 'detached' });
  await till.getByPlaceholder(SEARCH_BOX).waitFor({ state: 'detached' });

  await change(SELLS);
  await sync(counter);
  await section.waitFor();
  await sell();
  // A new password ends the sign-in, although the rights are unchanged and a second sale is open.
  await change(SELLS, 'another-one');
  await sync(counter);
  // Only one tab shows the sign-in screen. The other waits until it is used.
  await Promise.any([counter, till].map((page) => told(STAFF_SIGN_IN_ENDED, page)));
  // Of three attempts to sell, one was refused, one completed and one left open when the sign-in
  // ended, so a single sale is stored.
  expect(stored(programs[1], 'SELECT count(*) FROM sales')).toEqual([1]);
}, 120_000);
