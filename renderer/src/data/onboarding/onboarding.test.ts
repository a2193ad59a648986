/*
 * Checks how `onboardingSteps` derives the checklist from two sources: the records in the shared
 * books, which `applyHydration` fills, and the settings, which are passed in. Each case lays its
 * few values over the defaults and compares the keys of the finished steps or the wording of their
 * progress.
 */
import { beforeEach, expect, it } from 'vitest';
import { applyHydration } from '../books';
import { testItem, testParty } from '../books/testRows';
import { noBooks } from '#shared/erp/read/testSnapshot';
import { DEFAULTS } from '#shared/settings/defaults';
import type { OnboardingSettings, SettingsVals } from '#shared/settings/settings';
import { onboardingSteps } from './onboarding';

type Seen = Partial<OnboardingSettings>;

/**
 * Merges `vals` and the seen lists separately, so that a case names only what it changes and the
 * rest stays at the defaults.
 */
const stepsOf = ({ vals = {}, ...seen }: Seen & { vals?: Partial<SettingsVals> } = {}) =>
  onboardingSteps({ vals: { ...DEFAULTS.vals, ...vals }, onboarding: { ...DEFAULTS.onboarding, ...seen } });
/**
 * The keys of the finished steps, in checklist order.
 */
const doneOf = (...given: Parameters<typeof stepsOf>) =>
  stepsOf(...given).flatMap(({ key, done }) => (done ? [key] : []));

// The books are shared by the whole module, so records of one case would otherwise finish steps in
// the next.
beforeEach(() => applyHydration(noBooks()));

it('finds out from the books which steps are done, and takes that back when the last record goes', () => {
  expect(doneOf()).toEqual([]);
  const bankAccounts = [{ id: 1, name: 'Habib', accountNo: '', balance: 0, opening: 0 }];
  applyHydration({
    items: [testItem({ id: 1, name: 'Soap' })],
    parties: [testParty({ id: 1, name: 'Ali' })],
    bankAccounts,
  });
  expect(doneOf()).toEqual(['items', 'parties', 'cash-bank']);
  // Only `items` is given, so the parties and bank accounts stay and just the one step reopens.
  applyHydration({ items: [] });
  expect(doneOf()).toEqual(['parties', 'cash-bank']);
});

it('needs both the address and the phone of the business', () => {
  expect(doneOf({ vals: { companyAddress: 'Mall Road' } })).toEqual([]);
  expect(doneOf({ vals: { companyPhone: '+923001234567' } })).toEqual([]);
  expect(doneOf({ vals: { companyAddress: 'Mall Road', companyPhone: '+923001234567' } })).toEqual([
    'business-details',
  ]);
});

const SETTINGS = 'Configure taxes, printing and preferences to match how you work.';
const REPORTS = 'Open 3 different reports to see how your business is doing.';

// In the second row `items` is not a required category, so three seen pages count as 2/3. In the
// third, four reports exceed the three needed: the step is done and the suffix goes, as it does at
// a count of zero.
it.each<[Seen, string, string, string[]]>([
  [{}, SETTINGS, REPORTS, []],
  [
    { settingsSeen: ['general', 'items', 'taxes'], reportsSeen: ['sale'] },
    `${SETTINGS} (2/3 done)`,
    `${REPORTS} (1/3 opened)`,
    [],
  ],
  [
    { settingsSeen: ['general', 'print', 'taxes'], reportsSeen: ['sale', 'pnl', 'daybook', 'expense'] },
    SETTINGS,
    REPORTS,
    ['settings', 'reports'],
  ],
])('counts what was opened: %j', (seen, settings, reports, done) => {
  // The first four steps depend on the books and the business details; the last two are the ones
  // that count visits.
  expect(
    stepsOf(seen)
      .slice(4)
      .map(({ description }) => description),
  ).toEqual([settings, reports]);
  expect(doneOf(seen)).toEqual(done);
});
