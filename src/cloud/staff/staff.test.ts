/*
 * Runs the staff endpoints over HTTP against a service started afresh before each test, and checks
 * what the owner, a member of the staff and another shop may see and change. The setup opens one
 * shop and hires one user in it, and leaves both in variables that the tests read. A test then
 * changes the roster as the owner and looks at the effect through a sign-in, a list or a bare
 * status. The last test leaves that service aside and opens a store from a file of its own.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { makeGrid, type PermissionGrid } from '#shared/permissions/permissions';
import { resolveRole } from '#shared/permissions/roles';
import { LOGOUT_PATH, STAFFED_PATH, TILL_KEY_PATH } from '#shared/sync/tillKey';
import { Caller, OWNER_PASSWORD, startTestService, type TestService } from '../books/testShops';
import { record } from '../endpoint';
import { accountNamed } from '../accounts';
import { setNewPassword } from '../newPassword';
import { hashPassword } from '../passwords';
import { openCloudStore } from '../store';

const PASSWORD = 'open sesame';
/**
 * The row holds the role's id, 'salesman', while a sign-in answers with its name, so the two are
 * compared with different values.
 */
const { permissions, name: SALESMAN } = resolveRole('salesman');
/**
 * It has neither an id nor a client_uid, so sent as it is it matches no row and hires somebody
 * new. A test that means the same person adds `client_uid: 'a-1'` or `id: sara`.
 */
const SARA = { sync: 0, name: 'Sara Ali', phone: '+92301', role: 'salesman', username: 'Sara', permissions };

let service: TestService;
let owner: Caller;
let sara: number;

/**
 * The default is read at each call, so it is the owner of the running test, whom the setup has
 * just replaced.
 */
const roster = (caller = owner) => caller.list('/api/sync/users-changes', 'users');
/**
 * 401 here means that the caller's token no longer counts.
 */
const statusOf = async (caller: Caller) => (await caller.call('GET', '/api/companies')).status;

beforeEach(async () => {
  service = await startTestService();
  owner = await service.newShop('amna');
  // The later sends with 'a-1' find this row by its client_uid and get the same id back.
  sara = await owner.send('users', { ...SARA, password: PASSWORD, client_uid: 'a-1' });
});
afterEach(() => service.cloud.close());

test("a user signs in to the owner's books with their rights, and nothing tells the password", async () => {
  // keyOf trims and lowers the typed name to 'sara', the same form in which keepLogin stored
  // 'Sara'.
  const till = await service.signIn(' SARA ', PASSWORD);
  const shop = owner.welcome.client_id;
  expect(till.welcome).toMatchObject({
    user: {
      ...{ id: sara, first_name: 'Sara', tavo_role: SALESMAN, tavo_permissions: permissions },
      ...{ tavo_owner_id: shop, tavo_owner_username: 'amna', tavo_owner_email: expect.stringContaining('@') as string },
    },
    biller: { name: "amna's shop" },
    client_id: shop,
    sync_additions: owner.welcome.sync_additions,
  });
  await till.post('/api/companies', { name: 'Bilal' });
  // The refused one must leave nothing behind, so the owner's list below holds Bilal alone.
  expect(await till.post('/api/companies', { name: ' ', phone: '0300' })).toMatchObject({ status: 422 });
  expect(await owner.list('/api/companies', 'data')).toMatchObject([{ name: 'Bilal' }]);

  // A repeated send, as after a lost answer, updates the row and doesn't add a second one.
  expect(await owner.send('users', { ...SARA, password: PASSWORD, client_uid: 'a-1' })).toBe(sara);
  expect(await roster()).toMatchObject([{ id: sara, username: 'Sara', role: 'salesman', permissions }]);
  // With its quotes the text matches a key of the JSON, not a value that happens to hold the word.
  expect(JSON.stringify([await roster(), till.welcome])).not.toContain('"password"');
  // The bytes of the whole database are searched, so the typed password may stand in no table, the
  // roster's JSON included.
  expect(service.cloud.store.serialize().includes(PASSWORD)).toBe(false);
});

test("nobody takes the place of an owner who has staff, though the books are empty and the owner isn't in", async () => {
  await owner.post(LOGOUT_PATH, {});
  // The phone is the owner's username, so the sign-up claims a name by which the owner is already
  // known.
  const again = { name: 'Thief', company: 'Mine', phone: 'amna', email: 'thief@shop.pk', username: 'thief' };
  const answer = await new Caller(service.cloud).post('/api/signup', { data: { ...again, password: OWNER_PASSWORD } });
  expect(answer).toMatchObject({ status: 422 });
  expect((await service.signIn('amna', OWNER_PASSWORD)).welcome).toMatchObject({ success: true });
});

test('balances, loans, purchase prices and phone numbers are only in the lists of those who may read them', async () => {
  await owner.post('/api/accounts', { a_title: 'Habib', a_type: 'bank', a_balance: 5000 });
  await owner.post('/api/accounts', { a_title: 'From uncle', a_type: 'loan', a_balance: 9000 });
  const costs = { cost: 8, pack_cost: 80, billed_cost: 8, supplier1price: 8 };
  await owner.post('/api/products', { name: 'Soap', code: 'soap', price: 10, ...costs });
  // Sent without a password, Zara gets a login that can't be used. She is here only as a second
  // phone number.
  await owner.send('users', { ...SARA, name: 'Zara', phone: '+92302', username: 'zara', client_uid: 'a-2' });
  const read = async (caller: Caller) => {
    const accounts = await caller.list('/api/accounts', 'accounts');
    const [item = {}] = await caller.list('/api/products', 'products');
    return {
      accounts: accounts.map(({ a_title, a_balance }) => [a_title, a_balance]).sort(),
      prices: ['price', ...Object.keys(costs)].map((column) => item[column]).filter(Boolean),
      phones: (await roster(caller)).flatMap(({ phone }) => phone ?? []),
    };
  };
  const accounts = [
    ['From uncle', 9000],
    ['Habib', 5000],
  ];
  expect(await read(owner)).toEqual({ accounts, prices: [10, 8, 80, 8, 8], phones: ['+92301', '+92302'] });
  // Sara still gets her own number, as her id is the caller's staffId. The loan is missing
  // altogether, and the bank account comes without its balance.
  const sold = { accounts: [['Habib', undefined]], prices: [10], phones: ['+92301'] };
  expect(await read(await service.signIn('sara', PASSWORD))).toEqual(sold);
});

test('a list that a role has no page for is empty, and parties say what they owe only beside their documents', async () => {
  await owner.post('/api/companies', { name: 'Bilal', phone: '0300', opening_balance: 700 });
  await owner.post('/api/accounts', { a_title: 'Habib', a_type: 'bank', a_balance: 5000 });
  await owner.post('/api/products', { name: 'Soap', code: 'soap' });
  const listsFor = async (grid: PermissionGrid) => {
    // The role stays the built-in salesman, for which rightsOf finds no custom role, so the grid
    // in the user's row is what counts.
    await owner.send('users', { ...SARA, id: sara, permissions: makeGrid(grid) });
    const till = await service.signIn('sara', PASSWORD);
    const parties = await till.list('/api/companies', 'data');
    const [accounts, items] = [
      await till.list('/api/accounts', 'accounts'),
      await till.list('/api/products', 'products'),
    ];
    return [parties.map(({ opening_balance }) => opening_balance), accounts.length, items.length];
  };
  // Each result reads as the parties' balances, the number of accounts and the number of items.
  // [[undefined], 1, 0] is one party whose balance is withheld, one account and no items.
  expect(await listsFor({ items: { view: true } })).toEqual([[], 0, 1]);
  expect(await listsFor({ cashbank: { view: true } })).toEqual([[undefined], 1, 0]);
  expect(await listsFor({ sale: { view: true } })).toEqual([[700], 1, 1]);
});

test("a role of the shop's own is known by its name, and is missed in the list once it is removed", async () => {
  // The user names the role before it has arrived, as may happen when users are sent first. The
  // two are joined by local_id at reading, so the order doesn't matter.
  await owner.send('users', { id: sara, role: 'role_17' });
  const id = await owner.send('roles', { name: 'Night shift', permissions, local_id: 'role_17' });
  expect((await service.signIn('sara', PASSWORD)).welcome.user).toMatchObject({ tavo_role: 'Night shift' });
  expect(await owner.list('/api/roles', 'roles')).toMatchObject([{ id, local_id: 'role_17', permissions }]);
  expect(await owner.post('/api/sync/roles-delete', { ids: [id] })).toMatchObject({ success: true, failedChunks: [] });
  // find also returns removed rows, and save hands such a row back unchanged unless the new
  // version is dated after the removal.
  await owner.send('roles', { id, name: 'Late shift' });
  expect(await owner.list('/api/roles', 'roles')).toEqual([]);
  // Roles are kept apart from the books, so their removal isn't told among the books' deletions.
  expect(await owner.list('/api/sync/deleted-tavo', 'deletes')).toEqual([]);
});

test('only the owner changes staff and roles', async () => {
  const [till, stranger] = [await service.signIn('sara', PASSWORD), await service.newShop('bilal')];
  const before = await roster();
  // All four name Sara's id, also as a role's, to show that an id alone reaches nobody in another
  // shop.
  const changes = {
    'users-bulk': { users: [{ id: sara, role: 'admin', password: 'mine now' }] },
    'users-delete': { ids: [sara] },
    'roles-bulk': { roles: [{ id: sara, name: 'Boss' }] },
    'roles-delete': { ids: [sara] },
  };
  for (const [path, body] of Object.entries(changes)) {
    expect(await till.post(`/api/sync/${path}`, body)).toMatchObject({ status: 403 });
    // The answer isn't checked, since an unknown id is no reason to refuse. The stranger's delete
    // adds a removed row under a new id in his own shop, and removeLogin gets that id, not Sara's.
    await stranger.post(`/api/sync/${path}`, body);
  }
  // Sara's list can equal the owner's because the only phone number in it is her own.
  expect([await roster(till), await roster(stranger)]).toEqual([before, []]);
  expect((await service.signIn('sara', PASSWORD)).welcome.status).toBe(200);
});

test('a removed user is shut out at once, and a late edit does not let them in again', async () => {
  const till = await service.signIn('sara', PASSWORD);
  await owner.post('/api/sync/users-delete', { ids: [sara] });
  // The row is still marked as gone, so saveUser skips keepLogin and the password sent along makes
  // no new login.
  await owner.send('users', { ...SARA, id: sara, password: PASSWORD });
  expect([await statusOf(till), (await service.signIn('sara', PASSWORD)).welcome.status]).toEqual([401, 401]);
  // Without an id or client_uid this is a new hire with a higher id. The name is free to her own
  // shop, as the old login is deleted and staff_names holds it for the same shop.
  expect(await owner.send('users', { ...SARA, password: PASSWORD })).toBeGreaterThan(sara);
  // The old token belonged to the former id, so the new hire doesn't revive it.
  expect(await statusOf(till)).toBe(401);
});

test('a call that a user began before they were removed is refused', async () => {
  const till = await service.signIn('sara', PASSWORD);
  let hasBegun = false;
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      if (!hasBegun) {
        hasBegun = true;
        return controller.enqueue(Buffer.from('{"customer_id":'));
      }
      // The pause lets the service take up the call while Sara's token is still good. She is
      // removed only then, before the rest of the body is sent.
      await sleep(100);
      await owner.post('/api/sync/users-delete', { ids: [sara] });
      // Both halves together are valid JSON, {"customer_id":1}, so the refusal can't be put down
      // to a broken body.
      controller.enqueue(Buffer.from('1}'));
      controller.close();
    },
  });
  const headers = { authorization: `Bearer ${String(till.welcome.token)}` };
  // Node's fetch throws for a stream as the body unless duplex is 'half'.
  const call = { method: 'POST', headers, body, duplex: 'half' as const };
  expect((await fetch(`${service.cloud.origin}/api/tickets`, call)).status).toBe(401);
});

test('nobody outside of the shop gets the name of one of its staff, also after they were removed', async () => {
  await owner.post('/api/sync/users-delete', { ids: [sara] });
  const details = { name: 'Sara', company: 'Her Own', phone: '+923007654321', password: 'long enough' };
  const data = { ...details, email: 'sara@own.pk', username: 'sara' };
  expect(await owner.post('/api/signup', { data })).toMatchObject({ status: 422 });
  const stranger = await service.newShop('bilal');
  // The login is gone, but staff_names still has 'sara' under the first shop, and isTaken looks
  // there for names of other shops.
  await expect(stranger.send('users', { ...SARA, password: PASSWORD })).rejects.toThrow('already taken');
  expect(await owner.send('users', { ...SARA, password: PASSWORD })).toBeGreaterThan(sara);
});

test("only another password ends a user's sign-ins", async () => {
  const till = await service.signIn('sara', PASSWORD);
  // For each of the three newPasswordOf returns undefined: nothing typed, an empty text, and the
  // password that already matches the stored hash.
  for (const password of [undefined, '', PASSWORD]) await owner.send('users', { id: sara, name: 'Sara B', password });
  await owner.send('users', { ...SARA, password: PASSWORD, client_uid: 'a-1' });
  expect(await statusOf(till)).toBe(200);
  // Four characters are just enough. The new hash is stored and the user's tokens are deleted in
  // the same transaction.
  await owner.send('users', { id: sara, password: '1234' });
  expect([await statusOf(till), await statusOf(await service.signIn('sara', '1234'))]).toEqual([401, 200]);
});

test('a user without a password stays out, and guessing one has to wait', async () => {
  await owner.send('users', { ...SARA, username: 'omar', password: '' });
  expect((await service.signIn('omar', '')).welcome.status).toBe(401);
  // The text is walked character by character, which makes five wrong passwords, '1' to '5'. After
  // them even the right one gets 429.
  for (const guess of '12345') await service.signIn('sara', guess);
  expect((await service.signIn('sara', PASSWORD)).welcome.status).toBe(429);
  expect((await service.signIn('amna', OWNER_PASSWORD)).welcome.status).toBe(200);
});

test('guesses from elsewhere keep nobody out at a till of the shop, which has a count of its own', async () => {
  // A caller with a till's key as its token is known as a till of that shop, though nobody is
  // signed in there.
  const tillOf = async (shop: Caller) => new Caller(service.cloud, { token: (await shop.post(TILL_KEY_PATH, {})).key });
  const [own, others] = [await tillOf(owner), await tillOf(await service.newShop('bilal'))];
  const statusAt = async (place: Caller, username: string, password: string) =>
    (await place.post('/api/login', { username, password })).status;
  const logins = { amna: OWNER_PASSWORD, sara: PASSWORD };
  // Five guesses without a key block the name for callers elsewhere, the other shop's till
  // included, while the own till still gets 200. Five more at the own till then block it there
  // too. The owner and the staff go through the same steps.
  for (const [username, password] of Object.entries(logins)) {
    for (const guess of '12345') await statusAt(new Caller(service.cloud), username, guess);
    expect(await statusAt(others, username, password)).toBe(429);
    expect(await statusAt(own, username, password)).toBe(200);
    for (const guess of '12345') await statusAt(own, username, guess);
    expect(await statusAt(own, username, password)).toBe(429);
  }
  // A new password ends the keys of the tills, and they still tell the places apart, and that the shop has staff.
  const { store } = service.cloud;
  await setNewPassword(store, accountNamed(store, 'amna')!.id, 'another one');
  expect((await own.call('GET', '/api/books/records')).status).toBe(403);
  expect(await own.call('GET', STAFFED_PATH)).toMatchObject({ staffed: true });
  for (const guess of '12345') await statusAt(new Caller(service.cloud), 'amna', guess);
  // The loop above ended with 'amna' blocked at this till, so 200 also shows that the new password
  // cleared that count.
  expect(await statusAt(own, 'amna', 'another one')).toBe(200);
});

// The first three clash with a user, an owner's username and an owner's email, once lowered. The
// password's length is checked after the name, so the last case needs a free name to get that far.
test.each([
  [{ username: 'SARA' }, 'already taken'],
  [{ username: 'Amna' }, 'already taken'],
  [{ username: 'amna@shop.pk' }, 'already taken'],
  [{ username: ' ' }, 'Username is required'],
  [{ username: 'omar', password: '123' }, 'Minimum 4 characters'],
])('a user with %o is refused', async (fields, reason) => {
  const other = await service.newShop('bilal');
  expect(await other.offer('users', { ...SARA, password: PASSWORD, ...fields })).toMatchObject({
    insertedIds: [null],
    failedChunks: [{ index: 0, error: expect.stringContaining(reason) as string }],
  });
  // The row is saved before keepLogin refuses the login, so the list is empty only because the
  // transaction takes the row back.
  expect(await roster(other)).toEqual([]);
});

test("no shop registers under a user's name", async () => {
  // The opposite direction: a sign-up has to look at the names of staff as well as those of
  // owners.
  expect((await service.newShop('sara')).welcome.success).toBe(false);
});

test('a file that holds only accounts opens, and its shops get books that last', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-books-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'cloud.db');
  const earlier = openCloudStore(path);
  // The account is written straight into the table, so no sign-up has run that could have set up
  // books for it.
  earlier
    .prepare("INSERT INTO accounts VALUES (1, 'old', 'old@shop.pk', '1', 'Old', 'Old shop', ?, NULL, 1, 1, 1)")
    .run(await hashPassword(OWNER_PASSWORD));
  earlier.close();

  const visit = async (name: string) => {
    const reopened = await startTestService(path);
    const till = await reopened.signIn('old', OWNER_PASSWORD);
    await till.post('/api/brands', { name });
    const brands = await till.list('/api/brands', 'brands');
    // Closed before the next visit opens the same file, so what is read there comes from the disk.
    await reopened.cloud.close();
    return { books: record(till.welcome.sync_additions).books_id, names: brands.map((brand) => brand.name).sort() };
  };
  const { books } = await visit('Tapal');
  // The same books_id and both brands show that the second start went on with the books of the
  // first. The names are sorted, so Shan comes first though Tapal was added earlier.
  expect(await visit('Shan')).toEqual({ books, names: ['Shan', 'Tapal'] });
});
