import { TAX_AS_PAID, newBill, type BillDraft, type BillKind, type ItemWise } from '../../bill';
import type { StoredDoc } from '#shared/records/documents';
import type { StoredPaymentMethod } from '#shared/records/money';
import { methodsFor } from '#shared/rules/paymentMethods';

/** The document in one tab of the editor. */
export interface DocumentDraft extends BillDraft {
  /** Absent for a new document. */
  opened?: Opened;
}

/** The stored document that a draft was made from, with the figures and settings of that moment. */
export interface Opened {
  /** The document as it was when it was opened. Its source handle tells the books which document an edit replaces. */
  doc: StoredDoc;
  /** Whether its rows had their own tax and discount. */
  itemWise: ItemWise;
  /** The shop's switches when it was opened. If one is changed while it is open, that counts for this document too. */
  switches: ItemWise;
  /** The sums worked out from its rows when it was opened. While they stay the same, the stored sums are used. */
  sums: Sums;
}

export type Sums = Record<'subtotal' | 'discountRs' | 'taxRs' | 'grandTotal', number>;

export const newDraft = ({ kind, isReturn }: BillKind): DocumentDraft => ({
  ...newBill(kind === 'payment' ? 'cash' : 'credit'),
  ...(isReturn && { taxId: TAX_AS_PAID }),
});

/**
 * The draft after "Save & New". It keeps what the next document probably shares: payment method, tax and texts. Its id is
 * its own, as the books store a document once by the id of its draft.
 */
export function nextDraft(saved: DocumentDraft, kind: BillKind): DocumentDraft {
  const { paymentMethod, bankAccountId, taxId, roundOff, description, terms, imageName, docName } = saved;
  return {
    ...newDraft(kind),
    roundOff,
    description,
    terms,
    imageName,
    docName,
    // Each return goes back with the tax that was paid on it.
    ...(!kind.isReturn && { taxId }),
    // A stored document may be paid in a way that can't be chosen here. The next one must not be, unnoticed.
    ...(isOffered(paymentMethod, kind) && { paymentMethod, bankAccountId }),
  };
}

const isOffered = (chosen: StoredPaymentMethod, { kind }: BillKind): boolean =>
  methodsFor(kind).some(({ method }) => method === chosen);

/** The party of the document. A stored document without a party has the id 0. */
export const partyIdOf = ({ partyId }: DocumentDraft): number | null => partyId || null;

/** Whether a stored document keeps a party that is gone, or a name that was never one's, as it was stored. */
export const keepsGoneParty = ({ opened, partyId, party }: DocumentDraft): boolean =>
  !partyId && opened?.doc.partyId === 0 && party.trim() === (opened.doc.partyName ?? '').trim();

/** Whether the party of a stored document hasn't been changed. */
export const hasStoredParty = ({ opened, partyId }: DocumentDraft): boolean => opened?.doc.partyId === (partyId ?? 0);
