import { getSettings } from '#data/settings/settingsStore';
import type { ScreenSettings } from '#shared/settings/settings';
import { reportsSales } from '#shared/settings/taxReporting';

/** Whether sales are reported to a tax authority now. */
export const isTaxIntegrationActive = (
  { taxIntegration }: Pick<ScreenSettings, 'taxIntegration'> = getSettings(),
): boolean => reportsSales(taxIntegration);

/** Whether SRB sets the tax of the bill, so that the user can't choose one. */
export const srbTaxActive = (settings: Pick<ScreenSettings, 'taxIntegration'> = getSettings()): boolean =>
  isTaxIntegrationActive(settings) && settings.taxIntegration.integrationType === 'SRB';
