import { getItemById } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { srbTaxActive } from '#services/tax/integration';
import { srbTaxRate } from '#shared/tax/srbTaxRate';
import type { StoredPaymentMethod } from '#shared/records/money';
import { billFigures, type BillFigures, type BillRules } from '#shared/rules/bill';
import type { BillKind } from './billKinds';
import { TAX_AS_PAID, isRoundedOff, type BillDraft } from './draft';
import type { CartRow } from './rows';

/** The figures of a draft by these rules. `previous` saves work after a change of the draft alone. */
export function figuresBy(rules: BillRules, draft: BillDraft, previous?: BillFigures<CartRow>): BillFigures<CartRow> {
  // Figures are kept as long as their rules are the same object.
  const isAsBefore = previous && RULES.every((key) => rules[key] === previous.rules[key]);
  const bill = { ...draft, roundOff: isRoundedOff(draft) };
  return billFigures(bill, isAsBefore ? previous.rules : rules, getItemById, previous);
}

const RULES = ['itemWiseTax', 'itemWiseDiscount', 'taxRates', 'taxRate', 'hasNoWholesale'] as const;

/** Whether the tax is chosen in each row. What comes back has a tax of its own as well, but is given another as a whole. */
export const hasTaxInRows = ({ draft, figures }: { draft: BillDraft; figures: BillFigures<CartRow> }): boolean =>
  figures.rules.itemWiseTax && draft.taxId !== TAX_AS_PAID;

/** Which charges each row has for itself, instead of the whole bill. */
export type ItemWise = Record<'itemWiseTax' | 'itemWiseDiscount', boolean>;

/** The shop's choice for new sales. */
export function itemWiseSwitches(): ItemWise {
  const { itemWiseTax, itemWiseDiscount } = getSettings().txnEntry;
  return { itemWiseTax, itemWiseDiscount };
}

/** The rate that SRB sets for a bill that is paid this way, if it sets one. */
export const srbRateFor = ({ isInvoice }: BillKind, paymentMethod: StoredPaymentMethod): number | undefined =>
  isInvoice && srbTaxActive() ? srbTaxRate(getSettings().taxIntegration, paymentMethod) : undefined;
