/*
 * Reports a sale to the fiscal program that runs on this computer, for either of two tax
 * authorities. Both adapters read the settings anew on each call, stop early when the setup is
 * incomplete, and otherwise shape the payload into the authority's own invoice and post it. The
 * shared submit step turns the reply into a result with either an invoice number or a reason. Both
 * adapters log that result before they return it, so a refusal is a value here and not an
 * exception.
 */
import { getSettings } from '../settings/settingsStore';
import type { TaxAdapter, TaxInvoiceItem, TaxInvoicePayload, TaxSubmitResult } from './invoice';
import { FISCAL_SERVICE, postToService, reasonIn } from './localService';

const CASH = 1;
const CARD = 2;
const NEW_INVOICE = 1;

/**
 * Whatever isn't 'bank' is reported as cash, so a new payment method needs its own case here.
 */
const paymentModeOf = ({ paymentMethod }: TaxInvoicePayload): number => (paymentMethod === 'bank' ? CARD : CASH);

/** Text that isn't wholly a number counts as none. */
const numberOf = (text: string): number => Number(text.trim()) || 0;

export const fbrService: TaxAdapter = {
  async submitInvoice(payload) {
    // Blank text and "12a" both become 0, so 0 stands for a missing POSID and nothing is posted.
    const posId = numberOf(getSettings().taxIntegration.posIds.FBR);
    if (posId === 0) return logged('submitInvoiceToFbr result', { ok: false, error: 'FBR is not set up yet — add your POSID in Settings ▸ Tax Integration' });
    return logged('submitInvoiceToFbr result', await submit('FBR', 'FBR IMS service', fbrInvoice(payload, posId)));
  },
};

export const praService: TaxAdapter = {
  async submitInvoice(payload) {
    const { posIds, pra } = getSettings().taxIntegration;
    const posId = numberOf(posIds.PRA);
    if (posId === 0 || pra.productionApiKey === '') {
      return logged('submitInvoiceToPra result', { ok: false, error: 'PRA is not set up yet — add your POSID and Production API Key in Settings ▸ Tax Integration' });
    }
    // Only this authority gets a key, and it travels in the header, apart from the invoice.
    const headers = { Authorization: `Bearer ${pra.productionApiKey}` };
    return logged('submitInvoiceToPra result', await submit('PRA', 'PRA fiscal service', praInvoice(payload, posId), headers));
  },
};

async function submit(authority: string, name: string, invoice: object, headers?: Record<string, string>): Promise<TaxSubmitResult> {
  const answer = await postToService({ ...FISCAL_SERVICE, name }, invoice, headers);
  // Here no reply could be had at all, so raw carries the cause of the failed call in place of a
  // reply.
  if ('failure' in answer) return { ok: false, error: answer.failure, raw: answer.cause };
  const { status, isSuccess, reply } = answer;
  // A successful HTTP status alone isn't enough: the code must be the text '100', and an invoice
  // number must be there. It may come as a number, hence String.
  if (isSuccess && reply?.Code === '100' && reply.InvoiceNumber) return { ok: true, invoiceNumber: String(reply.InvoiceNumber), raw: reply };
  // Response goes before Errors. A reply with an empty Response and Errors of ['a', 'b'] gives "a;
  // b"; with neither, the text names the authority and the HTTP status.
  return { ok: false, error: reasonIn(reply, ['Response', 'Errors']) ?? `${authority} rejected the invoice (HTTP ${status})`, raw: reply };
}

/** The outcome alone is written down, never the invoice or the settings. */
function logged(label: string, result: TaxSubmitResult): TaxSubmitResult {
  console.info(label, result);
  return result;
}

// The services read these by name. The order is the one that they document.

const fbrInvoice = (payload: TaxInvoicePayload, posId: number): object => ({
  InvoiceNumber: '',
  POSID: posId,
  USIN: payload.usin,
  RefUSIN: null,
  DateTime: payload.dateTime,
  BuyerName: payload.buyer.name,
  BuyerNTN: payload.buyer.ntn ?? '',
  BuyerCNIC: payload.buyer.cnic ?? '',
  BuyerPhoneNumber: payload.buyer.phone ?? '',
  TotalBillAmount: payload.totalBillAmount,
  TotalQuantity: payload.totalQuantity,
  TotalSaleValue: payload.totalSaleValue,
  TotalTaxCharged: payload.totalTaxCharged,
  Discount: payload.totalDiscount,
  FurtherTax: 0,
  PaymentMode: paymentModeOf(payload),
  InvoiceType: NEW_INVOICE,
  Items: payload.items.map((item) => ({
    ItemCode: item.itemCode,
    ItemName: item.itemName,
    Quantity: item.quantity,
    PCTCode: item.pctCode,
    ...amountsOf(item),
    FurtherTax: 0,
    InvoiceType: NEW_INVOICE,
    RefUSIN: null,
  })),
});

/**
 * Differs from the FBR invoice in more than order: it has no BuyerCNIC and no FurtherTax, and
 * RefUSIN is empty text where FBR gets null.
 */
const praInvoice = (payload: TaxInvoicePayload, posId: number): object => ({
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
  PaymentMode: paymentModeOf(payload),
  InvoiceType: NEW_INVOICE,
  RefUSIN: '',
  Items: payload.items.map((item) => ({
    ItemCode: item.itemCode,
    ItemName: item.itemName,
    PCTCode: item.pctCode,
    Quantity: item.quantity,
    ...amountsOf(item),
    InvoiceType: NEW_INVOICE,
    RefUSIN: '',
  })),
});

/**
 * Spread into the middle of an item, so these five keys land at that place in the order of either
 * invoice.
 */
const amountsOf = (item: TaxInvoiceItem): object => ({
  TaxRate: item.taxRate,
  SaleValue: item.saleValue,
  TotalAmount: item.totalAmount,
  TaxCharged: item.taxCharged,
  Discount: item.discount,
});
