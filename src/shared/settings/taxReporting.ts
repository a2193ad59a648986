import type { StoredPaymentMethod } from '../records/money';
import { taxPaymentMode } from '../rules/paymentMethods';
import { DEFAULTS } from './defaults';
import type { TaxIntegrationConfig } from './settings';

/** Whether sales are reported to a tax authority now. A shop that never opened those settings has none stored. */
export const reportsSales = (
  tax: Partial<Pick<TaxIntegrationConfig, 'status' | 'integrationType'>> | undefined,
): boolean => tax?.status === 'active' && !!tax.integrationType;

/** SRB's tax rate in percent: one for cards, one for everything else. A blank setting means the default. */
export function srbTaxRate({ srb }: Pick<TaxIntegrationConfig, 'srb'>, paymentMethod: StoredPaymentMethod): number {
  const key = `taxRate${taxPaymentMode(paymentMethod)}` as const;
  return Number(srb[key].trim() || DEFAULTS.taxIntegration.srb[key]) || 0;
}
