/*
 * Runs refusalOf on the default settings with one change at a time, and compares the message, or
 * that there is none. Where a config has several faults, the case also fixes which is told first.
 */
import { expect, it } from 'vitest';
import { DEFAULTS } from '#shared/settings/defaults';
import type { TaxIntegrationConfig } from '#shared/settings/settings';
import { POSID_REQUIRED, TYPE_REQUIRED, refusalOf } from './refusal';

const EMPTY = DEFAULTS.taxIntegration;
/**
 * The blanks for FBR count as no POSID, because the value is trimmed before the check.
 */
const posIds = { FBR: '  ', PRA: 'any text', SRB: 'S-9' };
/**
 * The negative card rate is refused for SRB only. The last case has the same rate with PRA and
 * passes.
 */
const srb = { ...EMPTY.srb, taxRateCard: '-13' };

it.each<[Partial<TaxIntegrationConfig>, string | undefined]>([
  [{ integrationType: 'FBR' }, undefined],
  [{ status: 'active', posIds }, TYPE_REQUIRED],
  [{ status: 'active', integrationType: 'FBR', posIds }, POSID_REQUIRED],
  [{ status: 'active', integrationType: 'SRB', posIds, srb }, 'A tax rate cannot be negative'],
  [
    { integrationType: 'SRB', srb: { ...EMPTY.srb, taxRateCash: '138' } },
    'A tax rate is in percent, so it is at most 100',
  ],
  [{ status: 'active', integrationType: 'PRA', posIds, srb }, undefined],
])('judges %j', (change, refusal) => {
  expect(refusalOf({ ...EMPTY, ...change })).toBe(refusal);
});
