import { autoPrint } from '#services/printing';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import { receiptOf } from './receipt';
import type { SavedBillServices } from './savedBill';

/** The shop's own tax authority, and the printer for what is saved at the till or in the office. */
const outletsOf = (isFromTill: boolean): SavedBillServices => ({
  printReceipt: (bill) =>
    void autoPrint({ ...receiptOfStored({ docKey: bill.kind.docKey, ref: bill.ref }), isFromTill }, () =>
      receiptOf(bill),
    ),
});

export const TILL_OUTLETS = outletsOf(true);
export const OFFICE_OUTLETS = outletsOf(false);
