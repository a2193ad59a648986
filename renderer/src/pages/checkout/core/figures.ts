import { getItemById } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { billFigures, rateOf, type BillFigures, type BillRules, type CartRow } from '#forms/bill';
import { isSrbTaxActive, srbTaxRate } from '#services/tax/integration';
import type { ScreenSettings } from '#shared/settings/settings';
import type { CartDraft } from './cart';

/** Every figure of the sale being entered. Views show them with `formatRs`. */
type SaleFigures = BillFigures<CartRow>;

/** The figures of a sale by the settings of this moment. `previous` saves work after a change of the draft alone. */
export const figuresOf = (draft: CartDraft, previous?: SaleFigures): SaleFigures =>
  billFigures(draft, rulesFor(draft), getItemById, previous);

let lastRules: { settings: ScreenSettings; taxId: string; method: string; rules: BillRules } | undefined;

/** The same object as the last time, as long as nothing in it would differ. */
function rulesFor({ taxId, paymentMethod: method }: CartDraft): BillRules {
  const settings = getSettings();
  if (lastRules?.settings !== settings || lastRules.taxId !== taxId || lastRules.method !== method) {
    const { txnEntry, taxRates, taxIntegration } = settings;
    const taxRate = isSrbTaxActive(settings) ? srbTaxRate(taxIntegration, method) : rateOf(taxId, taxRates);
    const rules = {
      itemWiseDiscount: txnEntry.itemWiseDiscount,
      itemWiseTax: txnEntry.itemWiseTax,
      taxRates,
      taxRate,
    };
    lastRules = { settings, taxId, method, rules };
  }
  return lastRules.rules;
}
