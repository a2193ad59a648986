import { taxPaymentMode } from '../rules/paymentMethods';
import type { TaxAdapter, TaxInvoiceItem, TaxInvoicePayload, TaxSettings, TaxSubmitResult } from './invoice';
import { FBR_LOCAL_ENDPOINT, PRA_LOCAL_ENDPOINT, submitToService } from './localService';

const FBR_PAYMENT_MODE = { Cash: 1, Card: 2 };
const PRA_PAYMENT_MODE = { Cash: 1, Card: 2 };
const FBR_INVOICE_TYPE = { New: 1 };

const mapPaymentMethodToFbr = (method: TaxInvoicePayload['paymentMethod']): number =>
  FBR_PAYMENT_MODE[taxPaymentMode(method)];
const mapPaymentMethodToPra = (method: TaxInvoicePayload['paymentMethod']): number =>
  PRA_PAYMENT_MODE[taxPaymentMode(method)];

/** Reads the answer of either service. */
const read = ({ Code, InvoiceNumber, Response, Errors }: Record<string, unknown>) => ({
  isTaken: Code === '100',
  invoiceNumber: InvoiceNumber,
  reasons: [Response, Errors],
});

/** Text that isn't wholly a number counts as none. */
const numberOf = (text: string): number => Number(text.trim()) || 0;

export const fbrService: TaxAdapter = { submitInvoice: submitInvoiceToFbr };
export const praService: TaxAdapter = { submitInvoice: submitInvoiceToPra };

async function submitInvoiceToFbr(
  payload: TaxInvoicePayload,
  { taxIntegration }: TaxSettings,
): Promise<TaxSubmitResult> {
  const posId = numberOf(taxIntegration.posIds.FBR);
  if (posId === 0) return { ok: false, error: 'FBR is not set up yet — add your POSID in Settings ▸ Tax Integration' };
  return submitToService('FBR', FBR_LOCAL_ENDPOINT, mapToFbrPayload(payload, posId), read);
}

async function submitInvoiceToPra(
  payload: TaxInvoicePayload,
  { taxIntegration }: TaxSettings,
): Promise<TaxSubmitResult> {
  const posId = numberOf(taxIntegration.posIds.PRA);
  const apiKey = taxIntegration.pra.productionApiKey;
  if (posId === 0 || apiKey === '')
    return {
      ok: false,
      error: 'PRA is not set up yet — add your POSID and Production API Key in Settings ▸ Tax Integration',
    };
  return submitToService('PRA', PRA_LOCAL_ENDPOINT, mapToPraPayload(payload, posId), read, {
    Authorization: `Bearer ${apiKey}`,
  });
}

const mapToFbrPayload = (payload: TaxInvoicePayload, posId: number): object => ({
  ...invoiceOf(payload, posId),
  RefUSIN: null,
  BuyerCNIC: payload.buyer.cnic ?? '',
  FurtherTax: 0,
  PaymentMode: mapPaymentMethodToFbr(payload.paymentMethod),
  Items: payload.items.map((item) => ({ ...itemOf(item), FurtherTax: 0, RefUSIN: null })),
});

const mapToPraPayload = (payload: TaxInvoicePayload, posId: number): object => ({
  ...invoiceOf(payload, posId),
  RefUSIN: '',
  PaymentMode: mapPaymentMethodToPra(payload.paymentMethod),
  Items: payload.items.map((item) => ({ ...itemOf(item), RefUSIN: '' })),
});

/** What both services ask for. They fix the names of the fields. */
const invoiceOf = (payload: TaxInvoicePayload, posId: number): object => ({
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
  InvoiceType: FBR_INVOICE_TYPE.New,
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
  InvoiceType: FBR_INVOICE_TYPE.New,
});
