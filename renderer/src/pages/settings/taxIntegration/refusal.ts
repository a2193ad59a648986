import type { TaxIntegrationConfig } from '#shared/settings/settings';

export const POSID_REQUIRED = 'POSID is required';
export const NEGATIVE_RATE = 'A tax rate cannot be negative';

export const lacksPosId = ({ status, integrationType, posIds }: TaxIntegrationConfig): boolean =>
  status === 'active' && (integrationType === '' || posIds[integrationType].trim() === '');

export const isNegative = (rate: string): boolean => rate.trim().startsWith('-');

/** Why the settings can't be saved, or undefined if they can. */
export function refusalOf(config: TaxIntegrationConfig): { title: string; body: string } | undefined {
  const { integrationType: type, srb } = config;
  if (lacksPosId(config)) {
    const body = type ? `Enter a POSID for ${type} before saving` : 'Choose an integration type and enter its POSID';
    return { title: POSID_REQUIRED, body };
  }
  // The checkout charges these two rates.
  if (type === 'SRB' && [srb.taxRateCard, srb.taxRateCash].some(isNegative))
    return { title: NEGATIVE_RATE, body: 'Enter SRB rates of 0 or more before saving' };
  return undefined;
}
