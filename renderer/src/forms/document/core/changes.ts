import { UNITS, getItemById } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { getItemUnits, resolvedParty, srbRateFor, withPaymentMethod } from '../../bill';
import type { BillKind, CartRow, RowTerms } from '../../bill';
import type { PaymentMethod } from '#shared/records/money';
import { hasStoredParty, partyIdOf, type CartDraft } from './draft';

// Where a document in the editor changes otherwise than a sale at the checkout.

export const termsOf = (draft: CartDraft, { isSale }: BillKind): RowTerms => ({
  isSale,
  partyPriceId: isSale && getSettings().checks.it_partyRate ? partyIdOf(draft) : null,
  isStoredParty: hasStoredParty(draft),
  keepsBoxesApart: false,
});

/** Picks the party that the typed name names. A reopened document keeps its own, even one that was deleted since. */
export const withResolvedParty = (draft: CartDraft): CartDraft =>
  draft.partyId !== null && hasStoredParty(draft) ? draft : { ...draft, ...resolvedParty(draft) };

export function withMethod(draft: CartDraft, method: PaymentMethod, kind: BillKind): CartDraft {
  // A paid purchase reopens as one on credit. Choosing that again must not take back what was paid.
  if (method === draft.paymentMethod) return draft;
  const changesSrbRate = srbRateFor(kind, method) !== srbRateFor(kind, draft.paymentMethod);
  return { ...withPaymentMethod(draft, method), ...(changesSrbRate && { taxRate: undefined }) };
}

/** The units of the row's item by their short names; all units for a row without one. */
export function getRowUnitOptions({ itemId }: CartRow): { id: number | null; label: string }[] {
  const units = getItemById(itemId) ? getItemUnits(itemId) : UNITS;
  return units.flatMap(({ id, short }) => (short ? [{ id, label: short }] : []));
}
