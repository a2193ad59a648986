/*
 * Runs the real settings store as a browser page would, on a fake `localStorage` and a fake
 * IndexedDB. Each `load` evaluates the modules anew while the storage stays, so a second `load`
 * within a test shows what a reloaded page would find. Saves mostly run in the background, which
 * is why several tests poll or wait for a timer before they look at the storage.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { LOCAL_KEY } from './settingsPersistence';

// A browser without a host: the document in local storage, the secrets sealed beside it.
const entries = new Map<string, string>();
/**
 * While this is true, writes throw as on a full device; reading and removing still work.
 */
let full = false;
vi.stubGlobal('localStorage', {
  getItem: (key: string) => entries.get(key) ?? null,
  setItem: (key: string, value: string) => {
    if (full) throw new Error('QuotaExceededError');
    entries.set(key, value);
  },
  removeItem: (key: string) => entries.delete(key),
});

/**
 * Secrets are stored after `setSettings` has returned, so the tests poll for them, for up to ten
 * seconds.
 */
const PATIENCE = { timeout: 10_000 };

type Store = typeof import('./settingsStore');

/** Loads the page anew, with what an earlier page has stored. */
async function load(): Promise<Store> {
  // Without this, the import would return the cached store, and a test would read its memory
  // instead of the storage.
  vi.resetModules();
  const store = await import('./settingsStore');
  await store.ensureInit();
  return store;
}

const stored = (): unknown => JSON.parse(entries.get(LOCAL_KEY) ?? 'null');

beforeEach(async () => {
  full = false;
  entries.clear();
  // Clearing the map removes the document; the reset also empties the secrets that an earlier test
  // left in the vault.
  await (await load()).resetSettings();
});

it('changes one thing at a time and stores only what was changed', async () => {
  const store = await load();
  store.toggleCheck('it_barcode');
  store.setDocNumberFormat('gate-pass', { digits: 4 });
  store.setDocNumberFormat('estimate', { startNumber: 70 });
  store.setDefaultTemplate('regular');
  store.setSettings({ taxRates: [] });
  // A number format is stored whole: setting `digits` to 4 also writes the prefix and start number
  // it had by default. The empty `taxRates` must survive as a change and not fall back to the
  // defaults.
  const written = {
    checks: { it_barcode: true, pr_thermalDefault: false, pr_regDefault: true },
    docNumberFormats: {
      'gate-pass': { prefix: 'gate-pass', startNumber: 1, digits: 4 },
      estimate: { prefix: 'EST', startNumber: 70, digits: 1 },
    },
    print: { tab: 'regular' },
    taxRates: [],
  };
  expect(store.getSettings()).toMatchObject(written);
  expect((await load()).getSettings()).toEqual(store.getSettings());
  expect(stored()).toEqual(written);
});

it('keeps secrets out of the stored text and finds them again', async () => {
  const store = await load();
  const { taxIntegration } = store.getSettings();
  store.setSettings({
    taxIntegration: { ...taxIntegration, srb: { ...taxIntegration.srb, posUser: 'till', posPass: 'hush' } },
  });
  await vi.waitFor(
    async () =>
      expect((await load()).getSettings().taxIntegration.srb).toMatchObject({ posUser: 'till', posPass: 'hush' }),
    PATIENCE,
  );
  // The `srb` group itself stays in the document; only the values of its secrets are taken out.
  expect(entries.get(LOCAL_KEY)).toContain('srb');
  expect(entries.get(LOCAL_KEY)).not.toMatch(/till|hush/);
  await (await load()).resetSettings();
  const after = await load();
  after.setSettings({ taxIntegration: { srb: taxIntegration.srb } });
  await after.ensureInit();
  expect((await load()).getSettings().taxIntegration.srb.posPass).toBe('');
});

it('takes secrets over that an older version stored in the clear', async () => {
  entries.set(
    LOCAL_KEY,
    JSON.stringify({ sync: { enabled: true, users: [{ id: 'u_1', name: 'Ali', password: 'hush' }] } }),
  );
  const users = [{ id: 'u_1', name: 'Ali', password: 'hush' }];
  // The first page still finds the password in the document and moves it in the background. Once
  // the text no longer contains it, the next page can only have it from the vault.
  expect((await load()).getSettings().sync).toMatchObject({ enabled: true, users });
  await vi.waitFor(() => expect(entries.get(LOCAL_KEY)).not.toContain('hush'), PATIENCE);
  expect((await load()).getSettings().sync).toMatchObject({ enabled: true, users });
});

// Text that doesn't parse is read as no document at all, so the change is merged into an empty one
// and overwrites the entry.
it('starts at the defaults from a damaged entry, which the next change replaces', async () => {
  entries.set(LOCAL_KEY, '{"vals": {');
  const store = await load();
  expect(store.getSettings().vals.companyName).toBe('My Business');
  store.setVal('companyName', 'Corner Shop');
  await vi.waitFor(() => expect(stored()).toEqual({ vals: { companyName: 'Corner Shop' } }), PATIENCE);
});

it('keeps a change in memory that the full storage refuses', async () => {
  const store = await load();
  full = true;
  store.setPrint({ companyLogo: 'logo.png' });
  // Loading another page also gives the refused write time to fail. The first store must still
  // have the logo afterwards.
  await (await load()).ensureInit();
  expect(store.printLogoRef(store.getSettings())).toBe('logo.png');
  expect(stored()).toBeNull();
});

it('says once that typed changes were not stored, and leaves the saying to a form that waits', async () => {
  const store = await load();
  const said: string[] = [];
  // Imported after `load`, so that it is the same module instance through which this store sends
  // its toasts.
  (await import('#kit/toasts/notify')).overhearToasts(({ title }) => said.push(title));
  full = true;
  await expect(store.saveSettings({ vals: { companyName: 'C' } })).rejects.toThrow('storage is full');
  expect(said).toEqual([]);
  // All three saves fail, but the last two fall within the five seconds after the first message
  // and stay silent.
  for (const name of ['Co', 'Cor', 'Corn']) store.setVal('companyName', name);
  await new Promise((resolve) => setTimeout(resolve));
  expect(said).toEqual(['Could not save the settings']);
});

it('spares the backup plan in a reset that is told to', async () => {
  const store = await load();
  await store.saveSettings({ backup: { retentionCount: 30 }, vals: { companyName: 'Corner Shop' } });
  await store.resetSettings(['backup']);
  // The first store shows what the reset left in memory, the newly loaded one what it left in the
  // storage.
  for (const { getSettings } of [store, await load()])
    expect(getSettings()).toMatchObject({ backup: { retentionCount: 30 }, vals: { companyName: 'My Business' } });
});

it('prints the business logo where print has none of its own', async () => {
  const store = await load();
  store.setVal('companyLogo', 'profile.png');
  // An empty string counts as no logo, so the one from the business profile is used.
  store.setPrint({ companyLogo: '' });
  expect(store.printLogoRef(store.getSettings())).toBe('profile.png');
});
