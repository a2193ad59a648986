import { changesOf } from '#shared/records/changes';
import type { TaxIntegrationConfig } from '#shared/settings/settings';

export interface Edit {
  /** The stored settings as they were at the last change. */
  of: TaxIntegrationConfig;
  config: TaxIntegrationConfig;
}

/** The stored settings with what was typed over them, so that what another window saved meanwhile stays too. */
export const laidOver = (stored: TaxIntegrationConfig, { of, config }: Edit): TaxIntegrationConfig => ({
  ...stored,
  ...changesOf(of, config),
  posIds: { ...stored.posIds, ...changesOf(of.posIds, config.posIds) },
  fbr: { ...stored.fbr, ...changesOf(of.fbr, config.fbr) },
  pra: { ...stored.pra, ...changesOf(of.pra, config.pra) },
  srb: { ...stored.srb, ...changesOf(of.srb, config.srb) },
});
