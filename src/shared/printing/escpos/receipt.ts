import { isolated } from '../direction';
import type { PrintDoc } from '../document';
import { build, type PrintImages, type PrintModel, type PrintingSettings } from '../printModel';
import { EscPosEncoder, type Cell } from './encoder';
import type { Align, DrawTexts } from './drawnText';
import { toRaster, type Picture, type Raster } from './raster';

/** Characters in a line, by the width of the roll in inches. */
const COLUMNS = { '2': 32, '3': 38, '4': 46, custom: 48 } as const;
const RIGHT_COL_WIDTH = 10;

type LoadImage = (source: string) => Promise<Picture>;

interface Sources {
  settings: PrintingSettings;
  images: PrintImages;
  loadImage: LoadImage;
  drawTexts: DrawTexts;
}

/** The document as a receipt printer understands it. */
export async function buildReceiptEscPosBytes(
  doc: PrintDoc,
  opts: { copyLabel?: string },
  { settings, images, loadImage, drawTexts }: Sources,
): Promise<Uint8Array> {
  const columns = COLUMNS[settings.print.pageSize] ?? COLUMNS.custom;
  const model = build(settings, doc, images, opts);
  return (await layOut(model, columns, loadImage)).encode(drawTexts);
}

async function layOut(model: PrintModel, columns: number, loadImage: LoadImage): Promise<EscPosEncoder> {
  const receipt = new EscPosEncoder(columns);
  const bold = { bold: true };
  const row = (left: string, right: string): void => receipt.row(textAndAmount(columns, left, right), bold);

  receipt.initialize();
  if (model.showLogo && model.logoUrl) await appendLogo(receipt, model.logoUrl, loadImage);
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

  row('Item', 'Amount');
  receipt.rule();
  for (const item of model.thItems) {
    row(item.showIdx ? `${item.idx}. ${isolated(item.name)}` : item.name, item.amount);
    if (item.meta) receipt.line(item.meta);
    if (item.showDescr) receipt.line(item.descr, { italic: true });
    for (const extra of item.extraLines) receipt.line(extra);
  }
  receipt.rule();

  if (model.thTotalQtyOn) receipt.line(model.thTotalQtyStr, bold);
  for (const { label, value } of model.thTotals) row(label, value);
  receipt.rule();
  receipt.line(`In words: ${model.amtWords}`, bold);
  if (model.thHasFooter) {
    receipt.rule();
    for (const line of model.thFooter) receipt.line(line, bold);
  }
  if (model.showFSignature) {
    receipt.line();
    if (model.signatureUrl) await appendSignature(receipt, model.signatureUrl, loadImage);
    receipt.line(model.signatureText, { bold: true, align: 'right' });
  }
  if (model.showTaxQr) await appendTaxProof(receipt, model, loadImage);
  receipt.line(model.thThanks, { bold: true, align: 'center' });
  receipt.cut();
  return receipt;
}

const appendLogo = (receipt: EscPosEncoder, url: string, loadImage: LoadImage): Promise<void> =>
  appendPicture(receipt, url, loadImage, 0.5, 'center');
const appendSignature = (receipt: EscPosEncoder, url: string, loadImage: LoadImage): Promise<void> =>
  appendPicture(receipt, url, loadImage, 0.35, 'right');

async function appendTaxProof(
  receipt: EscPosEncoder,
  { taxAuthorityType, taxQrDataUrl, taxInvoiceNo }: PrintModel,
  loadImage: LoadImage,
): Promise<void> {
  const centred = { bold: true, align: 'center' } as const;
  receipt.rule();
  receipt.line(`Verified by ${taxAuthorityType}`, centred);
  if (taxQrDataUrl) await appendPicture(receipt, taxQrDataUrl, loadImage, 0.5, 'center');
  if (taxInvoiceNo) receipt.line(`${taxAuthorityType} Invoice No: ${taxInvoiceNo}`, centred);
}

/** Adds a picture. If it can't be loaded or drawn, the receipt prints without it. */
async function appendPicture(
  receipt: EscPosEncoder,
  url: string,
  loadImage: LoadImage,
  share: number,
  align: Align,
): Promise<void> {
  let raster: Raster;
  try {
    raster = toRaster(await loadImage(url), receipt.columns, share);
  } catch {
    return;
  }
  receipt.image(raster, align);
}

/**
 * Splits a line between a text and an amount. An amount that is wider than its column takes room from the text, because
 * an amount that is broken over two lines reads like a smaller one.
 */
function textAndAmount(columns: number, left: string, right: string): Cell[] {
  const longest = Math.max(...right.split(' ').map((word) => word.length));
  const width = Math.min(longest > RIGHT_COL_WIDTH ? longest + 1 : RIGHT_COL_WIDTH, columns - RIGHT_COL_WIDTH);
  return [
    { text: left, width: columns - width, align: 'left' },
    { text: right, width, align: 'right' },
  ];
}
