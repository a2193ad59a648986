/*
 * Signs a user in with Google through their own browser, using an authorization code with PKCE.
 * Each attempt opens a short-lived local HTTP server, sends the browser to Google with that
 * server's address, and waits for the callback that brings a code. The code is then traded,
 * together with the verifier kept in this process, for an ID token. A wait ends once, by callback,
 * refusal, timeout, cancel or a failed start of the server. Pages reach this over the bridge, and
 * the calling object is the key under which a wait can be cancelled.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createServer, type ServerResponse } from 'node:http';
import type { BridgeServer, Caller } from '#bridge/server';
import { serveOnly } from '#cloud/patientCallers';
import { isSameUser } from '#platform/connectionTable';
import { listenHere } from '#platform/listenHere';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import { errorHtml, successHtml } from './answerPages';

const GOOGLE_AUTH_ENDPOINT = 'https://accounts.google.com/o/oauth2/v2/auth';
const GOOGLE_TOKEN_ENDPOINT = 'https://oauth2.googleapis.com/token';
/**
 * Three minutes for the user to choose an account and agree; the exchange afterwards has a limit
 * of its own.
 */
const CALLBACK_TIMEOUT_MS = 180_000;
const EXCHANGE_TIMEOUT_MS = 30_000;
const REDIRECT_PATH = '/oauth2callback';

interface GoogleAuthOptions {
  clientId: string;
  clientSecret: string;
  openInBrowser(url: string): Promise<void>;
  clock: Clock;
  log: Log;
  authEndpoint?: string;
  tokenEndpoint?: string;
}

interface Callback {
  code: string;
  redirectUri: string;
}

/** Asks Google, in the user's own browser, who the user is. */
export function openGoogleAuth({
  clientId,
  clientSecret,
  openInBrowser,
  clock,
  log,
  authEndpoint = GOOGLE_AUTH_ENDPOINT,
  tokenEndpoint = GOOGLE_TOKEN_ENDPOINT,
}: GoogleAuthOptions) {
  /** A page ends only what it has asked for itself. */
  const cancels = new WeakMap<object, () => void>();

  // Only the challenge, a hash, travels through the browser. The verifier behind it is first sent
  // in `exchange`, so a code seen on the way is not enough to get a token.
  const signInAddress = (redirectUri: string, challenge: string, state: string): string => {
    const address = new URL(authEndpoint);
    const query = new URLSearchParams({
      client_id: clientId,
      redirect_uri: redirectUri,
      response_type: 'code',
      scope: 'openid email profile',
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state,
      access_type: 'online',
      prompt: 'select_account',
    });
    // Replaces any query that the endpoint had, and encodes the values, such as the slashes in the
    // redirect address.
    address.search = String(query);
    return address.href;
  };

  // Settles with the code and the exact redirect address it was sent to, as the exchange has to
  // repeat that address.
  const waitForCallback = (
    page: object,
    challenge: string,
    state: string,
    say: (words: string) => void,
  ): Promise<Callback> =>
    new Promise((resolve, reject) => {
      const server = createServer();
      // What Google says stands on the sign-in screen. Other users of the computer could write there.
      serveOnly(server, isSameUser);
      let ended = false;
      // Every outcome goes through here, and the first one wins: a callback after a cancel changes
      // nothing. The timer and the server are released before the promise settles.
      const end = (settle: () => void): void => {
        if (ended) return;
        ended = true;
        cancelTimeout();
        server.close();
        settle();
      };
      const fail = (message: string): void => end(() => reject(new Error(message)));
      const cancelTimeout = clock.after(CALLBACK_TIMEOUT_MS, () => {
        log.warn('[googleAuth] no callback arrived in time');
        fail('Google sign-in timed out. Please try again.');
      });
      // Once the wait has ended, calling this does nothing, because `end` ignores it.
      cancels.set(page, () => fail('Google sign-in was cancelled.'));

      let redirectUri = '';
      server.on('request', (request, response) => {
        const asked = request.url ?? '/';
        // A request target can be malformed: "//" has no host and would make `new URL` throw
        // inside the event handler. It gets a 404 instead, like a browser's request for an icon.
        const url = URL.canParse(asked, redirectUri) ? new URL(asked, redirectUri) : undefined;
        if (url?.pathname !== REDIRECT_PATH) return void response.writeHead(404).end();
        say('callback arrived');
        const refused = url.searchParams.get('error');
        const code = url.searchParams.get('code');
        // Checked before the refusal and the code, so that a request with a foreign state can't
        // end the wait, whatever else it carries.
        const isOurs = url.searchParams.get('state') === state;
        if (!isOurs) {
          // Any other program may have called. Google's answer is yet to come.
          log.warn('[googleAuth] a callback with another state was left alone');
          answer(response, errorHtml('Invalid response.'));
        } else if (refused !== null) {
          log.warn('[googleAuth] Google answered with a refusal');
          answer(response, errorHtml(refused));
          // With `error=access_denied` the message reads "Google sign-in was cancelled
          // (access_denied)."
          fail(`Google sign-in was cancelled (${refused}).`);
        } else if (!code) {
          log.warn('[googleAuth] invalid callback: no code');
          answer(response, errorHtml('Invalid response.'));
          fail('Google sign-in returned an invalid response.');
        } else {
          answer(response, successHtml());
          end(() => resolve({ code, redirectUri }));
        }
      });
      // Google leads back to no other address. Whoever takes the call there can't use the code in it.
      const listening = listenHere(server, '127.0.0.1').then((place) => {
        say(`listening at ${place}`);
        // Has to be set before the browser opens, since the request handler resolves against it
        // and hands it on with the code.
        redirectUri = `http://${place}${REDIRECT_PATH}`;
        // A browser that doesn't open is only logged. The wait goes on until a callback, a cancel
        // or the timeout.
        openInBrowser(signInAddress(redirectUri, challenge, state)).then(
          () => say('browser opened'),
          (error: unknown) => log.warn({ err: error }, '[googleAuth] the browser did not open'),
        );
      });
      // Also catches an error thrown while the address is built, so the timer doesn't stay behind.
      listening.catch((error: unknown) => end(() => reject(error)));
    });

  // Network failures and the timeout become `undefined` here, as does a body that isn't JSON, so
  // that all failures meet in the one `throw` below.
  const exchange = async ({ code, redirectUri }: Callback, verifier: string): Promise<string> => {
    const response = await fetch(tokenEndpoint, {
      method: 'POST',
      body: new URLSearchParams({
        client_id: clientId,
        code,
        code_verifier: verifier,
        grant_type: 'authorization_code',
        redirect_uri: redirectUri,
        client_secret: clientSecret,
      }),
      signal: AbortSignal.timeout(EXCHANGE_TIMEOUT_MS),
    }).catch(() => undefined);
    const answered = (await response?.json().catch(() => undefined)) as
      { id_token?: string; error_description?: string } | null | undefined;
    // Both are needed: a 200 without an `id_token` counts as a failure too.
    if (response?.ok && answered?.id_token) return answered.id_token;
    // Logs the status alone, as the body may hold tokens.
    log.warn(`[googleAuth] token exchange failed: ${response ? `HTTP ${response.status}` : 'no answer'}`);
    throw new Error(
      answered?.error_description ??
        'Google sign-in isn’t available right now. Please sign up with the form below instead.',
    );
  };

  return {
    /** `refocus` brings the window that asked back to the front, as soon as the user is done in their browser. */
    async signInWithGoogle(page: object, refocus: () => void): Promise<{ idToken: string }> {
      // Checked first, so that without a client no server is opened and no browser window appears.
      if (!clientId || !clientSecret)
        throw new Error("Google sign-in isn't set up on this computer. Sign in with your password instead.");
      const started = clock.now();
      const say = (words: string): void => log.info(`[googleAuth] ${words} (${clock.now() - started} ms)`);
      say('signIn() called');
      say('client id and secret are present');
      const { verifier, challenge } = createPkcePair();
      // `refocus` runs however the wait ends, and before the exchange, which may take another 30
      // seconds.
      const callback = await waitForCallback(page, challenge, randomBytes(16).toString('base64url'), say).finally(
        refocus,
      );
      say('exchanging the code');
      const idToken = await exchange(callback, verifier);
      say('signed in');
      return { idToken };
    },
    cancelSignInWithGoogle: (page: object): void => cancels.get(page)?.(),
  };
}

function createPkcePair(): { verifier: string; challenge: string } {
  // 32 random bytes give 43 base64url characters, the shortest length that PKCE allows.
  const verifier = randomBytes(32).toString('base64url');
  // The hash is taken over the verifier's text, not its raw bytes, because Google gets that text
  // and hashes it the same way.
  return { verifier, challenge: createHash('sha256').update(verifier).digest('base64url') };
}

export function registerGoogleAuthIpc(
  bridge: BridgeServer,
  auth: ReturnType<typeof openGoogleAuth>,
  refocus: (caller: Caller) => void,
): void {
  bridge.register('googleAuth', {
    signIn: (caller) => auth.signInWithGoogle(caller, () => refocus(caller)),
    cancel: auth.cancelSignInWithGoogle,
  });
}

/**
 * Error pages go out with 200 as well. `connection: close` keeps a browser from holding the closed
 * server open with an idle connection.
 */
function answer(response: ServerResponse, html: string): void {
  const headers = { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store', connection: 'close' };
  response.writeHead(200, headers).end(html);
}
