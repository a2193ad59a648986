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

// The names of these fields are fixed by the services. They stand in the order of the services' documentation.

const mapToFbrPayload = (payload: TaxInvoicePayload, posId: number): object => ({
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
  PaymentMode: mapPaymentMethodToFbr(payload.paymentMethod),
  InvoiceType: FBR_INVOICE_TYPE.New,
  Items: payload.items.map((item) => ({
    ItemCode: item.itemCode,
    ItemName: item.itemName,
    Quantity: item.quantity,
    PCTCode: item.pctCode,
    ...amountsOf(item),
    FurtherTax: 0,
    InvoiceType: FBR_INVOICE_TYPE.New,
    RefUSIN: null,
  })),
});

const mapToPraPayload = (payload: TaxInvoicePayload, posId: number): object => ({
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
  PaymentMode: mapPaymentMethodToPra(payload.paymentMethod),
  InvoiceType: FBR_INVOICE_TYPE.New,
  RefUSIN: '',
  Items: payload.items.map((item) => ({
    ItemCode: item.itemCode,
    ItemName: item.itemName,
    PCTCode: item.pctCode,
    Quantity: item.quantity,
    ...amountsOf(item),
    InvoiceType: FBR_INVOICE_TYPE.New,
    RefUSIN: '',
  })),
});

const amountsOf = (item: TaxInvoiceItem): object => ({
  TaxRate: item.taxRate,
  SaleValue: item.saleValue,
  TotalAmount: item.totalAmount,
  TaxCharged: item.taxCharged,
  Discount: item.discount,
});
