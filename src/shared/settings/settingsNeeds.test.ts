/*
 * Checks that `needsOfPatch` asks less for the first answer to a `txnEntry` question than for
 * changing it later.
 */
import { expect, it } from 'vitest';
import { HOST_DEFAULTS } from './defaults';
import { mergeIn } from './merge';
import { needsOfPatch } from './settingsNeeds';

it('lets whoever sells say once what a typed number counts, and only who sets the shop up change it', () => {
  const answer = (quantityFirst: boolean) => ({ txnEntry: { quantityFirst } });
  expect(needsOfPatch(HOST_DEFAULTS, answer(true))).toEqual(['signedIn']);
  const answered = mergeIn(structuredClone(HOST_DEFAULTS), answer(true));
  // With true stored, true again is no change, while false needs what the whole group needs.
  expect([needsOfPatch(answered, answer(true)), needsOfPatch(answered, answer(false))]).toEqual([
    [],
    [['settings.edit']],
  ]);
});
