/*
 * Runs `BridgeServer` and page connections against each other over real WebSockets on a local
 * port, and checks what handlers are given, what pages hear and which connections end. Before a
 * test, a new HTTP server, socket server and bridge are made, and `listen` passes incoming sockets
 * to that bridge, or to another one where a test plays a host that has started again. Pages from
 * `openPage` speak through the client, while raw sockets write their frames themselves. Shifts and
 * books that open or end in between decide which pages are still answered.
 */
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { connectBridge, type BridgeConnection } from './client';
import { BridgeServer } from './server';

let http: Server;
let sockets: WebSocketServer;
let bridge: BridgeServer;
let port: number;
let pages: BridgeConnection[];
/**
 * Goes on counting through all the tests. A connection with `loaded` in its address takes the next
 * number, from 1 on, and 0 is left to those without it.
 */
let loaded = 0;

/**
 * Removes the former listener, so that new connections go to `server` alone. Sockets already open
 * stay with the bridge that has them, which is why tests that change the host call `cutAll`
 * afterwards.
 */
const listen = (server: BridgeServer): void => {
  sockets.removeAllListeners('connection');
  sockets.on('connection', (socket, request) => {
    // `request.url` is only a path and a query, so `URL` needs a host in front, which is then
    // ignored.
    const query = new URL(request.url ?? '', 'http://host').searchParams;
    server.connect(socket, {
      session: query.get('session') ?? '',
      seen: Number(query.get('seen')),
      loadedFor: query.get('loadedFor') ?? '',
      windowId: query.get('window') ?? undefined,
      loadedAs: query.has('loaded') ? ++loaded : 0,
    });
  });
};
/**
 * `terminate` drops the line without a closing handshake, so to a page it looks broken and not
 * closed.
 */
const cutAll = (): void => sockets.clients.forEach((socket) => socket.terminate());
/**
 * `as` begins the query: "window=1&loaded" makes a window that counts as loaded, and "script" sets
 * nothing that `listen` looks for. `loadedFor` is read from the bridge at the time of the call, so
 * a page opened after a change of shift or books brings what holds by then.
 */
const openPage = ({ loadedFor } = bridge, as = 'loaded'): BridgeConnection => {
  const url = `ws://127.0.0.1:${port}/?${as}`;
  const page = connectBridge({ url, loadedFor, openSocket: (address) => new WebSocket(address) });
  pages.push(page);
  return page;
};

beforeEach(async () => {
  http = createServer();
  // With port 0 the system picks a free one, which can be read only once the server listens.
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done));
  port = (http.address() as AddressInfo).port;
  sockets = new WebSocketServer({ server: http });
  bridge = new BridgeServer((error) => (error instanceof Error ? error.message : String(error)));
  // Tests begin within a shift. Those about the sign-in screen end it themselves.
  bridge.openShift('somebody');
  pages = [];
  listen(bridge);
});

// The pages close first, since a page whose line is merely cut connects again.
afterEach(() => {
  for (const page of pages) page.close();
  cutAll();
  http.close();
});

test('answers reach their own calls, failures arrive as plain sentences, and bytes as bytes', async () => {
  const printed: Uint8Array[] = [];
  bridge.register('email', {
    getGmailAccount: () =>
      new Promise<{ email: string }>((done) => setTimeout(() => done({ email: 'slow@shop.pk' }), 50)),
    saveGmailAccount: () => {
      throw new Error('Google refused the app password.');
    },
    clearGmailAccount: () => ({ cleared: true }),
    send: (_caller, { text }) => {
      printed.push(Uint8Array.from([text.length]));
      return { sent: true };
    },
    sendAll: () => [],
  });
  const { api } = openPage();
  // Asked for first and answered last, after 50 ms, so answers can't be matched to their calls by
  // order.
  const slow = api.email.getGmailAccount();
  expect(await api.email.clearGmailAccount()).toEqual({ cleared: true });
  expect(await slow).toEqual({ email: 'slow@shop.pk' });
  // The anchors make sure that nothing is put before or after the handler's own sentence.
  await expect(api.email.saveGmailAccount({ email: '', appPassword: '' })).rejects.toThrow(
    /^Google refused the app password\.$/,
  );
  // Nothing is registered for `bluetooth`, and such a call fails at once with a sentence instead
  // of staying open.
  await expect(api.bluetooth.isBleAvailable()).rejects.toThrow("This part of the program isn't there yet (bluetooth).");
});

test('what a page sends without waiting for an answer is done in its order, and before what it asks afterwards', async () => {
  const done: string[] = [];
  bridge.register('drafts', {
    async keep(_page, { id }) {
      // Without this delay "dropped" would come second even if the host didn't wait for `keep` to
      // end.
      await new Promise((resolve) => setTimeout(resolve, 20));
      done.push(`kept ${id}`);
    },
    drop: (_page, id) => void done.push(`dropped ${id}`),
    release: () => undefined,
    take: () => null,
    waiting: () => [],
  });
  const { drafts } = openPage().api;
  drafts.keep({ id: 'sale', place: 'checkout', author: { id: '1', name: 'Amna' }, changedAt: 0, content: {} });
  drafts.drop('sale');
  // The two calls before aren't awaited. The answer to this one shows that both are done.
  await drafts.waiting();
  expect(done).toEqual(['kept sale', 'dropped sale']);
});

test('a call whose connection breaks runs once, and its answer and the pushes meanwhile still arrive', async () => {
  let runs = 0;
  let finish = (): void => undefined;
  bridge.register('share', {
    revealInFolder: async () => {
      runs++;
      await new Promise<void>((done) => (finish = done));
      return { revealed: true } as const;
    },
    openExternal: () => ({ opened: true }),
  });
  const page = openPage();
  const heard: boolean[] = [];
  page.api.window.onState(({ isMaximized }) => heard.push(isMaximized));
  const answer = page.api.share.revealInFolder('/receipts');
  // `finish` does nothing until the handler has run and replaced it, so the test must not go on
  // earlier.
  await vi.waitFor(() => expect(runs).toBe(1));

  // From here the handler ends and a push goes out while the page has no line. Both have to be
  // kept for it until it is back.
  cutAll();
  finish();
  bridge.push('window:state', { isMaximized: true, isFullScreen: false });
  // The page notices the cut a little later. Waiting for it means that the next call is made
  // without any connection.
  await vi.waitFor(() => expect(page.state()).toBe('lost'));
  const later = page.api.share.openExternal('https://example.com');

  expect(await answer).toEqual({ revealed: true });
  expect(await later).toEqual({ opened: true });
  // The page came back with a call still open, and that didn't start the handler a second time.
  expect(runs).toBe(1);
  expect(heard).toEqual([true]);
});

test('a page learns that another run of the host answers, and that its open call may have been lost', async () => {
  bridge.register('share', {
    // Never resolves, so the call is certain to be open when the host changes.
    revealInFolder: () => new Promise<never>(() => undefined),
    openExternal: () => ({ opened: true }),
  });
  const page = openPage();
  const restarted = vi.fn();
  page.onHostRestarted(restarted);
  const lost = page.api.share.revealInFolder('/receipts');
  // The expectation is set up before the call fails, or its rejection would be unhandled for a
  // while.
  const refused = expect(lost).rejects.toThrow('Look whether your last change was saved');
  await vi.waitFor(() => expect(bridge.callers()).toHaveLength(1));
  // `callers` only shows that the page is connected. The call itself gets this time to arrive.
  await new Promise((done) => setTimeout(done, 50));

  // Plays the restarted host: it listens on the same port but knows nothing of the open call.
  const next = new BridgeServer(String);
  next.openShift('somebody');
  listen(next);
  cutAll();
  await refused;
  expect(restarted).toHaveBeenCalledOnce();
});

test('a page connects only to the host, and not to a program that has its port meanwhile', async () => {
  let isThere = false;
  const isHostThere = vi.fn(async () => isThere);
  const openSocket = vi.fn((url: string) => new WebSocket(url));
  const { loadedFor } = bridge;
  const page = connectBridge({ url: `ws://127.0.0.1:${port}/?loaded`, loadedFor, openSocket, isHostThere });
  pages.push(page);
  // In the first round no socket may have been opened, so the count is 0. The page then connects
  // once, is cut, and in the second round the count must still be 1, though the port answers all
  // the time.
  for (const connections of [0, 1]) {
    isHostThere.mockClear();
    // More than two checks since the count was cleared show that the page keeps asking and doesn't
    // give up.
    await expect.poll(() => isHostThere.mock.calls.length).toBeGreaterThan(2);
    expect([page.state(), openSocket.mock.calls.length]).toEqual(['lost', connections]);
    isThere = true;
    await expect.poll(page.state, { timeout: 5000 }).toBe('connected');
    // Must come before the cut, or the page could find the host there and connect again at once.
    isThere = false;
    cutAll();
  }
});

test('while nobody is signed in, only the tab that was loaded last counts, beside the windows of the program', async () => {
  bridge.register('secrets', { load: () => ({}), set: () => undefined });
  const servedBilal = openPage();
  await servedBilal.api.secrets.load();
  // `servedBilal` was loaded before this, within a shift. The pages opened from here on are loaded
  // while nobody is signed in.
  bridge.endShift('nobody');
  const window = openPage(bridge, 'window=1&loaded');
  await window.api.secrets.load();
  const signInPage = openPage();
  await signInPage.api.secrets.load();
  const next = openPage();
  await next.api.secrets.load();
  const script = openPage(bridge, 'script');
  // One was loaded in the shift that ended, one was followed by a later tab, and one never said
  // that it was loaded.
  for (const { api } of [servedBilal, signInPage, script])
    await expect(api.secrets.load()).rejects.toThrow('Load it anew');
  // The window was opened before both tabs and still counts, so later tabs push out only other
  // tabs.
  expect(bridge.callers().map(({ id }) => id)).toEqual([window.id, next.id]);
});

test('a page that was opened on other books is refused, whenever they were replaced', async () => {
  const stored: string[] = [];
  const serve = (server: BridgeServer): void => {
    server.register('secrets', {
      load: () => ({}),
      set: (_page, name) => void stored.push(name),
    });
    // `openBooks` is given the page that asked, which may go on with the new books while the other
    // one is over.
    server.register('account', { takeOver: (page) => server.openBooks("Bilal's", page), farewell: () => null });
  };
  serve(bridge);
  bridge.openBooks("Amna's");
  const [till, office] = [openPage(), openPage()];
  const ended: string[] = [];
  till.onOver(() => ended.push('till'));
  office.onOver(() => ended.push('office'));
  // Both pages make a call first, so that they are surely connected on Amna's books when these are
  // replaced.
  await Promise.all([till.api.secrets.set('first', null), office.api.secrets.load()]);

  await office.api.account.takeOver();
  await expect(till.api.secrets.set("Amna's price", null)).rejects.toThrow('Load it anew');
  expect(ended).toEqual(['till']);
  // Even over a new connection, the page that took over must be known as one of the new books.
  cutAll();
  await office.api.secrets.set("Bilal's price", null);
  expect(stored).toEqual(['first', "Bilal's price"]);

  // A restored backup takes the place of the books while the host starts again.
  const next = new BridgeServer(String);
  // This host has other books from its start, so the office page was never told of a change and is
  // refused when it comes back.
  serve(next);
  next.openBooks("Chand's");
  listen(next);
  cutAll();
  await vi.waitFor(() => expect(office.state()).toBe('lost'));
  await expect(office.api.secrets.set("Bilal's stock", null)).rejects.toThrow('Load it anew');
  expect(ended).toEqual(['till', 'office']);
  // Opened with `next`, and not with `bridge`, to bring the `loadedFor` of the new books.
  await openPage(next).api.secrets.set("Chand's price", null);
  expect(stored).toEqual(['first', "Bilal's price", "Chand's price"]);
});

test('a page acts for whoever signed in on it or was in when it was loaded, and hears nothing of anybody else', async () => {
  const stored: string[] = [];
  bridge.register('secrets', { load: () => ({}), set: (_page, name) => void stored.push(name) });
  bridge.openShift('Bilal');
  const leftOpen = openPage();
  await leftOpen.api.secrets.load();
  // A script in a page can keep its own line to the host, whatever the program's code does.
  const former = bridge.loadedFor;
  const heard: string[] = [];
  const script = new WebSocket(`ws://127.0.0.1:${port}/?session=script&seen=0&loadedFor=${former}`);
  script.on('message', (data) => heard.push(String(data)));
  // The host sends something on its own as a line opens, and from then on the script is known to
  // be connected.
  await once(script, 'message');
  // Somebody may come in while a call of the one before is still being checked.
  let signInPage = leftOpen;
  // While the call "slow" waits for this check, Bilal's shift ends, a new page is loaded and Amna
  // signs in on it. The call was in order when it came, but must not reach `set` when the check is
  // over.
  bridge.checkCalls(async (_page, _channel, [name]) => {
    // Other calls pass at once, also the `load` made further down in this check. It has no
    // arguments, so `name` is undefined and the check doesn't start itself over.
    if (name !== 'slow') return;
    bridge.endShift('nobody');
    signInPage = openPage();
    await signInPage.api.secrets.load();
    bridge.openShift('Amna', signInPage.id);
  });
  const call = (name: string) => JSON.stringify({ call: { number: 1, channel: 'secrets:set', args: [name] }, seen: 0 });
  script.send(call('slow'));
  // Waits until the script is told that it is over, so that the push after it finds Amna's shift
  // open.
  await expect.poll(() => heard.at(-1)).toContain('isOver');

  bridge.push('secrets:changed', { name: "Amna's", value: 'secret' });
  await signInPage.api.secrets.set('by Amna', null);
  await expect(leftOpen.api.secrets.set('by Bilal', null)).rejects.toThrow('Load it anew');
  // A new line helps neither with the value of the former shift nor without any.
  for (const told of [`&loadedFor=${former}`, '']) {
    const anew = new WebSocket(`ws://127.0.0.1:${port}/?session=anew&seen=0${told}`);
    anew.on('message', (data) => heard.push(String(data)));
    await once(anew, 'message');
    anew.send(call('by Bilal'));
    expect(heard.at(-1)).toContain('isOver');
  }
  // "secret" is the value in the push. `stored` shows that of four attempts to set something, only
  // Amna's own was done.
  expect([stored, heard.join().includes('secret')]).toEqual([['by Amna'], false]);
  await openPage().api.secrets.set('loaded anew', null);
  expect(stored).toEqual(['by Amna', 'loaded anew']);
});

test('what somebody asked for before they signed out is not answered once somebody else is in', async () => {
  // Replaced at once, since a promise runs its function while it is made.
  let answer = (_secrets: Record<string, string>): void => undefined;
  const read = new Promise<Record<string, string>>((done) => (answer = done));
  // Gives the same promise for each call, so `answer` settles the script's call from Bilal's shift
  // and also serves the later one of Amna's page.
  const asked = vi.fn(() => read);
  bridge.register('secrets', { load: asked, set: () => undefined });
  bridge.openShift('Bilal');
  const heard: string[] = [];
  const loadedFor = encodeURIComponent(bridge.loadedFor);
  const script = new WebSocket(`ws://127.0.0.1:${port}/?session=script&seen=0&loadedFor=${loadedFor}`);
  script.on('message', (data) => heard.push(String(data)));
  await once(script, 'open');
  script.send(JSON.stringify({ call: { number: 1, channel: 'secrets:load', args: [] }, seen: 0 }));
  // The handler has to be at work before the shift ends, as this is about an answer that comes
  // late.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  bridge.endShift('nobody');
  const signInPage = openPage();
  await signInPage.api.secrets.set('', null);
  bridge.openShift('Amna', signInPage.id);
  answer({ price: "Amna's" });
  expect(await signInPage.api.secrets.load()).toEqual({ price: "Amna's" });
  // That something doesn't arrive can't be waited for, so a wrong answer gets 100 ms to show up.
  await new Promise((done) => setTimeout(done, 100));
  expect(heard.join()).not.toContain("Amna's");
});

test('nobody signs in on a page that served somebody else before it is loaded anew', async () => {
  const stored: string[] = [];
  bridge.register('secrets', { load: () => ({}), set: (_page, name) => void stored.push(name) });
  bridge.openShift('Bilal');
  const leftOpen = openPage();
  await leftOpen.api.secrets.set('by Bilal', null);
  bridge.endShift('nobody');
  // It still has to tell what the sign-out brings.
  await leftOpen.api.secrets.set('at the sign-in screen', null);
  const loadedAnew = openPage();
  await loadedAnew.api.secrets.set('there too', null);
  // Names the page that served Bilal as the one of the sign-in. Amna's shift opens, yet this page
  // gets no part in it.
  bridge.openShift('Amna', leftOpen.id);
  await expect(leftOpen.api.secrets.set('by his script', null)).rejects.toThrow('Load it anew');
  bridge.endShift('nobody again');
  // Loaded after the shift ended, this page has served nobody, and so the same sign-in works on
  // it.
  const next = openPage();
  await next.api.secrets.set('once more', null);
  bridge.openShift('Amna', next.id);
  await next.api.secrets.set('by Amna', null);
  expect(stored).toEqual(['by Bilal', 'at the sign-in screen', 'there too', 'once more', 'by Amna']);
});

test("a tab that has read another page's id doesn't go on in its place", async () => {
  const stored: string[] = [];
  bridge.register('secrets', { load: () => ({}), set: (_page, name) => void stored.push(name) });
  bridge.endShift('nobody');
  const signInPage = openPage();
  await signInPage.api.secrets.load();
  const { loadedFor } = bridge;
  // Opens a line under the id of the sign-in page, sends a call and waits until the host closes
  // it. If the host let it stay, this would never resolve and the test would time out.
  const intrude = async (): Promise<void> => {
    const tab = new WebSocket(`ws://127.0.0.1:${port}/?session=${signInPage.id}&seen=0&loadedFor=${loadedFor}`);
    tab.on('open', () => tab.send('{"call":{"number":99,"channel":"secrets:set","args":["by the tab"]},"seen":0}'));
    await once(tab, 'close');
  };
  await intrude();
  bridge.openShift('Amna', signInPage.id);
  await signInPage.api.secrets.set('by Amna', null);
  // The first attempt came while the page was connected. This one comes just after its line is
  // cut, when its place might seem to be free.
  cutAll();
  await intrude();
  await signInPage.api.secrets.set('by Amna again', null);
  expect(stored).toEqual(['by Amna', 'by Amna again']);
});

test('what is nested deeper than anything of the program reaches no handler', async () => {
  const set = vi.fn();
  bridge.register('secrets', { load: () => ({}), set });
  const page = new WebSocket(`ws://127.0.0.1:${port}/?session=deep&seen=0&loadedFor=${bridge.loadedFor}`);
  // 3000 lists, one inside the other. The brackets match, so the frame is valid JSON and only its
  // depth can be the reason to turn it down.
  const deep = '['.repeat(3000) + ']'.repeat(3000);
  page.on('open', () => page.send(`{"call":{"number":1,"channel":"secrets:set","args":[${deep}]},"seen":0}`));
  await once(page, 'close');
  expect(set).not.toHaveBeenCalled();
});

test('a page sends texts as long as a file, but no list that the host would read for seconds', async () => {
  const set = vi.fn();
  bridge.register('secrets', { load: () => ({}), set });
  bridge.openShift('one');
  const { api } = openPage();
  // Quotes, line breaks and letters of two bytes make texts longer on the way: the first has
  // 140,000 characters and takes 200,000 as JSON, the second has 6 million and takes 12 million
  // bytes.
  const texts = ['"line"\n'.repeat(20_000), 'ü\n'.repeat(3_000_000)] as const;
  await api.secrets.set(...texts);
  // Compares within the map, so that a failure prints a boolean and not millions of characters.
  expect(set.mock.calls.map(([, ...args]) => texts.every((text, place) => text === args[place]))).toEqual([true]);
  // Two million empty objects take about 6 million characters as JSON, half the bytes of the
  // second text that was accepted. So it is the number of values that is too much here, not their
  // length.
  const list = Array<object>(2_000_000).fill({});
  for (const value of [list as never, 'a'.repeat(130_000_000)])
    await expect(api.secrets.set('list', value)).rejects.toThrow('too much at once');
  // Sends the frame without the client, and resolves when the connection is closed.
  const sendByScript = async (value: unknown): Promise<void> => {
    const script = new WebSocket(`ws://127.0.0.1:${port}/?session=script&seen=0&loadedFor=${bridge.loadedFor}`);
    const call = { number: 1, channel: 'secrets:set', args: ['x', value] };
    script.on('open', () => script.send(JSON.stringify({ call, seen: 0 })));
    await once(script, 'close');
  };
  await sendByScript(list);
  // At the sign-in screen nobody has a file to send.
  bridge.endShift('nobody');
  // A text of 2 million characters is refused here, though one of 6 million went through during
  // the shift.
  await sendByScript('a'.repeat(2_000_000));
  expect(set).toHaveBeenCalledTimes(1);
});

test('of thousands of calls that a page sends, those that have not begun when it closes are dropped', async () => {
  // Holds what ends each call that has begun. None ends before the test says so, and so the calls
  // pile up.
  const ends: (() => void)[] = [];
  const load = vi.fn(() => new Promise<Record<string, string>>((done) => ends.push(() => done({}))));
  bridge.register('secrets', { load, set: () => undefined });
  const busy = openPage();
  // The page closes with most of these calls open, so their failures are caught here.
  const answers = Array.from({ length: 2000 }, () => busy.api.secrets.load().catch(() => undefined));
  await vi.waitFor(() => expect(load.mock.calls.length).toBeGreaterThan(20));
  busy.close();
  await vi.waitFor(() => expect(bridge.callers()).toEqual([]));
  // Counted once the page is gone. Ending these calls makes room, which must not start any that
  // waited.
  const begun = ends.length;
  for (const end of ends) end();
  // A call of another page has to go through, and gives dropped calls time to show up if they ran
  // after all.
  await openPage().api.secrets.set('', null);
  // Of the 2000 calls fewer than 200 had begun at once, and none began afterwards.
  expect([answers.length, load.mock.calls.length, begun < 200]).toEqual([2000, begun, true]);
});

test('a page gets no more answers until it confirms a large one, but still hears what is pushed', async () => {
  const load = vi.fn(() => ({ name: 'x'.repeat(51_000_000) }));
  bridge.register('secrets', { load, set: () => undefined });
  const socket = new WebSocket(`ws://127.0.0.1:${port}/?loaded&session=greedy&seen=0&loadedFor=${bridge.loadedFor}`);
  const heard: string[] = [];
  // The first 30 bytes tell an answer from a push, so 51 million characters needn't be turned into
  // text.
  socket.on('message', (data: Buffer) => heard.push(data.toString('utf8', 0, 30)));
  // `seen` says what the page confirms. A 0 leaves the first answer unconfirmed, although it has
  // arrived.
  const ask = (number: number, seen: number): void =>
    socket.send(JSON.stringify({ call: { number, channel: 'secrets:load', args: [] }, seen }));
  await once(socket, 'open');
  ask(1, 0);
  await expect.poll(() => heard.at(-1)).toContain('"answer":1');
  ask(2, 0);
  await new Promise((done) => setTimeout(done, 50));
  bridge.push('shortcuts:trigger', 'till');
  await expect.poll(() => heard.at(-1)).toContain('push');
  // The second call isn't only left unanswered: its handler hasn't even started.
  expect(load).toHaveBeenCalledTimes(1);
  // A frame without a call can confirm too, and this alone sets the second call going.
  socket.send(JSON.stringify({ seen: 1 }));
  await expect.poll(() => heard.at(-1)).toContain('"answer":2');
  // What still waits ends with the page, and holds nobody up.
  ask(3, 1);
  socket.close(1000);
  await expect.poll(() => bridge.callers().length).toBe(0);
  // `othersAreDone` would never resolve if the third call, which waited when its page closed,
  // still counted.
  const { othersAreDone, release } = bridge.holdCalls('menu:get');
  await othersAreDone;
  release();
  expect(load).toHaveBeenCalledTimes(2);
});

test('of many lines that confirm nothing, those with most to confirm are cut, and a page of the program goes on', async () => {
  const busy = new BridgeServer(String, 1_000_000);
  busy.register('secrets', { load: () => ({ name: 'x'.repeat(300_000) }), set: () => undefined });
  listen(busy);
  const page = openPage(busy);
  await page.api.secrets.load();
  // Ten lines with a session each ask twice for 300,000 characters and confirm nothing. That makes
  // 6 million, against the 1,000,000 that this bridge was given.
  const lines = Array.from({ length: 10 }, (_, line) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/?session=${line}&seen=0&loadedFor=${busy.loadedFor}`);
    const ask = (number: number) => JSON.stringify({ call: { number, channel: 'secrets:load', args: [] }, seen: 0 });
    socket.on('open', () => [1, 2].forEach((number) => socket.send(ask(number))));
    return socket;
  });
  await expect.poll(() => lines.filter(({ readyState }) => readyState === WebSocket.CLOSED).length).toBeGreaterThan(7);
  // Looks only at the keys, to keep the long value out of a failure's message.
  expect(Object.keys(await page.api.secrets.load())).toEqual(['name']);
  expect(busy.callers().map(({ id }) => id)).toContain(page.id);
});

test("a script's many lines keep out no page that a browser has loaded, and cut off no window", async () => {
  bridge.register('secrets', { load: () => ({}), set: () => undefined });
  const window = openPage(bridge, 'window=1');
  const earlier = openPage();
  const pagesOf = [window, earlier];
  for (const page of pagesOf) await page.api.secrets.load();
  const script = Array.from({ length: 200 }, (_, line) => {
    const query = `session=${line}&seen=0&loadedFor=${bridge.loadedFor}`;
    // A refused connection raises an error event, which would be thrown if nobody listened for it.
    return new WebSocket(`ws://127.0.0.1:${port}/?${query}`).on('error', () => undefined);
  });
  const count = (state: number): number => script.filter(({ readyState }) => readyState === state).length;
  // Lines are counted only when none is still connecting, so that the number of open ones can't
  // grow any more.
  await expect.poll(() => count(WebSocket.CONNECTING)).toBe(0);
  await expect.poll(() => count(WebSocket.OPEN)).toBeLessThan(60);
  // These two come when the script already has its lines, the other two were there before. All
  // four have to be answered.
  pagesOf.push(openPage(), openPage(bridge, 'window=2'));
  for (const page of pagesOf) expect(await page.api.secrets.load()).toEqual({});
  const open = bridge.callers().map(({ id }) => id);
  expect(open).toEqual(expect.arrayContaining(pagesOf.map(({ id }) => id)));
  expect(open.length).toBeLessThan(60);
});

test('the books that come next wait for what was asked for, and what is asked for meanwhile waits for them', async () => {
  let finish = (): void => undefined;
  const asked = vi.fn(() => new Promise<void>((done) => (finish = done)));
  const done: string[] = [];
  bridge.register('sharedUsers', { list: () => [], upsert: asked, remove: () => void done.push('removed') });
  bridge.register('account', {
    async takeOver() {
      // `holdCalls` is given the channel of this very call, for a call that waited for itself as
      // well would never end.
      const { othersAreDone, release } = bridge.holdCalls('account:takeOver');
      await othersAreDone;
      done.push('taken over');
      // Until this is called, `remove` from the other page has to wait, which is why "removed"
      // comes last.
      release();
    },
    farewell: () => null,
  });
  // Whoever takes over may have asked for something in the shop before.
  const { api } = openPage();
  const bilal = {
    localId: '1',
    name: 'Bilal',
    phone: '',
    role: 'salesman',
    username: '',
    password: '',
    permissions: null,
  };
  const upsert = api.sharedUsers.upsert(bilal);
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  const others = [api.account.takeOver(), openPage().api.sharedUsers.remove('1')];
  // Time for either call to run too early, as `upsert` is still open.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(done).toEqual([]);
  finish();
  await Promise.all([upsert, ...others]);
  expect(done).toEqual(['taken over', 'removed']);

  // This `upsert` has begun and is never finished. When Amna's shift opens, its page is refused
  // instead of being left to wait.
  const late = expect(openPage().api.sharedUsers.upsert(bilal)).rejects.toThrow('Load it anew');
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(2));
  bridge.openShift('Amna');
  await late;
});

test('each subscription hears every push until it ends, and a closed page is gone at once', async () => {
  const [first, second] = [openPage(), openPage()];
  const heard: string[] = [];
  const end = first.api.shortcuts.onTrigger((id) => heard.push(`a ${id}`));
  first.api.shortcuts.onTrigger((id) => heard.push(`b ${id}`));
  second.api.shortcuts.onTrigger((id) => heard.push(`c ${id}`));
  // Pages connect in their own time, and a push made before that might not find both.
  await vi.waitFor(() => expect(bridge.callers()).toHaveLength(2));
  bridge.push('shortcuts:trigger', 'sale.new');
  // Sorted, because nothing fixes which of the two pages hears the push first.
  await vi.waitFor(() => expect([...heard].sort()).toEqual(['a sale.new', 'b sale.new', 'c sale.new']));
  end();
  const gone = vi.fn();
  // Set on both callers, yet called once, as only the second page closes.
  bridge.callers().forEach((caller) => caller.onGone(gone));
  second.close();
  await vi.waitFor(() => expect(gone).toHaveBeenCalledOnce());
  bridge.push('shortcuts:trigger', 'sale.void');
  // Skips the three notes of the first push. "a" has ended its subscription and the page of "c" is
  // closed, so only "b" is left.
  await vi.waitFor(() => expect(heard.slice(3)).toEqual(['b sale.void']));
});

// One isn't JSON, one is JSON but no object, and one has a number where the call should be.
test.each(['no JSON', 'null', '{"seen":0,"call":7}'])(
  'the frame %s ends its connection, and no other',
  async (frame) => {
    bridge.register('share', { revealInFolder: () => ({ revealed: true }), openExternal: () => ({ opened: true }) });
    const { api } = openPage();
    const socket = new WebSocket(`ws://127.0.0.1:${port}/?session=odd`);
    await once(socket, 'open');
    socket.send(frame);
    await vi.waitFor(() => expect(socket.readyState).toBe(WebSocket.CLOSED), { timeout: 5000 });
    // The page connected to the same bridge is still answered after the odd line has been closed.
    expect(await api.share.openExternal('https://example.com')).toEqual({ opened: true });
  },
);

test('two handlers of one name are refused', () => {
  const handlers = {
    revealInFolder: () => ({ revealed: true }) as const,
    openExternal: () => ({ opened: true }) as const,
  };
  bridge.register('share', handlers);
  // The very same handlers are refused as well, so a second `register` under a name never replaces
  // the first.
  expect(() => bridge.register('share', handlers)).toThrow('registered twice');
});
