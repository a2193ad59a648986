import { newBill, type BillDraft } from '#forms/bill';

/** The sale being entered. */
export type CartDraft = BillDraft;

export const newSale = (): CartDraft => newBill('cash');
