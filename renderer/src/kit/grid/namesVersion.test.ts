/*
 * Changes a list of parties in place and checks whether its version grows, which it should for
 * ids, names and length but not for a balance.
 */
import { expect, it } from 'vitest';
import { namesVersion } from './namesVersion';

type Party = { id: number; name: string; balance?: number };

it.each<[string, (parties: Party[]) => unknown, boolean]>([
  ['another balance', (parties) => (parties[1] = { id: 2, name: 'Noor', balance: 5 }), false],
  ['another name', (parties) => (parties[1] = { id: 2, name: 'Nur' }), true],
  ['a namesake in its place', (parties) => (parties[1] = { id: 3, name: 'Noor' }), true],
  ['one less', (parties) => parties.pop(), true],
])('the version of the names after %s', (_, change, grows) => {
  const parties: Party[] = [
    { id: 1, name: 'Ahmed' },
    { id: 2, name: 'Noor' },
  ];
  const versionOf = namesVersion();
  // This call keeps a copy of the array; otherwise the change below would alter both sides of the
  // comparison.
  const before = versionOf(parties);
  change(parties);
  expect(versionOf(parties) > before).toBe(grows);
});
