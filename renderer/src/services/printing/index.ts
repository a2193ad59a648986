// Everything that prints. Screens hand over a record, and see to nothing else.

// Documents
export { PrintDialog } from './PrintDialog';
export { ShareDialog, type ShareDialogProps } from './ShareDialog';
export { copyLabelFor, genericDocToDoc, isThermalTemplate, renderTxnPrintHtml, txnToDoc } from './printDocHtml';
export type { GenericDoc, GenericDocItem, PrintHtmlPage, TxnDocInput, TxnRow } from './printDocHtml';
export { autoPrint } from './automaticReceipt';

// Lists and reports
export { GridPrintButton } from './GridPrintButton';
export { PrintOptionsDialog, type PrintOptionsDialogProps } from './PrintOptionsDialog';
export { buildGridReportHtml, buildMultiSectionReportHtml, printGridReport } from './gridReport';
export type { GridPrintOptions, ReportSection } from './gridReport';

// Previews for the settings
export { PrintPreview, RegularPreview, ThermalPreview, useTaxQrDataUrl } from './previews';
export { FitPreview } from './FitPreview';

// Pages of a screen's own
export { urduFontDataUrl } from './urduFont';

// Printers
export { printingService, type PrintHtmlOptions } from './printingService';
export { answerPrintDialogs } from './browserPrint';
