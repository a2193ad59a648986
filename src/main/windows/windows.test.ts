/*
 * Tests how the program's windows are opened, found again, reloaded and replaced, with no real
 * desktop. `register` joins the window code to a real bridge, a clock that moves only when told,
 * and whatever fake desktop the test passes in. Tests then act from two sides: through the
 * returned `windows`, and through a fake socket on which they emit page messages. Addresses
 * recorded by the fake desktop show what was opened and in which order, because window names
 * simply count up from 1.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { BridgeServer } from '#bridge/server';
import type { AppWindow, AppWindows, Crash } from '#platform/windows';
import { createTestClock } from '../clock/testClock';
import { createLog } from '../log';
import { registerWindowIpc } from './windows';

// Replaces `randomUUID` alone and keeps the rest of the module real. Vitest hoists this call above
// the imports, so the window code gets the mock too. It returns undefined until `register` gives
// it an implementation.
vi.mock('node:crypto', async (original) => ({ ...(await original<object>()), randomUUID: vi.fn() }));

/** The program's windows on such a desktop. `connect` opens the line of the first window's page. */
function register(desktop: Partial<AppWindows>) {
  // Starts afresh with each `register`, so the first window of a test is named "1", whatever ran
  // before. The cast is there because plain numerals don't fit the declared UUID type.
  let named = 0;
  vi.mocked(randomUUID as () => string).mockImplementation(() => String(++named));
  const bridge = new BridgeServer(String);
  const giveUp = vi.fn();
  const clock = createTestClock(0);
  const windows = registerWindowIpc({
    bridge,
    desktop: desktop as AppWindows,
    invite: String,
    log: createLog([]),
    clock,
    giveUp,
  });
  const connect = () => {
    // An emitter is enough of a socket here: a test emits `message` or `close` as the page's end
    // would, and reads the answers from the `send` mock.
    const socket = Object.assign(new EventEmitter(), { send: vi.fn(), close() {}, terminate() {} });
    // The id "1" matches the first name that the mocked `randomUUID` hands out, which ties this
    // line to the first window opened.
    bridge.connect(socket, { session: 'one', windowId: '1', seen: 0, loadedFor: bridge.loadedFor });
    return socket;
  };
  return { windows, connect, clock, giveUp };
}

test('a page that asks before its window is in its place gets the true state', async () => {
  const state = { isMaximized: false, isFullScreen: true };
  const window: Partial<AppWindow> = {
    state: async () => state,
    focus: async () => {},
    onState() {},
    onPage() {},
    onClosed() {},
  };
  // Replaced as soon as `open` is called, since a promise runs its executor at once. Nothing is
  // awaited before `place()` below, so `comeForward` has to reach `open` synchronously; otherwise
  // this empty function would run and `opening` would never settle.
  let place = (): void => undefined;
  const desktop: Partial<AppWindows> = {
    onCrash() {},
    open: () => new Promise((done) => (place = () => done(window as AppWindow))),
  };
  const { windows, connect } = register(desktop);
  const opening = windows.comeForward();

  const socket = connect();
  socket.emit('message', JSON.stringify({ call: { number: 1, channel: 'window:getState', args: [] }, seen: 0 }));
  place();
  await opening;
  await vi.waitFor(() =>
    expect(JSON.parse(String(socket.send.mock.lastCall?.[0]))).toEqual({ number: 1, answer: 1, result: state }),
  );
});

test('starting the program again brings the main window, also when only a till is left', async () => {
  const opened: { address: string; focus: () => Promise<void>; close: () => void }[] = [];
  const open = async (address: string): Promise<AppWindow> => {
    const closing: (() => void)[] = [];
    const focus = vi.fn(async () => {});
    // `close` runs the listeners collected from `onClosed`, as if the user had shut that window.
    opened.push({ address, focus, close: () => closing.forEach((listener) => listener()) });
    const window: Partial<AppWindow> = {
      focus,
      onState() {},
      onPage() {},
      onClosed: (listener) => void closing.push(listener),
    };
    return window as AppWindow;
  };
  const desktop: Partial<AppWindows> = { open, onCrash() {} };
  const { windows, connect } = register(desktop);
  const socket = connect();

  // A double click on the program's icon starts it twice.
  await Promise.all([windows.comeForward(), windows.comeForward()]);
  // So does one on "POS".
  for (const number of [1, 2])
    socket.emit('message', JSON.stringify({ call: { number, channel: 'window:openPosWindow', args: [] }, seen: 0 }));
  await vi.waitFor(() => expect(opened).toHaveLength(2));
  opened[0]?.close();
  await windows.comeForward();
  // Two starts and two calls for the till used up only the names 1 and 2. The main window opened
  // after the close is therefore 3.
  expect(opened.map(({ address }) => address)).toEqual(['/?window=1', '/?view=tavo&window=2', '/?window=3']);
  // A focus here would mean that the remaining till had been taken for the main window.
  expect(opened[1]?.focus).not.toHaveBeenCalled();
});

test('loads a page that was stopped while it opened, and no other one, until the window is closed', async () => {
  const load = vi.fn(async () => {});
  const closing: (() => void)[] = [];
  const onClosed: AppWindow['onClosed'] = (listener) => void closing.push(listener);
  const window: Partial<AppWindow> = { load, focus: async () => {}, onState() {}, onPage() {}, onClosed };
  const desktop: Partial<AppWindows> = { onCrash() {}, open: async () => window as AppWindow };
  const { windows, connect, clock } = register(desktop);
  await windows.comeForward();
  // It may still be on its way.
  await clock.advance(9000);
  // The two steps put the wait between 9 and 11 seconds: nothing is loaded at 9000 ms, and the
  // page's own address is by 11000 ms.
  expect(load).not.toHaveBeenCalled();
  await clock.advance(2000);
  expect(load).toHaveBeenCalledWith('/?window=1');

  const socket = connect();
  // With the page connected, even a minute brings no further load.
  await clock.advance(60_000);
  expect(load).toHaveBeenCalledTimes(1);

  // It was loaded anew and refused.
  socket.emit('close', 1001);
  // The lost connection starts the wait again, so a second load is due within these 11 seconds.
  await clock.advance(11_000);
  expect(load).toHaveBeenCalledTimes(2);
  closing.forEach((listener) => listener());
  await clock.advance(60_000);
  expect(load).toHaveBeenCalledTimes(2);
});

test('whoever comes next finds the main window in a new browser, and no other', async () => {
  const shown: string[] = [];
  const isOpen: Partial<AppWindow> = { focus: async () => {}, onState() {}, onPage() {}, onClosed() {} };
  const open = async (address: string): Promise<AppWindow> => {
    shown.push(address);
    // A new object for each window, because two windows sharing one could not be told apart by
    // identity.
    return { ...isOpen } as AppWindow;
  };
  const openAnew = (address: string): Promise<AppWindow> => {
    // Emptying the list first means that what is in it afterwards was opened in the new browser or
    // later.
    shown.length = 0;
    return open(address);
  };
  const { windows, connect } = register({ onCrash() {}, open, openAnew });
  await windows.comeForward();
  const socket = connect();
  const openTill = '{"call":{"number":1,"channel":"window:openPosWindow","args":[]},"seen":0}';
  socket.emit('message', openTill);
  await vi.waitFor(() => expect(shown).toEqual(['/?window=1', '/?view=tavo&window=2']));
  windows.followPerson({ shift: 'amna', isSomebodyIn: true });
  windows.followPerson({ shift: 'nobody', isSomebodyIn: false });
  // Name 3 follows the main window's 1 and the till's 2, so both changes of person together
  // brought one new window, and the till did not come back.
  await vi.waitFor(() => expect(shown).toEqual(['/?window=3']));
  await windows.comeForward();
  expect(shown).toEqual(['/?window=3']);
});

test('windows open again after a crash, on their own pages, until it happens too often', async () => {
  const opened: string[] = [];
  const shown: AppWindow[] = [];
  let crash = (_crash: Crash): void => undefined;
  const desktop: Partial<AppWindows> = {
    onCrash: (listener) => void (crash = listener),
    open: async (address) => {
      opened.push(address);
      const window: Partial<AppWindow> = { onState() {}, onPage() {}, onClosed() {}, focus: async () => {} };
      shown.push(window as AppWindow);
      return window as AppWindow;
    },
  };
  const { windows, giveUp } = register(desktop);
  await windows.comeForward();
  for (const times of [1, 2, 3]) {
    // The last entry is the window that is open now; earlier ones belong to browsers that have
    // already crashed.
    crash({ kind: 'browser', windows: shown.slice(-1), reason: 'killed' });
    await vi.waitFor(() => expect(opened).toHaveLength(times + 1));
    // It is still the main window, of which there is one.
    await windows.comeForward();
  }
  // One first opening and three after crashes. The name stays 1 throughout, so the page returns as
  // the same window, and `afterCrash` tells it why.
  expect(opened).toEqual(['/?window=1', ...Array<string>(3).fill('/?window=1&afterCrash')]);
  expect(giveUp).not.toHaveBeenCalled();
  // The clock never moves in this test, so this fourth crash falls at the same moment as the other
  // three. It ends in `giveUp` and leaves the count of openings at 4.
  crash({ kind: 'browser', windows: shown.slice(-1), reason: 'killed' });
  expect(giveUp).toHaveBeenCalledWith(expect.stringContaining('keeps crashing, so TAVO ends.'));
  expect(opened).toHaveLength(4);
});
