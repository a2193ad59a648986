/*
 * Checks who counts as signed in and what that person may call, by feeding service answers to
 * openSignedIn and sending bridge calls through openCallCheck. The variables of this module play
 * the disk: they outlive start(), so calling it again is a restart of the program that knows just
 * what was stored. Before a test runs, the owner is signed in and noted as the owner of the data
 * here. Tests then change the person, the stored values or the note, and look at whether a call is
 * let through or with which message it is refused.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { makeGrid } from '#shared/permissions/permissions';
import { BUILT_IN_ROLES, resolveRole } from '#shared/permissions/roles';
import { SESSION_SECRET, type DeviceOwner } from '#shared/permissions/signedIn';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { OPEN_DRAWER } from '#shared/printing/escpos/jobs';
import { createTestClock, type TestClock } from '../clock/testClock';
import { openCallCheck } from './callNeeds';
import { openSignedIn, type SignedIn } from './signedIn';
import type { UntoldChange } from './staffRows';

const OWNER = { id: 1, username: 'amna' };
/**
 * His tavo_owner_id is the id of OWNER, which makes him staff of her shop. An account without that
 * field acts for itself.
 */
const SALESMAN = {
  ...{ id: 7, username: 'bilal', tavo_owner_id: 1, tavo_role: 'Salesman / Biller' },
  tavo_permissions: resolveRole('salesman').permissions,
};
/**
 * Has no link to OWNER, so while her note is on the device this account is a newcomer.
 */
const STRANGER = { id: 2, username: 'bilals.own', email: 'bilal@own.pk' };
/**
 * The fields by which a staff account names its owner. They matter where ids say nothing, as two
 * services may give the same one twice.
 */
const namedBy = ({ username, email }: typeof STRANGER) => ({ tavo_owner_username: username, tavo_owner_email: email });

const PAGE = { id: 'page', windowId: undefined, push() {}, onGone() {} };

/**
 * The protected storage. It is apart from the note, so that a test can lose one and keep the
 * other.
 */
let values: Map<string, string>;
let note: DeviceOwner | undefined;
/**
 * What the owner has changed here about a member of the staff and the service hasn't heard of yet.
 */
let untold: UntoldChange | undefined;
let isStaffed: boolean;
let signedIn: SignedIn;
let call: (channel: string, ...args: unknown[]) => Promise<string>;
let clock: TestClock;

const OWNERS_ROW = { id: 'owner', name: 'Amna', phone: '', role: 'admin', isOwner: true };
const settings = {
  ...HOST_DEFAULTS,
  sync: { users: [OWNERS_ROW, { id: 'u_7', name: 'Bilal', phone: '', role: 'salesman', isOwner: false }], roles: [] },
};

/**
 * Builds everything anew over the same stored values. What was held in memory alone is gone, and
 * the clock is back at 0.
 */
function start(): void {
  const secrets = {
    get: async (name: string) => values.get(name),
    set: async (name: string, value: string) => void values.set(name, value),
    delete: async (name: string) => void values.delete(name),
    edit: async () => undefined,
    all: async () => new Map(values),
  };
  // The note can be read and written without the protected storage. untoldChangeOf gives the same
  // answer for whichever id it is asked.
  const device = {
    read: async () => note,
    write: async (owner: DeviceOwner) => void (note = owner),
    noteStaff: async () => void (isStaffed = true),
    untoldChangeOf: async () => untold,
  };
  signedIn = openSignedIn(secrets, device, { warn: vi.fn() });
  // Here Bilal is a cashier, while the settings above still have him as a salesman. The test of
  // the stored staff roles needs this difference: it tells a role that the sync brought from one
  // that was merely there.
  const listStaff = async () => [{ id: 'u_7', name: 'Bilal', phone: '', role: 'cashier', username: 'bilal' }];
  const getSettings = () => settings;
  clock = createTestClock(0);
  const check = openCallCheck({ signedIn, settings: { getSettings }, listStaff, clock });
  // Turns the outcome into a text, so that passed and refused calls can be compared in one list.
  // Nothing is carried out behind the check: 'done' means that it let the call through.
  call = (channel, ...args) =>
    check(PAGE, channel, args).then(
      () => 'done',
      (error: Error) => error.message,
    );
}

/** Whoever is in signs out. The service accepts the user, whose page then stores the session. */
async function signIn(user: object, biller?: object): Promise<void> {
  // Has to come first, as takeAnswer fails while another person is in.
  await signedIn.signOut();
  await signedIn.takeAnswer(JSON.stringify({ success: true, token: 't', user, biller }));
  // The token must be the one from the answer. The record holds its digest, and after a start a
  // session with another token leaves its person signed out.
  values.set(SESSION_SECRET, JSON.stringify({ user, token: 't' }));
}

/**
 * Without a source it is a new entry, which a salesman may post. With one that points to a row,
 * the same draft is refused to him.
 */
const post = (source?: object) => ({
  kind: 'postLedgerTxn',
  draft: { docKey: 'sale-invoices', items: [], total: 0 },
  source,
});
const sell = () => call('erp:write', post());
const addUser = () => call('sharedUsers:upsert', {});

// The values are reset before start(), because opening begins to load them at once. The sign-in
// comes before takeDevice(), which completes the note from the person who is in.
beforeEach(async () => {
  values = new Map();
  note = undefined;
  untold = undefined;
  isStaffed = false;
  start();
  await signIn(OWNER);
  await signedIn.takeDevice();
});

it('goes by what the service said, whatever the page stores as its session', async () => {
  // Both pass for the owner, so the refusals below come from the person and not from the calls.
  expect([await addUser(), await call('erp:reset')]).toEqual(['done', 'done']);
  await signIn(SALESMAN);
  // The token is still right, so the session survives the start. Its user is not believed: the
  // person comes from the record, which still names the salesman.
  values.set(SESSION_SECRET, JSON.stringify({ user: OWNER, token: 't' }));
  // The start() at the end of the first round makes the second one run on what was stored.
  for (const state of ['now', 'after a start without a network']) {
    expect([state, await sell()]).toEqual([state, 'done']);
    expect([state, await addUser()]).toEqual([state, expect.stringContaining("Only the shop's owner")]);
    for (const forbidden of ['erp:reset', 'backup:restore', 'backup:list', 'settings:reset', 'sharedUsers:upsert'])
      expect([state, forbidden, await call(forbidden)]).toEqual([state, forbidden, expect.stringMatching(/owner/)]);
    expect(await call('erp:write', post({ table: 'sales', pk: 1 }))).toMatch(/^Your role doesn't allow that/);
    start();
  }
});

// The record says that he is in, but holds the digest of 't'. That of 'made up' differs, so
// loading sets isIn to false.
it('lets nobody stay in over a start with a session that is not theirs', async () => {
  await signIn(SALESMAN);
  values.set(SESSION_SECRET, JSON.stringify({ user: SALESMAN, token: 'made up' }));
  start();
  expect(await sell()).toContain('You are signed out');
});

// The owner's own sign-in has noted no staff. It is takeDevice() that does so, once the person who
// is in belongs to the staff.
it('knows that a shop has staff as soon as one of them is in, though its books may never have come', async () => {
  const told = [isStaffed];
  await signIn(SALESMAN);
  await signedIn.takeDevice();
  expect([...told, isStaffed]).toEqual([false, true]);
});

// The first answer has neither success nor a token, the second is cut off. Both are passed over
// without an error, and the salesman stays in with his own rights.
it('takes no sign-in from an answer that refuses one', async () => {
  await signIn(SALESMAN);
  await signedIn.takeAnswer(JSON.stringify({ success: false, message: 'Wrong password', user: OWNER }));
  await signedIn.takeAnswer('{"user":');
  expect(await addUser()).not.toBe('done');
});

it('lets nobody store, read or send anything after a sign-out, also on pages that were at work', async () => {
  expect(await readable()).toEqual(READING);
  await signedIn.signOut();
  // The session still lies in the storage here, as signedIn.signOut() doesn't remove it. The
  // refusals come from the state alone.
  const tries = [
    sell(),
    addUser(),
    call('erp:reset'),
    call('email:send'),
    call('secrets:set', 'taxIntegration.key', ''),
  ];
  expect(await Promise.all(tries)).toEqual(Array(5).fill(expect.stringContaining('You are signed out')));
  expect(await readable()).toEqual([]);
  // Somebody may register a shop there.
  expect(await call('secrets:set', 'account.pendingProfile', '{}')).toBe('done');
  // The exception holds for that one name and not for whatever begins with 'account.'.
  expect(await call('secrets:set', 'account.other', '{}')).toContain('You are signed out');
});

it('takes a new role over, for whoever it belongs to', async () => {
  await signIn(SALESMAN);
  // Id 1 is not the salesman's 7, so the empty grid is ignored and he can still sell.
  await signedIn.takeRights(OWNER.id, { tavo_permissions: {} });
  expect(await sell()).toBe('done');
  // Now the id fits. The new grid goes into the record too, which is why it still holds in the
  // second round.
  await signedIn.takeRights(SALESMAN.id, { tavo_permissions: makeGrid({ items: { view: true } }) });
  for (const state of ['now', 'after a start']) {
    expect([state, await sell()]).toEqual([state, expect.stringContaining("Your role doesn't allow that")]);
    start();
  }
});

it("goes by what the owner has changed here, as long as the service hasn't heard of it", async () => {
  // takeAnswer puts this grid in the place of the one in the answer, which would let him sell.
  untold = { isOut: false, grid: makeGrid({ items: { view: true } }) };
  await signIn(SALESMAN);
  expect(await sell()).toContain("Your role doesn't allow that");
  // The service repeats its wider grid. The untold one wins as long as device.untoldChangeOf()
  // returns it.
  await signedIn.takeRights(SALESMAN.id, SALESMAN);
  expect(await sell()).toContain("Your role doesn't allow that");
  // With isOut, takeAnswer throws before it keeps anything. As signIn() had signed him out before,
  // nobody is in afterwards.
  untold.isOut = true;
  await expect(signIn(SALESMAN)).rejects.toThrow('Your sign-in has ended');
  expect(await sell()).toContain('You are signed out');
});

it('opens the cash drawer for those who sell', async () => {
  // Channel and printer are the same as for print, so the check has to look at the bytes to tell
  // the two apart.
  const open = () => call('printing:printReceipt', { id: 'p' }, OPEN_DRAWER);
  const print = () => call('printing:printReceipt', { id: 'p' }, Uint8Array.of(0x41, 0x0a));
  await signIn({ ...SALESMAN, tavo_permissions: makeGrid({ items: { view: true } }) });
  expect([await print(), await open()]).toEqual(['done', expect.stringContaining("Your role doesn't allow that")]);
  // The raw way to a printer is closed to this role even for bytes that its receipt printer would
  // take.
  expect(await call('printing:printRawToOsPrinter', 'Office', Uint8Array.of(0x41))).toContain(
    "Your role doesn't allow that",
  );
  await signIn(SALESMAN);
  expect(await open()).toBe('done');
});

/**
 * Used further up too, which works because the tests run after the whole module has been
 * evaluated.
 */
const READING = ['erp:hydrate', 'drafts:waiting', 'files:readStoredImageAsDataUrl', 'sync:start'];
/**
 * Returns the channels that were let through, in the order of READING. Equal to READING means that
 * nothing was refused, an empty list that nothing passed.
 */
const readable = async () => {
  const answers = await Promise.all(READING.map((channel) => call(channel)));
  return READING.filter((_channel, index) => answers[index] === 'done');
};

it('gives someone with an account of their own nothing of the shop until its data has made room', async () => {
  await signedIn.signOut();
  await signIn(STRANGER);
  for (const state of ['now', 'after a start']) {
    expect([state, await sell(), await readable()]).toEqual([
      state,
      expect.stringContaining("another shop's data"),
      [],
    ]);
    expect(await call('settings:set', { vals: { companyName: 'Mine' } })).toContain("another shop's data");
    // Of the two settings calls this one passes, so a newcomer isn't kept from storing everything.
    expect(await call('settings:set', { onboarding: { landingKey: null } })).toBe('done');
    await expect(signedIn.takeDevice()).rejects.toThrow("another shop's data");
    expect(await signedIn.waitingShop()).toMatchObject({ username: 'bilals.own', account: '2' });
    start();
  }
  // The page stores its session only when it is let in, so a start ends the sign-in.
  values.delete(SESSION_SECRET);
  // Without a session, loading drops the newcomer. Nobody is in then, though the data has an
  // owner, and waitingShop() fails instead of returning undefined.
  start();
  await expect(signedIn.waitingShop()).rejects.toThrow('Sign in again');
  await signIn(STRANGER);
  // The note has to change first: followDevice() reads it, and lets the waiting person in beside
  // the owner it finds there.
  note = { username: 'bilals.own', account: '2' };
  await signedIn.followDevice();
  expect([await sell(), await addUser(), await signedIn.waitingShop()]).toEqual(['done', 'done', undefined]);
});

it('goes by the shop that is here once a sign-in is taken over, though another one was when it began', async () => {
  note = { username: 'bilals.own', account: '2' };
  start();
  await signIn({ id: 8, username: 'chand', tavo_owner_id: 2 });
  await signedIn.signOut();
  // Not awaited, so the shop changes while this sign-in is under way. Whichever of the two is kept
  // first, rights() compares the person with the owner noted last, and STRANGER is no longer at
  // home.
  const late = signedIn.takeAnswer(JSON.stringify({ success: true, token: 'mine', user: STRANGER }));
  note = { username: 'amna', account: '1' };
  await signedIn.followDevice();
  await late;
  expect(await addUser()).toContain("another shop's data");
});

describe('at another service, which numbers its accounts from 1 too', () => {
  const amna = { ...OWNER, email: 'amna@shop.pk' };
  // Tells whether the person is at home here. Without books_id the answer has no sync_additions,
  // as from a service that doesn't name its books.
  const comeWith = async (user: object, books_id: string | undefined): Promise<boolean> => {
    const sync_additions = books_id && { books_id };
    await signedIn.takeAnswer(JSON.stringify({ success: true, token: 't', user, sync_additions }));
    return (await signedIn.rights()).kind !== 'newcomer';
  };
  // Runs after the outer hook, which has left OWNER in. She has the same id and user name, so she
  // may come again without a sign-out, and takeDevice() adds her email and books to the note. The
  // sign-out makes room for the person under test.
  beforeEach(async () => {
    await comeWith(amna, 'here');
    await signedIn.takeDevice();
    await signedIn.signOut();
  });

  // The first row is recognised by the email, despite another id, another user name and a capital
  // letter. The next three share an id or user name with the owner, but not the email. For staff,
  // tavo_owner_id 1 counts at the books 'here'; at 'there' the owner has to be named.
  it.each<[string, object, string | undefined, boolean]>([
    ['the same person', { id: 5, username: 'amna2', email: 'Amna@shop.pk' }, 'there', true],
    ['somebody with the same id', { id: 1, username: 'bilal', email: 'bilal@shah.pk' }, 'there', false],
    ['the same, where books have no names', { id: 1, username: 'bilal', email: 'bilal@shah.pk' }, undefined, false],
    ['somebody with the same user name', { id: 1, username: 'amna', email: 'amna@khan.pk' }, 'there', false],
    ["one of somebody's staff", SALESMAN, 'there', false],
    ['one of her own staff, at the first service', SALESMAN, 'here', true],
    ['one of her own staff, at the other one', { ...SALESMAN, ...namedBy(amna) }, 'there', true],
    ["one of another's staff, whose owner is named", { ...SALESMAN, ...namedBy(STRANGER) }, 'there', false],
  ])('%s', async (_who, user, books, isHome) => {
    expect(await comeWith(user, books)).toBe(isHome);
  });

  it('notes the owner, and not the one of the staff who came first', async () => {
    // Without note and record the data is nobody's, so the first sign-in decides who is noted.
    note = undefined;
    values = new Map();
    start();
    await comeWith({ ...SALESMAN, ...namedBy(amna) }, 'there');
    await signedIn.takeDevice();
    expect(note).toMatchObject({ username: 'amna', email: 'amna@shop.pk' });
  });

  it('lets staff whose owner is unknown wait for the owner', async () => {
    await comeWith(SALESMAN, 'there');
    expect(await signedIn.waitingShop()).toMatchObject({ isOwnerKnown: false });
    // He can come again while he waits, because id and user name are the same. The newer answer
    // takes the place of the first and names his owner.
    await comeWith({ ...SALESMAN, ...namedBy(STRANGER) }, 'there');
    expect(await signedIn.waitingShop()).toMatchObject({ username: 'bilals.own', isOwnerKnown: true });
  });

  it('knows the staff there once the owner has come in', async () => {
    // The same person by her email, with id 5 at the other service. takeDevice() notes this
    // account, so that staff with tavo_owner_id 5 are at home after the start, though their answer
    // names no owner.
    await comeWith({ ...amna, id: 5 }, 'there');
    await signedIn.takeDevice();
    await signedIn.signOut();
    start();
    expect(await comeWith({ ...SALESMAN, tavo_owner_id: 5 }, 'there')).toBe(true);
  });
});

it('lets nobody else in while a salesman is signed in, neither of this shop nor of another', async () => {
  await signIn(SALESMAN);
  // The third has the salesman's id 7 but another user name: both must agree for somebody to count
  // as the same person.
  for (const user of [OWNER, STRANGER, { ...STRANGER, id: SALESMAN.id }]) {
    const answer = JSON.stringify({ success: true, token: 'another', user });
    await expect(signedIn.takeAnswer(answer)).rejects.toThrow('Sign out first');
  }
  // The refused answers have changed nothing, not even the token: 't' is still his.
  expect([await sell(), await addUser(), await signedIn.isOwnToken('t')]).toEqual([
    'done',
    expect.stringContaining('owner'),
    true,
  ]);
  await signIn(STRANGER);
  expect(await signedIn.waitingShop()).toBeDefined();
});

it('syncs only with the token that the service gave to whoever is signed in', async () => {
  expect([await signedIn.isOwnToken('t'), await signedIn.isOwnToken('of my own shop')]).toEqual([true, false]);
  start();
  expect(await signedIn.isOwnToken('t')).toBe(true);
  // Clears the digest and isIn, so the token that was right a moment ago no longer counts.
  await signedIn.signOut();
  expect(await signedIn.isOwnToken('t')).toBe(false);
});

it('knows whose data is here also when the protected storage is lost', async () => {
  // The note stays. Without it the data would count as nobody's, and STRANGER would become its
  // owner by signing in.
  values = new Map();
  start();
  await signIn(STRANGER);
  expect([await readable(), await sell()]).toEqual([[], expect.stringContaining("another shop's data")]);
});

it('takes nobody for signed in by a session that a page has put into a new protected storage', async () => {
  // There is a session but no record of the host's own, and loading then leaves nobody in,
  // whatever the session says.
  values = new Map([[SESSION_SECRET, JSON.stringify({ user: OWNER, token: 'made up' })]]);
  start();
  expect([await sell(), await addUser()]).toEqual(Array(2).fill(expect.stringContaining('signed out')));
});

it('takes nothing for data that is nobody’s, which belongs to whoever signs in first, and to nobody who comes after them', async () => {
  note = undefined;
  values = new Map();
  start();
  expect([await readable(), await sell()]).toEqual([[], expect.stringContaining('signed out')]);
  // The first to sign in is noted as the owner at once, without takeDevice(). From then on OWNER
  // is the one from another shop.
  await signIn(STRANGER);
  expect([await sell(), await signedIn.owner()]).toMatchObject(['done', { username: STRANGER.username }]);
  await signIn(OWNER);
  expect([await readable(), await sell()]).toEqual([[], expect.stringContaining("another shop's data")]);
});

it('takes no more of a salesman in an hour than anybody enters by hand, and of the owner whatever is imported', async () => {
  const add = (letters = 1_200_000) => call('erp:write', { kind: 'createParty', form: { name: 'A'.repeat(letters) } });
  const refused = expect.stringContaining('more than anybody enters');
  await signIn(SALESMAN);
  // Or he would start the program again and again.
  expect([await add(300_000), await add(300_000)]).toEqual(['done', refused]);
  // Right after the start 1,200,000 letters are too many. An hour later they fit once, and a
  // second time they don't. A sale still passes when the room for such large entries is used up.
  for (const time of ['right after a start', 'in the next hour']) {
    expect([time, await add()]).toEqual([time, time === 'in the next hour' ? 'done' : refused]);
    expect([await add(), await sell()]).toEqual([refused, 'done']);
    await clock.advance(3_600_000);
  }
  expect(await add()).toBe('done');
  // However short they are, some two thousand parties are more than anybody meets.
  await clock.advance(3_600_000);
  // With one letter per party the text is next to nothing, so here it is the number of entries
  // that counts: the 1,801st passes and the 2,200th doesn't.
  const short = await Promise.all(Array.from({ length: 2_200 }, () => add(1)));
  expect([short[1_800], short.at(-1)]).toEqual(['done', refused]);
  // No time has passed since the refusal, so it is the person that makes the difference.
  await signIn(OWNER);
  expect([await add(), await add()]).toEqual(['done', 'done']);
});

it("stores the staff's roles for anybody as the sync brought them, and otherwise as the owner wants", async () => {
  await signIn(SALESMAN);
  const [, bilal] = settings.sync.users;
  const withRole = (role: string, isOwner = false) => ({
    sync: { users: [OWNERS_ROW, { ...bilal, username: 'bilal', role, isOwner }] },
  });
  // Once Bilal is missing, and once he has the role from the settings, salesman, where listStaff
  // says cashier. Neither is what the sync brought.
  for (const users of [[], [bilal]]) expect(await call('settings:set', { sync: { users } })).toContain('owner');
  expect(await call('settings:set', withRole('cashier'))).toBe('done');
  expect(await call('settings:set', withRole('admin'))).toContain('owner');
  expect(await call('settings:set', withRole('admin', true))).toContain('owner');
  // The role is right here, but a changed user name or phone is refused as well, and so is a field
  // more in the next case.
  const renamed = { ...withRole('cashier').sync.users[1], username: 'mine', phone: '0300' };
  expect(await call('settings:set', { sync: { users: [OWNERS_ROW, renamed] } })).toContain('owner');
  const withMore = { ...withRole('cashier').sync.users[1], password: 'mine' };
  expect(await call('settings:set', { sync: { users: [OWNERS_ROW, withMore] } })).toContain('owner');
  const withOwners = (...users: object[]) => call('settings:set', { sync: { users: [...users, bilal] } });
  for (const owners of [[OWNERS_ROW, { ...OWNERS_ROW, id: 'boss' }], [{ ...OWNERS_ROW, name: 'Bilal the boss' }]])
    expect(await withOwners(...owners)).toContain('owner');
  const roles = BUILT_IN_ROLES.map((role) => ({ ...role, builtIn: false }));
  expect(await call('settings:set', { sync: { roles } })).toContain('owner');
  expect(await call('settings:set', { toggles: { txn_negative_stock: true } })).toContain('owner');
  const everyday = {
    tour: { seen: { home: true } },
    taxRates: settings.taxRates,
    txnEntry: { quantityFirst: true, shortCodes: false },
  };
  expect(await call('settings:set', everyday)).toBe('done');
  // The same group has passed just above. One more field in it is enough for a refusal, so the
  // check looks inside the groups.
  expect(await call('settings:set', { txnEntry: { quantityFirst: true, itemWiseTax: true } })).toContain('owner');
  // A list in the place of a group is refused, while an empty group passes, as it changes nothing.
  for (const group of ['vals', 'sync']) expect(await call('settings:set', { [group]: [] })).toContain('owner');
  expect(await call('settings:set', { vals: {} })).toBe('done');
  expect(await call('settings:set', { anyNumberOfThese: {} })).toContain('owner');
  expect(await call('settings:set', { appearance: { themeMode: 'dark' } })).toBe('done');
  expect(await call('settings:set', { appearance: { language: 'ar' } })).toContain('owner');
  // A group has a limit, and what nobody reads would take the owner's room.
  for (const group of ['appearance', 'sync', 'onboarding'])
    expect(await call('settings:set', { [group]: { unknown: 'x' } })).toContain('owner');
});

it('lets a role with only the settings move no money and enter no records', async () => {
  await signIn({ ...SALESMAN, tavo_permissions: makeGrid({ settings: { view: true, edit: true } }) });
  // The commands carry nothing but their kind, so the refusal can't depend on what they contain.
  const kinds = [
    'createItem',
    'createParty',
    'createExpense',
    'postCashTxn',
    'postBankTxn',
    'createCheque',
    'postLoanTxn',
  ];
  for (const kind of kinds)
    expect([kind, await call('erp:write', { kind })]).toEqual([
      kind,
      expect.stringContaining("Your role doesn't allow"),
    ]);
  expect(await sell()).toContain("Your role doesn't allow");
});

it('lets a role that may only look at the backups make one, but not put one in the place of the shop', async () => {
  await signIn({ ...SALESMAN, tavo_permissions: makeGrid({ sync: { view: true } }) });
  expect([await call('backup:list'), await call('backup:create')]).toEqual(['done', 'done']);
  for (const channel of ['backup:restore', 'backup:delete', 'backup:startAfresh', 'backup:setSettings'])
    expect([channel, await call(channel)]).toEqual([channel, expect.stringContaining('owner')]);
});

it("stores the shop's name and address for anybody as the account has them, and nobody's own", async () => {
  // The name has spaces around it, and 'Corner Shop' without them still counts as the same.
  const account = { name: ' Corner Shop ', address: 'Mall Road 5', phone: '', email: null };
  // His own phone is in the same answer as the shop's details. It must not pass for the shop's,
  // which is empty here.
  await signIn({ ...SALESMAN, phone: '0300 7654321' }, account);
  const store = (vals: object) => call('settings:set', { vals });
  expect(await store({ companyName: 'Corner Shop', companyAddress: 'Mall Road 5' })).toBe('done');
  for (const wrong of [{ companyName: 'Bilal & Sons' }, { companyPhone: '0300 7654321' }, { unsentDetails: [] }])
    expect([wrong, await store(wrong)]).toEqual([wrong, expect.stringContaining('owner')]);
  const manager = { ...SALESMAN, tavo_permissions: resolveRole('manager').permissions };
  await signIn(manager, account);
  expect(await store({ companyName: 'Corner Shop & Sons', unsentDetails: ['companyName'] })).toBe('done');
  // The account hasn't heard of it yet.
  const { vals } = settings;
  // The settings are one object for the whole module, and beforeEach doesn't reset them. Without
  // this, later tests would run with the unsent name.
  onTestFinished(() => void (settings.vals = vals));
  settings.vals = { ...vals, unsentDetails: ['companyName'] };
  await signIn(SALESMAN, account);
  // The name equals the account's, and passed above. While companyName is unsent, the account's
  // name is the older one and would undo the manager's change.
  expect(await store({ companyName: 'Corner Shop' })).toContain('owner');
});

it('names the last who signed in as the writer, also after a sign-out and a start without a network', async () => {
  expect(await signedIn.userId()).toBe(OWNER.id);
  await signIn(SALESMAN);
  // A sign-out clears isIn and the token but keeps the user in the record, from which the start
  // reads the id again.
  await signedIn.signOut();
  start();
  expect(await signedIn.userId()).toBe(SALESMAN.id);
  // With the record gone there is no user with an id, and userId() gives undefined rather than
  // NaN.
  values = new Map();
  start();
  expect(await signedIn.userId()).toBeUndefined();
});
