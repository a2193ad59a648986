/*
 * Lays a document out as a receipt and encodes it for a receipt printer. The document first
 * becomes a print model, and layOutReceipt then writes that from top to bottom on a ReceiptPaper,
 * which can be the encoder or another paper with the same four methods. Whatever is changed in the
 * layout therefore shows on each of them. The paper only takes the calls in order, so their
 * sequence is the sequence on the roll.
 */
import { isolated } from '../direction';
import type { PrintDoc } from '../document';
import { build, type PrintImages, type PrintModel, type PrintingSettings } from '../printModel';
import { EscPosEncoder, type Cell, type Pictures, type PlacedPicture, type TextStyle } from './encoder';

/** Characters in a line, by the width of the roll in inches. */
const COLUMNS = { '2': 32, '3': 38, '4': 46, custom: 48 } as const;
const RIGHT_COL_WIDTH = 10;

/**
 * A page size that isn't in the table gets the 48 columns of custom.
 */
export const columnsOf = ({ print }: PrintingSettings): number => COLUMNS[print.pageSize] ?? COLUMNS.custom;

interface Sources extends Pictures {
  settings: PrintingSettings;
  images: PrintImages;
}

/** The document as a receipt printer understands it. */
export async function buildReceiptEscPosBytes(
  doc: PrintDoc,
  { opensDrawer, ...opts }: { copyLabel?: string; opensDrawer?: boolean },
  { settings, images, ...pictures }: Sources,
): Promise<Uint8Array> {
  const receipt = new EscPosEncoder(columnsOf(settings));
  receipt.initialize();
  // opensDrawer was taken out of opts, so the model is built from the copy label alone and doesn't
  // depend on the drawer.
  layOutReceipt(build(settings, doc, images, opts), receipt);
  receipt.cut();
  if (opensDrawer) receipt.openDrawer();
  // The layout runs without waiting for anything; the sources of images and drawn letters are
  // handed over only here, so all content must be put down before.
  return receipt.encode(pictures);
}

/** What a receipt is written on: the printer's roll, or its picture on the screen. */
export interface ReceiptPaper {
  /** Characters in a line. */
  readonly columns: number;
  line(text?: string, style?: TextStyle): void;
  row(cells: readonly Cell[], style?: TextStyle): void;
  rule(): void;
  picture(picture: PlacedPicture): void;
}

export function layOutReceipt(model: PrintModel, receipt: ReceiptPaper): void {
  const { columns } = receipt;
  const bold = { bold: true };
  const row = (left: string, right: string, style = bold): void =>
    receipt.row(textAndAmount(columns, left, right), style);

  if (model.showLogo && model.logoUrl) receipt.picture({ url: model.logoUrl, share: 0.5, align: 'center' });
  const header = { bold: true, align: model.thCenterAlign };
  if (model.showCompanyName) receipt.line(model.companyName, header);
  const { phone, address, email } = model.sample;
  if (model.showPhone && phone) receipt.line(`Ph: ${phone}`, header);
  if (model.showAddress && address) receipt.line(address, header);
  if (model.showEmail && email) receipt.line(email, header);
  if (model.companyTinStr) receipt.line(`TIN: ${model.companyTinStr}`, header);
  receipt.rule();

  if (model.copyLabel) receipt.line(model.copyLabel, { align: 'center' });
  receipt.line(model.thTitle, { bold: true, align: 'center' });
  receipt.rule();
  // The printer lacks the sign "—" for a missing number, which isn't worth a picture.
  row(`No: ${model.sample.invNo === '—' ? '?' : model.sample.invNo}`, model.dateTimeStr);
  receipt.rule();
  receipt.line('Bill To:', bold);
  receipt.line(model.partyName, bold);
  if (model.partyGstinStr) receipt.line(`GSTIN: ${model.partyGstinStr}`);
  receipt.rule();

  // A payment has no items. The heading and the rule after the items are then both left out, or
  // rules would follow each other with nothing between.
  if (model.thItems.length > 0) {
    row('Item', 'Amount');
    receipt.rule();
  }
  for (const item of model.thItems) {
    // The marks that isolate the name keep one written from right to left from moving the number
    // in front of it.
    row(item.showIdx ? `${item.idx}. ${isolated(item.name)}` : item.name, item.amount);
    // In "2 Box   SrNo SN-0091" the single spaces become no-break spaces, so a full line breaks at
    // the gap of three.
    if (item.meta) receipt.line(wholeDetails(item.meta));
    if (item.showDescr) receipt.line(item.descr, { italic: true });
    for (const extra of item.extraLines) receipt.line(extra);
  }
  if (model.thItems.length > 0) receipt.rule();

  if (model.thTotalQtyOn) receipt.line(model.thTotalQtyStr, bold);
  for (const { label, value, wt } of model.thTotals) row(label, value, { bold: wt === '700' });
  receipt.rule();
  receipt.line(`In words: ${model.amtWords}`, bold);
  if (model.thHasFooter) {
    receipt.rule();
    for (const line of model.thFooter) receipt.line(line, bold);
  }
  if (model.showFSignature) {
    // The empty line and the caption stay even without an image, which leaves a place to sign by
    // hand.
    receipt.line();
    if (model.signatureUrl) receipt.picture({ url: model.signatureUrl, share: 0.35, align: 'right' });
    receipt.line(model.signatureText, { bold: true, align: 'right' });
  }
  if (model.showTaxQr) appendTaxProof(receipt, model);
  receipt.line(model.thThanks, { bold: true, align: 'center' });
  for (const _ of model.thExtraArr) receipt.line();
}

function appendTaxProof(receipt: ReceiptPaper, { taxAuthorityType, taxQrDataUrl, taxInvoiceNo }: PrintModel): void {
  const centred = { bold: true, align: 'center' } as const;
  receipt.rule();
  receipt.line(`Verified by ${taxAuthorityType}`, centred);
  if (taxQrDataUrl) receipt.picture({ url: taxQrDataUrl, share: 0.5, align: 'center' });
  if (taxInvoiceNo) receipt.line(`${taxAuthorityType} Invoice No: ${taxInvoiceNo}`, centred);
}

/** A line breaks between two details, which stand three spaces apart, and not between a label and its figure. */
const wholeDetails = (meta: string): string => meta.replace(/(?<=^\S+|   \S+) (?! )/g, '\u00A0');

/** A wide amount takes room from the text: broken over two lines it would read like a smaller one. */
function textAndAmount(columns: number, left: string, right: string): Cell[] {
  // Only the longest word counts, as a value may break at its spaces: "04/07/2026 12:30 PM" fits
  // the usual 10 characters with its time on a second line.
  const longest = Math.max(...right.split(' ').map((word) => word.length));
  // The one extra character parts the amount from the text. The cap leaves the text at least 10
  // columns, so on a roll of 32 the amount gets 22 at most.
  const width = Math.min(longest > RIGHT_COL_WIDTH ? longest + 1 : RIGHT_COL_WIDTH, columns - RIGHT_COL_WIDTH);
  return [
    { text: left, width: columns - width, align: 'left' },
    { text: right, width, align: 'right' },
  ];
}
