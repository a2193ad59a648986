import { n2w } from './amountInWords';
import { isolated } from './direction';
import type { PrintDoc } from './document';
import type { LineFigures } from './figures';
import type { HeaderModel, PrintModel, TotalsModel } from './modelFields';
import { printoutOf, type Printout, type PrintingSettings } from './printout';
import { regularOf } from './regularModel';
import { thermalOf } from './thermalModel';

export type * from './modelFields';
export type { PrintingSettings } from './printout';

/** Addresses of pictures that can be shown as they are. */
export interface PrintImages {
  logoDataUrl?: string | null;
  signatureDataUrl?: string | null;
  taxQrDataUrl?: string | null;
}

interface BuildOptions {
  copyLabel?: string;
  /** For a preview: at most this many lines are included. The totals still cover all of them. */
  mostLines?: number;
}

/** Makes a document ready to print. The same four inputs always give the same model. */
export function build(
  settings: PrintingSettings,
  doc: PrintDoc,
  images: PrintImages = {},
  { copyLabel, mostLines }: BuildOptions = {},
): PrintModel {
  if (!doc) throw new Error('printModel.build() requires a doc — pass sampleDoc() explicitly for previews');
  const printout = printoutOf(settings, doc, mostLines);
  return {
    ...headerOf(printout, images),
    copyLabel: copyLabel ?? null,
    ...totalsOf(printout, images),
    ...thermalOf(printout),
    ...regularOf(printout),
  };
}

function headerOf(
  { settings: { vals, print }, doc, on }: Printout,
  images: PrintImages,
): Omit<HeaderModel, 'copyLabel'> {
  const companyName = vals.companyName || 'My Business';
  return {
    sample: {
      invNo: doc.invNo,
      date: doc.date,
      time: doc.time,
      due: doc.due,
      phone: vals.companyPhone ?? '',
      email: vals.companyEmail ?? '',
      address: vals.companyAddress ?? '',
      billAddr: doc.billAddr ?? '',
      partyPhone: doc.partyPhone ?? '',
      shipTo: doc.shipTo ?? '',
      shipAddr: doc.shipAddr ?? '',
    },
    companyName,
    logoInitial: (Array.from(companyName.trim())[0] ?? 'T').toUpperCase(),
    logoUrl: images.logoDataUrl || null,
    signatureUrl: images.signatureDataUrl || null,
    signatureText: vals.signatureText || 'Authorized Signatory',
    companyTinStr: on('pr_companyTin') ? vals.companyTin : '',
    partyName: doc.partyName || vals.partyName,
    partyGstinStr: (on('pr_partyGstin') && doc.partyGstin) || '',
    showLogo: on('pr_companyLogo'),
    showCompanyName: on('pr_companyName'),
    showAddress: on('pr_address'),
    showEmail: on('pr_email'),
    showPhone: on('pr_phone'),
    showTime: on('pr_dateTime'),
    dateTimeStr: on('pr_dateTime') && doc.time ? `${doc.date} ${isolated(doc.time)}` : doc.date,
    previewColor: print.color,
    previewSoft: `${print.color}22`,
    printerScale: (Number(print.printerScale) || 100) / 100,
  };
}

function totalsOf(
  { settings: { vals, taxIntegration }, doc, figures, on, money }: Printout,
  images: PrintImages,
): TotalsModel {
  const bankLines = [
    { h: 'Bank Name', v: vals.bankName },
    { h: 'Account No.', v: vals.bankAccountNo },
    { h: 'IFSC Code', v: vals.bankIfsc },
  ].filter(({ v }) => on('pr_bankDetails') && v !== '');
  const taxAuthorityType = taxIntegration.status === 'active' ? taxIntegration.integrationType : '';
  const taxQrDataUrl = images.taxQrDataUrl || null;
  return {
    amtWords: `Rupees ${n2w(figures.grandTotal, vals.amountWords === 'International')} only`,
    grandTotalFmt: money(figures.grandTotal),
    regTaxBreakup: taxByRate(figures.lines).map(({ rate, taxable, tax }) => ({
      rate,
      taxableFmt: money(taxable),
      taxFmt: money(tax),
    })),
    showBankDetails: bankLines.length > 0,
    bankLines,
    showAck: on('pr_fAck'),
    showFSignature: on('pr_fSignature'),
    taxAuthorityType,
    taxInvoiceNo: doc.authorityInvoiceNumber ?? '',
    taxQrDataUrl,
    showTaxQr: taxAuthorityType !== '' && taxQrDataUrl !== null,
  };
}

function taxByRate(lines: readonly LineFigures[]): { rate: number; taxable: number; tax: number }[] {
  const rates = new Map<number, { rate: number; taxable: number; tax: number }>();
  for (const { item, taxable, tax } of lines) {
    if (item.taxP <= 0) continue;
    const so = rates.get(item.taxP);
    rates.set(item.taxP, { rate: item.taxP, taxable: taxable + (so?.taxable ?? 0), tax: tax + (so?.tax ?? 0) });
  }
  return [...rates.values()].sort((a, b) => a.rate - b.rate);
}
