/*
 * Starts one shop for the first three tests and checks, from a real browser and with plain
 * requests, who the program's address answers. These tests run in order on the shared `shop` and
 * `origin`, and two of them open further tabs in the context of the office page, so what a test
 * leaves in that context reaches the next. The last test ends the program, so it starts a shop of
 * its own.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { WebSocket } from 'ws';
import { CLOUD_PATH } from '#bridge/services';
import { launchBrowser, refuseStorage } from './browser';
import { goOn, passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { startWebShop } from './webShop';

let shop: Shop;
let origin: string;

beforeAll(async () => {
  shop = await startShop();
  origin = new URL(shop.office.url()).origin;
});
afterAll(() => shop?.program.remove());

it('tells another port of the computer nothing that opens the bridge or a service, and takes its cookies', async () => {
  const heard: IncomingMessage[] = [];
  // Cookies go by host name and not by port, so a browser that has been here carries these to
  // other ports of the same host. Ten of 4000 characters make about 40,000, more than the 16 KiB
  // of headers that Node takes by default, and the shop must still answer 200.
  const listener = createServer((request, response) => {
    heard.push(request);
    const cookies = Array.from({ length: 10 }, (_, place) => `c${place}=${'c'.repeat(4000)}; Max-Age=9999`);
    response.setHeader('set-cookie', cookies).end();
  });
  await once(listener.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void listener.close());
  const tab = await shop.office.context().newPage();
  await tab.goto(`http://127.0.0.1:${(listener.address() as AddressInfo).port}/`);
  expect((await tab.goto(shop.office.url()))?.status()).toBe(200);
  await tab.close();
  // The context outlives this test, so c0 to c9 have to go before the next requests.
  await shop.office.context().clearCookies({ name: /^c\d$/ });

  expect(heard).not.toEqual([]);
  for (const { headers } of heard) {
    // Everything the listener was sent is played back with the program's own origin, so a 403
    // can't be due to a foreign origin.
    const replayed = { cookie: headers.cookie ?? '', origin };
    const bridge = new WebSocket(`${origin.replace('http', 'ws')}/bridge?session=thief`, { headers: replayed });
    // `once` rejects when the socket emits an error first, and `ws` puts the refused status into
    // that error's message.
    await expect(once(bridge, 'open')).rejects.toThrow('403');
    expect((await fetch(`${origin}${CLOUD_PATH}/api/deploy-status/1`, { headers: replayed })).status).toBe(403);
  }
  // Full screen, a script could take all keys.
  expect(await shop.office.evaluate(() => document.fullscreenEnabled)).toBe(false);
  // Local storage belongs to an origin, port included, unlike cookies.
  const key = await shop.office.evaluate(() => localStorage.getItem('tavo.doorKey'));
  expect(JSON.stringify(heard.map(({ url, headers }) => [url, headers]))).not.toContain(key);
});

it('tells another site not even that TAVO runs, with the program behind the screens or without', async () => {
  const web = await startWebShop();
  onTestFinished(web.close);
  const site = createServer((_request, response) => response.setHeader('content-type', 'text/html').end('A site'));
  await once(site.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void site.close());
  const tab = await shop.office.context().newPage();
  const shows = (address: string): Promise<string> =>
    tab.evaluate(
      (url) =>
        new Promise((done) => {
          const picture = Object.assign(new Image(), { src: url });
          picture.onload = () => done('shown');
          picture.onerror = () => done('refused');
        }),
      `${address}/icon.svg`,
    );
  for (const address of [origin, web.origin]) {
    // Opened from its own address the picture must load, which proves that the path is right and
    // gives the refusal below a meaning.
    await tab.goto(`${address}/icon.svg`);
    expect(await shows(address)).toBe('shown');
    await tab.goto(`http://localhost:${(site.address() as AddressInfo).port}`);
    expect(await shows(address)).toBe('refused');
  }
  await tab.close();
});

it('says how to get in to a browser that has no key, or a wrong one, and lets it in by a new address', async () => {
  const browser = await launchBrowser();
  onTestFinished(() => browser.close());
  const stranger = await browser.newPage();
  const outside = stranger.getByText('Somebody is signed in to TAVO in another browser');
  const [usedAddress] = await shop.program.said(/http:\S+ticket=\S+/);
  await stranger.goto(usedAddress, { waitUntil: 'commit' });
  await outside.waitFor();
  await stranger.evaluate(() => localStorage.setItem('tavo.doorKey', 'guess'));
  await stranger.goto(origin, { waitUntil: 'commit' });
  await outside.waitFor();

  const newAddress = async (): Promise<string> => {
    // The output already holds the first address, so the search is told where the output ended
    // before the second start.
    const before = shop.program.output().length;
    await shop.program.startSecond();
    return (await shop.program.said(/http:\S+ticket=\S+/, before))[0];
  };
  await stranger.goto(await newAddress());
  await goOn(stranger, stranger.getByRole('dialog', { name: 'Welcome to TAVO beta' }));

  // `browser.newPage` makes a new context each time, so this page shares no storage with the
  // stranger's.
  const forgetful = await browser.newPage();
  await refuseStorage(forgetful);
  await forgetful.goto(await newAddress());
  await goOn(forgetful, forgetful.getByText(/allow cookies and site data for/));

  await shop.office.goto(usedAddress);
  await passWelcome(shop.office);
});

it.each(['is quit', 'is killed'])(
  'leaves its address once TAVO %s, since another program may answer there',
  async (how) => {
    const { office, program } = await startShop();
    onTestFinished(program.remove);
    if (how === 'is quit') {
      await program.stop();
      await office.getByText('TAVO has ended.').waitFor();
      return;
    }
    // The clock is replaced while the program still runs, so that timers the page sets after the
    // kill obey it and `runFor` can pass six minutes at once.
    await office.clock.install();
    await program.kill();
    await office.getByText('It comes back by itself').waitFor();
    await office.clock.runFor('06:00');
    await office.getByText('TAVO has ended.').waitFor();
    // A blob address has no port behind it that another program could take over.
    expect(office.url()).toMatch(/^blob:/);
  },
);
