import { newBill, type BillDraft } from '#forms/bill';

/** The sale being entered. */
export interface CartDraft extends BillDraft {
  /** Whether the cashier typed the received amount. Until then it follows the total. */
  receivedTouched: boolean;
}

export const newSale = (): CartDraft => ({ ...newBill('cash'), receivedTouched: false });
