import type { LedgerTxnRow } from '#data/books';
import { buildTaxInvoicePayloadFromSale } from '#services/tax/invoice';
import { submitTaxInvoice } from '#services/tax/submit';
import { PosPage } from './PosPage';
import { printSaleReceipt } from './saleReceipt';

const reportSale = (sale: LedgerTxnRow) => submitTaxInvoice(buildTaxInvoicePayloadFromSale(sale));

/** The checkout, with what becomes of its sales. */
export const CheckoutPage = () => <PosPage submitTaxInvoice={reportSale} printReceipt={printSaleReceipt} />;
