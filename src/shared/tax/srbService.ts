/*
 * Reports a sale to SRB as one flat record without its lines. Once the three credentials are
 * there, `srbInvoice` works out the tax afresh from the sale value and SRB's rate, and
 * `submitToService` posts the result. The payload's own tax and bill total are not used, since
 * they rest on the document's rate.
 */
import { taxPaymentMode } from '../rules/paymentMethods';
import { srbTaxRate } from './srbTaxRate';
import type { TaxAdapter, TaxInvoicePayload, TaxSettings, TaxSubmitResult } from './invoice';
import { SRB_LOCAL_ENDPOINT, submitToService } from './localService';

const LONGEST_ID = 29;

/** SRB gets only a sale's totals, with the tax at SRB's own rate. */
export const srbService: TaxAdapter = { submitInvoice: submitInvoiceToSrb };

async function submitInvoiceToSrb(
  payload: TaxInvoicePayload,
  settings: TaxSettings,
  send?: typeof fetch,
): Promise<TaxSubmitResult> {
  const { posIds, srb } = settings.taxIntegration;
  // One empty value of the three is enough to stop here. The NTN isn't asked for and may go out
  // empty.
  if (![posIds.SRB, srb.posUser, srb.posPass].every(Boolean))
    return {
      ok: false,
      error: 'SRB is not set up yet — add your POSID, POS User, and POS Password in Settings ▸ Tax Integration',
    };
  // The code must be the text "00"; a number 0 would count as a refusal.
  const read = (reply: Record<string, unknown>) => ({
    isTaken: reply.resCode === '00',
    invoiceNumber: reply.srbInvoiceId,
    reasons: [reply.error, reply.message, reply.Response],
  });
  return submitToService('SRB', SRB_LOCAL_ENDPOINT, srbInvoice(payload, settings), read, send);
}

export function srbInvoice(
  payload: TaxInvoicePayload,
  { taxIntegration, vals }: TaxSettings,
): Record<string, string | number> {
  const { posUser, posPass, ntn } = taxIntegration.srb;
  const rateValue = srbTaxRate(taxIntegration, payload.paymentMethod);
  const saleValue = payload.totalSaleValue;
  // The rate is in percent, so the product is already the tax in hundredths, and rounding it
  // leaves two decimals: 500 at 8 gives 4000, hence 40. With a discount of 20 the net amount is
  // then 500 + 40 - 20 = 520.
  const taxAmount = Math.round(saleValue * rateValue) / 100;
  return {
    posId: taxIntegration.posIds.SRB,
    name: vals.companyName,
    ntn,
    invoiceDateTime: payload.dateTime,
    invoiceType: 1,
    invoiceId: payload.usin.slice(0, LONGEST_ID),
    rateValue,
    saleValue,
    taxAmount,
    extraCharges: 0,
    serviceCharges: 0,
    consumerName: payload.buyer.name,
    consumerNTN: payload.buyer.ntn ?? '',
    consumerMobile: payload.buyer.phone ?? '',
    consumerEmail: '',
    cpcCode: '',
    extraInf: 'N/A',
    transType: 'Test',
    address: '',
    tariffCode: 'N/A',
    pos_user: posUser,
    pos_pass: posPass,
    modeOfPay: taxPaymentMode(payload.paymentMethod),
    discountAmount: payload.totalDiscount,
    netAmount: saleValue + taxAmount - payload.totalDiscount,
  };
}
