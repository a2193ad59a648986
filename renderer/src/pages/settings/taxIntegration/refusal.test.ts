import { expect, it } from 'vitest';
import { DEFAULTS } from '#shared/settings/defaults';
import type { TaxIntegrationConfig } from '#shared/settings/settings';
import { NEGATIVE_RATE, POSID_REQUIRED, refusalOf } from './refusal';

const EMPTY = DEFAULTS.taxIntegration;
const posIds = { FBR: '  ', PRA: 'any text', SRB: 'S-9' };
const srb = { ...EMPTY.srb, taxRateCard: '-13' };

it.each<[Partial<TaxIntegrationConfig>, string | undefined]>([
  [{ integrationType: 'FBR' }, undefined],
  [{ status: 'active', posIds }, POSID_REQUIRED],
  [{ status: 'active', integrationType: 'FBR', posIds }, POSID_REQUIRED],
  [{ status: 'active', integrationType: 'SRB', posIds, srb }, NEGATIVE_RATE],
  [{ status: 'active', integrationType: 'PRA', posIds, srb }, undefined],
])('judges %j', (change, title) => {
  expect(refusalOf({ ...EMPTY, ...change })?.title).toBe(title);
});
