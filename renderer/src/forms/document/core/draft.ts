import { mayTypeDate, newBill, type BillDraft, type BillKind, type ItemWise } from '../../bill';
import type { StoredDoc } from '#shared/records/documents';
import { isByCheque } from '#shared/rules/paymentMethods';

/** The document in one tab of the editor. */
export interface CartDraft extends BillDraft {
  /** Absent for a new document. */
  opened?: Opened;
}

/** What a draft remembers of the stored document that it was made from. */
export interface Opened {
  /** As it was then, with the handle that an edit hands back. */
  doc: StoredDoc;
  /** Whether its rows were charged one by one. */
  itemWise: ItemWise;
  /** How the shop's switches stood. One that is flipped from then on counts for this document too. */
  switches: ItemWise;
  /** What its rows and rates came to. As long as they still do, its stored sums stand. */
  sums: Sums;
}

export type Sums = Record<'subtotal' | 'discountRs' | 'taxRs' | 'grandTotal', number>;

export const newDraft = ({ kind }: BillKind): CartDraft => newBill(kind === 'payment' ? 'cash' : 'credit');

/** The tab after "Save & New". The way to pay, the tax and the texts are likely those of the next document too. */
export function nextDraft(saved: CartDraft, kind: BillKind): CartDraft {
  const { id, paymentMethod, bankAccountId, taxId, roundOff, description, terms, imageName, docName } = saved;
  return {
    ...newDraft(kind),
    ...{ id, taxId, roundOff, description, terms, imageName, docName },
    // A cheque can't be chosen here, so nobody would see that the next document is paid by one.
    ...(!isByCheque(paymentMethod) && { paymentMethod, bankAccountId }),
    date: mayTypeDate(kind) ? saved.date : '',
  };
}

/** The party that the document is for. A stored walk-in document has 0, which is none. */
export const partyIdOf = ({ partyId }: CartDraft): number | null => partyId || null;

/** Whether a reopened document is still for the party that it was stored with. */
export const hasStoredParty = ({ opened, partyId }: CartDraft): boolean => opened?.doc.partyId === (partyId ?? 0);
