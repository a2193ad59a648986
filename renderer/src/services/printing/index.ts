// Everything that prints. Screens only hand over a record.

// Documents
export { PrintDialog } from './PrintDialog';
export { ShareDialog } from './ShareDialog';
export type { GenericDoc } from './printDocHtml';
export { documentToShare } from './sharing';
export { autoPrint, autoPrintStored } from './automaticReceipt';
export { giveUpReceipts } from './dueReceipts';

// Lists and reports
export { CardGridButtons } from './CardGridButtons';
export { GridPrintButton } from './GridPrintButton';
export { PrintOptionsDialog } from './PrintOptionsDialog';
export { buildMultiSectionReportHtml, orientationOf, printGridReport } from './gridReport';
// Previews for the settings
export { PrintPreview } from './previews';
export { FitPreview } from './FitPreview';

// Pages of a screen's own
export { urduFontDataUrl } from './urduFont';

// Printers
export { pagePrinterOf, printingService } from './printingService';
export { usePrinters } from './usePrinters';
export { answerPrintDialogs } from './browserPrint';
