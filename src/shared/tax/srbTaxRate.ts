import type { StoredPaymentMethod } from '../records/money';
import { taxPaymentMode } from '../rules/paymentMethods';
import { DEFAULTS } from '../settings/defaults';
import type { TaxIntegrationConfig } from '../settings/settings';

/** SRB's tax rate in percent: one for cards, one for everything else. A blank setting means the default. */
export function srbTaxRate({ srb }: Pick<TaxIntegrationConfig, 'srb'>, paymentMethod: StoredPaymentMethod): number {
  const key = `taxRate${taxPaymentMode(paymentMethod)}` as const;
  return Number(srb[key].trim() || DEFAULTS.taxIntegration.srb[key]) || 0;
}
