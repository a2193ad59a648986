/*
 * Turns a finished label plan into a page, hands it to the printing service and notifies the user
 * of the result.
 */
import { listedName } from '#data/books';
import { notify, reasonOf } from '#kit';
import { printingService, urduFontDataUrl } from '#services/printing';
import { labelPage, type LabelSize } from '#shared/printing/labelPage';
import { drawCode } from './codeImages';
import type { LabelPlan } from './labelPlan';

const { getEffectiveDefaultPrinter, printHtml } = printingService;

/** Prints labels, on the default printer when none is named; without one they are saved as PDF. Tells how it went. */
export async function printLabels(
  { item, texts, code, count }: LabelPlan,
  size: LabelSize,
  printer: string | null,
): Promise<void> {
  const body = `${count} × ${listedName(item)} (${size})`;
  try {
    // An empty name counts as none, just like null. If there is no default printer either, the
    // name stays empty and the notice below speaks of a PDF.
    const deviceName = printer || (await getEffectiveDefaultPrinter());
    const label = { ...texts, image: await drawCode(code) };
    const { html, pageSize } = labelPage(label, size, count, await urduFontDataUrl());
    const { savedAs } = await printHtml(html, { pageSize, landscape: false, deviceName });
    // A file that is saved already gets no notice from here.
    if (savedAs !== undefined) return;
    notify(
      deviceName
        ? { title: 'Sent to printer', body: `${body} · ${deviceName}` }
        : { title: 'Labels ready to save as PDF', body },
    );
  } catch (error) {
    // A failure of any step in the block ends here, so the caller's promise resolves even when
    // nothing was printed.
    notify({ title: reasonOf(error, 'Print failed'), body, intent: 'error' });
  }
}
