import type { TaxIntegrationConfig } from './settings';

/** Whether sales are reported to a tax authority now. A shop that never opened those settings has none stored. */
export const reportsSales = (
  tax: Partial<Pick<TaxIntegrationConfig, 'status' | 'integrationType'>> | undefined,
): boolean => tax?.status === 'active' && !!tax.integrationType;
