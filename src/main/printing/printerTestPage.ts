/*
 * Builds a self-contained HTML page for checking a printer by eye. Small helpers return pieces of
 * Html that are nested into one another, and the last step takes the finished string from the
 * markup property. Plain strings put into an html template are escaped, while Html values go in as
 * they are, so the names of shops and printers may hold characters such as < and &. The date and
 * time are read anew for each page.
 */
import { html, type Html } from '#shared/printing/html';
import { timeStr, todayStr } from '#shared/rules/dates';

/**
 * Percentages of black, from bare paper to solid black. Each becomes one equally wide field of the
 * band, with its number printed on it.
 */
const SHADES = [0, 15, 30, 45, 60, 75, 90, 100];
const LINE_WIDTHS = ['0.5px', '1px', '1.5px', '2px', '3px', '4px'];

const section = (title: string, content: Html | Html[]): Html => html`<section><h2>${title}</h2>${content}</section>`;

/**
 * The percentage is turned round because 255 is white in RGB: 0 gives 255, 45 gives 255 - 115 =
 * 140 and 100 gives 0.
 */
const shade = (percent: number): Html => {
  const level = 255 - Math.round((percent * 255) / 100);
  // The number has to stand out from its own field: 45 is printed in black on level 140, 60 in
  // white on level 102.
  return html`<i style="background: rgb(${level}, ${level}, ${level}); color: ${percent > 55 ? '#fff' : '#000'}">${percent}</i>`;
};

/**
 * Made with the html tag so that it goes into the page unescaped; as a plain string, the ">" of
 * its selectors would become an entity, which a style element doesn't decode. The
 * print-color-adjust rules keep browsers from leaving out the backgrounds, of which the bands and
 * lines consist.
 */
const STYLE = html`
  @page { margin: 12mm }
  * { box-sizing: border-box; print-color-adjust: exact; -webkit-print-color-adjust: exact }
  body { margin: 0; background: #fff; color: #000; font: 12px 'Segoe UI', Arial, sans-serif }
  main { max-width: 620px; margin: 0 auto }
  header { display: flex; align-items: center; gap: 12px; padding-bottom: 10px; border-bottom: 2px solid #000 }
  .monogram { display: grid; place-items: center; flex: none; width: 48px; height: 48px; border: 2px solid #000; font-size: 28px; font-weight: 800 }
  h1 { margin: 0; font-size: 20px }
  .facts { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 2px 16px; margin: 10px 0 }
  section { margin: 14px 0; break-inside: avoid }
  h2 { margin: 0 0 6px; padding-bottom: 3px; border-bottom: 1px solid #000; font-size: 11px; text-transform: uppercase }
  .band { display: flex; border: 1px solid #000 }
  .band > * { flex: 1 }
  .cells { height: 34px }
  .cells > * + * { border-left: 1px solid #000 }
  .cells > :nth-child(odd) { background: #000 }
  .shades { height: 40px }
  .shades > * { display: flex; align-items: end; justify-content: center; font: bold 8px Arial, sans-serif }
  .weight { display: flex; align-items: center; margin: 5px 0 }
  .weight span { width: 42px }
  .weight i { flex: 1; background: #000 }
  p { margin: 4px 0; overflow-wrap: anywhere }
  .result { display: flex; align-items: center; gap: 10px; padding: 10px; border: 1px solid #000; break-inside: avoid }
  .tick { display: grid; place-items: center; flex: none; width: 26px; height: 26px; border: 2px solid #000; border-radius: 50% }
  footer { display: flex; justify-content: space-between; gap: 12px; margin-top: 14px; padding-top: 6px; border-top: 1px solid #000 }`;

/** Shows whether a printer prints all of the paper, evenly and legibly, in black as receipt printers do. */
export function TEST_PAGE_HTML(printerName: string, businessName: string, monogram: string): string {
  // An empty printer name stands for the printer that the system chooses. The shop's name and the
  // monogram are shown as given, so the caller has to replace empty ones.
  return html`<!doctype html>
<html lang="en"><head><meta charset="utf-8"><title>Printer Test Page</title><style>${STYLE}</style></head><body><main>
<header><div class="monogram">${monogram}</div><div><h1>Printer Test Page</h1>${businessName} · TAVO</div></header>
<div class="facts"><span>Printer: <b>${printerName || 'System default'}</b></span><span>Date: <b>${todayStr()} ${timeStr()}</b></span></div>
${section('Alignment & Registration', html`<div class="band cells">${Array.from({ length: 16 }, () => html`<i></i>`)}</div>`)}
${section('Grayscale Step Wedge', html`<div class="band shades">${SHADES.map(shade)}</div>`)}
${section(
  'Line Weight',
  LINE_WIDTHS.map((width) => html`<div class="weight"><span>${width}</span><i style="height: ${width}"></i></div>`),
)}
${section(
  'Typography & Legibility',
  html`<p style="font-size: 20px; font-weight: 800">The quick brown fox 0123456789</p>
<p style="font-size: 14px; font-weight: 700">ABCDEFGHIJKLMNOPQRSTUVWXYZ</p>
<p style="font-size: 11px">abcdefghijklmnopqrstuvwxyz · 0123456789</p>
<p style="font-size: 11px">! @ # $ % &amp; * ( ) - + = / : ; , . ? ’ “ ” € £ ¥ ₹</p>
<p style="font-size: 9px; font-style: italic">Small italic 9px — the finest text a receipt is likely to print.</p>`,
)}
<div class="result"><span class="tick">✓</span><div><b>If everything above is crisp, aligned and fully inside the paper,</b> this printer is ready to use with TAVO. Check the edges aren’t clipped and the grayscale steps are distinct.</div></div>
<footer><span>TAVO · Printer Diagnostic</span><span>${businessName}</span></footer>
</main></body></html>`.markup;
}
