import { z } from 'zod';
import { BILL_FIELDS, pricedForParty, takeKeptBill, type KeptBill } from '#forms/bill';
import type { CartDraft } from './cart';
import { termsFor } from './checkout';

const cartSchema: z.ZodType<CartDraft> = z.object(BILL_FIELDS);

/** The sale that was open at a checkout which is gone now, at the prices of today: the person's own, else one of somebody else. */
export async function takeOpenSale(personId: string): Promise<KeptBill<CartDraft> | undefined> {
  const kept = await takeKeptBill({ place: 'checkout', authorId: personId }, cartSchema);
  return kept && { ...kept, draft: pricedForParty(kept.draft, termsFor(kept.draft)) };
}
