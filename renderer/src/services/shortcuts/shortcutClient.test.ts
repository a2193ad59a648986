/*
 * Tests the shortcut client with a bare EventTarget as the window, so key presses need no browser
 * page. Each test imports the client anew after the globals are stubbed, because its handlers and
 * bindings live in module variables. `press` sends a key and tells whether the client claimed it.
 * The first group runs without `api`, on the built-in bindings; the second stubs a host whose
 * captured listeners let a test play the menu.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DEFAULT_SHORTCUTS, type ShortcutBinding } from '#shared/shortcuts/shortcuts';

type Client = typeof import('./shortcutClient');

const page = new EventTarget();
class Field extends EventTarget {
  /**
   * Together with the stub of `Element`, this makes the client take the target for a field,
   * whatever selector it asks for.
   */
  matches = (): boolean => true;
}

/** Whether the page's own action for the key was stopped. */
function press(key: string, { ctrlKey = false, repeat = false, target = page as EventTarget } = {}): boolean {
  const event = new Event('keydown', { cancelable: true });
  const pressed = { key, code: '', ctrlKey, metaKey: false, altKey: false, shiftKey: false, repeat };
  // An event's `target` has only a getter, so `Object.assign` would throw on it; an own property
  // hides it.
  Object.defineProperty(Object.assign(event, pressed), 'target', { value: target });
  // `dispatchEvent` answers false once a listener has called `preventDefault`, hence the negation.
  return !page.dispatchEvent(event);
}

let client: Client;
beforeEach(async () => {
  vi.stubGlobal('window', page);
  vi.stubGlobal('Element', Field);
  vi.resetModules();
  client = await import('./shortcutClient');
});
afterEach(() => vi.unstubAllGlobals());

describe('without a host', () => {
  it('runs what the keys stand for, and leaves other keys alone', async () => {
    const signOut = vi.fn();
    client.registerHandler('system.logout', signOut);
    const end = await client.init();
    expect([press('l', { ctrlKey: true }), press('k', { ctrlKey: true })]).toEqual([true, false]);
    expect(signOut.mock.calls).toEqual([['system.logout']]);
    end();
    expect(press('l', { ctrlKey: true })).toBe(false);
  });

  it('goes on when a frame starts before the one that it replaces has ended', async () => {
    // Each `init` adds a listener function of its own. Were it one shared function, the page would
    // keep it once and `before()` would remove it for both. F2 counts as claimed although no
    // handler is registered.
    const [before, now] = [await client.init(), await client.init()];
    before();
    expect(press('F2')).toBe(true);
    now();
    expect(press('F2')).toBe(false);
  });

  it('runs once for a key that is held, and keeps the browser from acting on it', async () => {
    const print = vi.fn();
    client.registerHandler('device.printReceipt', print);
    const end = await client.init();
    expect([false, true, true].map((repeat) => press('p', { ctrlKey: true, repeat }))).toEqual([true, true, true]);
    expect(print).toHaveBeenCalledOnce();
    end();
  });

  it('refuses to change shortcuts', async () => {
    await expect(client.updateBinding('sale.new', 'F9')).rejects.toThrow(
      'Customizing shortcuts is only supported in the desktop app for now',
    );
    await expect(client.addBinding({ label: 'a', navKey: 'home', accelerator: 'F9' })).rejects.toThrow(
      'Adding shortcuts is only',
    );
    await expect(client.removeBinding('a')).rejects.toThrow('Removing shortcuts is only');
    expect(await client.getBindings()).toEqual(DEFAULT_SHORTCUTS);
  });

  it('calls a callback once, however often it was registered', async () => {
    const stop = await client.init();
    const [first, second] = [vi.fn(), vi.fn()];
    const end = client.registerHandler('sale.new', first);
    client.registerHandler('sale.new', first);
    client.registerHandler('sale.new', second);
    press('F2');
    end();
    press('F2');
    stop();
    // The handlers form a set, so `first` is held once and a single `end()` removes it: it hears
    // the first F2 only, `second` hears both.
    expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 2]);
  });
});

describe('with a host', () => {
  const letter: ShortcutBinding = {
    id: 'navigation.custom.1',
    label: 'Items',
    category: 'navigation',
    accelerator: 'A',
    menu: true,
  };
  let trigger: (id: string) => void;
  let menuChanged: () => void;
  const shortcuts = {
    getBindings: vi.fn(async () => [...DEFAULT_SHORTCUTS]),
    removeBinding: vi.fn(async () => {
      throw new Error('"sale.new" is not a removable custom shortcut');
    }),
    // Keeps the client's listener, so that a test can fire it, and answers a function that ends
    // nothing.
    onTrigger: (listener: typeof trigger) => ((trigger = listener), () => undefined),
  };
  beforeEach(() =>
    vi.stubGlobal('api', {
      shortcuts,
      menu: { onChanged: (listener: () => void) => ((menuChanged = listener), () => undefined) },
    }),
  );

  it('runs what is chosen in the menu, and follows changes of other windows', async () => {
    const run = vi.fn();
    client.registerHandler('sale.new', run);
    client.registerHandler(letter.id, run);
    await client.init();
    trigger('sale.new');
    // Must come after `init`, which asks for the bindings itself and would use up this single
    // answer.
    shortcuts.getBindings.mockResolvedValueOnce([letter]);
    menuChanged();
    // The new list arrives asynchronously, so the press is repeated until it is claimed. That
    // success ends the wait, so `run` gets the letter once.
    await vi.waitFor(() => expect(press('a')).toBe(true));
    expect(press('a', { target: new Field() })).toBe(false);
    expect(run.mock.calls).toEqual([['sale.new'], [letter.id]]);
  });

  it('passes on only the sentence of a refusal', async () => {
    // An Error as the expectation compares the whole message, where a string would also match a
    // part of it.
    await expect(client.removeBinding('sale.new')).rejects.toThrow(
      new Error('"sale.new" is not a removable custom shortcut'),
    );
  });
});
