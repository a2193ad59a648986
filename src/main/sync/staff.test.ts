// Staff and roles on their way from the owner's till through the service to a sign-in, and to another till.
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { ApiError } from '#shared/apiError';
import { fullGrid } from '#shared/permissions/permissions';
import { resolveRole } from '#shared/permissions/roles';
import { isPlainObject } from '#shared/settings/merge';
import { apiFetch } from '#shared/sync/client';
import type { SharedUserMirror } from '#shared/sync/status';
import { createExecutor } from '../db/executor';
import { untoldChangeOf } from '../staff/staffRows';
import { byClock } from './testClock';
import { TestTill, startTestService, untilQuiet, type Line, type TestService } from './testTills';

/**
 * The tests mostly take rights away by going from this grid to the next one. LOOKS is SELLS
 * without "add", so a sign-in that answers with SELLS after the change has been given a right
 * back.
 */
const SELLS = { sale: { view: true, add: true } };
const LOOKS = { sale: { view: true } };
const PASSWORD = 'open sesame';
/**
 * Tills tell of new and changed users at the first path, and read the list of the staff from the
 * second. Both begin with "/api/sync/users-", which is why LOSING has to name the second as its
 * exception.
 */
const USERS = '/api/sync/users-bulk';
const ROSTER = '/api/sync/users-changes';

/**
 * One service is shared by the tests here, so whatever a test leaves in it is still there for the
 * next one.
 */
let service: TestService;
let shops = 0;
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/**
 * Opens a separate shop with one till and gives back helpers bound to it. Helpers that take "on"
 * act at the first till unless another one is passed.
 */
async function openShop({ extensions = true } = {}) {
  const session = await service.openShop();
  const till = new TestTill(extensions ? session : { ...session, cloudBooks: null });
  // The shops live in the same service, where a username that is taken is refused to a second
  // user. Counting first makes the names bilal1, bilal2 and so on, while local ids such as u_1 can
  // repeat in each shop.
  const username = `bilal${++shops}`;
  const bilal = { localId: 'u_1', name: 'Bilal', phone: '+923001112223', role: 'role_1', username };
  return {
    till,
    username,
    // This till gets the session as the service gave it, so it has the extensions even if the
    // first till was opened without them.
    other: () => new TestTill(session),
    // A call writes a whole user and not a patch: what isn't in the changes goes back to Bilal's
    // values above. After a save with the name "Bilal Ahmed", a save with just a phone number
    // calls him "Bilal" again, with role_1 and SELLS.
    saveUser: (changes: Partial<SharedUserMirror> = {}, on = till) =>
      on.staff.saveUser({ ...bilal, password: '', permissions: JSON.stringify(SELLS), ...changes }),
    saveRole: (grid: object, on = till) =>
      on.staff.saveRole({ localId: 'role_1', name: 'Rider', description: '', permissions: JSON.stringify(grid) }),
    /** The user that the service signs in, or null. */
    signIn: async (password = PASSWORD) => (await answerTo(username, password))?.user ?? null,
    // Work on the vault may still be under way when a save or a sync returns, so this waits for it
    // first. It gives all values in the vault, whatever they are stored under.
    async passwords() {
      await till.staff.settled();
      return [...till.vault.values()];
    },
    names: async (on = till) => (await on.roster()).map(({ name }) => name),
  };
}

/** What the service answers to a sign-in. */
async function answerTo(username: string, password: string) {
  const to = { baseUrl: service.cloud.origin, token: '', apiKey: '' };
  const call = { method: 'POST', body: { username, password } } as const;
  // A refusal and a failed call both become null here and undefined below, so signIn gives null
  // for either.
  const answer = await apiFetch(to, '/api/login', call, new AbortController().signal).catch(() => null);
  return isPlainObject(answer) ? answer : undefined;
}

/** Stands in for the calls of one path. */
const at =
  (path: string, instead: (deliver: () => Promise<unknown>) => Promise<unknown>): Line =>
  (call, deliver) =>
    call.path === path ? instead(deliver) : deliver();
/**
 * A function and not a ready promise, so that each use gets its own rejection, and none exists
 * before somebody awaits it. Its message is what the tests look for in lastError.
 */
const fail = () => Promise.reject(new ApiError('Out of order.', 503));
/** No answer to what is told about the staff comes back. */
const LOSING: Line = ({ path }, deliver) =>
  path.startsWith('/api/sync/users-') && path !== ROSTER ? deliver().then(fail) : deliver();

it('forgets what was entered with a password that the owner has replaced', async () => {
  const { till, saveUser, saveRole, signIn, names } = await openShop();
  await saveRole(LOOKS);
  await saveUser({ password: PASSWORD, permissions: JSON.stringify(LOOKS) });
  await till.sync();
  // From here on nothing is told to the service: wider rights for the role, a new password and
  // role for Bilal, and a second admin. The sync must come after forgetUntold, or it would send
  // all three.
  await saveRole(fullGrid());
  await saveUser({ password: 'his own', role: 'admin', permissions: JSON.stringify(fullGrid()) });
  await saveUser({ localId: 'u_2', name: 'Friend', username: `friend${shops}`, password: PASSWORD, role: 'admin' });
  await till.staff.forgetUntold();
  await till.sync();
  expect(await signIn()).toMatchObject({ tavo_permissions: LOOKS });
  expect([await signIn('his own'), await names()]).toEqual([null, ['Bilal']]);
  // The till's own row is back at role_1 too, so the forgotten change can't go out with a later
  // sync.
  expect(till.db.prepare('SELECT role, permissions FROM shared_users').get()).toMatchObject({ role: 'role_1' });
});

it('sends the plain fields to a service without the protocol extensions, and a password only when there is a new one', async () => {
  const { till, username, saveUser, saveRole } = await openShop({ extensions: false });
  // The comma runs the sync first and then reads what it sent. Each expectation below lists the
  // calls of its own sync and none of the earlier ones.
  const sent = async () => (await till.sync(), till.sent().map(({ path, body }) => [path, body]));
  const user = { name: 'Bilal', phone: '+923001112223', role: 'role_1', username };
  const role = { name: 'Rider', description: '' };

  await saveRole(SELLS);
  await saveUser({ password: PASSWORD });
  // A create has sync 0 and no id. The till learns the id from the answer and keeps it as
  // remote_id, which the later calls carry together with sync 1.
  expect(await sent()).toEqual([
    [USERS, { users: [{ sync: 0, ...user, password: PASSWORD, permissions: SELLS }] }],
    ['/api/sync/roles-bulk', { roles: [{ sync: 0, ...role, permissions: SELLS }] }],
  ]);
  const idIn = (table: string) => till.db.prepare(`SELECT remote_id FROM ${table}`).pluck().get();
  const [id, roleId] = [idIn('shared_users'), idIn('custom_roles')];

  // The role alone is saved, yet the user is sent again as well, with the new grid of that role.
  // The password is absent, since the service has accepted it already.
  await saveRole(LOOKS);
  expect(await sent()).toEqual([
    [USERS, { users: [{ sync: 1, id, ...user, permissions: LOOKS }] }],
    ['/api/sync/roles-bulk', { roles: [{ sync: 1, id: roleId, ...role, permissions: LOOKS }] }],
  ]);
  // This shop has no role_2, and the grid isn't valid JSON. The user must still go out, with null
  // for the permissions, instead of stopping the sync.
  const unknown = { role: 'role_2', permissions: '{broken' };
  await saveUser({ password: 'next', ...unknown });
  expect(await sent()).toEqual([
    [USERS, { users: [{ sync: 1, id, ...user, role: 'role_2', password: 'next', permissions: null }] }],
  ]);

  // Removals go out by the id of the service and not by the local one. The last sync shows that
  // they are told once and then dropped.
  await till.staff.removeUser('u_1');
  await till.staff.removeRole('role_1');
  expect(await sent()).toEqual([
    ['/api/sync/users-delete', { ids: [id] }],
    ['/api/sync/roles-delete', { ids: [roleId] }],
  ]);
  expect(await sent()).toEqual([]);
});

it('keeps a password out of the books, and only until the cloud has accepted it', async () => {
  const { till, saveUser, signIn, passwords } = await openShop();
  // Of two passwords given before a sync the later one replaces the first, and the save after
  // them, which changes the name, must leave it in place.
  await saveUser({ password: 'a first try' });
  await saveUser({ password: PASSWORD });
  await saveUser({ name: 'Bilal Ahmed' });
  // This searches the bytes of the whole database, so a copy of the password in any table would be
  // found.
  expect(till.db.serialize().includes(PASSWORD)).toBe(false);
  expect(await till.sync(at(USERS, fail))).toMatchObject({ lastError: 'Out of order.', pendingCount: 1 });
  expect(await passwords()).toEqual([PASSWORD]);
  // Wiping now would lose the change that the service has refused, so the till reports how many
  // are waiting and keeps its books.
  expect(await till.wipeIfSynced()).toEqual({ kind: 'pending', count: 1 });

  // Another one is given while the first is under way.
  await till.sync(at(USERS, (deliver) => deliver().finally(() => saveUser({ password: 'the next' }))));
  // The service has accepted the first password, and the second was saved before the till heard
  // so. Erasing after that answer must spare the newer one, or the owner's last choice would be
  // lost.
  expect([await passwords(), await signIn()]).toEqual([['the next'], expect.objectContaining({ first_name: 'Bilal' })]);
  await untilQuiet(till);
  expect([await passwords(), await signIn(), await signIn('the next')]).toEqual([[], null, expect.anything()]);
});

it('makes one user of a create whose answer is lost, and erases the password', async () => {
  const { till, saveUser, passwords, names, other } = await openShop();
  await saveUser({ password: PASSWORD });
  // The service makes the user, but the till is told of a failure and will send the create again.
  // The service has to recognise it instead of adding a second Bilal.
  await till.sync(at(USERS, (deliver) => deliver().then(fail)));
  // This till has no rows of its own, so its list shows what the service holds.
  const second = other();
  await untilQuiet(till, second);
  expect([await names(), await names(second), await passwords()]).toEqual([['Bilal'], ['Bilal'], []]);
});

it('lets nobody take over the login of somebody who was given the same username on another till', async () => {
  const { till, username, saveUser, signIn, names, other } = await openShop();
  const second = other();
  await untilQuiet(till, second);
  await saveUser({ password: PASSWORD });
  await till.sync();
  // The same name and username as the first Bilal, but another phone number and local id: a
  // different person.
  const namesake = { localId: 'u_2', phone: '+923004445556' };
  await saveUser({ ...namesake, password: 'another one' }, second);
  // The second till hears of the first Bilal without his phone number, while its own create fails.
  // It now knows somebody with that username and can't compare phones, which must not make it take
  // the two for one. The helper "untold" is declared further down, which works because this runs
  // after the whole module has loaded.
  await second.sync((call, deliver) => (call.path === USERS ? fail() : untold()(call, deliver)));
  // Two rounds show that the refusal stands. A retry must not end in the namesake being joined to
  // the user who has the login.
  for (let cycle = 0; cycle < 2; cycle++)
    expect(await second.sync()).toMatchObject({
      lastError: expect.stringContaining('already taken. Give Bilal, +923004445556 another'),
    });
  expect([await signIn(), await signIn('another one')]).toEqual([expect.anything(), null]);

  await saveUser({ ...namesake, name: 'Bilal Shah', username: `${username}.shah` }, second);
  await untilQuiet(second, till);
  for (const one of [till, second]) expect((await names(one)).toSorted()).toEqual(['Bilal', 'Bilal Shah']);
});

it.each(['the till that hired them', 'another till'])(
  'knows a new user again whose answer was lost, though their phone was corrected at %s',
  async (where) => {
    const { till, saveUser, signIn, names, other } = await openShop();
    const second = other();
    await saveUser({ password: PASSWORD });
    await till.sync(at(USERS, (deliver) => deliver().then(fail)));
    // The second till gets the user from the service while the first still takes the create for
    // failed.
    await second.sync();
    const corrects = where === 'another till' ? second : till;
    // The id comes from the list of the till that makes the correction, as the second one needn't
    // know him as u_1.
    await saveUser({ localId: (await corrects.roster())[0]?.id, phone: '+923009999999' }, corrects);
    // If the second till corrects the phone, the first doesn't sync here. Its removal below is
    // then the first thing it tells since the lost answer, about a user whose phone at the service
    // is no longer the one it sent.
    if (corrects === second) await second.sync();
    else await untilQuiet(till, second);
    expect([await names(), await names(second)]).toEqual([['Bilal'], ['Bilal']]);
    // Gives the removal a later time in milliseconds than the correction, since the later change
    // holds.
    await sleep(2);
    await till.staff.removeUser('u_1');
    await untilQuiet(till, second);
    expect([await names(), await names(second), await signIn()]).toEqual([[], [], null]);
  },
);

it("sends no other secret that a row names as a user's password", async () => {
  const { till, saveUser } = await openShop();
  await saveUser();
  // The password column names an entry of the vault. Here it is made to name one that isn't a
  // password, and the till must send null and not the value of that entry.
  till.vault.set('account.session', 'the token');
  till.db.exec("UPDATE shared_users SET password = 'account.session'");
  await till.sync();
  expect(till.sent()).toMatchObject([{ body: { users: [{ password: null }] } }]);
});

// Each case gets "remove" and calls it at its own moment. With "finally" the user is removed after
// the service has handled the create and before the till has its answer. In the last case the
// other calls fail as well, so no list can tell the till that the create went through.
it.each<[string, (till: TestTill, remove: () => Promise<void>) => Promise<unknown>]>([
  ['before any sync', (_till, remove) => remove()],
  ['after a sync', (till, remove) => till.sync().then(remove)],
  ['while the create is under way', (till, remove) => till.sync(at(USERS, (deliver) => deliver().finally(remove)))],
  ['after a refusal', (till, remove) => till.sync(at(USERS, fail)).then(remove)],
  [
    'after a lost answer',
    (till, remove) => till.sync(({ path }, deliver) => (path === USERS ? deliver().then(fail) : fail())).then(remove),
  ],
])('shuts out a user who is removed %s', async (_when, remove) => {
  const { till, saveUser, signIn, passwords } = await openShop();
  await saveUser({ password: PASSWORD });
  await remove(till, () => till.staff.removeUser('u_1'));
  // At the till the user and the password are gone at once, without waiting for the service.
  expect([await till.roster(), await passwords()]).toEqual([[], []]);
  await untilQuiet(till);
  // Once the service knows, no row may be left either. The table is read directly because the
  // roster was empty before that.
  expect([await signIn(), till.db.prepare('SELECT * FROM shared_users').all()]).toEqual([null, []]);
});

it('gives the name of a removed user to a new one in one sync, also if its answers are lost', async () => {
  // The sync runs undisturbed, then with the answer to the create lost, then with the answers to
  // all that is told about the staff lost.
  for (const line of [undefined, at(USERS, (deliver) => deliver().then(fail)), LOSING]) {
    const { till, saveUser, signIn, names } = await openShop();
    await saveUser({ password: 'the old one' });
    await till.sync();
    await till.staff.removeUser('u_1');
    // Sana gets the username of the removed Bilal, so his removal has to count at the service
    // before her create does, although both go out in the same sync.
    await saveUser({ localId: 'u_2', name: 'Sana', password: PASSWORD });
    const { lastError } = await till.sync(line);
    expect(lastError).toBe(line ? 'Out of order.' : null);
    // She can sign in even where the till has heard of a failure. The syncs that follow must then
    // find her there and not add her again.
    expect(await signIn()).toMatchObject({ first_name: 'Sana' });
    await untilQuiet(till);
    expect([await names(), await signIn()]).toEqual([['Sana'], expect.objectContaining({ first_name: 'Sana' })]);
  }
});

it('takes rights from the users of a role, whatever another till sends of them later', async () => {
  const { till, saveUser, saveRole, signIn, other } = await openShop();
  await saveRole(SELLS);
  await saveUser({ password: PASSWORD });
  const second = other();
  await untilQuiet(till, second);
  expect(await signIn()).toMatchObject({ tavo_role: 'Rider', tavo_permissions: SELLS });

  // As after a sign-out: the role is still in the settings.
  expect(await till.wipeIfSynced()).toEqual({ kind: 'wiped' });
  // The books of this till are empty by now, so the smaller grid is saved without the earlier row
  // to compare it with.
  await saveRole(LOOKS);
  await till.sync();
  const [pulled] = await second.roster();
  // The second till hasn't heard of the smaller grid when it renames the user.
  await saveUser({ localId: pulled?.id, name: 'Bilal Ahmed', permissions: null }, second);
  await untilQuiet(second, till);
  // The user's row here still has the older grid, but the service goes by the role, so the sign-in
  // below answers with LOOKS.
  expect(second.db.prepare('SELECT permissions FROM shared_users').pluck().get()).toBe(JSON.stringify(SELLS));
  expect(await signIn()).toMatchObject({ last_name: 'Ahmed', tavo_role: 'Rider', tavo_permissions: LOOKS });
  expect(second.db.prepare('SELECT local_id FROM custom_roles').pluck().all()).toEqual(['role_1']);
});

it('gives nobody a right back from a till that has changed something else of them, or of their role', async () => {
  const { till, saveUser, saveRole, signIn, other } = await openShop();
  await saveRole(SELLS);
  await saveUser({ password: PASSWORD });
  await saveUser({ localId: 'u_2', name: 'Sana', username: 'sana.rider' });
  const laptop = other();
  await untilQuiet(till, laptop);
  const userOf = async (name: string) => (await laptop.roster()).find((one) => one.name === name)?.id ?? '';
  // The laptop writes the whole user, with role_1 and SELLS, but those are what it had already.
  // The phone is the one thing that differs, so the role given at the office has to hold against
  // it.
  await saveUser({ localId: await userOf('Bilal'), phone: '+923009998887' }, laptop);
  const rider = { localId: 'role_1', name: 'Rider', description: '', permissions: JSON.stringify(SELLS) };
  // The second argument is the role as it was before the edit. Compared with it just the
  // description is new, so the old rights in this save must not count as a change.
  await laptop.staff.saveRole({ ...rider, description: 'By bike' }, rider);
  await saveUser({ role: 'stockkeeper', permissions: JSON.stringify(LOOKS) });
  await saveRole(LOOKS);
  await till.sync();
  await untilQuiet(laptop, till);
  // Both edits survive, each for the fields it touched: the phone from the laptop and the rights
  // from the office. The role below is joined in the same way.
  expect(await signIn()).toMatchObject({ phone: '+923009998887', tavo_permissions: LOOKS });
  for (const one of [till, laptop])
    expect(one.db.prepare('SELECT description, permissions FROM custom_roles').all()).toEqual([
      { description: 'By bike', permissions: JSON.stringify(LOOKS) },
    ]);
});

it('gives nobody a right back from a till whose settings still show it', async () => {
  const { till, saveUser, saveRole, signIn, other } = await openShop();
  await saveRole(SELLS);
  await saveUser({ password: PASSWORD });
  const second = other();
  await untilQuiet(till, second);
  await saveRole(LOOKS);
  await untilQuiet(till, second);

  const [pulled] = await second.roster();
  // The books of the second till have LOOKS by now, while its settings still show SELLS. The owner
  // edits the name on that stale view, so the save must answer with the new name and the stored
  // rights.
  const shown = { localId: 'role_1', name: 'Rider', description: '', permissions: JSON.stringify(SELLS) };
  const stored = { ...shown, name: 'Courier', permissions: JSON.stringify(LOOKS) };
  expect(await second.staff.saveRole({ ...shown, name: 'Courier' }, shown)).toEqual(stored);
  // The helper sends SELLS along for the user too, and the row must still get the rights that the
  // role has now.
  await saveUser({ localId: pulled?.id, name: 'Bilal Ahmed' }, second);
  expect(second.db.prepare('SELECT permissions FROM shared_users').pluck().get()).toBe(stored.permissions);
  await untilQuiet(second, till);
  expect(await signIn()).toMatchObject({ last_name: 'Ahmed', tavo_role: 'Courier', tavo_permissions: LOOKS });
});

// An answer without a list of users changes nothing, while an empty list means that nobody is
// left. In the last case the entry with id 0 is skipped, the id "900" is taken though it is a
// string, and Bilal goes because he isn't listed.
it.each<[unknown, string[]]>([
  [null, ['Bilal']],
  [{ users: 'none' }, ['Bilal']],
  [{ users: [] }, []],
  [
    {
      users: [
        { id: 0, name: 'Nobody' },
        { id: '900', name: 'Sana' },
      ],
    },
    ['Sana'],
  ],
])('takes the answer %j for the staff %j', async (answer, staff) => {
  const { till, saveUser, names } = await openShop();
  await saveUser();
  // He has to be known to the service first, since an edit that is still waiting is kept against
  // any list.
  await till.sync();
  await till.sync(at(ROSTER, async () => answer));
  expect(await names()).toEqual(staff);
});

it('keeps an edit that the cloud has refused, against any list', async () => {
  const { till, saveUser, names } = await openShop();
  await saveUser();
  await till.sync();
  await saveUser({ name: 'Bilal Ahmed' });
  // The answer says success, yet names the first chunk as failed. The till must believe the latter
  // and keep the edit waiting.
  const refusing = at(USERS, async () => ({ success: true, failedChunks: [{ index: 0, error: 'No room' }] }));
  expect(await till.sync(refusing)).toMatchObject({ lastError: expect.stringContaining('No room'), pendingCount: 1 });
  // The edit is refused again, and the list comes back empty. For the path of the list "refusing"
  // just calls the deliver it is given, which here is the one that answers with no users.
  await till.sync((call, deliver) => refusing(call, call.path === ROSTER ? async () => ({ users: [] }) : deliver));
  expect(await names()).toEqual(['Bilal Ahmed']);
});

it('shuts out again whom an older copy of the service brings back', async () => {
  const { till, saveUser, signIn, names, other } = await openShop();
  await saveUser({ password: PASSWORD });
  const second = other();
  await untilQuiet(till, second);
  // Taken while Bilal is still on the staff, so putting it back undoes his removal at the service.
  const copy = service.cloud.store.serialize();
  await till.staff.removeUser('u_1');
  await untilQuiet(till, second);
  await service.putBack(copy, [till, second]);
  expect(await signIn()).not.toBeNull();
  // The till that syncs isn't the one that removed him. Having heard of the removal is enough to
  // tell the service again.
  await second.sync();
  expect([await signIn(), await names(second)]).toEqual([null, []]);
});

/** Other things that the owner did meanwhile don't bring the old rights back. */
const takeRights = async ({ till, username, saveUser, saveRole }: Awaited<ReturnType<typeof openShop>>) => {
  // Three ways of losing rights: Bilal's role shrinks, Sana goes from manager to salesman with an
  // empty grid, and Zara is removed.
  await saveRole(LOOKS);
  await saveUser({ localId: 'u_2', name: 'Sana', username: `${username}.sana`, role: 'salesman', permissions: '{}' });
  await till.staff.removeUser('u_3');
};
const openShopWithStaff = async () => {
  const shop = await openShop();
  await shop.saveRole(SELLS);
  await shop.saveUser({ password: PASSWORD });
  await shop.saveUser({ localId: 'u_2', name: 'Sana', username: `${shop.username}.sana`, role: 'manager' });
  await shop.saveUser({ localId: 'u_3', name: 'Zara', username: `${shop.username}.zara`, role: 'manager' });
  return shop;
};
/**
 * A role of the shop's own has its grid in custom_roles, and that one counts. A role such as
 * "salesman" has no row there, so the grid in the user's row is taken.
 */
const rightsIn = (till: TestTill) =>
  till.db
    .prepare(
      `SELECT users.name, role, coalesce(own.permissions, users.permissions)
        FROM shared_users AS users LEFT JOIN custom_roles AS own ON own.local_id = role ORDER BY users.name`,
    )
    .raw()
    .all();
/**
 * What must be left after takeRights. Zara is missing because she was removed.
 */
const LESS = [
  ['Bilal', 'role_1', JSON.stringify(LOOKS)],
  ['Sana', 'salesman', '{}'],
];

it('gives nobody a right back by an older copy of the service', async () => {
  const shop = await openShopWithStaff();
  const [{ till }, second] = [shop, shop.other()];
  await untilQuiet(till, second);
  const copy = service.cloud.store.serialize();
  await takeRights(shop);
  await untilQuiet(till, second);
  await service.putBack(copy, [till, second]);
  // The second till goes first, so it has to defend changes that were made at the other one.
  await untilQuiet(second, till);
  expect([rightsIn(till), rightsIn(second)]).toEqual([LESS, LESS]);
  expect(await shop.signIn()).toMatchObject({ tavo_permissions: LOOKS });
});

it('gives nobody a right back when the till returns to a service', async () => {
  const shop = await openShopWithStaff();
  const { till } = shop;
  await untilQuiet(till);
  const before = till.session;
  const anew = await startTestService();
  // Closes the extra service also when an expectation fails.
  onTestFinished(() => anew.close());
  till.session = await anew.signIn('owner@shop.pk');
  await untilQuiet(till);
  // The rights are taken while the till is at the new service. The first service still has the old
  // ones, and the till must not adopt them when it returns.
  await takeRights(shop);
  await untilQuiet(till);
  till.session = before;
  await untilQuiet(till);
  // This till starts empty and has the session of the first service, so its rights show what that
  // service has been told.
  const second = shop.other();
  await untilQuiet(second);
  expect([rightsIn(till), rightsIn(second)]).toEqual([LESS, LESS]);
  expect(await shop.signIn()).toMatchObject({ tavo_permissions: LOOKS });
});

/** What the till knows of its first user that the service doesn't. */
function untoldIn({ db }: TestTill, told?: object) {
  const exec = createExecutor(() => db);
  // The user is looked up by the id that the service gave, and "told" holds what the service is
  // known to have said. Without it the copy is an empty object.
  return untoldChangeOf(exec, Number(db.prepare('SELECT remote_id FROM shared_users').pluck().get()), { ...told });
}

// The last column is what must be known. A new phone number doesn't bear on what somebody may do,
// so nothing is reported for it. A new password and a removal both put the person out.
it.each<[string, (shop: Awaited<ReturnType<typeof openShop>>) => Promise<unknown>, object | undefined]>([
  ['a phone number', ({ saveUser }) => saveUser({ phone: '+92300' }), undefined],
  [
    'a smaller role',
    ({ saveUser }) => saveUser({ role: 'rider', permissions: JSON.stringify(LOOKS) }),
    { grid: LOOKS },
  ],
  ['fewer rights of the role', ({ saveRole }) => saveRole(LOOKS), { grid: LOOKS }],
  ['another password', ({ saveUser }) => saveUser({ password: 'the next' }), { isOut: true }],
  ['a removal', ({ till }) => till.staff.removeUser('u_1'), { isOut: true }],
])('knows of %s before the service does, and not after', async (_what, change, known) => {
  const shop = await openShop();
  await shop.saveRole(SELLS);
  await shop.saveUser({ password: PASSWORD });
  await untilQuiet(shop.till);
  const untold = () => untoldIn(shop.till);
  expect(await untold()).toBeUndefined();
  await change(shop);
  if (known) expect(await untold()).toMatchObject(known);
  else expect(await untold()).toBeUndefined();
  await untilQuiet(shop.till);
  expect(await untold()).toBeUndefined();
});

/** What is done at the office, and at a till that has no line. Null removes the user. */
type Deed = ['office' | 'late', Partial<SharedUserMirror> | null | 'the role is removed'];
const KNOWN: Deed = ['office', { password: PASSWORD }];
/**
 * Deeds are listed in the order in which they happen, so here the office has the last word.
 */
const TWICE: Deed[] = [
  ['late', { role: 'manager', password: 'known to all' }],
  ['office', { role: 'cashier', password: 'the latest' }],
];

// The deeds in "known" reach both tills before those in "since" begin. The last column maps each
// password that must work to the role it signs in with, so { 'the latest': 'Cashier' } also means
// that the other two passwords are refused, and {} that nobody gets in.
it.each<[string, known: Deed[], since: Deed[], signsIn: Record<string, string>]>([
  [
    'a role',
    [KNOWN],
    [
      ['late', { role: 'manager' }],
      ['office', { role: 'cashier' }],
    ],
    { [PASSWORD]: 'Cashier' },
  ],
  [
    'a role, though the other till changes the phone after that',
    [KNOWN],
    [
      ['late', { role: 'manager' }],
      ['office', { role: 'cashier' }],
      ['late', { role: 'manager', phone: '+92300' }],
    ],
    { [PASSWORD]: 'Cashier' },
  ],
  ['a password, which is the later one', [KNOWN], TWICE, { 'the latest': 'Cashier' }],
  ['whoever was added on both tills', [], TWICE, { 'the latest': 'Cashier' }],
  [
    'a removal',
    [KNOWN],
    [
      ['late', { role: 'manager', password: 'known to all' }],
      ['office', null],
    ],
    {},
  ],
  ['the removal of somebody who was added on both tills', [], [...TWICE, ['office', null]], {}],
  ['the same at the till that heard of nothing', [], [...TWICE, ['late', null]], {}],
  [
    'somebody who was removed at the office, and is hired again at the other till',
    [],
    [KNOWN, ['office', null], ['late', { role: 'cashier', password: 'the latest' }]],
    { 'the latest': 'Cashier' },
  ],
  [
    'another user of the same name after a removal',
    [KNOWN],
    [
      ['late', { role: 'manager' }],
      ['office', null],
      ['office', { localId: 'u_2', password: 'the latest' }],
    ],
    { 'the latest': 'Salesman / Biller' },
  ],
  [
    'the removal of a role, of which the office had not heard who has it',
    [KNOWN],
    [
      ['late', { role: 'role_1' }],
      ['office', 'the role is removed'],
    ],
    { [PASSWORD]: 'Salesman / Biller' },
  ],
])('lets the later change hold, whichever till comes first: %s', async (_what, known, since, signsIn) => {
  // Each case runs twice, in a shop of its own, because the result may not depend on which till
  // reaches the service first.
  for (const comesFirst of ['office', 'late']) {
    const shop = await openShop();
    const tills = { office: shop.till, late: shop.other() };
    const act = async ([at, deed]: Deed): Promise<unknown> => {
      const on = tills[at];
      // The user is the first in the list of that till. If it has none, the id is made from the
      // till, so somebody added on both is u_office here and u_late there, with the same username
      // and phone.
      const localId = (await on.roster())[0]?.id ?? `u_${at}`;
      // Keeps the times of two deeds apart, as the order in time decides which one holds.
      await sleep(2);
      if (deed === null) return on.staff.removeUser(localId);
      if (deed === 'the role is removed') return on.staff.removeRole('role_1');
      const { role = 'salesman' } = deed;
      const permissions = role === 'role_1' ? null : JSON.stringify(resolveRole(role).permissions);
      // The deed is spread last, so it can name another local id, as the case with u_2 does for a
      // second person of the same name.
      return shop.saveUser({ localId, role, permissions, ...deed }, on);
    };
    await shop.saveRole(fullGrid());
    for (const deed of known) await act(deed);
    await untilQuiet(tills.office, tills.late);
    for (const deed of since) {
      await act(deed);
      // It has a line all the while.
      if (comesFirst === 'office') await tills.office.sync();
    }
    // The till named first also syncs first. The late one has had no line since the known deeds,
    // so all it did goes out now.
    await untilQuiet(...(comesFirst === 'office' ? [tills.office, tills.late] : [tills.late, tills.office]));

    const found: Record<string, unknown> = {};
    // All passwords that the deeds use are tried, so one that should have stopped working shows up
    // in "found" as an extra entry.
    for (const password of [PASSWORD, 'known to all', 'the latest']) {
      const user = await shop.signIn(password);
      if (isPlainObject(user)) found[password] = user.tavo_role;
    }
    expect(found).toEqual(signsIn);
    // The tills must agree with the service: one user with that role, or an empty list where
    // nobody may sign in.
    const roles = Object.values(signsIn);
    for (const till of [tills.office, tills.late])
      expect((await till.roster()).map(({ role }) => resolveRole(role).name)).toEqual(roles);
  }
});

it.each<[string, Partial<SharedUserMirror>, object]>([
  ['role', { role: 'manager' }, { role: 'cashier' }],
  ['password', { password: 'known to all' }, { password: 'the latest' }],
  ['rights of the role', {}, {}],
])('lets a till know of a later %s at the next sign-in, and before it can send its own', async (what, early, later) => {
  const { till, saveUser, saveRole, signIn, other } = await openShop();
  await saveRole(SELLS);
  await saveUser({ password: PASSWORD });
  const late = other();
  await untilQuiet(till, late);
  const [{ id: localId } = { id: '' }] = await late.roster();
  // The earlier change, which the late till keeps to itself. For the rights of the role the user
  // is saved as before, and the line below widens the role instead.
  await saveUser({ localId, ...early }, late);
  if (what === 'rights of the role') await saveRole(fullGrid(), late);
  await sleep(2);
  await saveUser(later);
  if (what === 'rights of the role') await saveRole(LOOKS);
  await till.sync();

  const user = await signIn('password' in later ? 'the latest' : PASSWORD);
  expect(await untoldIn(late)).toBeDefined();
  // The sign-in answer carries what has changed at the service. Measured against that, the till's
  // own older change no longer counts, although its books haven't been synced yet.
  expect(await untoldIn(late, isPlainObject(user) && isPlainObject(user.tavo_changed) ? user.tavo_changed : {})).toBe(
    undefined,
  );
  // Reads go through and everything else fails, so the till learns of the later change without
  // having sent its own.
  await late.sync((call, deliver) => (call.method === 'GET' ? deliver() : fail()));
  expect(await untoldIn(late)).toBeUndefined();
  await late.staff.settled();
  // The password that was overtaken is erased as well, though the service never accepted it.
  expect([...late.vault.values()]).toEqual([]);
});

it.each([-3, 3])('lets the owner go on changing roles when the clock of one till is %i days ahead', async (days) => {
  const { till, saveUser, signIn, other } = await openShop();
  await saveUser({ role: 'salesman', password: PASSWORD });
  const wrong = other();
  await untilQuiet(till, wrong);
  // The clock is set in minutes, so 3 days are 4320.
  await wrong.setClock(days * 24 * 60);
  const change = async (on: TestTill, changes: Partial<SharedUserMirror>) => {
    // After the removal below the list is empty, and the user is then hired under a new id.
    const localId = (await on.roster())[0]?.id ?? 'u_new';
    await byClock(on.minutesAhead, on.db, () => saveUser({ localId, ...changes }, on));
    await untilQuiet(on, till, wrong);
  };
  // The tills take turns, and each has heard of the change before. With a clock 3 days ahead,
  // "manager" bears a later time than the "cashier" that follows it, so going by the bare clocks
  // would refuse the second change.
  for (const [on, role, tavo_role] of [
    [wrong, 'manager', 'Manager'],
    [till, 'cashier', 'Cashier'],
    [wrong, 'stockkeeper', 'Stock Keeper'],
  ] as const) {
    await change(on, { role });
    expect(await signIn()).toMatchObject({ tavo_role });
  }
  await till.staff.removeUser('u_1');
  await untilQuiet(till, wrong);
  // With the clock 3 days behind, this hiring seems older than the removal before it, and must
  // hold all the same.
  await change(wrong, { role: 'manager', password: PASSWORD });
  expect(await signIn()).toMatchObject({ tavo_role: 'Manager' });
});

it.each([-5, 5])(
  'lets a later change hold that was made unheard of a till whose clock is %i hours ahead',
  async (hours) => {
    const { till, saveUser, signIn, other } = await openShop();
    await saveUser({ role: 'salesman', password: PASSWORD });
    const wrong = other();
    await wrong.setClock(hours * 60);
    await untilQuiet(till, wrong);
    // The till whose clock is ahead of the other makes the first change. With 5 that is the wrong
    // one, and with -5 the right one, so in both cases the bare clocks put the two changes in the
    // wrong order.
    const [early, late] = hours > 0 ? [wrong, till] : [till, wrong];
    for (const [on, role] of [
      [early, 'manager'],
      [late, 'cashier'],
    ] as const) {
      const localId = (await on.roster())[0]?.id;
      // By then the clocks of the tests differ by less than that.
      await sleep(1100);
      await byClock(on.minutesAhead, on.db, () => saveUser({ localId, role }, on));
    }
    await untilQuiet(early, late);
    expect(await signIn()).toMatchObject({ tavo_role: 'Cashier' });
  },
);

it.each(['somebody of the staff', 'nobody'])('tells what the owner has taken away also while %s is in', async (who) => {
  const { till, username, saveUser, signIn } = await openShop();
  const sana = { localId: 'u_2', name: 'Sana', phone: '+923004445556', username: `${username}.sana` };
  await saveUser({ password: PASSWORD });
  await saveUser({ ...sana, role: 'cashier', password: PASSWORD });
  await untilQuiet(till);
  await till.staff.removeUser('u_1');
  // The removal stays at the till, as all calls of this sync fail. It has to go out later under
  // another session.
  await till.sync(fail);
  const key = service.cloud.newTillKey(till.session.cloudBooks ?? '');
  // With nobody in, the till has just a key of its own. Otherwise it has the token of Sana, a
  // cashier, and what the owner did must be accepted from her session too.
  const token = who === 'nobody' ? key : (await answerTo(sana.username, PASSWORD))?.token;
  till.session = { ...till.session, token: String(token) };
  expect(await till.sync()).toMatchObject({ lastError: null, pendingCount: 0 });
  expect(await signIn()).toBeNull();
});

it('keeps whom an older copy of the service has lost apart from whoever is hired next', async () => {
  const { till, saveUser, names, other } = await openShop();
  await untilQuiet(till);
  // The copy is older than Bilal, so after it is put back the tills know a user whom the service
  // doesn't.
  const copy = service.cloud.store.serialize();
  await saveUser({ password: PASSWORD });
  const second = other();
  await untilQuiet(till, second);
  await service.putBack(copy, [till, second]);
  // Sana is hired before the service has heard of Bilal again. She must not take his place at
  // either till, nor he hers.
  await saveUser({ localId: 'u_2', name: 'Sana', username: 'sana', password: PASSWORD }, second);
  await second.sync();
  await untilQuiet(till, second);
  expect([(await names()).toSorted(), (await names(second)).toSorted()]).toEqual([
    ['Bilal', 'Sana'],
    ['Bilal', 'Sana'],
  ]);
});

it('hears what the owner changes about somebody whom an older copy of the service has lost', async () => {
  const { till, saveUser, signIn, names, other } = await openShop();
  await untilQuiet(till);
  const copy = service.cloud.store.serialize();
  await saveUser({ password: PASSWORD });
  await saveUser({ localId: 'u_2', name: 'Sana', username: 'sana.lost' });
  const second = other();
  await untilQuiet(till, second);
  await service.putBack(copy, [till, second]);
  // The second till tells what it misses before the first hears of the copy, or after it.
  await second.sync(at(USERS, fail));
  // Both changes are about users whom the service no longer has. The second till remembers them as
  // they were, and must bring back neither Sana nor the old password.
  await saveUser({ password: 'another one' });
  await till.staff.removeUser('u_2');
  await untilQuiet(till, second);
  expect([await names(), await names(second)]).toEqual([['Bilal'], ['Bilal']]);
  expect([await signIn(), await signIn('another one')]).toEqual([
    null,
    expect.objectContaining({ first_name: 'Bilal' }),
  ]);
});

/** While a salesman is in, who isn't told the phone numbers. */
const untold = (changes: object = {}): Line =>
  at(ROSTER, async (deliver) => {
    // The real list is fetched and then altered. The phone is cleared last, so the changes can't
    // put one in.
    const { users } = (await deliver()) as { users: object[] };
    return { users: users.map((user) => ({ ...user, ...changes, phone: undefined })) };
  });

it("keeps the phone numbers while somebody is in who isn't told them", async () => {
  const { till, saveUser } = await openShop();
  await saveUser();
  await till.sync();
  // The new name is taken from the list, while the missing phone means "not told" and must not
  // erase the one in the books.
  await till.sync(untold({ name: 'Bilal Ahmed' }));
  expect(await till.roster()).toMatchObject([{ name: 'Bilal Ahmed', phone: '+923001112223' }]);
});

it.each(['the office', 'the counter'])(
  'has each of the staff once at a new service, though the counter was never told their phones, if %s comes first',
  async (first) => {
    const { till: office, saveUser, names, other } = await openShop();
    await saveUser();
    const counter = other();
    await office.sync();
    await counter.sync(untold());

    const anew = await startTestService();
    onTestFinished(() => anew.close());
    // Both tills move without a sync in between, so each comes to the new service with what it
    // knew before. If the counter is first, it can't give a phone, and the office must still find
    // its Bilal in that user.
    for (const till of [office, counter]) till.session = await anew.signIn('owner@shop.pk');
    await untilQuiet(...(first === 'the office' ? [office, counter] : [counter, office]));
    expect(await names(counter)).toEqual(['Bilal']);
    expect(await office.roster()).toMatchObject([{ name: 'Bilal', phone: '+923001112223' }]);
  },
);
