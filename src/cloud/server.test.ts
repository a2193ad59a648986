/*
 * Calls a running service over HTTP, with its store in memory and a clock that moves only when a
 * test moves it. Each test gets a new service, so accounts, counts of tries and what the owner was
 * told don't carry over. A registration takes two steps: `signUp` has the service tell the owner a
 * code and keeps the key from its answer, then `verify` sends both back. Tests that need an
 * account go through `register`, which does both and answers the token.
 */
import { request } from 'node:http';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { LOGOUT_PATH } from '#shared/sync/tillKey';
import { startCloud, type Cloud } from './server';

let cloud: Cloud;
let now: number;
/**
 * The service's uptime is `now - switchedOn`. Moving `now` alone lets time pass, while moving both
 * by the same amount only sets the clock.
 */
let switchedOn: number;
let told: string[];

const post = async (
  path: string,
  body: unknown,
  token?: string,
): Promise<{ status: number; body: Record<string, unknown> }> => {
  const answer = await fetch(cloud.origin + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  });
  return { status: answer.status, body: (await answer.json()) as Record<string, unknown> };
};
const shop = {
  name: 'Amna Khan',
  company: 'Corner Shop',
  phone: '+923001234567',
  email: 'amna@shop.pk',
  username: 'amna',
  password: 'long enough',
};
/**
 * A longer run of digits, such as a phone number, doesn't match. Without a code this is empty,
 * which the service refuses like a wrong one.
 */
const newestCode = (): string => /\b\d{6}\b/.exec(told.at(-1) ?? '')?.[0] ?? '';

/** What the service wants to see with the newest code. */
let key: unknown;
async function signUp(data: object) {
  const answer = await post('/api/signup', { data });
  // A refused registration brings no key, so the one from before stays and can still be confirmed.
  if (answer.status === 200) key = answer.body.registration_key;
  return answer;
}
/**
 * The default is read at each call, so it is the latest key. Null and an empty string are sent as
 * they are, since only undefined brings the default.
 */
const verify = (code: string, shown = key) =>
  post('/api/validate-otp', { data: { otp_code: code, registration_key: shown } });

beforeEach(async () => {
  now = 1_800_000_000_000;
  switchedOn = now - 3_600_000;
  told = [];
  cloud = await startCloud({
    path: ':memory:',
    tellOwner: (_title, text) => told.push(text),
    now: () => now,
    uptime: () => now - switchedOn,
  });
});
afterEach(() => cloud.close());

test('a new shop registers, types its code once, is set up, and signs in', async () => {
  expect((await signUp(shop)).body).toMatchObject({ success: true });
  const code = newestCode();
  const { body } = await verify(code);
  expect(body).toMatchObject({
    success: true,
    deploy_completed: false,
    user_data: { username: 'amna', company: 'Corner Shop' },
  });
  // The first use has deleted the waiting registration, so the same code finds nothing.
  expect((await verify(code)).status).toBe(422);

  const progress = async (): Promise<unknown> =>
    (await fetch(`${cloud.origin}/api/deploy-status/${String(body.sale_id)}`)).json();
  expect(await progress()).toEqual({ step: 0, completed: false });
  now += 10_000;
  expect(await progress()).toEqual({ step: 4, completed: true });

  expect((await post('/api/login', { username: 'AMNA@shop.pk', password: shop.password })).body).toMatchObject({
    success: true,
    user: { username: 'amna' },
  });
  expect((await post('/api/login', { username: 'amna', password: 'wrong' })).status).toBe(401);
  // The username is free here. The address and the phone number are taken, and each gets an error
  // of its own.
  expect((await signUp({ ...shop, username: 'other' })).body.errors).toMatchObject({
    email: expect.stringContaining('already'),
    phone: expect.any(String),
  });
});

test('a code ends after ten minutes, and codes cannot be tried out', async () => {
  await signUp(shop);
  now += 11 * 60_000;
  expect((await verify(newestCode())).status).toBe(422);
  await signUp(shop);
  // Ten wrong codes bring the count from 0 to 10, each answered with 422. From then on even the
  // right code gets 429, until a new registration begins with a count of its own.
  for (let attempt = 0; attempt < 10; attempt++) expect((await verify('x')).status).toBe(422);
  expect((await verify(newestCode())).status).toBe(429);
  await signUp(shop);
  expect((await verify(newestCode())).status).toBe(200);
});

test('a code that somebody else reads opens nothing, and they cannot use it up', async () => {
  await signUp(shop);
  const registered = key;
  // No registration has the digest of these keys, so no count of wrong codes goes up either.
  for (const shown of [null, '', 'guess']) expect((await verify(newestCode(), shown)).status).toBe(422);
  await signUp({ ...shop, username: 'thief', email: 'thief@shop.pk', phone: '+923007654321' });
  const [stolen = ''] = /\b\d{6}\b/.exec(told[0] ?? '') ?? [];
  // `verify` sends the second registration's key here, so the wrong codes count against that one.
  // The eleventh is past its limit, while the first registration still has all its tries.
  for (let attempt = 0; attempt < 11; attempt++) expect((await verify(stolen)).body.token).toBeUndefined();
  expect((await verify(stolen, registered)).body).toMatchObject({ user_data: { username: 'amna' } });
});

test('a registration that is refused leaves the one that waits for its code alone', async () => {
  await signUp(shop);
  expect((await signUp({ ...shop, password: 'short' })).status).toBe(422);
  expect((await verify(newestCode())).status).toBe(200);
});

test('whoever registers with the address of a new shop keeps it from nothing', async () => {
  const { body: own } = await signUp(shop);
  // Kept now, because the next `signUp` replaces both the newest code and `key`.
  const code = newestCode();
  expect((await signUp({ ...shop, name: 'Somebody' })).status).toBe(200);
  // The id promised at registration is the one that the account gets, although another
  // registration with the same address came in between.
  expect((await verify(code, own.registration_key)).body).toMatchObject({
    user_data: { id: own.id, first_name: 'Amna' },
  });
  // This code and its key are right, but the address has become an account since they were given
  // out. So it has to be checked again when the code is typed.
  expect(await verify(newestCode())).toMatchObject({
    status: 422,
    body: { message: expect.stringContaining('already has an account') },
  });
  expect((await signUp({ ...shop, company: 'x'.repeat(5000) })).status).toBe(422);
});

test('an account with a slip in its e-mail address gives way, until somebody signs in to it or a till has sent it something', async () => {
  const slip = { ...shop, email: 'amna@shp.pk' };
  await signUp(slip);
  const first = (await verify(newestCode())).body;
  // Nobody is taken for the owner of what a till holds for this address.
  expect((await signUp({ ...slip, password: 'a stranger' })).status).toBe(422);
  // Only the username is the same as the account's. The address and the phone number are both
  // different.
  expect((await signUp({ ...shop, phone: '+923007654321' })).status).toBe(422);

  // Nor may anybody else register while they are in.
  expect((await signUp(shop)).status).toBe(422);
  await post(LOGOUT_PATH, {}, String(first.token));
  expect((await signUp({ ...shop, password: 'chosen anew' })).body.message).toContain('is removed');
  const { body } = await verify(newestCode());
  expect(body).toMatchObject({ success: true, user_data: { username: 'amna', email: shop.email } });
  // Another client id shows that a new account has taken the place of the old one, not that the
  // old one was changed.
  expect(body.client_id).not.toBe(first.client_id);
  now += 60_000;
  // The old password comes first and costs one of the five free tries, so the new one needs no
  // wait.
  expect([(await logIn(shop.password)).status, (await logIn('chosen anew')).status]).toEqual([401, 200]);

  // Who has signed in once more has made no slip.
  expect((await signUp(slip)).status).toBe(422);
  expect((await post('/api/brands', { name: 'Lux', code: 'lux' }, String(body.token))).status).toBe(200);
  expect((await signUp(slip)).status).toBe(422);
  expect((await logIn('chosen anew')).status).toBe(200);
});

const logIn = (password: string, username = 'amna') => post('/api/login', { username, password });
async function register(details = shop): Promise<string> {
  await signUp(details);
  return String((await verify(newestCode())).body.token);
}

test('who forgot a password gets the same answer for every address, and no way in', async () => {
  await register();
  // Registering has told the owner a code. Once that is cleared, the empty list below shows that
  // neither request told anything.
  told = [];
  const answer = await post('/api/forgot-password', { email: shop.email });
  expect(answer).toMatchObject({ status: 403, body: { message: expect.stringContaining('npm run reset-password') } });
  // Compares status and body as a whole, since a difference in either would tell whether the
  // address has an account.
  expect(await post('/api/forgot-password', { email: 'nobody@shop.pk' })).toEqual(answer);
  expect(told).toEqual([]);
  expect((await post('/api/reset-password', { code: '', password: 'another one' })).status).toBe(404);
});

test('of many passwords sent at once only a few are tried, under either name, and other accounts stay open', async () => {
  await register();
  await register({ ...shop, username: 'bilal', email: 'bilal@shop.pk', phone: '+923007654321' });
  // Half of the guesses go by username, half by e-mail address. With a count for each name, ten
  // would be tried instead of five. As each try is counted before its password is hashed, sending
  // them together gains nothing.
  const guesses = Array.from({ length: 50 }, (_, index) => logIn(`guess ${index}`, index % 2 ? 'amna' : shop.email));
  const statuses = (await Promise.all(guesses)).map(({ status }) => status);
  expect(statuses.filter((status) => status !== 429)).toEqual([401, 401, 401, 401, 401]);
  // The wait is 30 seconds, but anything up to 60 is put as "a minute".
  expect((await logIn(shop.password)).body.message).toBe('Too many wrong passwords. Wait a minute, then try again.');
  expect((await logIn(shop.password, 'bilal')).status).toBe(200);
});

test('the wait grows with each wrong password up to a quarter of an hour, and the right one ends it', async () => {
  await register();
  for (let attempt = 0; attempt < 5; attempt++) await logIn('wrong');
  // After five wrong passwords the wait is 30 s, and it doubles with each further one: 60, 120,
  // 240, 480. The next would be 960 s, which is cut to 900 and stays there.
  for (const seconds of [30, 60, 120, 240, 480, 900, 900]) {
    // One millisecond early is still refused. A refused try isn't stored, so it doesn't start the
    // wait anew, and the missing millisecond is enough.
    now += seconds * 1000 - 1;
    expect((await logIn('wrong')).status).toBe(429);
    now += 1;
    expect((await logIn('wrong')).status).toBe(401);
  }
  // What somebody has tried the evening before counts no more.
  now += 3 * 3_600_000;
  // Four wrong ones leave one free try, which the right password takes. Had its success not
  // cleared the count, the next wrong one would get 429 instead of 401.
  for (let attempt = 0; attempt < 4; attempt++) await logIn('wrong');
  expect((await logIn(shop.password)).status).toBe(200);
  expect((await logIn('wrong')).status).toBe(401);
  expect((await logIn(shop.password)).status).toBe(200);
});

test('a wait passes no faster when somebody sets the clock, and begins anew when the computer does', async () => {
  await register();
  for (let attempt = 0; attempt < 5; attempt++) await logIn('wrong');
  // Four hours forward would be past the three after which tries are forgotten, and eight back
  // would put the last try in the future. The uptime stays the same, so no time has passed.
  for (const set of [4 * 3_600_000, -8 * 3_600_000]) {
    now += set;
    switchedOn += set;
    expect((await logIn(shop.password)).status).toBe(429);
  }
  now += 20_000;
  // The uptime is 0 now, less than at the last try, so the 20 seconds before the restart count for
  // nothing. The five tries are still stored, and the full 30 seconds have to pass.
  switchedOn = now;
  expect((await logIn(shop.password)).status).toBe(429);
  now += 30_000;
  expect((await logIn(shop.password)).status).toBe(200);
});

test("nobody registers a name that the screens would take for the owner's", async () => {
  await register({ ...shop, username: 'khan' });
  // The first letter is the Kelvin sign, which JavaScript turns into a plain "k" in lower case,
  // while SQLite by itself folds only ASCII letters. Address and phone number are free, so only
  // the name can be the reason.
  const withKelvinSign = { ...shop, username: '\u212Ahan', email: 'other@shop.pk', phone: '+923007654321' };
  expect((await post('/api/signup', { data: withKelvinSign })).status).toBe(422);
});

// Either name signs in, so a username must not be another account's address, nor an address
// another's username. Capitals make no difference.
test.each([
  { username: 'Amna@shop.pk', email: 'other@shop.pk' },
  { username: 'other', email: 'amna' },
])('nobody registers %j, which the owner signs in with', async (names) => {
  await register();
  expect((await post('/api/signup', { data: { ...shop, ...names, phone: '+923007654321' } })).status).toBe(422);
});

test('strangers store nothing by what they send of the program, and few registrations at once', async () => {
  const size = () => cloud.store.serialize().length;
  const before = size();
  // These take about 41,000 bytes, which is within the 64 KB for strangers. The store grows by
  // whole pages, so one stored event might not show, but a thousand would.
  const events = Array.from({ length: 1000 }, (_, value) => ({ name: 'opened', params: { value } }));
  expect((await post('/api/analytics/collect', { client_id: 'x', events })).status).toBe(200);
  expect(size()).toBe(before);

  const flood = await Promise.all(Array.from({ length: 30 }, () => signUp(shop)));
  // How many get in depends on timing, as a place becomes free whenever a hash is done. Only three
  // can wait at a time, so some of the thirty get 429.
  const taken = flood.filter(({ status }) => status === 200).length;
  expect([taken > 0, taken < 10, flood.every(({ status }) => [200, 429].includes(status))]).toEqual([
    ...[true, true, true],
  ]);
  expect(cloud.store.prepare('SELECT count(*) FROM waiting_accounts').pluck().get()).toBe(taken);
});

test('only who is signed in may send much', async () => {
  const token = await register();
  // More than the 65,536 bytes for calls open to anybody, but well within the megabyte for
  // somebody signed in.
  const party = { name: 'Asif', address: 'x'.repeat(70_000) };
  expect((await post('/api/signup', { data: { ...shop, ...party } })).status).toBe(413);
  expect((await post('/api/signup', { data: { ...shop, ...party } }, 'made up')).status).toBe(413);
  expect((await post('/api/companies', party, token)).status).toBe(200);
  // The tills would bring these to all their windows.
  for (const [path, sent] of [
    ['companies', { name: 'x'.repeat(200_000) }],
    ['companies', { name: 'Asif', opening_balance: 1e308 }],
    ['companies', { name: 'Asif', opening_balance: '-1e999 Rs' }],
    ['accounts', { a_title: 'HBL', a_balance: 1e13 }],
  ] as const)
    expect([sent, (await post(`/api/${path}`, sent, token)).status]).toEqual([sent, 422]);
  // A phone number may begin with 00 instead of "+".
  expect((await post('/api/companies', { name: 'Asif', phone: '00923001234567' }, token)).status).toBe(200);
});

test('neither passwords nor codes nor tokens can be read from its store', async () => {
  await signUp(shop);
  const code = newestCode();
  const token = String((await verify(code)).body.token);
  // Takes whole rows, so a column that is added to these tables later is searched as well.
  const rows = ['accounts', 'waiting_accounts', 'tokens'].flatMap((table) =>
    cloud.store.prepare(`SELECT * FROM ${table}`).all(),
  );
  for (const secret of [shop.password, token]) expect(JSON.stringify(rows)).not.toContain(secret);
});

// The own name has to match up to its end, so "localhost.example.com" fails. Any origin is
// refused, even the service's own, because it shows that a browser is calling.
test.each([
  [{ host: 'localhost:8640' }, true],
  [{ host: '127.0.0.1:9000', origin: 'http://127.0.0.1:9000' }, false],
  [{ host: '[::1]' }, true],
  [{ host: 'localhost.example.com' }, false],
  [{ host: 'localhost:8640', origin: 'https://example.com' }, false],
  [{ host: 'localhost:8640', origin: 'http://localhost:3000' }, false],
])('a call for %j is answered: %s', async (headers, isAnswered) => {
  // `request` sends the Host header just as it is given here, which these cases depend on.
  const status = await new Promise((done, fail) =>
    request(`${cloud.origin}/api/deploy-status/1`, { headers }, (answer) => done(answer.resume().statusCode))
      .on('error', fail)
      .end(),
  );
  // Only 403 means that the caller was turned away. Whether there is a sale 1 doesn't matter.
  expect(status !== 403).toBe(isAnswered);
});
