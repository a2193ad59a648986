import { getSettings } from '#data/settings/settingsStore';
import type { StoredPaymentMethod } from '#shared/records/money';
import { taxPaymentMode } from '#shared/rules/paymentMethods';
import { DEFAULTS } from '#shared/settings/defaults';
import type { ScreenSettings, TaxIntegrationConfig } from '#shared/settings/settings';
import { reportsSales } from '#shared/settings/taxReporting';

/** Whether sales are reported to a tax authority now. */
export const isTaxIntegrationActive = (
  { taxIntegration }: Pick<ScreenSettings, 'taxIntegration'> = getSettings(),
): boolean => reportsSales(taxIntegration);

/** Whether SRB sets the tax of the bill, so that the user can't choose one. */
export const srbTaxActive = (settings: Pick<ScreenSettings, 'taxIntegration'> = getSettings()): boolean =>
  isTaxIntegrationActive(settings) && settings.taxIntegration.integrationType === 'SRB';

/** SRB's tax rate in percent: one for cards, one for everything else. A blank setting means the default. */
export function srbTaxRate({ srb }: Pick<TaxIntegrationConfig, 'srb'>, paymentMethod: StoredPaymentMethod): number {
  const key = `taxRate${taxPaymentMode(paymentMethod)}` as const;
  return Number(srb[key].trim() || DEFAULTS.taxIntegration.srb[key]) || 0;
}
