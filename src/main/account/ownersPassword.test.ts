/*
 * Checks who may come to a shop's data on this till, given what `noteOwner` and
 * `expectNewPassword` have left in the data folder. `answerTo` turns each outcome into a short
 * word: `in`, a known part of the refusal, or the whole message if it is another one. Each test
 * begins with an empty folder, so the order of the notes within a test decides its answers.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { DeviceOwner } from '#shared/permissions/signedIn';
import { databasePath } from '../db/database';
import { noteShop } from '../shopHere';
import { assertOwnersPassword, expectNewPassword, noteOwner } from './ownersPassword';

const AMNA = { id: 1, username: 'amna', email: 'Amna@shop.pk', cloudBooks: 'first' };
/** Her account, as it was created anew, or is at another service. */
const ANEW = { ...AMNA, cloudBooks: 'second' };
/**
 * It has no id and no `cloudBooks`, and its email ends in a space. It must still be matched to the
 * owner, or `of somebody` would be let in as it is for another shop.
 */
const REGISTRATION = { username: 'amna', email: 'amna@shop.pk ' };
const staffOf = ({ cloudBooks }: typeof AMNA) => ({
  ...{ id: 2, username: 'sana', cloudBooks },
  ...{ tavo_owner_id: 1, tavo_owner_username: 'amna', tavo_owner_email: 'amna@shop.pk' },
});
/** Whose books are here. */
const HERE: DeviceOwner = { username: 'amna', email: 'amna@shop.pk', account: '1', cloudBooks: 'first' };
const NEW_ACCOUNT = 'the owner comes first';
const REPLACED = 'was replaced';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'tavo-owners-'))));
afterEach(() => rmSync(folder, { recursive: true }));

/** What somebody is told who comes with this password. */
const answerTo = (
  user: object,
  password?: string,
  { owner, isStaffed = true }: { owner: DeviceOwner | null; isStaffed?: boolean } = { owner: HERE },
): Promise<string> =>
  assertOwnersPassword({ dataFolder: folder, owner, isStaffed }, user, password).then(
    () => 'in',
    ({ message }: Error) => [NEW_ACCOUNT, REPLACED].find((part) => message.includes(part)) ?? message,
  );

// The last row keeps Amna's id, username and `cloudBooks`, so the email alone makes it another
// shop's owner.
test.each([
  { who: 'the owner', user: AMNA, answers: { first: REPLACED, second: 'in', 'set elsewhere': 'in', google: 'in' } },
  {
    who: 'the owner at a new account',
    user: ANEW,
    answers: { first: NEW_ACCOUNT, second: 'in', 'of somebody': NEW_ACCOUNT, google: NEW_ACCOUNT },
  },
  { who: 'whoever registers as the owner', user: REGISTRATION, answers: { second: 'in', 'of somebody': NEW_ACCOUNT } },
  { who: 'their staff', user: staffOf(AMNA), answers: { first: 'in', 'of the staff': 'in' } },
  { who: 'the staff of a new account', user: staffOf(ANEW), answers: { 'of the staff': NEW_ACCOUNT } },
  { who: "another shop's owner", user: { ...AMNA, email: 'b@shop.pk' }, answers: { first: 'in', 'of somebody': 'in' } },
])('$who comes in only with a password that this till can trust', async ({ user, answers }) => {
  // `second` replaces `first`, and the sign-in without a password that follows must not wipe out
  // `second`. So at the known account `first` is refused, while one never seen here, `set
  // elsewhere`, gets in.
  for (const password of ['first', 'second', undefined]) await noteOwner(folder, AMNA, password);
  await noteOwner(folder, staffOf(AMNA), 'of the staff');
  // The password stands in both pairs so that a failure names it.
  for (const [password, answer] of Object.entries(answers))
    expect([password, await answerTo(user, password === 'google' ? undefined : password)]).toEqual([password, answer]);
});

test('after a reset the owner comes in with any password but those before, also at a new account, and the staff after them', async () => {
  for (const password of ['first', 'second']) await noteOwner(folder, AMNA, password);
  await noteShop(folder, { username: 'amna', email: 'amna@shop.pk', account: '1' });
  const known = ['Amna', 'amna@SHOP.pk', 'b@shop.pk'].map((name) => expectNewPassword(folder, name, 'first'));
  expect(await Promise.all(known)).toEqual([true, true, false]);
  // `first` was replaced earlier but was handed to `expectNewPassword`, so it is let in again.
  // `second`, the latest before the reset, is now the refused one.
  const tries = ['first', 'second', 'third'].map((password) => answerTo(ANEW, password));
  expect(await Promise.all(tries)).toEqual(['in', REPLACED, 'in']);
  // The reset alone doesn't admit the staff of the new account. They get in once `noteOwner` has
  // noted the owner there with `third`.
  expect(await answerTo(staffOf(ANEW))).toBe(NEW_ACCOUNT);
  await noteOwner(folder, ANEW, 'third');
  expect([await answerTo(staffOf(ANEW)), await answerTo(ANEW, 'second')]).toEqual(['in', REPLACED]);
});

// The answers stand in the order known account, new account, other shop. Rows without `isStaffed`
// count as staffed, by the default in `answerTo`.
test.each([
  { books: 'her own', owner: HERE, answers: ['in', NEW_ACCOUNT, 'in'] },
  { books: 'nobody knows whose', owner: null, answers: [NEW_ACCOUNT, NEW_ACCOUNT, NEW_ACCOUNT] },
  { books: 'nobody knows whose, without staff', owner: null, isStaffed: false, answers: ['in', 'in', 'in'] },
])('once the owners of this till are lost, the books ($books) open for nobody new before a reset', async (lost) => {
  const others = { ...AMNA, id: 2, username: 'b', email: 'b@shop.pk' };
  const answers = () => Promise.all([AMNA, ANEW, others].map((user) => answerTo(user, 'any', lost)));
  expect(await answers()).toEqual(lost.answers);
  // Nothing here notes whose shop it is. An empty file in the database's place is all there is
  // when the reset is accepted.
  writeFileSync(databasePath(folder), '');
  expect(await expectNewPassword(folder, 'amna@shop.pk')).toBe(true);
  expect((await answers()).slice(0, 2)).toEqual(['in', 'in']);
});
