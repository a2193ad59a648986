/*
 * Drives the sign-in pages in a browser against a cloud service kept in memory, through
 * registration, signing in, a lost password and Google. The page server and the proxy live for the
 * whole run, while a test gets its own cloud and its own page. Calls of the page to /service go
 * through the proxy to whichever cloud is current. What the service tells its owner collects in a
 * list, and the tests read the verification code from its last entry. Troubles set on the cloud
 * replace its answers on one path, to show what the user reads then.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { UnsecuredJWT } from 'jose';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { startCloud, type Cloud, type Trouble } from '#cloud/server';
import { passThrough } from '#main/webServer/passThrough';
import { servePage, type ServedPage } from '../browser';
import { noteShownTexts } from '../shownTexts';

let served: ServedPage;
let proxy: Server;
let cloud: Cloud;
let page: Page;
let told: string[];

const PATIENCE_MS = 30_000;
/**
 * Reads the last text told, so call it after the service has answered the registration. The word
 * boundaries demand exactly six digits in a row: 123456 matches, but no part of a phone number
 * such as 923001234567 does. Without a match it gives an empty string.
 */
const code = (): string => /\b\d{6}\b/.exec(told.at(-1) ?? '')?.[0] ?? '';
const button = (name: string) => page.getByRole('button', { name, exact: true });
const box = (label: string) => page.getByRole('textbox', { name: label });
const heading = (name: string) => page.getByRole('heading', { name });
/**
 * Waits for the focus instead of looking once, as the page may move it shortly after drawing the
 * box.
 */
const focusOn = (placeholder: string) => page.locator(`[placeholder="${placeholder}"]:focus`).waitFor();
const open = (address = '') => page.goto(served.url + address);

beforeAll(async () => {
  // Reads `cloud` at each request. A fixed origin would go stale, since every test starts another
  // cloud.
  proxy = createServer((request, response) => void passThrough(cloud.origin, request, response));
  // Port 0 lets the system pick a free port. It is known only once the server listens, so the page
  // server has to start after this.
  await new Promise<void>((done) => proxy.listen(0, '127.0.0.1', done));
  served = await servePage('tests/pages/signIn.tsx', {
    proxy: { '/service': `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` },
  });
});
afterAll(async () => {
  await served?.close();
  // Ends connections that the browser or page server kept open, as close() alone would let them
  // linger. The question marks cover a beforeAll that failed half-way.
  proxy?.closeAllConnections();
  proxy?.close();
});
beforeEach(async () => {
  told = [];
  cloud = await startCloud({ path: ':memory:', tellOwner: (_title, text) => told.push(text) });
  page = await served.browser.newPage({ viewport: { width: 1280, height: 800 } });
  page.setDefaultTimeout(PATIENCE_MS);
  // Vitest runs the returned function after the test. The page closes first, so that it can't ask
  // a cloud that is already gone.
  return async () => {
    await page.close();
    await cloud.close();
  };
});

/** Creates an account directly at the service. */
async function makeAccount(): Promise<void> {
  // The service expects the fields wrapped in `data`, which this does for both calls below.
  const post = (path: string, data: object) =>
    fetch(cloud.origin + path, { method: 'POST', body: JSON.stringify({ data }) });
  const registered = await post('/api/signup', {
    name: 'Amna',
    company: 'Corner Shop',
    phone: '+923001234567',
    email: 'amna@shop.pk',
    username: 'amna',
    password: 'long enough',
  });
  // The key in the answer tells the service which registration the code belongs to, so both are
  // sent back together.
  const { registration_key } = (await registered.json()) as Record<string, unknown>;
  expect((await post('/api/validate-otp', { otp_code: code(), registration_key })).status).toBe(200);
}

/**
 * Fills the form without sending it, so that a test can first spoil a box or choose the answer of
 * the service.
 */
async function fillRegistration(email: string): Promise<void> {
  await box('Owner name').fill('Amna Khan');
  await box('Company').fill('Corner Shop');
  await box('Phone number').fill('0300 7654321');
  await box('Email').fill(email);
  // Names match by part and regardless of case, so 'Password' finds the confirmation box too. The
  // first match is the password itself.
  await box('Password').first().fill('long enough');
  await box('Confirm password').fill('long enough');
}

it('registers a shop by keyboard alone, waits for its set-up, and signs in again with the password', async () => {
  await open();
  await button('Create one').press('Enter');
  await heading('Create your business account').waitFor();
  await focusOn('Full name');
  // The texts follow the order of the Tab key. An empty one is a stop where nothing is typed, such
  // as the one between the two passwords.
  for (const text of [
    'Amna Khan',
    'Corner Shop',
    '',
    '0300 1234567',
    'am.na@shop.pk',
    'long enough',
    '',
    'long enough',
  ]) {
    if (text) await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  await page.keyboard.press('Enter');

  await heading('Verify your account').waitFor();
  await focusOn('••••••');
  await page.keyboard.type('12a');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('Enter the 6-digit code sent to your phone number.').waitFor();
  // Picks a code that is sure to be wrong: zeros, or ones if the real code happens to be 000000.
  // The spaces, the dash and the surplus 99 must not bring back the complaint about six digits.
  await box('Verification code').fill(code() === '000000' ? '11 11-11' : '00 00-00 99');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('Invalid or expired code.').waitFor();
  // Starts noting before the right code goes out, because the texts of the set-up may be gone
  // again when the shop's heading appears.
  const shown = await noteShownTexts(page);
  await box('Verification code').fill(code());
  await page.keyboard.press('Enter');
  await heading('Shop of amna').waitFor();
  expect(await shown()).toEqual(
    expect.arrayContaining(['Installing your TAVO system', expect.stringContaining('Your shop is ready!')]),
  );

  await button('Sign out').click();
  await heading('Welcome back').waitFor();
  await focusOn('Enter your username or email');
  // The spaces around the name must not spoil the sign-in. Enter then has to move the focus to the
  // password, as the next text is typed without a click.
  await page.keyboard.type(' amna ');
  await page.keyboard.press('Enter');
  await page.keyboard.type('long enough');
  await page.keyboard.press('Enter');
  await heading('Shop of amna').waitFor();
});

it('says what went wrong at signing in, lets the user try again, and nobody else see the password', async () => {
  await makeAccount();
  await open();
  await box('Username or Email').fill('amna@shop.pk');
  expect(await button('Sign in').isDisabled()).toBe(true);
  await box('Password').fill('wrong');
  await button('Sign in').click();
  await page.getByText('Login failed. Please check your username and password.').waitFor();

  // Pairs what the service does with the sentence the user reads. A broken connection, a page of a
  // Wi-Fi login, an answer without an account and a failing service each get words of their own,
  // even where the status is 200.
  const troubles: [Trouble, string][] = [
    [{ kind: 'break' }, "The TAVO service can't be reached. Check the internet connection and try again."],
    [
      { kind: 'refuse', status: 200, body: '<html>Welcome to our Wi-Fi' },
      "The TAVO service gave an answer that can't be understood.",
    ],
    [{ kind: 'refuse', status: 200, body: '{}' }, 'Login failed.'],
    [{ kind: 'refuse', status: 503, body: '' }, 'The TAVO service has a problem.'],
  ];
  for (const [trouble, sentence] of troubles) {
    cloud.trouble('/api/login', trouble);
    await box('Password').fill('long enough');
    await button('Show password').click();
    await button('Sign in').click();
    await page.getByRole('alert').getByText(sentence).waitFor();
    // A failed attempt empties the box and hides its content again, although the password was
    // shown when it was sent.
    expect(await box('Password').inputValue()).toBe('');
    await button('Show password').waitFor();
  }
  // Without a trouble the path answers normally again, which the sign-in at the end needs.
  cloud.trouble('/api/login');
  // Somebody who types on after 'long' keeps seeing the password, so the button still offers to
  // hide it.
  await box('Password').fill('long');
  await button('Show password').click();
  await box('Password').press('End');
  await box('Password').pressSequentially(' enough');
  await button('Hide password').waitFor();
  // What is typed in the place of that is hidden, as somebody else may have left it there.
  await box('Password').fill('••••');
  await button('Show password').waitFor();
  // Typing on after a lone space hides the content again, unlike the typing after 'long' above.
  await box('Password').fill(' ');
  await button('Show password').click();
  await box('Password').press('End');
  await box('Password').pressSequentially('l');
  await button('Show password').waitFor();
  await box('Password').fill('long enough');
  await button('Sign in').click();
  await heading('Shop of amna').waitFor();
});

it('takes the user to the box whose content the service refuses', async () => {
  await makeAccount();
  await open('?register');
  await fillRegistration('amna@shop.pk');
  // The password itself is 'long enough', so the two boxes differ and the page has to point at the
  // second.
  await box('Confirm password').fill('long enou');
  await button('Create account').click();
  await page.getByText('Passwords do not match').waitFor();
  await focusOn('Re-enter password');
  await box('Confirm password').fill('long enough');
  await button('Create account').click();
  // makeAccount has already used this address, so now it is the service that refuses, and the
  // focus goes to the email box.
  await page.getByText('This email already has an account. Sign in instead.').waitFor();
  await focusOn('you@example.com');
});

it.each([
  ['is ready', true, 'Shop of zoe'],
  ['is not ready and tells no order to ask for', false, 'Create your business account'],
])('registers without a code when the shop %s', async (_, isReady, shown) => {
  // The answer carries a token and no registration key, so no code is asked for. Only
  // deploy_completed differs between the two cases: true leads into the shop, and false leaves the
  // user at the registration.
  const answer = { success: true, token: 't', user_data: { id: 3, username: 'zoe' }, deploy_completed: isReady };
  cloud.trouble('/api/signup', { kind: 'refuse', status: 200, body: JSON.stringify(answer) });
  await open('?register');
  await fillRegistration('zoe@shop.pk');
  await button('Create account').click();
  // The heading expected in this case was on the page before the click and proves nothing alone,
  // so the message is awaited first.
  if (!isReady) await page.getByText('shop setup is still in progress').waitFor();
  await heading(shown).waitFor();
});

it('goes back to signing in when a new shop leaves the device to its owner', async () => {
  // The host now says that the device belongs to bilal, so the new account of somebody else raises
  // a question after the code.
  await open('?register&owner=bilal');
  await fillRegistration('zoe@shop.pk');
  await button('Create account').click();
  await heading('Verify your account').waitFor();
  await box('Verification code').fill(code());
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByText("This device holds bilal's data").waitFor();
  await button("Don't sign in").click();
  await heading('Welcome back').waitFor();
});

it('has an outside service send a link for a new password, and passes on that the own one cannot', async () => {
  await makeAccount();
  await open();
  await button('Forgot password?').click();
  await box('Email').fill('amna@shop.pk');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('npm run reset-password').waitFor();
  // A refusal must not come with the message of success. The count doesn't wait, which is enough
  // once the alert is there.
  expect(await page.getByText('Reset email sent').count()).toBe(0);
  // The status is 200 and the refusal stands in the body, so the page has to read `success` and
  // pass the message on.
  cloud.trouble('/api/forgot-password', {
    kind: 'refuse',
    status: 200,
    body: '{"success":false,"message":"Mail is down."}',
  });
  await button('Send reset link').click();
  await page.getByRole('alert').getByText('Mail is down.').waitFor();
  cloud.trouble('/api/forgot-password', { kind: 'refuse', status: 200, body: '{"success":true}' });
  // The service would now answer with success, so the complaint about this address without a
  // top-level domain comes from the page itself.
  await box('Email').fill('amna@shop');
  await button('Send reset link').click();
  await page.getByText('Enter a valid email address.').waitFor();
  await box('Email').fill('amna@shop.pk');
  await button('Send reset link').click();
  await page.getByText('Reset email sent — check your inbox.').waitFor();
  await button('Back to sign in').click();
  await box('Username or Email').fill('amna@shop.pk');
  // Asking for a link changes nothing about the account: the old password still opens the shop.
  await box('Password').fill('long enough');
  await button('Sign in').click();
  await heading('Shop of amna').waitFor();
});

describe('with Google', () => {
  // The token is unsigned, which is enough here because the tests answer the Google login
  // themselves. The page takes the name and email for the form from it.
  const idToken = new UnsecuredJWT({ name: 'Zoë Khan', email: 'zo.e@shop.pk' }).encode();
  // Fixes the name but still looks up `page` at each call, as the page is another one in every
  // test.
  const google = button.bind(undefined, 'Continue with Google');

  it('opens a prefilled registration for somebody without an account', async () => {
    cloud.trouble('/api/google-login', { kind: 'refuse', status: 404, body: '{"message":"No account."}' });
    await open();
    // Set after opening, because loading a page clears its globals. The token is handed over as an
    // argument, since the function runs in the browser and can't see variables of the test.
    await page.evaluate((token) => (globalThis.askGoogle = async () => ({ idToken: token })), idToken);
    await google().click();
    await page.getByText('Please fill all the required fields in order to create an account.').waitFor();
    expect([await box('Owner name').inputValue(), await box('Email').inputValue()]).toEqual([
      'Zoë Khan',
      'zo.e@shop.pk',
    ]);
    // The owner's name is filled in already, so the focus goes to the company, the next box and
    // still empty.
    await focusOn('Business name');
  });

  it('shows why it failed, and nothing when the user gave up', async () => {
    await open();
    await page.evaluate(
      () => (globalThis.askGoogle = () => Promise.reject(new Error("Google sign-in isn't set up on this computer."))),
    );
    await google().click();
    await page.getByRole('alert').getByText("Google sign-in isn't set up on this computer.").waitFor();
    // This promise never settles, so the dialog stays until the user gives up.
    await page.evaluate(() => (globalThis.askGoogle = () => new Promise(() => undefined)));
    for (const giveUp of [() => button('Cancel').click(), () => page.keyboard.press('Escape')]) {
      await google().click();
      await page.getByRole('dialog').getByText('Continue in your browser').waitFor();
      await giveUp();
      await page.getByRole('dialog').waitFor({ state: 'detached' });
      // Cancelling rejects the sign-in with an error of its own, which must not be shown. The
      // alert of the failure above has to be gone as well.
      expect(await page.getByRole('alert').count()).toBe(0);
    }
  });

  it('opens the browser once for a double click', async () => {
    await open();
    // The handle keeps hold of the object inside the page, so the count can be read after the
    // clicks.
    const asked = await page.evaluateHandle(() => {
      const times = { count: 0 };
      globalThis.askGoogle = () => new Promise(() => times.count++);
      return times;
    });
    // Both clicks come from one call in the page, with no wait between them as separate Playwright
    // clicks would have.
    await google().evaluate((pressed: HTMLElement) => [pressed.click(), pressed.click()]);
    await page.getByRole('dialog').getByText('Continue in your browser').waitFor();
    expect(await asked.jsonValue()).toEqual({ count: 1 });
  });

  it("uses Google's own button on a page without a host", async () => {
    // Replaces Google's script by one whose button answers this token at once.
    const script = `window.google = { accounts: { id: {
      initialize: (options) => { window.signIn = () => options.client_id === 'web-client' && options.callback({ credential: '${idToken}' }); },
      renderButton: (place) => { place.innerHTML = '<div role="button" onclick="signIn()">Google</div>'; },
    } } }`;
    const address = 'https://accounts.google.com/gsi/client';
    await page.route('**/api/google-login', (route) => route.fulfill({ status: 404, json: {} }));
    // The script fails to load at first. After the error the route is replaced, and the same page
    // must manage to load it without being opened again.
    await page.route(address, (route) => route.abort());
    await open('?browser');
    await google().click();
    await page
      .getByRole('alert')
      .getByText('Could not load Google Identity Services. Check your internet connection.')
      .waitFor();
    await page.unroute(address);
    await page.route(address, (route) => route.fulfill({ contentType: 'text/javascript', body: script }));
    // The second visit shows that the button still works after the user has gone back, when the
    // script is already loaded.
    for (let visit = 1; visit <= 2; visit++) {
      await google().click();
      await heading('Create your business account').waitFor();
      expect(await box('Email').inputValue()).toBe('zo.e@shop.pk');
      await button('Sign in').click();
    }
  });
});
