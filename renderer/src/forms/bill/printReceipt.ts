/*
 * Passes a saved bill to `autoPrint`, marked as from the till or the office. `receiptOf` goes
 * along as a callback, and the result isn't awaited.
 */
import { autoPrint } from '#services/printing';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import { receiptOf } from './receipt';
import type { SavedBillServices } from './savedBill';

const printsFor =
  (isFromTill: boolean): SavedBillServices['printReceipt'] =>
  (bill) =>
    void autoPrint({ ...receiptOfStored({ docKey: bill.kind.docKey, ref: bill.ref }), isFromTill }, () =>
      receiptOf(bill),
    );

export const printAtTill = printsFor(true);
export const printInOffice = printsFor(false);
