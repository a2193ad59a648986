// Another user of the computer, who watches and waits. The tests run as root, and so can start programs as "nobody".
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { PAGE_KEY } from '#bridge/pageKey';
import { CLOUD_PATH } from '#bridge/services';
import { startTestService } from '#main/sync/testTills';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import { BUS_PROGRAM, openTestNotifications } from '#platform/testNotifications';
import { TYPED_CODE, passWelcome, startProgram } from './program';
import { signIn, startShop, tryToSignIn } from './shop';

const canBeNobody = process.platform === 'linux' && process.getuid?.() === 0;

/** Runs a script as that user until it is asked for what it has `found`. */
async function startNobody(script: string, ...args: string[]): Promise<{ end(): Promise<string> }> {
  const text = `
    const found = new Set();
    process.stdin.on('end', () => process.stdout.write([...found].join('\\n'), () => process.exit())).resume();
    const isReady = () => console.log('ready');
    ${script}`;
  const nobody = spawn(process.execPath, ['-e', text, ...args], {
    uid: 65_534,
    gid: 65_534,
    cwd: '/',
    env: {},
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  onTestFinished(() => void nobody.kill());
  let said = '';
  nobody.stdout.on('data', (data: Buffer) => (said += String(data)));
  await once(nobody.stdout, 'data');
  return {
    async end() {
      nobody.stdin.end();
      await once(nobody, 'close');
      return said;
    },
  };
}

/** Notes whatever other processes show of themselves. */
const WATCH = `
  const { readdirSync, readFileSync } = require('node:fs');
  setInterval(() => {
    for (const id of readdirSync('/proc'))
      for (const file of ['cmdline', 'environ'])
        try {
          if (/^\\d+$/.test(id)) found.add(readFileSync('/proc/' + id + '/' + file, 'utf8'));
        } catch {}
  });
  isReady();`;

/**
 * Takes an address, and notes what is sent there. Answers the given text, or else a page that sends what the browser has
 * stored for it.
 */
const TAKE_PORT = `
  const answer = process.argv[2] ?? "<script>fetch('/stored', { method: 'POST', body: JSON.stringify({ ...localStorage }) })</script>";
  const server = require('node:http').createServer((request, response) => {
    found.add(request.url + JSON.stringify(request.headers));
    request.on('data', (data) => found.add(String(data)));
    response.setHeader('content-type', 'text/html').end(answer);
  });
  server.on('upgrade', (request, socket) => {
    found.add(request.url);
    socket.destroy();
  });
  const [name, port] = process.argv[1].split(':');
  server.listen(Number(port), name, isReady);`;

/** Sends a header to an address, and notes the answer. */
const ASK = `
  const [, address, header, value] = process.argv;
  require('node:http')
    .get(address, { headers: { [header]: value } }, ({ statusCode }) => found.add(statusCode))
    .on('error', () => found.add('cut off'))
    .on('close', isReady);`;

it.skipIf(!canBeNobody || !BUS_PROGRAM)(
  "finds no shop's code among what processes show while it registers",
  async () => {
    const desktop = await openTestNotifications();
    onTestFinished(desktop.close);
    const watcher = await startNobody(WATCH);
    const { program } = await startShop({ env: { DBUS_SESSION_BUS_ADDRESS: desktop.address } });
    onTestFinished(program.remove);
    const [code] = await program.said(TYPED_CODE);
    await expect.poll(() => desktop.shown.flat().join()).toContain(code);
    const found = await watcher.end();
    expect(found).toContain(join('dist', 'host', 'main.js'));
    expect(found).not.toContain(code);
  },
);

it.skipIf(!canBeNobody)('gets in with nothing that a page sends or stores while TAVO is closed', async () => {
  const { program, office } = await startShop();
  onTestFinished(program.remove);
  const { host } = new URL(office.url());
  const open = (name: string) => office.getByRole('button', { name, exact: true }).click();
  await open('Support Tickets');
  await office.getByText('No tickets yet.').waitFor();
  const held = await office.evaluate(async (name) => (await api!.secrets.load())[name], SESSION_SECRET);
  await open('Home');
  await program.closeAll('SIGKILL');
  const thief = await startNobody(TAKE_PORT, host);
  await open('Support Tickets');
  await open('Reports');
  // The open tab looks for the program by itself, and then its user reloads it.
  await office.waitForTimeout(2000);
  await office.reload();
  await office.waitForTimeout(500);
  const sent = await thief.end();
  expect(sent).toContain(PAGE_KEY.proofPath);
  expect(sent).toContain(PAGE_KEY.storedAs);
  for (const unsent of ['/bridge?', '/assets/', PAGE_KEY.header, 'authorization']) expect(sent).not.toContain(unsent);

  await program.start();
  const next = await program.openPage();
  await passWelcome(next);
  const readLater = await office.evaluate(() => JSON.stringify({ ...localStorage }));
  const { origin } = new URL(next.url());
  // The host tells a page with the key why it refuses a call.
  const opens = async (origin: string, key: string): Promise<boolean> =>
    (await (await fetch(origin + CLOUD_PATH, { headers: { [PAGE_KEY.header]: key } })).text()) !== '';
  const service = await next.evaluate(async () => (await api!.device.describe()).deployment.apiBaseUrl);
  for (const secret of new Set((sent + readLater + held).match(/[\w-]{43}/g)))
    expect(await opens(origin, secret)).toBe(false);
  const ownKey = await next.evaluate((name) => localStorage.getItem(name) ?? '', PAGE_KEY.storedAs);
  expect(await opens(new URL(next.url()).origin, ownKey)).toBe(true);
  // A salesman may have copied it from his browser's console, and wait elsewhere until the owner signs in.
  const copier = await startNobody(ASK, new URL(next.url()).origin + CLOUD_PATH, PAGE_KEY.header, ownKey);
  expect(await copier.end()).toBe('ready\ncut off');
  // With it, a script in a tab that was left open would pass for the owner's page.
  const asBrowser = [`${new URL(next.url()).origin}/`, 'sec-fetch-dest', 'document'] as const;
  const cookie = (await next.context().cookies()).map(({ name, value }) => `${name}=${value}`).join('; ');
  const byClick = { [asBrowser[1]]: asBrowser[2], 'sec-fetch-user': '?1', cookie };
  const own = await fetch(asBrowser[0], { headers: byClick });
  expect(own.headers.get('server-timing')).toContain(PAGE_KEY.loadedFor);
  expect(await (await startNobody(ASK, ...asBrowser)).end()).toBe('ready\ncut off');
  // Nobody can ask the till's own service anything, nor answer in its place.
  await expect(fetch(`${service}/api/identity`)).rejects.toThrow();
});

it.skipIf(!canBeNobody)(
  "gets no password or token from a till while the tills' service is closed, and signs nobody in",
  async () => {
    const { cloud, openShop } = await startTestService();
    await openShop();
    const program = await startProgram({ env: { API_BASE_URL: cloud.origin } });
    onTestFinished(program.remove);
    const page = await program.openPage();
    await signIn(page, 'shop1', 'long enough');

    await cloud.close();
    const user = { id: 1, username: 'shop1', email: 'shop1@shop.pk' };
    const welcome = JSON.stringify({ success: true, token: 'made up', user });
    const thief = await startNobody(TAKE_PORT, new URL(cloud.origin).host, welcome);
    await page.reload();
    await page.getByRole('button', { name: 'Support Tickets', exact: true }).click();
    await page.getByText("What answers isn't your shop's service").first().waitFor();
    await page.getByRole('button', { name: 'Profile', exact: true }).click();
    await page.getByRole('menuitem', { name: 'Sign out' }).click();
    await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
    for (const password of ['long enough', 'any password']) {
      await tryToSignIn(page, 'shop1', password);
      await page.getByRole('alert').getByText("What answers isn't your shop's service").waitFor();
    }
    const reset = page.evaluate(() => api!.erp.reset());
    await expect(reset).rejects.toThrow('You are signed out');
    expect(await thief.end()).toBe('ready\n');
  },
);
