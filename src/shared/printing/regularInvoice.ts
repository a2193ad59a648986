/*
 * Turns a finished print model into the markup of an invoice for a sheet of paper. The main
 * function puts the style sheet in front of one outer box and calls the section functions from top
 * to bottom. Each of them takes what it needs from the model and returns markup, so no state is
 * shared. Amounts arrive as formatted text, and apart from column shares and tax rates nothing is
 * worked out here. The theme reaches the style sheet in two ways: as class names, and as CSS
 * variables on the outer box.
 */
import { sum } from '#basics/sum';
import { shownPercent } from '../rules/amounts';
import { FONTS, html, typed, type Html } from './html';
import type { PrintModel, RegCell } from './printModel';
import { BADGE_STYLE, TaxAuthorityBadge } from './taxAuthorityBadge';

/** The invoice for a page. In print the paper gives its size and margins. */
export function regularInvoice(model: PrintModel, printMode = false): Html {
  // The three colours are set in both modes because the style sheet reads them as variables. Only
  // the preview adds a width, a shadow and a frame. In print the second entry is false, and the
  // filter below drops it before the parts are joined with semicolons.
  const look = [
    `--border:${model.regBorder};--accent:${model.previewColor};--soft:${model.previewSoft}`,
    !printMode &&
      `width:${model.regPageMax};max-width:100%;box-shadow:0 2px 14px rgba(0,0,0,.18);border:${frameOf(model)} var(--border)`,
  ];
  // These words switch on the rules under "&.bands", "&.plain" and "&.grid" in the style sheet. A
  // theme with bands and a grid gives "bands grid", for example, so a renamed class has to change
  // in both places.
  const kind = `${model.regUseBands ? 'bands' : 'plain'}${model.regGrid ? ' grid' : ''}`;
  // The payment row is left out when it has no entries, as an empty one would still draw its ruled
  // line. The total, the amount in words and the tax details don't appear in this list, because
  // the item table carries them in its last row.
  return html`${STYLE}<div class="invoice ${kind}" style="${look.filter(Boolean).join(';')}">
    ${titleBar(model)} ${companyHeader(model)} ${parties(model)} ${itemTable(model)}
    ${model.regPayModeDescr.length > 0 && html`<div class="row ruled">${model.regPayModeDescr.map(({ h, v }) => column(model, h, typed(v)))}</div>`}
    ${footer(model)} ${model.showTaxQr && taxProof(model)} ${model.showAck && tearOff(model)}
  </div>`;
}

/**
 * A double frame wins over a grid when a theme has both. CSS splits the width of a double border
 * into two lines and the gap between them, so 6px leaves about 2px for each; below 3px it would
 * look like a single line. Only the preview asks for this.
 */
function frameOf({ regDouble, regGrid }: PrintModel): string {
  if (regDouble) return '6px double';
  return regGrid ? '2px solid' : '1px solid';
}

/** The heading of a section: on a bar of the accent colour, or as plain text. */
const BandLabel = ({ regUseBands }: PrintModel, label: string): Html =>
  html`<div class="label">${label}${!regUseBands && ':'}</div>`;

/**
 * The extra style stands on the element itself and so beats the rule for ".column": 'flex:0 0 30%'
 * fixes a width where columns otherwise share the room equally. The content goes in as markup, so
 * callers wrap typed text themselves.
 */
const column = (model: PrintModel, label: string, content: Html, style = ''): Html =>
  html`<div class="column" style="${style}">${BandLabel(model, label)}<div class="text">${content}</div></div>`;

/**
 * A plain string goes through typed() here, while markup goes in as it is. Callers can therefore
 * mix fixed words with a value, as in "Phone: " and a number, and wrap only the value. Passing a
 * string is enough when the whole line is one text.
 */
const line = (text: string | Html, kind = ''): Html =>
  html`<div class="${kind}">${typeof text === 'string' ? typed(text) : text}</div>`;

const titleBar = ({ regTitleBg, regTitleColor, regSerif, regTitle, copyLabel }: PrintModel): Html => {
  // It begins with a semicolon because it is appended straight after the text colour. The font
  // names are in single quotes, since double quotes would end the style attribute. The browser
  // goes through such a list letter by letter, so the later fonts serve letters that the first
  // ones lack.
  const serif = regSerif && ";font-family:'Georgia', 'Times New Roman', Urdu, serif";
  return html`<div class="title" style="background:${regTitleBg};color:${regTitleColor}${serif}">
    ${typed(regTitle)}${copyLabel && html`<span class="copy">${copyLabel}</span>`}
  </div>`;
};

/**
 * With the logo switched on but no picture, the initial in a coloured square fills the same box.
 * The phone line needs both its switch and a number; the name, address and email follow their
 * switches alone.
 */
const companyHeader = (model: PrintModel): Html => html`<div class="row ruled">
  ${model.showLogo && html`<div class="logo">${model.logoUrl ? html`<img src="${model.logoUrl}" alt="${model.companyName}">` : html`<div class="initial">${model.logoInitial}</div>`}</div>`}
  <div class="company">
    ${model.showCompanyName && line(model.companyName, 'name')}
    ${model.showPhone && model.sample.phone && line(html`Phone: ${typed(model.sample.phone)}`)}
    ${model.showAddress && line(model.sample.address, 'grey')}
    ${model.showEmail && line(model.sample.email, 'grey')}
    ${model.companyTinStr && line(html`GSTIN: ${typed(model.companyTinStr)}`)}
  </div>
</div>`;

/**
 * The invoice details keep 30% of the width, and the other two columns share the rest, 35% each.
 * The party's phone and GSTIN, the time and the due date take no line when they are empty, so the
 * blocks can differ in height.
 */
function parties(model: PrintModel): Html {
  const { sample, partyGstinStr } = model;
  const billTo = html`${line(model.partyName)}${line(sample.billAddr, 'grey')}
    ${sample.partyPhone && line(html`Ph: ${typed(sample.partyPhone)}`, 'grey')}${partyGstinStr && line(html`GSTIN: ${typed(partyGstinStr)}`)}`;
  const details = html`${line(html`Invoice No: ${typed(sample.invNo)}`)}${line(html`Date: ${sample.date}`)}
    ${model.showTime && sample.time && line(html`Time: ${typed(sample.time)}`)}${sample.due && line(html`Due Date: ${sample.due}`)}`;
  return html`<div class="row ruled">
    ${column(model, 'Bill To', billTo)}
    ${column(model, 'Shipping To', html`${line(sample.shipTo)}${line(sample.shipAddr, 'grey')}`)}
    ${column(model, 'Invoice Details', details, 'flex:0 0 30%;font-size:9.5px')}
  </div>`;
}

/**
 * The items are a table, whose heading repeats on every page. The totals are its last row, because browsers can keep
 * rows together on a page, but not a table and what follows it.
 */
function itemTable(model: PrintModel): Html {
  // The model gives widths like "1.2fr 4fr 1.4fr 1.4fr". parseFloat reads the number and stops at
  // "fr". It also ignores the index that map passes as a second argument, which parseInt would
  // take for a number base.
  const shares = model.regGridCols.split(' ').map(parseFloat);
  // Table columns want percentages, so each share is divided by the sum. For 1.2, 4, 1.4 and 1.4
  // the sum is 8, which makes the columns 15%, 50%, 17.5% and 17.5% wide.
  const all = sum(shares);
  // Without rows there is neither a heading nor a row of sums, but the table itself stays, because
  // its last row holds the totals and the amount in words.
  const hasItems = model.regBodyRows.length > 0;
  // The least width is set on the heading cell, which is enough to hold the whole column open.
  // Columns without one get an empty style and may shrink as far as their text allows.
  const heading = html`<thead style="background:${model.regColHeadBg};color:${model.regColHeadColor}">
      <tr>${model.regHeaderCells.map(({ label, align, least }) => html`<th class="${align}" style="${least && `min-width:${least}`}">${label}</th>`)}</tr>
    </thead>`;
  // The last row spans as many columns as there are shares, so it fills the width whichever
  // columns are switched on. The row of sums belongs to themes with bands only; the others show
  // their sums in the totals alone.
  return html`<table>
    <colgroup>${shares.map((share) => html`<col style="width:${(share / all) * 100}%">`)}</colgroup>
    ${hasItems && heading}
    <tbody>
      ${model.regBodyRows.map(({ cells }) => html`<tr>${cells.map(itemCell)}</tr>`)}
      ${hasItems && model.regUseBands && html`<tr class="sums">${model.regItemsTotal.map(({ v, align }) => html`<td class="${align}">${v}</td>`)}</tr>`}
      <tr class="outcome"><td colspan="${shares.length}">${totals(model)} ${inWords(model)}</td></tr>
    </tbody>
  </table>`;
}

/**
 * The value and the description are passed through typed(). The small text and the extra lines go
 * in directly: they are made by the program, which has already isolated the typed details within
 * them. Empty parts leave no element behind, so they add no height to the row.
 */
const itemCell = ({ v, sub, align, descr, extraLines }: RegCell): Html => html`<td class="${align}">
  ${typed(v)}${sub && html`<div class="sub">${sub}</div>`}${descr && html`<div class="descr">${typed(descr)}</div>`}${extraLines.map((text) => html`<div class="extra">${text}</div>`)}
</td>`;

function totals(model: PrintModel): Html {
  const { regTaxBreakup, regSummary } = model;
  // Without a tax breakup the totals run side by side in one strip, which wraps when they don't
  // fit. With one, they become a second column beside the tax rates, one pair to a line.
  if (regTaxBreakup.length === 0) {
    return html`<div class="strip ruled">${regSummary.map(({ label, value, wt }) => html`<span style="font-weight:${wt}">${label}: ${value}</span>`)}</div>`;
  }
  // Tax lines keep the normal weight. The summary hands over its own, which is how the grand total
  // becomes bold in both layouts.
  const pair = (label: string, value: string, weight = '400'): Html =>
    html`<div class="pair" style="font-weight:${weight}"><span>${label}</span><span>${value}</span></div>`;
  return html`<div class="row ruled" style="font-size:9.5px">
    ${column(model, 'Tax details', html`${regTaxBreakup.map(({ rate, taxFmt }) => pair(`Tax @ ${shownPercent(rate)}%`, taxFmt))}`)}
    ${column(model, 'Amounts', html`${regSummary.map(({ label, value, wt }) => pair(label, value, wt))}`)}
  </div>`;
}

const inWords = (model: PrintModel): Html =>
  html`<div class="column ruled">${BandLabel(model, 'Invoice Amount In Words')}<div class="text">${!model.regUseBands && 'Invoice amount in words: '}${model.amtWords}</div></div>`;

/**
 * The middle column is there even when it has no entries. It takes the room that the bank details
 * (30%) and the signature (34%) leave, so the signature stays at the right edge whatever is
 * switched off.
 */
const footer = (model: PrintModel): Html => html`<div class="row ruled">
  ${model.showBankDetails && column(model, 'Bank Details', html`${model.bankLines.map(({ h, v }) => line(html`${h}: ${typed(v)}`))}`, 'flex:0 0 30%')}
  <div class="column stack">${model.regFooterText.map(({ h, v }) => html`<div>${BandLabel(model, h)}<div class="text grey">${typed(v)}</div></div>`)}</div>
  ${model.showFSignature && signature(model)}
</div>`;

/**
 * Without a picture an empty box of 32px keeps room above the line for a signature by hand.
 */
const signature = ({ companyName, signatureUrl, signatureText }: PrintModel): Html => html`<div class="signature">
  <div class="for">For: ${typed(companyName)}</div>
  ${signatureUrl ? html`<img src="${signatureUrl}" alt="Signature">` : html`<div style="height:32px"></div>`}
  <div class="signatory">${typed(signatureText)}</div>
</div>`;

/**
 * The caller checks the switch first, so the picture's address is used here without a test. The
 * line with the invoice number is a plain string, which line() wraps as a whole; it is left out
 * when there is no number.
 */
const taxProof = ({ taxQrDataUrl, taxAuthorityType, taxInvoiceNo }: PrintModel): Html => html`<div class="proof ruled">
  <img src="${taxQrDataUrl}" alt="${taxAuthorityType} verification QR" width="60" height="60">
  ${TaxAuthorityBadge(taxAuthorityType, 52)}
  <div><b>Verified by ${taxAuthorityType}</b>${taxInvoiceNo && line(`${taxAuthorityType} Invoice No: ${taxInvoiceNo}`, 'grey')}</div>
</div>`;

/**
 * The slip repeats the shop, the customer, the number, the date and the total, because it has to
 * make sense once it is torn off. Its style draws the dashed line to tear along and keeps it whole
 * on one page.
 */
const tearOff = ({ companyName, partyName, sample, grandTotalFmt }: PrintModel): Html => html`<div class="tearOff">
  <div class="heading">Acknowledgement</div>
  <div class="shop">${typed(companyName)}</div>
  <div class="parts">
    <div><b>Invoice To:</b>${line(partyName)}</div>
    <div><b>Invoice Details:</b>${line(html`Invoice No.: ${typed(sample.invNo)}`)}${line(`Invoice Date: ${sample.date}`)}${line(`Invoice Amount: ${grandTotalFmt}`)}</div>
    <div class="seal"><div>Receiver's Seal &amp; Sign</div></div>
  </div>
</div>`;

/**
 * The rules are nested in ".invoice", so they don't touch the page around a preview, and "&"
 * stands for the outer box. The box is also a size container: the last rule measures the width of
 * the invoice instead of the window, and so works alike for a small preview and small paper. A
 * container can't match its own query, so that rule may only style what is inside it.
 */
const STYLE = html`<style>.invoice {
  box-sizing: border-box; background: #fff; color: #242424; text-align: left; direction: ltr;
  font: 400 10px/1.42 ${FONTS}; overflow-wrap: anywhere; container-type: inline-size;
  * { box-sizing: border-box; }
  bdi { white-space: pre-wrap; }
  img { max-width: 100%; }
  .grey { color: #616161; }
  .ruled { border-top: 1px solid var(--border); break-inside: avoid; }
  .row { display: flex; }
  .row > * + * { border-left: 1px solid var(--border); }
  .pair { display: flex; justify-content: space-between; gap: 8px; }

  .title { position: relative; padding: 6px 10px; text-align: center; font-weight: 800; letter-spacing: 0.04em; }
  .copy { position: absolute; right: 10px; top: 50%; transform: translateY(-50%); font-size: 8.5px; font-weight: 700; letter-spacing: normal; }
  .logo { flex: 0 0 60px; display: flex; align-items: center; justify-content: center; padding: 6px; }
  .logo img { max-width: 48px; max-height: 44px; object-fit: contain; }
  .initial {
    display: flex; align-items: center; justify-content: center; width: 40px; height: 40px; border-radius: 8px;
    background: var(--soft); color: var(--accent); font-size: 18px; font-weight: 800;
  }
  .company { flex: 1; min-width: 0; padding: 8px 10px; }
  .name { color: var(--accent); font-size: 14px; font-weight: 800; }

  .column { flex: 1 1 0; min-width: 0; }
  .label { font-weight: 700; }
  &.bands .label { padding: 2px 10px; margin-bottom: 4px; background: var(--accent); color: #fff; font-size: 9px; }
  &.bands .text { padding: 0 10px 6px; }
  &.plain .column { padding: 8px 10px; }
  &.plain .label { margin-bottom: 2px; }
  .stack { display: flex; flex-direction: column; gap: 6px; }

  table { width: 100%; border-collapse: collapse; border-top: 1px solid var(--border); font-size: 9.5px; }
  th, td { padding: 4px 5px; vertical-align: top; }
  th { font-weight: 700; overflow-wrap: normal; }
  td { border-top: 1px solid #eee; }
  tr { break-inside: avoid; }
  .sums td { border-top: 2px solid var(--border); font-weight: 700; }
  /* The last item moves to the next page together with the totals, so that these never stand there alone. */
  .sums, .outcome { break-before: avoid; }
  &.grid td { border-top-color: var(--border); }
  &.grid :is(th, td) + :is(th, td) { border-left: 1px solid var(--border); }
  .outcome td { padding: 0; border: 0; font-size: 10px; }
  :is(th, td).left { text-align: left; }
  :is(th, td).center { text-align: center; overflow-wrap: normal; }
  :is(th, td).right { text-align: right; overflow-wrap: normal; }
  .sub { color: #8a8886; font-size: 8.5px; }
  .descr { color: #8a8886; font-size: 9px; font-style: italic; }
  .extra { color: #000; font-size: 9px; }

  .strip { display: flex; flex-wrap: wrap; gap: 4px 20px; padding: 8px 10px; background: #fafafa; }
  .signature { flex: 0 0 34%; padding: 8px 10px; text-align: center; }
  .signature img { display: block; max-height: 40px; margin: 4px auto; object-fit: contain; }
  .for { text-align: left; font-weight: 700; }
  .signatory { padding-top: 4px; border-top: 1px solid #999; font-weight: 700; }
  .proof { display: flex; align-items: center; gap: 12px; padding: 8px 10px; font-size: 9.5px; }
  .tearOff { padding: 8px 10px; border-top: 2px dashed var(--border); break-inside: avoid; }
  .heading { text-align: center; font-size: 11px; font-weight: 800; }
  .shop { text-align: center; color: var(--accent); font-weight: 700; }
  .parts { display: flex; gap: 12px; margin-top: 8px; font-size: 9.5px; }
  .parts > * { flex: 1 1 0; min-width: 0; }
  .parts > .seal { flex: 0 0 34%; align-self: flex-end; text-align: right; }
  .seal > div { display: inline-block; padding-top: 4px; border-top: 1px dashed #999; }
  ${BADGE_STYLE}
  /* Small paper has to fit the same number of columns. */
  @container (max-width: 520px) {
    table { font-size: 8px; }
    th, td { padding: 3px 2px; }
    .sub, .descr, .extra { font-size: 7.5px; }
  }
}</style>`;
