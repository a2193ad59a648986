import { z } from 'zod';
import { releaseDraft } from '#data/drafts/drafts';
import { BILL_FIELDS, takeKeptBill, type KeptBill } from '#forms/bill';
import type { CartDraft } from './cart';

const cartSchema: z.ZodType<CartDraft> = z.object(BILL_FIELDS);

/** The sales of others that each person has left alone, so that they aren't asked about them again. */
const leftAlone = new Map<string, string[]>();

/** The sale that was open at a checkout which is gone now: the person's own, else one of somebody else. */
export const takeOpenSale = (personId: string): Promise<KeptBill<CartDraft> | undefined> =>
  takeKeptBill({ place: 'checkout', authorId: personId, except: leftAlone.get(personId) ?? [] }, cartSchema);

/** Leaves somebody else's sale to them. */
export function leaveAlone(personId: string, saleId: string): void {
  leftAlone.set(personId, [...(leftAlone.get(personId) ?? []), saleId]);
  releaseDraft(saleId);
}
