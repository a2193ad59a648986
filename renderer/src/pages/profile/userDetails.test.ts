/*
 * Checks how a user's name, picture, flags and details are prepared for the profile page, mostly
 * with values that are empty, malformed or out of range.
 */
import { expect, it } from 'vitest';
import { fmt } from './parts/times';
import { detailCardsOf, fullName, isTruthyFlag, resolveAvatarUrl } from './userDetails';

it.each([
  [{ first_name: 'Amna', last_name: 'Khan', username: 'amna' }, 'Amna Khan'],
  [{ first_name: '', last_name: 'Khan' }, 'Khan'],
  [{ username: 'amna' }, 'amna'],
  [{}, 'TAVO User'],
])('calls %j "%s"', (user, name) => expect(fullName(user)).toBe(name));

it.each([
  ['a/b.png', 'https://cloud.pk/a/b.png'],
  ['//a/b.png', 'https://cloud.pk/a/b.png'],
  ['HTTP://A.PK/B.PNG', 'HTTP://A.PK/B.PNG'],
  ['', undefined],
])('finds the picture "%s" at %s', (avatar, url) => expect(resolveAvatarUrl(avatar, 'https://cloud.pk')).toBe(url));

it('takes only true and 1 for a flag that is set', () => {
  expect([true, 'true', 1, '1', 0, '0', 'yes', 2, null].filter(isTruthyFlag)).toEqual([true, 'true', 1, '1']);
});

// None of these times gives a date, so the Activity card vanishes, while group 0 stays because it
// is tested as the text '0'.
it.each([0, '', 'soon', -5, 1e30])('shows group 0, and no activity for the time %j', (time) => {
  expect(detailCardsOf({ group_id: 0, email: '', phone: null, created_on: time, last_login: null })).toEqual([
    { title: 'Account Info', rows: [{ field: 'group_id', label: 'Group ID', value: '0' }] },
  ]);
});

it("shows times with the day first, and reads the service's as UTC", () => {
  // Months count from 0, so 2 is March. Built in local time, the expected text holds in any time
  // zone.
  const seconds = new Date(2024, 2, 5, 7, 8).getTime() / 1000;
  expect(detailCardsOf({ created_on: String(seconds) })[0]?.rows[0]?.value).toBe('05/03/2024 07:08 AM');
  // The nine seconds make no difference, as `fmt` stops at minutes.
  expect(fmt('2024-03-05 07:08:09')).toBe(fmt(Date.UTC(2024, 2, 5, 7, 8)));
  expect(fmt('never')).toBe('');
});
