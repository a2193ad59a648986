/*
 * Lays out a print model as the markup of a receipt, together with the styles it needs.
 * `thermalReceipt` sets the order from letterhead to closing line and picks one of two forms for
 * the items: a plain list or a ruled table. Both forms share `nameOf` and `metaOf`, so names and
 * details read alike in either. Optional parts are written as a condition followed by `&&`, which
 * hands the template false or an empty string when a part is off.
 */
import { FONTS, html, typed, type Html } from './html';
import type { PrintModel, ThermalItem } from './printModel';
import { TH_WIDTHS } from './themes';
import { BADGE_STYLE, TaxAuthorityBadge } from './taxAuthorityBadge';

/** The receipt for a roll. In print it fills the page; on the screen it is as wide as the roll. */
export function thermalReceipt(model: PrintModel, printMode = false): Html {
  const { sample } = model;
  // The narrowest roll has no room for a ruled table: its columns would break the figures.
  const hasTable = model.thGrid && model.thWidth !== TH_WIDTHS['2'];
  // Browsers need 3 pixels to draw a double line.
  const rule = model.thDiv.replace('2px double', '3px double');
  // The margin is in pixels, above and below the rule: 7 around the heading blocks, 6 around items
  // and totals, 8 before the tax proof.
  const divider = (margin = 7): Html => html`<div class="rule" style="border-top:${rule};margin:${margin}px 0"></div>`;
  // The caller's condition decides alone whether a line appears. Phone and TIN are tested for
  // being empty, whereas address and email follow their switches only. The text is built before
  // the call, even for a line that stays hidden.
  const header = (shown: boolean, text: Html): Html | false =>
    shown && html`<div class="contact" style="text-align:${model.thCenterAlign}">${text}</div>`;
  // In print the page sets the width. On the screen the roll's width applies, but `max-width` lets
  // the receipt shrink inside a narrower container, and the shadow sets it off as paper.
  const width = printMode
    ? 'width:100%'
    : `width:${model.thWidth};max-width:100%;box-shadow:0 2px 12px rgba(0,0,0,.16)`;

  // The frame follows `thGrid` alone, so a boxed receipt on the narrowest roll keeps its border
  // though its items come as a list. The receipt is also the container that the style's width
  // query measures: at 230px it falls under the 240px limit and gets tighter padding, at 300px it
  // does not. The item list takes its divider as an argument, because the rule's style is worked
  // out in here.
  return html`${STYLE}<div class="receipt" style="${width}${model.thGrid && ';border:2px solid #000'}">
    ${model.thBand && html`<div class="band"></div>`}
    <div class="content">
      ${model.showLogo && logo(model)}
      ${model.showCompanyName && html`<div class="company" style="color:${model.thHdrColor};text-align:${model.thCenterAlign}">${typed(model.companyName)}</div>`}
      ${header(model.showPhone && sample.phone !== '', html`Ph: ${typed(sample.phone)}`)}
      ${header(model.showAddress, typed(sample.address))}
      ${header(model.showEmail, typed(sample.email))}
      ${header(model.companyTinStr !== '', html`TIN: ${typed(model.companyTinStr)}`)}
      ${divider()}
      ${model.copyLabel && html`<div class="copy">${model.copyLabel}</div>`}
      <div class="title">${typed(model.thTitle)}</div>
      ${divider()}
      <div class="pair strong"><span class="number">No: ${typed(sample.invNo)}</span><span>${model.dateTimeStr}</span></div>
      ${divider()}
      <div class="heavy">Bill To:</div>
      <div class="strong">${typed(model.partyName)}</div>
      ${model.partyGstinStr && html`<div class="small strong">GSTIN: ${typed(model.partyGstinStr)}</div>`}
      ${divider()}
      ${model.thItems.length > 0 && [hasTable ? ThermalItemTable(model) : itemList(model, divider(6)), divider(6)]}
      ${model.thTotalQtyOn && html`<div class="small strong typed">${model.thTotalQtyStr}</div>`}
      ${model.thTotals.map(({ label, value, bold, wt }) => html`<div class="pair ${bold && 'total'}" style="${!bold && `font-weight:${wt}`}"><span>${label}</span><span class="amount">${value}</span></div>`)}
      ${divider(6)}
      <div class="note">In words: ${model.amtWords}</div>
      ${model.thHasFooter && divider(6)}
      ${model.thFooter.map((line) => html`<div class="note">${typed(line)}</div>`)}
      ${model.showFSignature && signature(model)}
      ${model.showTaxQr && [divider(8), taxProof(model)]}
      <div class="note closing">${model.thThanks}</div>
      ${model.thExtraArr.map(() => html`<div class="blank"></div>`)}
    </div>
  </div>`;
}

/**
 * Without a picture, a black tile with the initial takes its place, so a logo that is switched on
 * leaves no gap.
 */
const logo = ({ logoUrl, logoInitial, companyName }: PrintModel): Html =>
  html`<div class="logo">${logoUrl ? html`<img src="${logoUrl}" alt="${companyName}">` : html`<div class="initial">${logoInitial}</div>`}</div>`;

/**
 * The number stays outside `typed`, apart from the name's own text. An item with `idx` 3 starts
 * with "3. " when numbers are on.
 */
const nameOf = ({ showIdx, idx, name }: ThermalItem): Html => html`${showIdx && `${idx}. `}${typed(name)}`;

/** Each detail stays in one piece, so that a line breaks between two details and not between a label and its amount. */
const metaOf = ({ meta }: ThermalItem): Html[] =>
  meta.split('   ').map((piece, place) => html`${place > 0 && '   '}<span class="piece">${piece}</span>`);

/**
 * Used for ordinary items in the table, where quantity and serial have cells of their own and
 * `meta` would repeat them. An empty unit takes the slash with it.
 */
const rateOf = ({ rate, unit }: ThermalItem): Html => html`${rate}${unit && html` / ${typed(unit)}`}`;

/**
 * Name and amount share the first line, and the details follow below at full width, which suits
 * rolls too narrow for columns. Extra fields, tax and discount go through one loop, where an empty
 * text yields no element and so no blank line.
 */
const itemList = ({ thItems }: PrintModel, divider: Html): Html => html`
  <div class="pair small heavy"><span>Item</span><span>Amount</span></div>
  ${divider}
  ${thItems.map(
    (item) => html`<div class="item">
      <div class="pair strong"><span>${nameOf(item)}</span><span class="amount">${item.amount}</span></div>
      <div class="small typed">${metaOf(item)}</div>
      ${item.showDescr && html`<div class="detail"><i>${typed(item.descr)}</i></div>`}
      ${[...item.extraLines, item.taxStr, item.discStr].map((line) => line && html`<div class="detail">${line}</div>`)}
    </div>`,
  )}`;

/** The ruled items of the boxed theme. */
const ThermalItemTable = ({ thItems, thSerialOn }: PrintModel): Html => html`<table>
  <thead><tr>
    <th class="name">Item</th><th style="width:15%">Qty</th>${thSerialOn && html`<th style="width:20%">Serial No</th>`}<th class="sum" style="width:28%">Amount</th>
  </tr></thead>
  <tbody>${thItems.map(
    (item) => html`<tr>
      <td class="name">
        <div>${nameOf(item)}</div>
        <div class="rate">${item.isEntry ? metaOf(item) : rateOf(item)}</div>
        ${item.showDescr && html`<div class="more"><i>${typed(item.descr)}</i></div>`}
        ${[...item.extraLines, item.taxStr, item.discStr].map((line) => line && html`<div class="more">${line}</div>`)}
      </td>
      <td>${item.qty}</td>
      ${thSerialOn && html`<td class="serial">${typed(item.serial || '—')}</td>`}
      <td class="sum">${item.amount}</td>
    </tr>`,
  )}</tbody>
</table>`;

/**
 * The image is optional, but the text below it is printed either way. Whether the block appears at
 * all is decided by `thermalReceipt`.
 */
const signature = ({ signatureUrl, signatureText }: PrintModel): Html => html`<div class="signature">
  ${signatureUrl && html`<img src="${signatureUrl}" alt="Signature">`}
  <div class="small strong">${typed(signatureText)}</div>
</div>`;

/**
 * The badge is asked for in its `mono` form, so a tile without a logo is black instead of the
 * authority's colour; at 48 pixels its letters are 14 pixels high, from 48 × 0.3 rounded. The code
 * is shown at 80 pixels, half of `TAX_QR_WIDTH`. The invoice number's line is dropped when there
 * is none.
 */
const taxProof = ({ taxAuthorityType, taxQrDataUrl, taxInvoiceNo }: PrintModel): Html => html`<div class="proof">
  ${TaxAuthorityBadge(taxAuthorityType, 48, true)}
  <div style="font-size:9px;font-weight:800">Verified by ${taxAuthorityType}</div>
  <img src="${taxQrDataUrl}" alt="${taxAuthorityType} verification QR" width="80" height="80">
  ${taxInvoiceNo && html`<div style="font-size:8.5px;font-weight:700">${taxAuthorityType} Invoice No: ${taxInvoiceNo}</div>`}
</div>`;

// Thermal printers have no greys, so everything is pure black.
const STYLE = html`<style>.receipt {
  box-sizing: border-box; background: #fff; color: #000; text-align: left; direction: ltr;
  font: 600 11px/1.5 ${FONTS}; overflow-wrap: anywhere; container-type: inline-size;
  * { box-sizing: border-box; }
  bdi, .typed { white-space: pre-wrap; }
  .band { height: 6px; background: #000; }
  .content { padding: 16px; }
  .logo { display: flex; justify-content: center; margin-bottom: 6px; }
  .logo img { max-width: min(96px, 100%); max-height: 48px; object-fit: contain; }
  .initial {
    display: flex; align-items: center; justify-content: center; width: 42px; height: 42px; border-radius: 8px;
    background: #000; color: #fff; font: 800 18px system-ui, Urdu, sans-serif;
  }
  .company { font-size: 16px; font-weight: 900; }
  .contact { font-size: 10px; font-weight: 700; }
  .copy { text-align: center; font-size: 9px; font-weight: 700; }
  .title { text-align: center; font-weight: 800; }
  .pair { display: flex; justify-content: space-between; gap: 8px; }
  .pair > :last-child { text-align: right; text-wrap: balance; }
  .piece { display: inline-block; }
  .amount, .number { flex: none; }
  .number { max-width: 65%; }
  .strong { font-weight: 700; }
  .heavy { font-weight: 800; }
  .total { font-size: 15px; font-weight: 900; }
  .small { font-size: 10px; }
  .detail { font-size: 9.5px; }
  .note { font-size: 9.5px; font-weight: 700; }
  .blank { height: 12px; }
  .closing { margin-top: 8px; text-align: center; }
  .item, tr, .proof, .signature { break-inside: avoid; }
  .signature { margin-top: 14px; text-align: right; }
  .signature img { max-width: 110px; max-height: 36px; object-fit: contain; }
  .proof { display: flex; flex-direction: column; align-items: center; gap: 4px; text-align: center; }
  table { width: 100%; border: 1.5px solid #000; border-collapse: collapse; font-size: 10px; }
  th { padding: 4px 5px; background: #000; color: #fff; font-weight: 800; text-align: center; overflow-wrap: normal; }
  td { padding: 4px 5px; border-top: 1.5px solid #000; vertical-align: top; text-align: center; font-weight: 700; }
  :is(th, td):not(:first-child) { border-left: 1.5px solid #000; }
  :is(th, td).name { text-align: left; }
  td:not(.name, .serial) { white-space: nowrap; }
  :is(th, td).sum { text-align: right; }
  .rate { font-size: 9px; font-weight: 600; }
  .more, td.serial { font-size: 9px; }
  /* Wide enough for a phone's IMEI in two lines. */
  td.serial { box-sizing: content-box; min-width: 8.1ch; }
  ${BADGE_STYLE}
  /* Narrow rolls have no room to spare beside long amounts. */
  @container (max-width: 240px) {
    .content { padding: 16px 6px; }
    th, td { padding: 4px 2px; }
  }
}</style>`;
