import type { TaxIntegrationConfig } from '#shared/settings/settings';

export const TYPE_REQUIRED = 'Choose an integration type and enter its POSID';
export const POSID_REQUIRED = 'POSID is required';
export const NEGATIVE_RATE = 'A tax rate cannot be negative';

export const lacksPosId = ({ status, integrationType: type, posIds }: TaxIntegrationConfig): boolean =>
  status === 'active' && type !== '' && posIds[type].trim() === '';

export const isNegative = (rate: string): boolean => rate.trim().startsWith('-');

/** Why the settings can't be saved, as the field says it that has to be put right. Undefined if they can. */
export function refusalOf(config: TaxIntegrationConfig): string | undefined {
  const { status, integrationType: type, srb } = config;
  if (status === 'active' && type === '') return TYPE_REQUIRED;
  if (lacksPosId(config)) return POSID_REQUIRED;
  // The checkout charges these two rates.
  if (type === 'SRB' && [srb.taxRateCard, srb.taxRateCash].some(isNegative)) return NEGATIVE_RATE;
  return undefined;
}
