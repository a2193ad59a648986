/*
 * Turns a sale away while tax reporting is off or no authority is chosen, and otherwise hands it
 * to the adapter of the chosen one, whose result goes back unchanged.
 */
import type { TaxAuthority } from '../settings/settings';
import { fbrService, praService } from './fiscalServices';
import type { TaxAdapter, TaxInvoicePayload, TaxSettings, TaxSubmitResult } from './invoice';
import { srbService } from './srbService';

/**
 * The Record type demands an entry for each authority, so a new one won't compile without its
 * adapter.
 */
const ADAPTERS: Record<TaxAuthority, TaxAdapter> = { FBR: fbrService, PRA: praService, SRB: srbService };

/** Reports an invoice to the authority that the settings name. */
export async function submitTaxInvoice(
  payload: TaxInvoicePayload,
  settings: TaxSettings,
  send?: typeof fetch,
): Promise<TaxSubmitResult> {
  const { status, integrationType } = settings.taxIntegration;
  if (status !== 'active') return { ok: false, error: 'Tax Status is not Active in Settings ▸ Tax Integration' };
  if (integrationType === '') return { ok: false, error: 'No tax authority selected' };
  return ADAPTERS[integrationType].submitInvoice(payload, settings, send);
}
