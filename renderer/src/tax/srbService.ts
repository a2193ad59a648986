/*
 * Reports a sale to the SRB program on this computer. The adapter checks the setup, builds one
 * flat invoice from the sale's totals and the settings, posts it, and logs the outcome that it
 * returns. A missing setting, a failed call and a refusal all come back as a result with an error
 * text.
 */
import { getSettings } from '../settings/settingsStore';
import { srbTaxRate } from './integration';
import type { TaxAdapter, TaxInvoicePayload, TaxSubmitResult } from './invoice';
import { SALES_TAX_SERVICE, postToService, reasonIn } from './localService';

/**
 * A longer usin is cut to its first 29 characters; a shorter one goes out unchanged.
 */
const LONGEST_ID = 29;

/** SRB takes a sale's totals alone, with the tax that follows from its own rate. */
export const srbService: TaxAdapter = {
  async submitInvoice(payload) {
    const result = await submitInvoiceToSrb(payload);
    console.info('submitInvoiceToSrb result', result);
    return result;
  },
};

async function submitInvoiceToSrb(payload: TaxInvoicePayload): Promise<TaxSubmitResult> {
  const { posIds, srb } = getSettings().taxIntegration;
  if (!posIds.SRB || !srb.posUser || !srb.posPass) {
    return { ok: false, error: 'SRB is not set up yet — add your POSID, POS User, and POS Password in Settings ▸ Tax Integration' };
  }
  const answer = await postToService({ ...SALES_TAX_SERVICE, name: 'SRB service' }, srbInvoice(payload));
  if ('failure' in answer) return { ok: false, error: answer.failure, raw: answer.cause };
  const { status, isSuccess, reply } = answer;
  // The code is compared as text, so '00' passes and the number 0 doesn't.
  if (isSuccess && reply?.resCode === '00' && reply.srbInvoiceId) return { ok: true, invoiceNumber: String(reply.srbInvoiceId), raw: reply };
  return { ok: false, error: reasonIn(reply, ['error', 'message', 'Response']) ?? `SRB rejected the invoice (HTTP ${status})`, raw: reply };
}

export function srbInvoice(payload: TaxInvoicePayload): Record<string, string | number> {
  const { taxIntegration, vals } = getSettings();
  const { posIds, srb } = taxIntegration;
  // The rate depends on how the customer pays, so the same sale can carry a different tax by card
  // than in cash.
  const rateValue = srbTaxRate(taxIntegration, payload.paymentMethod);
  const saleValue = payload.totalSaleValue;
  // The rate is a percentage, so rounding the product before dividing by 100 leaves two decimals:
  // 333.33 at 13 gives 4333.29, then 4333, then 43.33.
  const taxAmount = Math.round(saleValue * rateValue) / 100;
  return {
    posId: posIds.SRB,
    name: vals.companyName,
    ntn: srb.ntn,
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
    pos_user: srb.posUser,
    pos_pass: srb.posPass,
    modeOfPay: payload.paymentMethod === 'bank' ? 'Card' : 'Cash',
    discountAmount: payload.totalDiscount,
    netAmount: saleValue + taxAmount - payload.totalDiscount,
  };
}
