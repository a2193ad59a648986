/*
 * Runs settings stores against a fake host whose answers wait in a queue, so that a test can look
 * at the state between a change and its confirmation. A store's requests pile up until `handle`
 * works through them; each write then reaches all windows before its own promise settles. The
 * cases check that pending changes survive loads, echoes, other windows and resets.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULTS, HOST_DEFAULTS } from '#shared/settings/defaults';
import { mergeIn } from '#shared/settings/merge';
import { createSettingsStore } from './createSettingsStore';
import type { ScreenPatch, SettingsPersistence } from './settingsPersistence';

/**
 * A host that answers only when the test calls `handle`. Like the real one, it pushes each changed document to every
 * window before it answers.
 */
class Host {
  document: ScreenPatch = structuredClone(HOST_DEFAULTS);
  private readonly windows: ((document: ScreenPatch) => void)[] = [];
  private requests: (() => void)[] = [];

  /**
   * Queues the work instead of doing it, so a patch is merged into the document as it is when
   * handled, not when sent. A throw becomes a rejection.
   */
  private ask<T>(work: () => T): Promise<T> {
    return new Promise((resolve, reject) => {
      this.requests.push(() => {
        try {
          resolve(work());
        } catch (error) {
          reject(error);
        }
      });
    });
  }

  /**
   * Each window gets its own copy, so that no store shares objects with the host or with another
   * window.
   */
  private push(document: ScreenPatch): ScreenPatch {
    this.document = document;
    for (const window of this.windows) window(structuredClone(document));
    return document;
  }

  /**
   * An arrow property, because the tests pass `host.open` on without its host.
   */
  open = (): SettingsPersistence => ({
    getSettings: () => this.ask(() => structuredClone(this.document)),
    setSettings: (patch) => this.ask(() => this.push(mergeIn(this.document, patch))),
    resetSettings: () => this.ask(() => this.push(structuredClone(HOST_DEFAULTS))),
    onSettingsChanged: (callback) => {
      this.windows.push(callback);
      return () => undefined;
    },
  });

  /** Handles the oldest requests, one after another. */
  async handle(count = Infinity): Promise<void> {
    // Looks at the length anew each round, since an answer may lead to further requests.
    for (let handled = 0; handled < count && this.requests.length > 0; handled++) {
      this.requests.shift()?.();
      // A timer runs after the pending promise callbacks, so the stores have taken in one answer
      // before the next request is handled.
      await new Promise((resolve) => setTimeout(resolve));
    }
  }
}

async function openWindow(host: Host): Promise<ReturnType<typeof createSettingsStore>> {
  const store = createSettingsStore(host.open);
  // Not awaited: the load can't end before `handle` answers it, and waiting here would hang.
  void store.ensureInit();
  await host.handle();
  return store;
}

describe('the settings of a page', () => {
  it('start at the defaults and take the stored values when they come', async () => {
    const host = new Host();
    host.document = { checks: { it_barcode: true }, gateLog: { kept: 1 } } as ScreenPatch;
    const store = createSettingsStore(host.open);
    expect([store.isReady(), store.getSettings()]).toEqual([false, DEFAULTS]);
    void store.ensureInit();
    await host.handle();
    expect(store.isReady()).toBe(true);
    expect(store.getSettings()).toEqual({
      ...DEFAULTS,
      checks: { ...DEFAULTS.checks, it_barcode: true },
      gateLog: { kept: 1 },
    });
  });

  it('are ready at the defaults when they cannot be read', async () => {
    const broken = { ...new Host().open(), getSettings: () => Promise.reject(new Error('no')) };
    const store = createSettingsStore(() => broken);
    await store.ensureInit();
    expect([store.isReady(), store.getSettings()]).toEqual([true, DEFAULTS]);
  });

  // Handling the first write pushes a document that still has `copies` at '1'. The store must lay
  // its second, unanswered change over it, or the field would jump back from '3'.
  it('never flip a switch back while the host works through several changes', async () => {
    const host = new Host();
    const store = await openWindow(host);
    const seen: unknown[] = [];
    store.subscribe(() => seen.push([store.getSettings().checks.pr_autoCut, store.getSettings().vals.copies]));
    store.setSettings({ checks: { pr_autoCut: true } });
    store.setSettings({ vals: { copies: '3' } });
    await host.handle();
    // The first notice comes from the first change alone, so `copies` is still at its default.
    expect(seen[0]).toEqual([true, '1']);
    expect(seen.slice(1).every((state) => JSON.stringify(state) === '[true,"3"]')).toBe(true);
    expect(host.document).toMatchObject({ checks: { pr_autoCut: true }, vals: { copies: '3' } });
  });

  // The load is asked for first and answers with the defaults, so the theme survives only if the
  // pending change is applied again on top.
  it('keep a change that was made before the stored values came', async () => {
    const host = new Host();
    const store = createSettingsStore(host.open);
    void store.ensureInit();
    store.setSettings({ appearance: { themeMode: 'dark' } });
    await host.handle();
    expect(store.getSettings().appearance.themeMode).toBe('dark');
  });

  it('follow other windows, whose later change wins', async () => {
    const host = new Host();
    const [main, till] = [await openWindow(host), await openWindow(host)];
    main.setSettings({ vals: { companyName: 'First' } });
    till.setSettings({ vals: { companyName: 'Second' } });
    // Only the write of `main` is handled. Its push reaches both windows, but `till` still has its
    // own unanswered change on top and goes on showing 'Second'.
    await host.handle(1);
    expect([main, till].map((store) => store.getSettings().vals.companyName)).toEqual(['First', 'Second']);
    await host.handle();
    expect([main, till].map((store) => store.getSettings().vals.companyName)).toEqual(['Second', 'Second']);
  });

  it('stay at the defaults after a reset, whatever was on its way', async () => {
    const host = new Host();
    const store = await openWindow(host);
    store.setSettings({ vals: { companyName: 'Corner Shop' }, txnEntry: { soundOnScan: false } });
    const reset = store.resetSettings();
    const names: string[] = [];
    // Subscribes after both calls, so the notice of the new name is already past. Of the later
    // ones, the push of the first write carries 'Corner Shop', which the pending reset must hide.
    store.subscribe(() => names.push(store.getSettings().vals.companyName));
    await host.handle();
    await reset;
    expect(new Set(names)).toEqual(new Set(['My Business']));
    expect(store.getSettings()).toEqual(DEFAULTS);
  });

  // Compares by identity with `toBe`, because views are redrawn when an object is replaced, even
  // by an equal one.
  it('stay the same object through their own echo, and so does a group that another window left alone', async () => {
    const host = new Host();
    const [main, till] = [await openWindow(host), await openWindow(host)];
    main.setSettings({ vals: { companyName: 'C' } });
    // Taken after the change but before its echo, so `typed` already holds the new name.
    const [typed, { taxIntegration }] = [main.getSettings(), till.getSettings()];
    await host.handle();
    expect(main.getSettings()).toBe(typed);
    expect(till.getSettings().vals.companyName).toBe('C');
    expect(till.getSettings().taxIntegration).toBe(taxIntegration);
  });

  // A reset has a caller who waits for it, so the refusal must reach that caller as a rejection.
  it('report a reset that the host refuses', async () => {
    const host = new Host();
    const refusing = { ...host.open(), resetSettings: () => Promise.reject(new Error('Disk full')) };
    const store = createSettingsStore(() => refusing);
    await expect(store.resetSettings()).rejects.toThrow('Disk full');
    expect(store.getSettings()).toEqual(DEFAULTS);
  });
});
