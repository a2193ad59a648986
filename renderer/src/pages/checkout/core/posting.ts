import { getSettings } from '#data/settings/settingsStore';
import { amountsOf, bankAccountOf, buildItems, dateOf, type EnteredBill } from '#forms/bill';
import { isTaxIntegrationActive } from '#services/tax/integration';
import type { LedgerDraft } from '#shared/records/documents';
import { num } from '#shared/records/values';
import { openBalance } from '#shared/rules/balances';

/** The sale as it is posted. Quantities and prices count in base units. */
export const ledgerDraftOf = ({ kind, draft, figures }: EnteredBill): Omit<LedgerDraft, 'ref'> => ({
  docKey: 'sale-invoices',
  type: kind.txnTitle,
  date: dateOf(draft, kind),
  partyId: draft.partyId,
  items: buildItems(figures, () => true),
  ...amountsOf(draft, figures),
  taxAuthorityPending: isTaxIntegrationActive(),
  allowNegativeStock: getSettings().toggles.txn_negative_stock,
  balance: openBalance(figures.grandTotal, num(draft.received)),
  paymentMethod: draft.paymentMethod,
  ...bankAccountOf(draft),
});
