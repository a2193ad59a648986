import { z } from 'zod';
import { BILL_FIELDS, takeKeptBill, type KeptBill } from '#forms/bill';
import type { CartDraft } from './cart';

const cartSchema: z.ZodType<CartDraft> = z.object(BILL_FIELDS);

/** The sale that was open at a checkout which is gone now: the person's own, else one of somebody else. */
export const takeOpenSale = (personId: string): Promise<KeptBill<CartDraft> | undefined> =>
  takeKeptBill({ place: 'checkout', authorId: personId }, cartSchema);
