/*
 * Runs the account calls and the sign-in state against a test computer, which has a cloud,
 * protected secrets, page storage and a movable clock. Each test gets a new computer, and `open`
 * puts a page with a running sign-in on it; two pages on one computer act as two windows, or as a
 * restart. Toasts and the sync are replaced by recorders, so the tests read what was asked for.
 * The groups go from registering, through signing in and out, to a second user on a device that
 * holds another shop's data.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PUT_AWAY } from '#data/onboarding/onboarding';
import type { ToastMessage } from '#kit/toasts/notify';
import { openPage, startComputer, type Computer } from './testPage';

const toasts: ToastMessage[] = [];
// Vitest hoists this call above the constants. The factory may use `toasts` only inside `notify`,
// which runs later.
vi.mock('#kit/toasts/notify', () => ({
  notify: (message: ToastMessage) => toasts.push(message),
  overhearToasts: () => () => undefined,
}));

/**
 * Shared by the pages of a test. `running` counts the first-sync watchers that were started and
 * not yet stopped; `asked` lists the users for whom a sync was requested.
 */
const sync = vi.hoisted(() => ({
  running: 0,
  asked: [] as unknown[],
}));
vi.mock('../sync', () => ({
  // Each page has modules of its own.
  triggerSyncIfEligible: (session: { user: { username: string } }) => sync.asked.push(session.user.username),
  // The stop function takes back its own start, so `running` is 0 only when each start has been
  // stopped.
  startFirstSyncWhenOnline: () => {
    sync.running++;
    return () => sync.running--;
  },
}));

/**
 * The capital in `Amna` matters: the session keeps the name as it was registered, while the
 * owner's record has `amna`.
 */
const amna = {
  name: 'Amna Khan',
  company: 'Corner Shop',
  phone: '+923001234567',
  email: 'amna@shop.pk',
  username: 'Amna',
  password: 'long enough',
};
const bilal = {
  name: 'Bilal',
  company: 'Bilal & Sons',
  phone: '+923007654321',
  email: 'bilal@sons.pk',
  username: 'bilal',
  password: 'longer still',
};
const updates = { syncDesktopVersion: vi.fn(), clearDesktopUpdate: vi.fn() };

let computer: Computer;
beforeEach(async () => {
  toasts.length = 0;
  Object.assign(sync, { running: 0, asked: [] });
  // The spies in `updates` live as long as the test file. Without this, the single version report
  // expected at a sign-in would be added to those of earlier tests.
  vi.clearAllMocks();
  computer = await startComputer();
});
afterEach(() => computer.close());

/** The page with its sign-in running. */
async function open() {
  const page = await openPage(computer);
  const auth = page.createAuth(updates);
  const stop = auth.start();
  // `isIn` reads the state at each call, so it can be handed to `expect.poll`.
  return { ...page, auth, stop, isIn: () => auth.getState().isAuthenticated };
}

/** Whose data the page has told the host that the computer holds. */
const ownerHere = (): unknown =>
  (JSON.parse(computer.secrets.get('account.dataOwner') ?? '{}') as { username?: string }).username;

/** How many secrets the sign-in keeps. Whose data the computer holds outlasts it. */
const keptSecrets = (): number => [...computer.secrets.keys()].filter((name) => name !== 'account.dataOwner').length;

/** Makes an account without signing in on this computer. */
async function register(shop: typeof amna): Promise<void> {
  // Confirming the code writes a session and asks for a sync, so these traces are removed
  // afterwards. Emptying the secrets also drops any record of whose data the computer holds. The
  // account itself stays in the test cloud.
  const { calls, session } = await openPage(computer);
  const account = await calls.signup(shop);
  await calls.validateOtp({ otpCode: computer.code(), account });
  await session.logout();
  computer.secrets.clear();
  computer.log.length = 0;
  sync.asked.length = 0;
}

describe('a new shop', () => {
  it('registers, types its code, waits for its set-up and is still in after a restart', async () => {
    const { auth, isIn, calls, stop } = await open();
    const account = await calls.signup(amna);
    expect([account.session, keptSecrets()]).toEqual([undefined, 0]);
    const { saleId, deployCompleted } = await calls.validateOtp({ otpCode: computer.code(), account });
    auth.refreshSession();
    // The session exists by now, but the user isn't in: `isAuthenticated` stays false until the
    // session says that the set-up is complete.
    expect([deployCompleted, isIn()]).toEqual([false, false]);
    expect(await calls.checkDeployStatus(saleId ?? '')).toMatchObject({ completed: false });
    // The set-up goes by the computer's clock, so a minute is skipped instead of waited for.
    computer.moveClock(60_000);
    expect(await calls.checkDeployStatus(saleId ?? '')).toEqual({ step: 4, completed: true });
    calls.markDeployCompleted();
    auth.refreshSession();
    expect(isIn()).toBe(true);
    stop();

    // A second page on the same computer plays the restart. It has modules of its own, so it knows
    // only what the computer has kept.
    const next = await open();
    expect([next.isIn(), next.auth.getState().session?.user.username]).toEqual([true, 'Amna']);
  });

  it('says which details are taken, and that a code is wrong or too old', async () => {
    const { calls } = await open();
    await expect(calls.validateOtp({ otpCode: '000000' })).rejects.toMatchObject({
      message: 'Invalid or expired code.',
    });
    const account = await calls.signup(amna);
    // After eleven minutes even the right code is refused, in the same words as a wrong one.
    computer.moveClock(11 * 60_000);
    await expect(calls.validateOtp({ otpCode: computer.code(), account })).rejects.toMatchObject({
      message: 'Invalid or expired code.',
    });
    // The sign-up above, whose code ran out, doesn't block the same details. The e-mail counts as
    // taken only once this registration is confirmed.
    await register(amna);
    await expect(calls.signup({ ...bilal, email: amna.email })).rejects.toMatchObject({
      status: 422,
      payload: { errors: { email: expect.stringContaining('already has an account') as string } },
    });
  });

  // Both answers arrive with HTTP status 200. The first has an id, but `success: false` outweighs
  // it. The second has neither an id nor a success, so `signup` falls back on its own message.
  it.each([
    ['{"success":false,"id":7,"message":"Registrations are closed."}', 'Registrations are closed.'],
    ['{}', 'Registration failed. Please try again.'],
  ])('waits for no code after the answer %s', async (body, message) => {
    const { calls } = await open();
    computer.cloud.trouble('/api/signup', { kind: 'refuse', status: 200, body });
    await expect(calls.signup(amna)).rejects.toMatchObject({
      message,
      status: 200,
      payload: JSON.parse(body) as unknown,
    });
  });

  it("refuses another user's code, and keeps nothing of it", async () => {
    const { calls, session } = await open();
    const account = await calls.signup(amna);
    // From here `computer.code()` gives Bilal's code, which the service refuses together with
    // Amna's registration key.
    const other = await calls.signup(bilal);
    await expect(calls.validateOtp({ otpCode: computer.code(), account })).rejects.toThrow('Invalid or expired code.');
    // A service that finds the account by the code alone answers with the other one.
    const confused = { ...other, id: 'id' in account ? account.id : undefined };
    // `confused` has Bilal's key and Amna's id. The service accepts the code, and it is
    // `validateOtp` that compares the ids and throws, before a session is written.
    await expect(calls.validateOtp({ otpCode: computer.code(), account: confused })).rejects.toMatchObject({
      name: 'ApiError',
      message: expect.stringContaining('another account'),
    });
    expect([session.getSession(), keptSecrets()]).toEqual([null, 0]);
  });
});

describe('signing in', () => {
  // Runs after the `beforeEach` of the whole file, so the account is made on the new computer.
  beforeEach(() => register(amna));

  it('takes the business details over, starts the sync and reports the version until the sign-out', async () => {
    const { auth, data, isIn, session, settings } = await open();
    await auth.login({ name: 'amna@shop.pk', password: amna.password });
    expect(isIn()).toBe(true);
    expect(settings.getSettings().vals).toMatchObject({
      companyName: 'Corner Shop',
      companyPhone: amna.phone,
      companyEmail: amna.email,
    });
    // One sign-in gives one request for a sync, one running watcher and one report of the version.
    expect([sync.asked, sync.running, updates.syncDesktopVersion.mock.calls.length]).toEqual([['Amna'], 1, 1]);
    expect(ownerHere()).toBe('amna');
    await data.createBrandAction('Lux');
    // The host writes the user's id beside the action, which shows that it knows who is signed in.
    expect(computer.log).toEqual([`createBrand by ${session.getSession()?.user.id}`]);
    await auth.logout();
    // The watcher is stopped and the host has forgotten its sync session. `keptSecrets` leaves out
    // the owner's record, which stays.
    expect([isIn(), sync.running, keptSecrets(), computer.log.at(-1)]).toEqual([false, 0, 0, 'forget sync session']);
  });

  // Each row causes its trouble before the same sign-in with a wrong password, so the first row
  // has nothing to do. The status tells where it failed: 401 comes from the service, 0 means that
  // no usable reply came, and 200 is an answer that `login` itself turns down.
  it.each<[string, (computer: Computer) => unknown, { status?: number; message: string }]>([
    [
      'a wrong password',
      () => undefined,
      { status: 401, message: 'Login failed. Please check your username and password.' },
    ],
    [
      'no network',
      ({ cloud }) => cloud.close(),
      { status: 0, message: expect.stringContaining("can't be reached. Check that “npm run cloud” runs") as string },
    ],
    [
      'a broken answer',
      ({ cloud }) => cloud.trouble('/api/login', { kind: 'break' }),
      { status: 0, message: expect.stringContaining("can't be reached") as string },
    ],
    [
      'nonsense',
      ({ cloud }) =>
        cloud.trouble('/api/login', { kind: 'refuse', status: 200, body: '{"success":true,"user":"amna"}' }),
      { message: expect.stringContaining("can't be understood") as string },
    ],
    [
      'a refusal',
      ({ cloud }) =>
        cloud.trouble('/api/login', {
          kind: 'refuse',
          status: 200,
          body: '{"success":false,"user":null,"message":"Your plan has ended."}',
        }),
      { status: 200, message: 'Your plan has ended.' },
    ],
    [
      'a success without a user',
      ({ cloud }) => cloud.trouble('/api/login', { kind: 'refuse', status: 200, body: '{"success":true}' }),
      { status: 200, message: 'Login failed. Please check your username and password.' },
    ],
  ])('fails with a sentence: %s', async (_, trouble, failure) => {
    const { auth, isIn } = await open();
    await trouble(computer);
    await expect(auth.login({ name: 'Amna', password: 'wrong one' })).rejects.toMatchObject(failure);
    expect([isIn(), keptSecrets()]).toEqual([false, 0]);
  });

  it('tells the service who signs in, and from which computer', async () => {
    const { calls } = await open();
    const device = { system_id: 'till-1', mac_address: '02:00:00:00:00:01' };
    // The registration in `beforeEach` has sent requests too. They are dropped, so that the list
    // below starts with this test's own.
    computer.sent.length = 0;
    await calls.login({ name: 'Amna', password: amna.password });
    // Only the request counts here, so a refusal is ignored.
    await calls.googleLogin({ idToken: 'g' }).catch(() => undefined);
    await calls.signup({ ...bilal, googleIdToken: 'g' }).catch(() => undefined);
    await calls.signup(bilal);
    await calls.validateOtp({ otpCode: '123' }).catch(() => undefined);
    // `google_hash` is sent only by the sign-up that had a Google token. The one-time code goes
    // without the computer's details, and without `registration_key`, as no account was named.
    expect(computer.sent).toEqual([
      { path: '/service/cloud/api/login', body: { username: 'Amna', password: amna.password, ...device } },
      { path: '/service/cloud/api/google-login', body: { id_token: 'g', ...device } },
      { path: '/service/cloud/api/signup', body: { data: { ...bilal, ...device, google_hash: 'g' } } },
      { path: '/service/cloud/api/signup', body: { data: { ...bilal, ...device } } },
      { path: '/service/cloud/api/validate-otp', body: { data: { otp_code: '123' } } },
    ]);
  });

  it('lets the owner in whatever somebody has left at the sign-in screen', async () => {
    // The stored profile has a number where an e-mail belongs. It must not stop the sign-in.
    computer.secrets.set('account.pendingProfile', '{"email":5}');
    const { auth, isIn } = await open();
    await auth.login({ name: amna.email, password: amna.password });
    expect(isIn()).toBe(true);
  });

  it('never fails because the computer does not know itself', async () => {
    const { auth, isIn } = await open();
    // `desktopIdentity` catches this, warns once and returns an empty object, so the request goes
    // out without the two device fields.
    computer.api.device.describe = () => Promise.reject(new Error('no'));
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    await auth.login({ name: 'Amna', password: amna.password });
    expect([isIn(), warn.mock.calls]).toEqual([true, [['login: could not read system_id/mac_address']]]);
    warn.mockRestore();
  });

  it('leaves no password, token or code outside the protected storage', async () => {
    const { auth, session } = await open();
    await auth.login({ name: 'Amna', password: amna.password });
    const token = session.getSession()?.token ?? '';
    // Gathers the places outside the secrets where something could be left: page storage, settings
    // and toasts.
    const elsewhere = JSON.stringify([[...computer.pageStorage], computer.settings(), toasts]);
    // Every string contains the empty one, so with an empty token the next check would pass
    // without proving anything.
    expect(token).not.toBe('');
    expect([...computer.secrets.values()].join()).toContain(token);
    for (const secret of [token, amna.password, computer.code()]) expect(elsewhere).not.toContain(secret);
    // The token may be kept among the secrets, but the password not even there.
    expect([...computer.secrets.values()].join()).not.toContain(amna.password);
  });

  it('ends when the service no longer knows the token, and says so once', async () => {
    const { auth, client, isIn, session } = await open();
    const ticket = { name: 'tickets.create', path: '/api/tickets', requiresApiKey: true };
    const json = { subject: 'Printer', message: 'It is silent.' };
    await auth.login({ name: 'Amna', password: amna.password });
    // The token works first, so the 401 below comes from its deletion and not from a faulty
    // request.
    await client.request(ticket, { json });
    computer.cloud.store.exec('DELETE FROM tokens');
    await expect(client.request(ticket, { json })).rejects.toMatchObject({ status: 401 });
    // The sign-out isn't part of the failed request and may come a moment after it, hence the
    // poll.
    await expect.poll(isIn).toBe(false);
    expect([isIn(), session.peekSignedOutNotice(), keptSecrets()]).toEqual([
      false,
      'Your sign-in has ended. Please sign in again.',
      0,
    ]);
    // Looking at the notice doesn't use it up. It goes only when it is cleared.
    session.clearSignedOutNotice();
    expect(session.peekSignedOutNotice()).toBeUndefined();
  });

  it('ends only after the sale that is open when the service refuses its token', async () => {
    const { auth, client, isIn } = await open();
    // Must come after `open`: each page has modules of its own, and the flag has to be set in
    // those of this page.
    const { setActiveSaleInProgress } = await import('../updates/activeSale');
    await auth.login({ name: 'Amna', password: amna.password });
    computer.cloud.store.exec('DELETE FROM tokens');
    setActiveSaleInProgress(true);
    const tickets = client.request({ name: 'tickets.list', path: '/api/tickets', requiresApiKey: true });
    await expect(tickets).rejects.toMatchObject({ status: 401 });
    // The request has already failed with 401, yet the user stays in while the sale is open.
    expect(isIn()).toBe(true);
    setActiveSaleInProgress(false);
    await expect.poll(isIn).toBe(false);
  });

  // Both pages share one computer, as two windows do. The news reaches the other one with a delay,
  // so its state is polled.
  it('reaches the other windows, and so does the sign-out', async () => {
    const till = await open();
    const main = await open();
    await main.auth.login({ name: 'Amna', password: amna.password });
    await expect.poll(till.isIn).toBe(true);
    await main.auth.logout();
    await expect.poll(till.isIn).toBe(false);
    expect([till.isIn(), till.session.peekSignedOutNotice()]).toEqual([false, 'You signed out in another window.']);
  });

  it('stays while another window has a bill open, and says so', async () => {
    const { auth, isIn } = await open();
    await auth.login({ name: 'Amna', password: amna.password });
    const { clearSession } = computer.api.sync;
    // Plays the host's refusal. `logout` doesn't reject because of it: the user stays in, nothing
    // is logged as forgotten, and the host's own sentence becomes the toast.
    computer.api.sync.clearSession = () => Promise.reject(new Error('A sale is still open in another window.'));
    await auth.logout();
    expect([isIn(), computer.log, toasts.at(-1)]).toMatchObject([
      ...[true, []],
      { title: "You're still signed in", body: 'A sale is still open in another window.' },
    ]);
    // A refused sign-out must not get in the way of the next one.
    computer.api.sync.clearSession = clearSession;
    await auth.logout();
    expect(isIn()).toBe(false);
  });

  it('marks the session of somebody who does not want to be remembered, for the host to end it', async () => {
    const { auth, session } = await open();
    await auth.login({ name: 'Amna', password: amna.password, isRemembered: false });
    // With `isRemembered: false` the session is stored like any other, only with this flag in it.
    expect(session.getSession()).toMatchObject({ isForOneRun: true });
    expect(computer.secrets.get('account.session')).toContain('"isForOneRun":true');
  });
});

describe('another user on a device with data', () => {
  beforeEach(async () => {
    // Both accounts come first because `register` empties the secrets. The record that makes Amna
    // the owner has to come from the sign-in after them.
    await register(amna);
    await register(bilal);
    const { auth, settings, stop } = await open();
    await auth.login({ name: 'Amna', password: amna.password });
    // Marks Amna's settings, so that the tests can tell whether they were kept, removed or set
    // anew.
    settings.setSettings({ onboarding: { landingKey: 'profile-manager' }, vals: { companyAddress: 'Main Bazaar' } });
    await auth.logout();
    stop();
    computer.log.length = 0;
    sync.asked.length = 0;
  });

  // The `login` succeeds here although Bilal isn't let in: the question about the device shows
  // only in the sign-in state.
  const arrive = async () => {
    const page = await open();
    await page.auth.login({ name: 'bilal', password: bilal.password });
    return page;
  };

  it('stays outside, with everything as it was, until asked and answered', async () => {
    const { auth, isIn, settings } = await arrive();
    expect(auth.getState()).toMatchObject({ isAuthenticated: false, previousOwner: 'amna' });
    // `complete` stops early on another shop's device, so the company name is still Amna's and no
    // sync was asked for.
    expect([
      computer.books.parties,
      computer.log,
      sync.asked,
      sync.running,
      settings.getSettings().vals.companyName,
    ]).toEqual([['Asif'], [], [], 0, 'Corner Shop']);
    // Declining drops Bilal's session and leaves Amna as the owner, with her books untouched.
    await auth.leaveDevice();
    expect([isIn(), auth.getState().session, ownerHere()]).toEqual([false, null, 'amna']);
    expect(computer.books.parties).toEqual(['Asif']);
  });

  it('is signed out when the program closes before the answer', async () => {
    await arrive();
    // A session whose question is unanswered isn't picked up by a later page, which finds nobody
    // signed in rather than the open question.
    expect((await open()).auth.getState()).toMatchObject({
      session: null,
      isAuthenticated: false,
      previousOwner: null,
    });
  });

  it('stays outside in another browser too, which knows nothing yet', async () => {
    // With the page's storage gone, the owner has to be known from what the computer keeps.
    computer.pageStorage.clear();
    const { auth } = await arrive();
    expect(auth.getState()).toMatchObject({ isAuthenticated: false, previousOwner: 'amna' });
  });

  it('comes in once the data of the other shop is put away', async () => {
    const { auth, isIn, settings } = await arrive();
    await auth.takeOverDevice();
    // This is the whole log: Amna's books were put away once, and nothing else was done to them.
    expect(computer.log).toEqual(['put away Asif']);
    expect([isIn(), sync.running, ownerHere()]).toEqual([true, 1, 'bilal']);
    expect(settings.getSettings()).toMatchObject({
      vals: { companyName: 'Bilal & Sons' },
      onboarding: { landingKey: 'profile-manager' },
    });
    // The address was only in Amna's settings, so it would show here if they had stayed for Bilal.
    expect(settings.getSettings().vals.companyAddress ?? '').toBe('');
    // Once the question is answered, the sign-in also outlasts a new start.
    expect((await open()).isIn()).toBe(true);
  });

  it('stays outside when that fails, and comes in at the second try as at the first', async () => {
    const { takeOver } = computer.api.account;
    // Only the first call fails. Later ones go through to the real `takeOver`.
    computer.api.account.takeOver = vi.fn(takeOver).mockRejectedValueOnce(new Error('The disk is full.'));
    const { auth, isIn, settings } = await arrive();
    await expect(auth.takeOverDevice()).rejects.toThrow('The disk is full.');
    // After the failure nothing is half done: the books, the owner and the stored settings are
    // still Amna's, and no sync runs.
    expect([isIn(), computer.books.parties, sync.running, ownerHere()]).toEqual([false, ['Asif'], 0, 'amna']);
    expect(computer.settings().vals).toMatchObject({ companyName: 'Corner Shop' });
    await auth.takeOverDevice();
    expect([isIn(), settings.getSettings().onboarding.landingKey]).toEqual([true, 'profile-manager']);
  });

  it('leaves the business details alone when it registers and thinks better of it', async () => {
    const { auth, calls, businessDetails, settings } = await open();
    const chand = {
      ...bilal,
      company: 'Chand Store',
      email: 'chand@store.pk',
      username: 'chand',
      phone: '+923000000000',
    };
    const account = await calls.signup(chand);
    // The registration's details are offered while the device holds Amna's data, and they must not
    // replace hers.
    businessDetails.applyRegistration(chand);
    await calls.validateOtp({ otpCode: computer.code(), account });
    calls.markDeployCompleted();
    auth.refreshSession();
    expect(auth.getState().previousOwner).toBe('amna');
    await auth.leaveDevice();
    // Confirming the code has set this key, even on another shop's device. Leaving must reset it.
    expect(settings.getSettings().onboarding.landingKey).toBeNull();
    // Empties one field for the sign-in to fill. If Chand's number had been kept somewhere, it
    // could turn up here instead of Amna's.
    settings.setSettings({ vals: { companyPhone: '' } });
    await auth.login({ name: 'Amna', password: amna.password });
    expect(settings.getSettings().vals).toMatchObject({
      companyName: 'Corner Shop',
      companyPhone: amna.phone,
      companyAddress: 'Main Bazaar',
    });
  });

  it('is at home there as one of the staff, and so is the owner after them', async () => {
    const { auth, isIn, session } = await open();
    const owner = computer.cloud.store
      .prepare<[], { id: number; books_id: string }>(
        "SELECT id, books_id FROM accounts JOIN shops ON account_id = id WHERE username = 'Amna'",
      )
      .get();
    // Written directly, without `login`, so `refreshSession` has to follow. The cashier's own id
    // and name aren't the owner's; only `tavo_owner_id` and `cloudBooks` lead to Amna's shop.
    session.writeSession({
      user: { id: 99, username: 'ali', tavo_owner_id: String(owner?.id), tavo_role: 'cashier' },
      token: 't',
      clientId: 1,
      cloudBooks: owner?.books_id,
    });
    auth.refreshSession();
    expect([isIn(), ownerHere()]).toEqual([true, 'amna']);
    await auth.logout();
    await auth.login({ name: 'Amna', password: amna.password });
    // Neither the cashier nor the owner after him has caused any data to be wiped.
    expect([isIn(), computer.log.filter((line) => line.startsWith('wipe'))]).toEqual([true, []]);
  });

  it('is at home there as one of the staff at another service, where the shop has another number', async () => {
    const { auth, session } = await open();
    const { token } = await auth.login({ name: 'Amna', password: amna.password });
    const ali = { client_uid: 'a-1', name: 'Ali', username: 'ali', password: 'password1', role: 'cashier' };
    // Amna's token makes the staff account in the cloud, so that Ali can sign in with a password
    // of his own.
    await fetch(`${computer.cloud.origin}/api/sync/users-bulk`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify({ users: [ali] }),
    });
    await session.logout();
    // The account number and the books are those of another service. Only the user name and the
    // e-mail still point to Amna's shop, and that must be enough.
    const first = { username: 'amna', account: '77', email: amna.email, cloudBooks: 'of the first service' };
    computer.secrets.set('account.dataOwner', JSON.stringify(first));
    // Opened after the record was changed, so the page starts with the new one.
    const till = await open();
    await till.auth.login({ name: 'ali', password: ali.password });
    expect(till.auth.getState()).toMatchObject({ isAuthenticated: true, previousOwner: null });
  });

  it('is not another one for writing the name otherwise', async () => {
    // Capitals and outer spaces don't count: ` BILAL ` and `bilal` are the same owner, so there is
    // no question and nothing is put away.
    computer.secrets.set('account.dataOwner', '{"username":" BILAL "}');
    expect((await arrive()).isIn()).toBe(true);
    expect(computer.log).toEqual([]);
  });
});

it('leaves nothing of a page for the next person at a sign-out but the settings, their owner and what was put away', async () => {
  await register(amna);
  const { auth, isIn, settings } = await open();
  await auth.login({ name: 'Amna', password: amna.password });
  settings.setSettings({ vals: { companyAddress: 'Main Bazaar' } });
  computer.pageStorage.set('draft', 'of Amna');
  for (const name of Object.values(PUT_AWAY)) computer.pageStorage.set(name, '1');
  // Two sign-outs at once do the work once, as the single line in the log shows.
  await Promise.all([auth.logout(), auth.logout()]);
  expect([isIn(), computer.log, ownerHere()]).toEqual([false, ['forget sync session'], 'amna']);
  // The draft is gone, and just the entries named in `PUT_AWAY` are left in the page's storage.
  expect([...computer.pageStorage.keys()].sort()).toEqual(Object.values(PUT_AWAY).sort());
  expect(computer.settings().vals).toMatchObject({ companyAddress: 'Main Bazaar' });
});
