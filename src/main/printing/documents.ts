import type { Caller } from '#bridge/server';
import type { Pages } from '#platform/pages';
import { printPdf, turnedFor, type PaperSize } from '#platform/printers';
import type { AppWindow } from '#platform/windows';
import type { PageOptions } from '#shared/printing/printers';

const PRINTED = { printed: true } as const;
const VIRTUAL_PRINTERS = /microsoft print to pdf|microsoft xps document writer|onenote|fax/i;

/** A virtual printer asks for a file name or a fax number, so it needs the print dialog. */
const isVirtualPrinter = (deviceName: string | undefined): boolean => VIRTUAL_PRINTERS.test(deviceName ?? '');

interface DocumentPrinting {
  /** Prints on the named printer. Without one, or with a virtual one, the system's print dialog opens. */
  printReportHtml(caller: Caller, html: string, options?: PageOptions): Promise<{ printed: true }>;
  /** Prints the page that the caller shows. */
  printDocument(
    caller: Caller,
    options?: { silent?: boolean; deviceName?: string; printBackground?: boolean },
  ): Promise<{ printed: true }>;
  /** The page that the caller shows, as base64 text. */
  printToPdfBuffer(caller: Caller, options?: PageOptions): Promise<string>;
}

interface Options {
  pages: Pages;
  windowOf(caller: Caller): AppWindow | undefined;
}

export function openDocumentPrinting({ pages, windowOf }: Options): DocumentPrinting {
  const showDialog = async (caller: Caller, html?: string): Promise<void> => {
    const window = windowOf(caller);
    // The host can't control an ordinary browser tab, so the page there opens the dialog itself.
    if (window) await window.showPrintDialog(html);
    else caller.push('printing:dialog', html ?? null);
  };
  // If the size can't be found out, the dialog opens all the same, and the user chooses the paper.
  const paperFromRoll = (html: string): Promise<PageOptions['pageSize']> =>
    pages.paperFromRoll(html).catch(() => undefined);
  const ownWindow = (caller: Caller): AppWindow => {
    const window = windowOf(caller);
    if (!window) throw new Error("TAVO runs in a browser tab here. Print with the browser's own menu.");
    return window;
  };

  return {
    async printReportHtml(caller, html, { deviceName, pageSize, landscape } = {}) {
      if (deviceName && !isVirtualPrinter(deviceName)) {
        await pages.print(html, { deviceName, pageSize, landscape });
      } else {
        const paper = pageSize ?? (await paperFromRoll(html));
        await showDialog(caller, withPaper(html, { pageSize: paper, landscape }));
      }
      return PRINTED;
    },
    async printDocument(caller, { silent = true, deviceName, printBackground = true } = {}) {
      if (silent && deviceName && !isVirtualPrinter(deviceName)) {
        const pdf = await ownWindow(caller).printToPdf({ printBackground });
        await printPdf(pdf, deviceName);
      } else {
        await showDialog(caller);
      }
      return PRINTED;
    },
    async printToPdfBuffer(caller, options) {
      return Buffer.from(await ownWindow(caller).printToPdf(options)).toString('base64');
    },
  };
}

/** A print dialog takes the paper size from the page's CSS, where the last rule wins. */
function withPaper(html: string, { pageSize, landscape = false }: PageOptions): string {
  if (!pageSize && !landscape) return html;
  const size =
    typeof pageSize === 'object'
      ? lengths(turnedFor(landscape, pageSize))
      : `${pageSize ?? ''} ${landscape ? 'landscape' : 'portrait'}`;
  return `${html}<style>@page { size: ${size} }</style>`;
}

const lengths = ({ width, height }: PaperSize): string => `${width / 1000}mm ${height / 1000}mm`;
