import type { TaxIntegrationConfig } from '#shared/settings/settings';

export const TYPE_REQUIRED = 'Choose an integration type and enter its POSID';
export const POSID_REQUIRED = 'POSID is required';

export const lacksPosId = ({ status, integrationType: type, posIds }: TaxIntegrationConfig): boolean =>
  status === 'active' && type !== '' && posIds[type].trim() === '';

/** Why the checkout can't charge this rate. */
export function rateProblem(rate: string): string | undefined {
  if (rate.trim().startsWith('-')) return 'A tax rate cannot be negative';
  return Number(rate) > 100 ? 'A tax rate is in percent, so it is at most 100' : undefined;
}

/** Why the settings can't be saved, as the field says it that has to be put right. Undefined if they can. */
export function refusalOf(config: TaxIntegrationConfig): string | undefined {
  const { status, integrationType: type, srb } = config;
  if (status === 'active' && type === '') return TYPE_REQUIRED;
  if (lacksPosId(config)) return POSID_REQUIRED;
  // The checkout charges these two rates.
  return type === 'SRB' ? (rateProblem(srb.taxRateCard) ?? rateProblem(srb.taxRateCash)) : undefined;
}
