import { autoPrint } from '#services/printing';
import { buildTaxInvoicePayloadFromSale } from '#services/tax/invoice';
import { submitTaxInvoice } from '#services/tax/submit';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import { receiptOf } from './receipt';
import type { SavedBillServices } from './savedBill';

/** The shop's own tax authority and printer. */
export const SHOP_OUTLETS: SavedBillServices = {
  submitTaxInvoice: (sale) => submitTaxInvoice(buildTaxInvoicePayloadFromSale(sale)),
  printReceipt: (bill) =>
    void autoPrint(receiptOfStored({ docKey: bill.kind.docKey, ref: bill.ref }), () => receiptOf(bill)),
};
