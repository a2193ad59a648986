/*
 * Builds the invoice that FBR and PRA share and reports it through their program on this computer.
 * Each submit function first checks its own settings and returns an error, with nothing sent,
 * while they are incomplete. After that `invoiceOf` turns the payload into the body, mixing in
 * what the one authority wants on the invoice and its items, and `submitToService` posts it and
 * judges the answer through `read`.
 */
import { taxPaymentMode } from '../rules/paymentMethods';
import type { TaxAdapter, TaxInvoiceItem, TaxInvoicePayload, TaxSettings, TaxSubmitResult } from './invoice';
import { FBR_LOCAL_ENDPOINT, PRA_LOCAL_ENDPOINT, submitToService } from './localService';

/**
 * Keyed by the result of `taxPaymentMode`: a sale paid by "cash" goes out as 1, one paid by "bank"
 * as 2.
 */
const PAYMENT_MODE = { Cash: 1, Card: 2 };
const NEW_INVOICE = 1;

/** Reads the answer of either service. */
const read = ({ Code, InvoiceNumber, Response, Errors }: Record<string, unknown>) => ({
  isTaken: Code === '100',
  invoiceNumber: InvoiceNumber,
  reasons: [Response, Errors],
});

/** Text that isn't wholly a number counts as none. */
const numberOf = (text: string): number => Number(text.trim()) || 0;

/**
 * Function declarations are hoisted, so they can be named up here. The constants further down are
 * read only when a sale is submitted.
 */
export const fbrService: TaxAdapter = { submitInvoice: submitInvoiceToFbr };
export const praService: TaxAdapter = { submitInvoice: submitInvoiceToPra };

async function submitInvoiceToFbr(
  payload: TaxInvoicePayload,
  { taxIntegration }: TaxSettings,
  send?: typeof fetch,
): Promise<TaxSubmitResult> {
  // " 123 " gives 123, while "12a" or a blank gives 0 and so counts as not set up.
  const posId = numberOf(taxIntegration.posIds.FBR);
  if (posId === 0) return { ok: false, error: 'FBR is not set up yet — add your POSID in Settings ▸ Tax Integration' };
  // BuyerCNIC stays out of `FOR_FBR`, as that is spread into each item too.
  const invoice = { ...invoiceOf(payload, posId, FOR_FBR), BuyerCNIC: payload.buyer.cnic ?? '' };
  // When `send` is undefined, the default of `submitToService` steps in, which is the global
  // fetch.
  return submitToService('FBR', FBR_LOCAL_ENDPOINT, invoice, read, send);
}

async function submitInvoiceToPra(
  payload: TaxInvoicePayload,
  { taxIntegration }: TaxSettings,
  send?: typeof fetch,
): Promise<TaxSubmitResult> {
  const posId = numberOf(taxIntegration.posIds.PRA);
  const apiKey = taxIntegration.pra.productionApiKey;
  if (posId === 0 || apiKey === '')
    return {
      ok: false,
      error: 'PRA is not set up yet — add your POSID and Production API Key in Settings ▸ Tax Integration',
    };
  // PRA gets an empty text where FBR gets null, and its key travels in a header, not in the
  // invoice.
  return submitToService('PRA', PRA_LOCAL_ENDPOINT, invoiceOf(payload, posId, { RefUSIN: '' }), read, send, {
    Authorization: `Bearer ${apiKey}`,
  });
}

/** What only FBR asks for, of the invoice and of each item. */
const FOR_FBR = { RefUSIN: null, FurtherTax: 0 };

/** Both services fix the names of the fields. `added` goes with the invoice and with each item. */
const invoiceOf = (payload: TaxInvoicePayload, posId: number, added: object): object => ({
  ...added,
  InvoiceNumber: '',
  POSID: posId,
  USIN: payload.usin,
  DateTime: payload.dateTime,
  BuyerName: payload.buyer.name,
  BuyerNTN: payload.buyer.ntn ?? '',
  BuyerPhoneNumber: payload.buyer.phone ?? '',
  TotalBillAmount: payload.totalBillAmount,
  TotalQuantity: payload.totalQuantity,
  TotalSaleValue: payload.totalSaleValue,
  TotalTaxCharged: payload.totalTaxCharged,
  Discount: payload.totalDiscount,
  InvoiceType: NEW_INVOICE,
  PaymentMode: PAYMENT_MODE[taxPaymentMode(payload.paymentMethod)],
  Items: payload.items.map((item) => ({ ...itemOf(item), ...added })),
});

const itemOf = (item: TaxInvoiceItem): object => ({
  ItemCode: item.itemCode,
  ItemName: item.itemName,
  PCTCode: item.pctCode,
  Quantity: item.quantity,
  TaxRate: item.taxRate,
  SaleValue: item.saleValue,
  TotalAmount: item.totalAmount,
  TaxCharged: item.taxCharged,
  Discount: item.discount,
  InvoiceType: NEW_INVOICE,
});
