/*
 * Checks Google sign-in against a local OAuth server that signs the tokens, first through
 * `readGoogleIdentity` alone and then through the service's own endpoints. The environment
 * variables point the code at that server's keys and issuer. They can be set after the import
 * because `readGoogleIdentity` reads them on each call.
 */
import { OAuth2Server } from 'oauth2-mock-server';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { readGoogleIdentity } from './googleIdentity';
import { startCloud } from './server';

let google: OAuth2Server;

beforeAll(async () => {
  google = new OAuth2Server();
  // Tokens can't be signed without a key.
  await google.issuer.keys.generate('RS256');
  // Port 0 takes any free port, so the issuer's URL is known only from here on.
  await google.start(0, '127.0.0.1');
  vi.stubEnv('GOOGLE_CERTS_URL', `${google.issuer.url}/jwks`);
  vi.stubEnv('GOOGLE_ISSUER', google.issuer.url);
});
afterAll(() => google.stop());

const amna = { aud: 'till', sub: '7', email: 'amna@shop.pk' };

// A text as the outcome is part of the expected refusal, an object the identity itself. The first
// row has no `email_verified` and passes, since only an explicit `false` is refused. The empty
// client id counts as not set up only while `GOOGLE_WEB_CLIENT_ID` is empty too.
test.each([
  ['till', amna, { id: '7', email: 'amna@shop.pk' }],
  ['till', { ...amna, aud: 'another program' }, 'could not be checked'],
  ['', amna, "isn't set up on this computer"],
  ['till', { ...amna, email_verified: false }, 'confirmed email address'],
])('for the client %j, %j means %j', async (clientId, claims, outcome) => {
  vi.stubEnv('GOOGLE_CLIENT_ID', clientId);
  const token = await google.issuer.buildToken({
    // The claims are written into the payload itself, over any that the server had filled in.
    scopesOrTransform: (_header, payload) => void Object.assign(payload, claims),
  });
  const identity = readGoogleIdentity(token);
  await (typeof outcome === 'string'
    ? expect(identity).rejects.toThrow(outcome)
    : expect(identity).resolves.toEqual(outcome));
});

test('somebody without an account registers with their token, and signs in with it from then on', async () => {
  vi.stubEnv('GOOGLE_CLIENT_ID', 'till');
  let code: string | undefined;
  const cloud = await startCloud({ path: ':memory:', tellOwner: (_title, text) => (code = /\d{6}/.exec(text)?.[0]) });
  onTestFinished(cloud.close);
  const post = (path: string, body: object) =>
    fetch(cloud.origin + path, { method: 'POST', body: JSON.stringify(body) });
  const token = await google.issuer.buildToken({
    scopesOrTransform: (_header, payload) => void Object.assign(payload, amna),
  });
  const shop = {
    name: 'Amna',
    company: 'Corner Shop',
    phone: '+923001234567',
    email: amna.email,
    username: 'amna',
    password: 'long enough',
  };

  const registered = await post('/api/signup', { data: { ...shop, google_hash: token } });
  const { registration_key } = (await registered.json()) as Record<string, unknown>;
  // Signing up alone doesn't let the token in: the account must first be confirmed with the typed
  // code.
  expect((await post('/api/google-login', { id_token: token })).status).toBe(404);
  await post('/api/validate-otp', { data: { otp_code: code, registration_key } });
  expect(await (await post('/api/google-login', { id_token: token })).json()).toMatchObject({
    user: { username: 'amna' },
    token: expect.any(String),
  });
});
