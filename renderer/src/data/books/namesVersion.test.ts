/*
 * Tests that the version grows when a record goes, is renamed or is swapped for another, and stays
 * put when only a phone changes.
 */
import { beforeEach, expect, it } from 'vitest';
import type { ListDelta } from '#shared/erp/delta';
import { noBooks } from '#shared/erp/read/testSnapshot';
import type { PartyRow } from '#shared/records/parties';
import { PARTIES, applyChanges, applyHydration } from './mirror';
import { namesVersion } from './namesVersion';
import { testParty } from './testRows';

const ahmed = { id: 1, name: 'Ahmed' };
const noor = { id: 2, name: 'Noor' };
const parties = [testParty(ahmed), testParty(noor)];

beforeEach(() => applyHydration({ ...noBooks(), parties }));

// The namesake keeps the name Noor and the length of two, so only its id, 3 instead of 2, tells it
// apart.
it.each<[string, ListDelta<PartyRow>, boolean]>([
  ['another phone', { put: [testParty({ ...noor, phone: '0300' })] }, false],
  ['another name', { put: [testParty({ ...noor, name: 'Nur' })] }, true],
  ['a namesake in its place', { gone: [2], put: [testParty({ ...noor, id: 3 })] }, true],
  ['one less', { gone: [2] }, true],
])('the version of the names after %s', (_, change, grows) => {
  const versionNow = namesVersion('parties', PARTIES);
  // This first call must precede the change: it notes the loaded rows, which would otherwise count
  // as new ones afterwards.
  const before = versionNow();
  applyChanges({ parties: change });
  expect(versionNow() > before).toBe(grows);
});
