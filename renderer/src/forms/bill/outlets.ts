import { autoPrint, noteDueReceipt, receiptOfStored } from '#services/printing';
import { buildTaxInvoicePayloadFromSale } from '#services/tax/invoice';
import { submitTaxInvoice } from '#services/tax/submit';
import { receiptOf } from './receipt';
import type { BillOnPaper, SavedBillServices } from './savedBill';

/** The shop's own tax authority and printer. */
export const SHOP_OUTLETS: SavedBillServices = {
  submitTaxInvoice: (sale) => submitTaxInvoice(buildTaxInvoicePayloadFromSale(sale)),
  noteReceiptDue: (bill) => noteDueReceipt(dueReceiptOf(bill)),
  printReceipt: (bill) => void autoPrint(dueReceiptOf(bill), () => receiptOf(bill)),
};

const dueReceiptOf = ({ kind, ref }: BillOnPaper) => receiptOfStored({ docKey: kind.docKey, ref });
