/*
 * Checks that a draft laid over newer stored settings changes only what was edited, also inside
 * the nested objects.
 */
import { expect, it } from 'vitest';
import { DEFAULTS } from '#shared/settings/defaults';
import { laidOver } from './edits';

it('keeps what is typed, and what another window saves meanwhile in other fields', () => {
  const of = DEFAULTS.taxIntegration;
  const config = { ...of, posIds: { ...of.posIds, FBR: '111' }, srb: { ...of.srb, posUser: 'till' } };
  // FBR differs on both sides: the typed '111' wins over the saved '999'. The status and PRA were
  // changed only in the other window, so they come through.
  const saved = { ...of, status: 'active' as const, posIds: { FBR: '999', PRA: '222', SRB: '' } };
  expect(laidOver(saved, { of, config })).toEqual({
    ...saved,
    posIds: { FBR: '111', PRA: '222', SRB: '' },
    srb: { ...of.srb, posUser: 'till' },
  });
});
