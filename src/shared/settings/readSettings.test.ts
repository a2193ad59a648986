/*
 * Checks that `withoutBadValues` repairs or drops what can't be read in stored settings, and
 * leaves the rest alone, even keys that it doesn't know. Apart from the first test, all go through
 * `read`, which lays the cleaned document over the defaults, so a dropped value shows up as its
 * default. The last test makes up its documents at random and compares the shape of the result
 * with that of the defaults.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { DEFAULTS, HOST_DEFAULTS } from './defaults';
import { isPlainObject, mergeIn } from './merge';
import { withoutBadValues } from './readSettings';
import type { ScreenSettings } from './settings';

/**
 * The copy is needed because `mergeIn` hands on untouched groups as they are: a change to a result
 * would otherwise reach `DEFAULTS`.
 */
const read = (stored: object): ScreenSettings => mergeIn(structuredClone(DEFAULTS), withoutBadValues(stored));

test('nothing that a shop can set is lost, nor what only a newer version knows', () => {
  const shop: ScreenSettings & { later: unknown } = {
    ...structuredClone(DEFAULTS),
    vals: {
      ...DEFAULTS.vals,
      companyLogo: 'logo-1.png',
      unsentDetails: ['companyName'],
      googleBusinessConnected: true,
    },
    appearance: { accent: 'pink', fontSize: 'lg', themeMode: 'system', language: 'ur' },
    taxRates: [],
    taxGroups: [{ id: 'g', name: 'Both', rateIds: ['a', 'b'] }],
    customFields: { item: [{ id: 'cf', label: 'Shelf', type: 'Yes/No' }], party: [] },
    docNumberFormats: { estimate: { prefix: '', startNumber: 700, digits: 8 } },
    sync: {
      enabled: true,
      lastSyncedAt: '2026-01-01T00:00:00.000Z',
      users: [{ id: 'u', name: 'Bilal', phone: '03001234567', role: 'r', isOwner: false, username: 'bilal' }],
      roles: [{ id: 'r', name: 'Night', description: '', builtIn: false, permissions: { sale: { view: true } } }],
    },
    tour: { auto: false, seen: { home: true } },
    webSyncCursors: { products: '2026' },
    later: [null, { deep: null }],
  };
  Object.assign(shop.checks, { later_check: null });
  // Compared without a merge, which could hide a loss by filling in the default. The empty
  // `taxRates` must stay empty, too, and not become the five default rates.
  expect(withoutBadValues(shop)).toEqual(shop);
  expect(withoutBadValues(HOST_DEFAULTS)).toEqual(HOST_DEFAULTS);
});

test('a bad value has its default, and all beside it stay', () => {
  const { toggles, sync, taxIntegration, vals, backup, appearance, taxRates, docNumberFormats } = read({
    toggles: null,
    vals: { companyName: 'Corner Shop', copies: 3, terms: {} },
    appearance: { accent: 'none', themeMode: 'dark' },
    sync: { enabled: true, users: [null, { id: 'u', name: 'Bilal', phone: null }, { name: 'nobody' }], roles: 'all' },
    taxIntegration: { fbr: { ntn: '123', mode: null }, srb: null },
    taxRates: [{ id: 'gst', name: 'GST', rate: '17' }],
    backup: { retentionCount: null, autoEnabled: true },
    docNumberFormats: {
      // No number could follow this one.
      'sale-invoices': { prefix: 'S', startNumber: Number.MAX_SAFE_INTEGER - 1, digits: 3 },
      // Letters without a width, which nobody sees in the box.
      estimate: { prefix: `EST${'\u200B'.repeat(10_000)}`, startNumber: 7, digits: 1 },
    },
  });
  expect(toggles).toEqual(DEFAULTS.toggles);
  // A number is turned into text where text belongs, so 3 copies become '3'; a record can't be, so
  // `terms` has its default.
  expect(vals).toEqual({ ...DEFAULTS.vals, companyName: 'Corner Shop', copies: '3' });
  expect(appearance).toEqual({ ...DEFAULTS.appearance, themeMode: 'dark' });
  // Of three users one is left: null goes, and so does the one without an id. Bilal stays, with
  // blanks for what is bad or missing.
  expect(sync).toEqual({
    ...DEFAULTS.sync,
    enabled: true,
    users: [{ id: 'u', name: 'Bilal', phone: '', role: '', isOwner: false }],
  });
  // `mergeIn` would replace `fbr` whole, as it lies two levels deep. Its other keys must therefore
  // be filled in by the cleaning itself.
  expect(taxIntegration).toEqual({
    ...DEFAULTS.taxIntegration,
    fbr: { ...DEFAULTS.taxIntegration.fbr, ntn: '123' },
  });
  // Unlike the copies above, a rate given as text isn't converted: '17' becomes 0.
  expect(taxRates).toEqual([{ id: 'gst', name: 'GST', rate: 0, type: 'GST' }]);
  expect(backup).toEqual({ ...DEFAULTS.backup, autoEnabled: true });
  expect(docNumberFormats).toMatchObject({
    'sale-invoices': { prefix: 'S', startNumber: 1, digits: 3 },
    estimate: { prefix: '', startNumber: 7, digits: 1 },
  });
});

test('whatever somebody says that they have seen, there is room for what the next one sees', () => {
  // Too much in both ways: thousands of short names, and a single huge one.
  const junk = [...Array.from({ length: 5000 }, (_, index) => `junk ${index}`), 'x'.repeat(190_000)];
  const { tour, onboarding } = read({
    tour: { seen: Object.fromEntries(junk.map((name) => [name, true])) },
    onboarding: { reportsSeen: junk, settingsSeen: junk, landingKey: junk.at(-1) },
  });
  // Starts from what the first reading kept. Had that filled all the room, the new entries at the
  // end would be the ones to go.
  const after = read({
    tour: { auto: false, seen: { ...tour.seen, home: true } },
    onboarding: { ...onboarding, reportsSeen: [...onboarding.reportsSeen, 'sale'] },
  });
  expect([after.tour.auto, after.tour.seen.home, after.onboarding.reportsSeen.at(-1)]).toEqual([false, true, 'sale']);
  expect(JSON.stringify([after.tour, after.onboarding]).length).toBeLessThan(10_000);
});

/** Whether a value can be read wherever the default can: records are records, lists are lists, and so on. */
function isLike(value: unknown, normal: unknown): boolean {
  if (Array.isArray(normal)) return Array.isArray(value) && !value.includes(null);
  if (isPlainObject(normal))
    return isPlainObject(value) && Object.entries(normal).every(([key, inner]) => isLike(value[key], inner));
  // A default of null doesn't tell the type, as with `lastSyncedAt`, so text will do as well.
  return normal === null ? value === null || typeof value === 'string' : typeof value === typeof normal;
}

// No retry, as a second run draws other documents and could pass by luck.
test('whatever a document holds, the settings that come of it can be read', { retry: 0 }, () => {
  // Null is added on its own so that it comes up often.
  const values = fc.oneof(fc.jsonValue({ maxDepth: 2 }), fc.constant(null));
  const groups = Object.entries(DEFAULTS).map(([name, group]): [string, fc.Arbitrary<unknown>] => {
    const keys = isPlainObject(group) ? Object.keys(group) : [];
    const inner = Object.fromEntries(keys.map((key) => [key, values]));
    return [name, fc.oneof(values, fc.record(inner, { requiredKeys: [] }), fc.array(values))];
  });
  fc.assert(
    fc.property(fc.record(Object.fromEntries(groups), { requiredKeys: [] }), (document) => {
      const settings = read(document);
      // Filtering down to the groups that fail makes the report name them.
      expect(Object.entries(DEFAULTS).filter(([name, group]) => !isLike(Reflect.get(settings, name), group))).toEqual(
        [],
      );
    }),
  );
});
