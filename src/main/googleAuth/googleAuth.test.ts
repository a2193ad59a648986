/*
 * Plays whole sign-ins against a mock OAuth server on this computer, with a function in place of
 * the browser. That function gets the authorize URL and either follows it, so that the server
 * redirects to the callback, or calls the `redirect_uri` itself with a query of its own. What
 * comes of it shows in the promise of `signInWithGoogle` and in the page that the callback
 * answers. The server, clock and log text are shared by the tests, and only `refocus` is cleared
 * between them.
 */
import { createHash } from 'node:crypto';
import { OAuth2Server } from 'oauth2-mock-server';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { openGoogleAuth } from './googleAuth';

let google: OAuth2Server;
let logged = '';
const clock = createTestClock(0);
const refocus = vi.fn();
/**
 * Counts by identity: the cancel test passes another `{}`, which must not end this caller's
 * sign-in.
 */
const caller = {};

beforeAll(async () => {
  google = new OAuth2Server();
  await google.issuer.keys.generate('RS256');
  // Port 0 takes any free port, so `issuer.url` is read only when a test calls `auth`.
  await google.start(0, '127.0.0.1');
});
afterAll(() => google.stop());
// `mockClear` returns the mock, and Vitest would call a returned function as cleanup; `void`
// prevents that.
beforeEach(() => void refocus.mockClear());

/** `browse` plays the user's browser. */
const auth = (browse: (url: string) => Promise<unknown>, tokenEndpoint = `${google.issuer.url}/token`) =>
  openGoogleAuth({
    clientId: 'till',
    clientSecret: 'quiet',
    openInBrowser: async (url) => void browse(url),
    clock,
    log: createLog([{ stream: { write: (line) => (logged += line) } }]),
    authEndpoint: `${google.issuer.url}/authorize`,
    tokenEndpoint,
  });
const redirectOf = (url: string): string => new URL(url).searchParams.get('redirect_uri') ?? '';
const read = async (address: string): Promise<string> => (await fetch(address)).text();
const isClosed = (address: string): Promise<boolean> =>
  fetch(address).then(
    () => false,
    () => true,
  );

test('brings back the token that Google gave for this very request', async () => {
  let redirect = '';
  let challenge: string | null = null;
  let verifier = '';
  let page: Promise<string> | undefined;
  // The token request carries the verifier. Its SHA-256 in base64url has to equal the challenge
  // that the authorize URL named before.
  google.service.once(
    'beforeResponse',
    (_answer: unknown, { body }: { body: { code_verifier?: string } }) => (verifier = body.code_verifier ?? ''),
  );
  const { idToken } = await auth(async (url) => {
    redirect = redirectOf(url);
    challenge = new URL(url).searchParams.get('code_challenge');
    // Another address of this very computer finds nobody.
    expect(await isClosed(redirect.replace('127.0.0.1', '127.0.0.2'))).toBe(true);
    // `new URL('//', base)` throws, so this path shows that an unparsable one gets a 404 too, and
    // that the sign-in still waits.
    for (const path of ['/favicon.ico', '//']) expect((await fetch(new URL(redirect).origin + path)).status).toBe(404);
    page = read(url);
  }).signInWithGoogle(caller, refocus);
  expect(idToken.split('.')).toHaveLength(3);
  expect(createHash('sha256').update(verifier).digest('base64url')).toBe(challenge);
  expect(await page).toContain('Signed in with Google');
  expect(await isClosed(redirect)).toBe(true);
  expect(logged).not.toContain(idToken);
});

test.each([
  ['?error=access_denied%3Cb%3E&state=', 'Google sign-in was cancelled (access_denied<b>).', 'access_denied&lt;b&gt;'],
  ['?state=', 'Google sign-in returned an invalid response.', 'Invalid response.'],
])('a callback with %s ends it and shows why', async (query, message, shown) => {
  let page: Promise<string> | undefined;
  await expect(
    auth(async (url) => {
      // Each query ends in `state=`, so the real state completes it and the callback counts as
      // this request's.
      page = read(redirectOf(url) + query + new URL(url).searchParams.get('state'));
    }).signInWithGoogle(caller, refocus),
  ).rejects.toThrow(message);
  expect(await page).toContain(shown);
});

test('waits on for Google when somebody else calls: a page of another site may guess the port', async () => {
  const { idToken } = await auth(async (url) => {
    // No state, a wrong one and no query at all: each gets the error page, yet the real callback
    // afterwards still succeeds.
    for (const query of ['?error=Call+TAVO', '?code=stolen&state=other', ''])
      expect(await read(redirectOf(url) + query)).toContain('Invalid response.');
    void read(url);
  }).signInWithGoogle(caller, refocus);
  expect(idToken.split('.')).toHaveLength(3);
});

test('a network that is lost after the callback ends it with a sentence', async () => {
  // The authorize step still reaches the mock server; only the exchange of the code fails.
  await expect(auth(fetch, 'http://127.0.0.1:9/token').signInWithGoogle(caller, refocus)).rejects.toThrow(
    'Google sign-in isn’t available right now.',
  );
  expect(refocus).toHaveBeenCalledOnce();
});

test('a cancel by its own page or too long a wait ends it, and nothing listens any more', async () => {
  let redirect = '';
  const cancelled = auth(async (url) => {
    redirect = redirectOf(url);
    cancelled.cancelSignInWithGoogle({});
    // Asks the bare origin, which is no callback. Any answer proves that the stranger's cancel
    // changed nothing.
    expect(await isClosed(new URL(redirect).origin)).toBe(false);
    cancelled.cancelSignInWithGoogle(caller);
  });
  await expect(cancelled.signInWithGoogle(caller, refocus)).rejects.toThrow('Google sign-in was cancelled.');
  expect(await isClosed(redirect)).toBe(true);
  const forgotten = auth(async (url) => {
    redirect = redirectOf(url);
    // Three minutes pass on the test clock, without a real wait.
    await clock.advance(180_000);
  });
  await expect(forgotten.signInWithGoogle(caller, refocus)).rejects.toThrow('timed out');
  expect(await isClosed(redirect)).toBe(true);
});
