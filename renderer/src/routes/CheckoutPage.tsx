/*
 * Joins the checkout screen to what is done with a sale: its tax invoice is built and submitted,
 * and its receipt is printed.
 */
import { PosPage } from '../checkout/PosPage';
import type { LedgerTxnRow } from '../data';
import { printSaleReceipt } from '../printing';
import { buildTaxInvoicePayloadFromSale } from '../tax/invoice';
import { submitTaxInvoice } from '../tax/submit';

const reportSale = (sale: LedgerTxnRow) => submitTaxInvoice(buildTaxInvoicePayloadFromSale(sale));

/** The checkout, with what becomes of its sales. */
export const CheckoutPage = () => <PosPage submitTaxInvoice={reportSale} printReceipt={printSaleReceipt} />;
