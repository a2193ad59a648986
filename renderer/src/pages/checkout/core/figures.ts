import { getSettings } from '#data/settings/settingsStore';
import { SALE_INVOICE, figuresBy, itemWiseSwitches, rateOf, srbRateFor } from '#forms/bill';
import type { BillFigures, CartRow } from '#forms/bill';
import type { CartDraft } from './cart';

/** Every figure of the sale being entered, by the settings of this moment. Views show them with `chargedRs`. */
export function figuresOf(draft: CartDraft, previous?: BillFigures<CartRow>): BillFigures<CartRow> {
  const { taxRates } = getSettings();
  const taxRate = srbRateFor(SALE_INVOICE, draft.paymentMethod) ?? draft.taxRate ?? rateOf(draft.taxId, taxRates);
  return figuresBy({ ...itemWiseSwitches(), taxRates, taxRate }, draft, previous);
}
