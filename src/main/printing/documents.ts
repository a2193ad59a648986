import type { ArgsOf } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import type { Pages } from '#platform/pages';
import { printPdf, turnedFor, type PaperSize } from '#platform/printers';
import type { AppWindow } from '#platform/windows';
import type { PageOptions, Printed } from '#shared/printing/printers';

const PRINTED = { printed: true } as const;
const VIRTUAL_PRINTERS = /microsoft print to pdf|microsoft xps document writer|onenote|fax/i;

/** A virtual printer asks for a file name or a fax number, so it needs the print dialog. */
const isVirtualPrinter = (deviceName: string | undefined): boolean => VIRTUAL_PRINTERS.test(deviceName ?? '');

interface Options {
  pages: Pages;
  windowOf(caller: Caller): AppWindow | undefined;
  /** Whether a page still works for whoever is signed in. */
  isInUse(caller: Caller): boolean;
  /** Where somebody wants a PDF; null when they changed their mind. */
  askWhereToSave(caller: Caller, name: string): Promise<string | null>;
  write(path: string, pdf: Uint8Array): Promise<void>;
}

export function openDocumentPrinting({ pages, windowOf, isInUse, askWhereToSave, write }: Options) {
  const showDialog = async (caller: Caller, html?: string): Promise<void> => {
    if (!isInUse(caller)) throw new Error('Somebody else has signed in since. Print it again.');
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
    /**
     * Prints on the named printer. Without one, or with a virtual one, the system's print dialog opens, and an ordinary browser's also
     * saves the PDFs.
     */
    async printReportHtml(caller: Caller, html: string, options: PageOptions = {}): Promise<Printed> {
      const { deviceName, pageSize, landscape, saveAs } = options;
      if (saveAs !== undefined && windowOf(caller)) {
        const pdf = pages.toPdf(html, { pageSize, landscape });
        // Whoever changes their mind needn't hear that it failed.
        pdf.catch(() => undefined);
        const path = await askWhereToSave(caller, saveAs);
        if (path !== null) await write(path, await pdf);
        return { ...PRINTED, savedAs: path };
      }
      if (deviceName && !isVirtualPrinter(deviceName)) {
        await pages.print(html, { deviceName, pageSize, landscape });
      } else {
        const paper = pageSize ?? (await paperFromRoll(html));
        await showDialog(caller, withPaper(html, { pageSize: paper, landscape }));
      }
      return PRINTED;
    },
    /** Prints the page that the caller shows. */
    async printDocument(
      caller: Caller,
      { silent = true, deviceName, printBackground = true }: ArgsOf<'printing:printDocument'>[0] = {},
    ) {
      if (silent && deviceName && !isVirtualPrinter(deviceName)) {
        const pdf = await ownWindow(caller).printToPdf({ printBackground });
        await printPdf(pdf, deviceName);
      } else {
        await showDialog(caller);
      }
      return PRINTED;
    },
    /** The page that the caller shows, as base64 text. */
    async printToPdfBuffer(caller: Caller, options?: PageOptions): Promise<string> {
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
