/*
 * Checks how rates and groups depend on each other, and how withEntry merges a saved entry into a
 * list that may have changed since it was opened.
 */
import { expect, it } from 'vitest';
import type { TaxRate } from '#shared/settings/settings';
import { withEntry } from '#shared/records/changes';
import { combinedRate, withoutRate } from './taxLists';

const rate = (id: string, percent: number): TaxRate => ({ id, name: id, rate: percent, type: 'GST' });
const taxRates = [rate('a', 0.1), rate('b', 0.2)];

it('adds up the members of a group that are still there', () => {
  // 'gone' has no rate and adds nothing. The plain sum would be 0.30000000000000004, so toBe(0.3)
  // holds only because of the rounding to 12 digits.
  expect(combinedRate(['a', 'gone', 'b'], taxRates)).toBe(0.3);
});

it('takes a deleted rate out of every group', () => {
  const taxGroups = [['a', 'b'], ['a']].map((rateIds, id) => ({ id: String(id), name: 'Group', rateIds }));
  const after = withoutRate({ taxRates, taxGroups }, 'a');
  expect([after.taxRates, ...after.taxGroups.map(({ rateIds }) => rateIds)]).toEqual([[taxRates[1]], ['b'], []]);
});

it('edits an entry in its place, and adds one once however often it is saved', () => {
  // 'a' is replaced where it stands and 'c' is added at the end. The second 'c' replaces the
  // first, as a repeated save of the same new entry would.
  const saved = [rate('a', 5), rate('c', 1), rate('c', 2)].reduce((list, entry) => withEntry(list, entry), taxRates);
  expect(saved).toEqual([rate('a', 5), rate('b', 0.2), rate('c', 2)]);
});

it.each([
  ['name', 'GST 5'],
  ['rate', 5],
  ['type', 'VAT'],
])('changes the %s of a rate alone', (field, value) => {
  const [opened] = taxRates;
  // The rate as another window has stored it meanwhile. It differs from the opened one in each
  // field, so a field wrongly written back would show.
  const elsewhere: TaxRate = { id: 'a', name: 'Elsewhere', rate: 7, type: 'Other' };
  const saved = withEntry([elsewhere], { ...opened!, [field]: value }, opened);
  expect(saved).toEqual([{ ...elsewhere, [field]: value }]);
});
