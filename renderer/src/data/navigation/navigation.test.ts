/*
 * Checks the navigation tree against the lookups and translations built around it, then the life
 * of a waiting intent. The intent is module state that the tests share, so each of them takes what
 * it has set.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { TRANSLATIONS, translate } from '../translations/translations';
import { consumeNavIntent, setNavIntent } from './intent';
import { BOTTOM_TABS, findParentCategoryKey, getAllNavTargets, isNavKey, MAIN_NAV, SETTINGS_NAV_ITEM } from './nav';
import { catLabel, labelForCategory } from './settingsCategories';

describe('the navigation', () => {
  it('offers every section and page as a target', () => {
    const targets = getAllNavTargets();
    expect(targets.slice(0, 3).map((target) => target.label)).toEqual(['Home', 'Parties', 'Parties › Party Details']);
    expect(targets.slice(-2).map((target) => target.key)).toEqual(['tickets', 'settings']);
    // A key that stood twice in the tree would make the set smaller than the list.
    expect(new Set(targets.map((target) => target.key)).size).toBe(targets.length);
  });

  it('tells sections from pages', () => {
    // Only a page inside a section has a parent. `sale` is a section itself, `home` stands at the
    // top level, and `settings` is outside the tree, so all three give undefined.
    expect(['tavo', 'home', 'sale', 'settings'].map(findParentCategoryKey)).toEqual([
      'sale',
      undefined,
      undefined,
      undefined,
    ]);
    // `toString` is a name that every plain object inherits, so a lookup with `in` would accept
    // it. The set of keys does not.
    expect(['profile', 'close-year', 'toString'].map(isNavKey)).toEqual([true, true, false]);
  });

  it('has every label in every language', () => {
    const labels = [
      ...MAIN_NAV,
      ...MAIN_NAV.flatMap((entry) => entry.submenu ?? []),
      SETTINGS_NAV_ITEM,
      ...BOTTOM_TABS,
    ].map((entry) => entry.label);
    expect(labels.filter((label) => !(label in TRANSLATIONS.rows))).toEqual([]);
    expect(
      Object.values(TRANSLATIONS.rows).filter((row) => row.length !== 6 || row.some((cell) => cell.trim() === '')),
    ).toEqual([]);
  });

  // Text comes back unchanged when the language or the exact spelling has no translation.
  // `constructor` guards against finding an inherited property in place of a row.
  it.each([
    ['es', 'Home', 'Inicio'],
    ['en', 'Home', 'Home'],
    ['de', 'Home', 'Home'],
    ['es', 'home', 'home'],
    ['es', 'constructor', 'constructor'],
  ])('shows in %s for "%s" "%s"', (language, text, shown) => expect(translate(language, text)).toBe(shown));

  it('names the settings categories', () => {
    expect([catLabel('tax-integration'), catLabel('unknown'), labelForCategory('unknown')]).toEqual([
      'Integration',
      'unknown',
      '',
    ]);
  });
});

describe('word left for the next page', () => {
  afterEach(() => vi.useRealTimers());

  it('waits for the page that it is meant for, and is taken once', () => {
    // There is one place for an intent, so the second call replaces the first. Asking for another
    // type leaves the waiting one where it is.
    setNavIntent({ type: 'party', id: 3 });
    setNavIntent({ type: 'item-category', id: 4 });
    expect([consumeNavIntent('party'), consumeNavIntent('item')]).toEqual([undefined, undefined]);
    expect(consumeNavIntent('item-category')).toMatchObject({ id: 4 });
    expect(consumeNavIntent('item-category')).toBeUndefined();
  });

  // The limit itself still counts: an age of 5000 ms passes and 5001 does not.
  it.each([
    [5000, true],
    [5001, false],
  ])('after %d ms still counts: %s', (wait, counts) => {
    // Must come before the intent is set, since its time is read from the clock at that moment.
    vi.useFakeTimers();
    setNavIntent({ type: 'report', key: 'stock' });
    vi.advanceTimersByTime(wait);
    expect(consumeNavIntent('report') !== undefined).toBe(counts);
    // With the clock turned back the age would be negative and count as fresh. Getting nothing
    // therefore proves that the first call removed the intent even when it was too old.
    vi.setSystemTime(0);
    expect(consumeNavIntent('report')).toBeUndefined();
  });
});
