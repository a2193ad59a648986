import { getSettings } from '#data/settings/settingsStore';
import { TAX_AS_PAID, balanceOf, figuresBy, itemWiseSwitches, paysBack, rateOf, srbRateFor } from '../../bill';
import type { BillFigures, BillKind, BillRules, CartRow, ItemWise } from '../../bill';
import { num } from '#shared/records/values';
import { termsOf } from './changes';
import type { DocumentDraft, Sums } from './draft';

type Figures = BillFigures<CartRow>;

/** The figures of a draft by the settings of this moment. `previous` saves work after a change of the draft alone. */
export function figuresOf(draft: DocumentDraft, kind: BillKind, previous?: Figures): Figures {
  const figures = workedOut(draft, kind, previous);
  if (kind.kind === 'payment') return { ...figures, grandTotal: num(draft.received), balance: 0 };
  const { opened } = draft;
  if (!opened || SUMS.some((sum) => figures[sum] !== opened.sums[sum])) return figures;
  // Sums that are worked out again might differ in the last digit, and another device may have added other charges.
  const { total, subtotal = total, discount = 0, tax = 0 } = opened.doc;
  const balance = balanceOf(total, draft.received);
  return { ...figures, subtotal, discountRs: discount, taxRs: tax, grandTotal: total, balance };
}

/** The sums worked out from the rows and rates of a draft, without looking at the stored ones. */
export const workedOut = (draft: DocumentDraft, kind: BillKind, previous?: Figures): Figures =>
  figuresBy(rulesFor(draft, kind), draft, previous);

function rulesFor(draft: DocumentDraft, kind: BillKind): BillRules {
  const { taxRates } = getSettings();
  return {
    // Each item goes back with the tax that was paid on it, until somebody chooses one for the whole return.
    itemWiseTax: kind.isReturn ? draft.taxId === TAX_AS_PAID : isItemWise('itemWiseTax', draft, kind),
    itemWiseDiscount: isItemWise('itemWiseDiscount', draft, kind),
    taxRates,
    taxRate: draft.taxRate ?? srbRateFor(kind, draft.paymentMethod) ?? rateOf(draft.taxId, taxRates),
    hasNoWholesale: !kind.isSale || paysBack(termsOf(draft, kind)),
  };
}

const HAS_OWN: Record<keyof ItemWise, (row: CartRow) => boolean> = {
  itemWiseTax: ({ taxId, taxRate }) => taxId !== 'none' || !!taxRate,
  itemWiseDiscount: ({ discountPct }) => num(discountPct) > 0,
};

/** If some rows have their own tax or discount, they keep it when the shop's switch is turned off. */
function isItemWise(charge: keyof ItemWise, { opened, rows }: DocumentDraft, { isInvoice }: BillKind): boolean {
  const isOn = itemWiseSwitches()[charge];
  if (opened && (!isInvoice || opened.switches[charge] === isOn)) return opened.itemWise[charge];
  return isInvoice && (isOn || rows.some(HAS_OWN[charge]));
}

const SUMS: readonly (keyof Sums)[] = ['subtotal', 'discountRs', 'taxRs', 'grandTotal'];
