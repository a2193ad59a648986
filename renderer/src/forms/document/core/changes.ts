import { UNITS, getItemById } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { getItemUnits, withPaymentMethod, withResolvedParty } from '../../bill';
import type { BillKind, CartRow, RowTerms } from '../../bill';
import type { PaymentMethod } from '#shared/records/money';
import { roundToCents } from '#shared/rules/amounts';
import { isOnCredit } from '#shared/rules/paymentMethods';
import { hasStoredParty, partyIdOf, type DocumentDraft } from './draft';

// The changes of a draft that differ from those at the checkout.

export const termsOf = (draft: DocumentDraft, { isSale, isInvoice, isReturn }: BillKind): RowTerms => ({
  isSale,
  isInvoice,
  isReturn,
  partyPriceId: isReturn || (isSale && getSettings().checks.it_partyRate) ? partyIdOf(draft) : null,
  isStoredParty: hasStoredParty(draft),
});

/** Picks the party that has the typed name. A stored document keeps its party, even if that was deleted since. */
export const withTypedParty = (draft: DocumentDraft): DocumentDraft =>
  draft.partyId !== null && hasStoredParty(draft) ? draft : withResolvedParty(draft);

export function withMethod(draft: DocumentDraft, method: PaymentMethod): DocumentDraft {
  // Another device may have stored a paid bill as one on credit. Choosing credit again must not clear the paid amount.
  if (method === draft.paymentMethod) return draft;
  // Whoever chose credit by mistake gets back what was paid.
  const paid = isOnCredit(draft.paymentMethod) && draft.paidBefore?.amount;
  return {
    ...withPaymentMethod(draft, method),
    ...(paid && { received: String(roundToCents(paid)), receivedTouched: true }),
  };
}

/** The units of the row's item by their short names. A row without an item offers all units. */
export function getRowUnitOptions({ itemId }: CartRow): { id: number | null; label: string }[] {
  const units = getItemById(itemId) ? getItemUnits(itemId) : UNITS;
  return units.flatMap(({ id, short }) => (short ? [{ id, label: short }] : []));
}
