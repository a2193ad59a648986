/*
 * Lists the on/off settings for printing as data, in one array for each group of related switches.
 * An entry ties a settings key to its label, and its words give other terms for the same thing,
 * such as till for the cash drawer. Where an entry has an info text, it explains an effect or a
 * condition that the label leaves out. Whether a switch is on is not held here.
 */
import type { Check } from '../parts/switches';

/**
 * Stays an array even with one entry, so that it has the same type as the other groups.
 */
export const REGULAR_PAPER: readonly Check[] = [
  { key: 'pr_repeatHeader', label: 'Print repeat header in all pages', words: 'heading top every page' },
];

/**
 * The first entry concerns the look of the print, the other two what the device does once printing
 * is over.
 */
export const THERMAL_PAPER: readonly Check[] = [
  { key: 'pr_textStyling', label: 'Use Text Styling(Bold)', words: 'font strong' },
  { key: 'pr_autoCut', label: 'Auto Cut Paper After Printing', words: 'cutter receipt' },
  {
    key: 'pr_cashDrawer',
    label: 'Open Cash Drawer After Printing',
    words: 'till kick money',
    info: 'After each sale at the checkout. The drawer has to be plugged into the receipt printer.',
  },
];

/**
 * The GSTIN here is the customer's, taken from the party record, and not that of the business.
 */
export const HEADER: readonly Check[] = [
  { key: 'pr_dateTime', label: 'Show Date & Time on Invoice', words: 'clock when' },
  {
    key: 'pr_partyGstin',
    label: "Party's GSTIN",
    words: 'tax number registration ntn customer',
    info: "Prints the customer's own tax registration number (set on their party record) in the Bill To block",
  },
];

/**
 * The words of each entry here and in ITEM_DETAILS end in column, a term that no other list in
 * this module uses. Keep it when adding an entry, so that the columns still share it.
 */
export const ITEM_TABLE: readonly Check[] = [
  { key: 'pr_sNo', label: 'S.No', words: 'serial row number column' },
  { key: 'pr_units', label: 'Units of Measurement', words: 'piece kg column' },
  { key: 'pr_mrp', label: 'MRP', words: 'maximum retail price column' },
  { key: 'pr_descr', label: 'Description', words: 'item details column' },
];

/**
 * These keys have pr_d and then a capital letter. The prefix pr_d alone does not single them out,
 * since pr_descr and pr_dateTime in other lists start with it too.
 */
export const ITEM_DETAILS: readonly Check[] = [
  { key: 'pr_dBatch', label: 'Batch No.', words: 'lot number column' },
  { key: 'pr_dExp', label: 'Exp. Date', words: 'expiry column' },
  { key: 'pr_dMfg', label: 'Mfg. Date', words: 'manufacturing column' },
  { key: 'pr_dSize', label: 'Size', words: 'dimensions column' },
  { key: 'pr_dModel', label: 'Model No.', words: 'variant column' },
  { key: 'pr_dSerial', label: 'Serial No.', words: 'imei column' },
];

/**
 * By their labels, pr_amtDecimal and pr_grouping concern how amounts are written, while the others
 * each concern a figure or a block of figures.
 */
export const TOTALS: readonly Check[] = [
  { key: 'pr_totalQty', label: 'Total Item Quantity', words: 'count pieces sum' },
  { key: 'pr_amtDecimal', label: 'Amount with Decimal', words: 'paisa cents rounding' },
  { key: 'pr_received', label: 'Received Amount', words: 'paid money' },
  { key: 'pr_balance', label: 'Balance Amount', words: 'due unpaid' },
  { key: 'pr_currentBal', label: 'Current Balance of Party', words: 'due outstanding customer' },
  { key: 'pr_taxDetails', label: 'Tax Details', words: 'gst vat breakdown' },
  { key: 'pr_youSaved', label: 'You Saved', words: 'discount savings' },
  { key: 'pr_grouping', label: 'Print Amount with Grouping', words: 'thousands separator comma' },
];

/**
 * pr_fDescr is a different switch from pr_descr in ITEM_TABLE, which stands among the item
 * columns.
 */
export const ABOVE_SIGNATURE: readonly Check[] = [
  { key: 'pr_fDescr', label: 'Print Description', words: 'note remarks' },
  { key: 'pr_fTerms', label: 'Print Terms and Conditions', words: 'receipt footer return exchange policy thank you' },
  { key: 'pr_fReceived', label: 'Print Received by details', words: 'receiver name' },
  { key: 'pr_fDelivered', label: 'Print Delivered by details', words: 'driver name' },
];

/**
 * pr_bankDetails prints in the footer but lacks the pr_f prefix of the other entries here and in
 * ABOVE_SIGNATURE, so the prefix cannot tell which switches belong to the footer.
 */
export const BELOW_SIGNATURE: readonly Check[] = [
  { key: 'pr_fPayMode', label: 'Payment Mode', words: 'cash bank cheque method' },
  { key: 'pr_fAck', label: 'Print Acknowledgement', words: 'slip proof' },
  {
    key: 'pr_bankDetails',
    label: 'Print Bank Details',
    words: 'account iban footer',
    info: 'Prints your bank name, account number and IFSC/routing code in the footer, next to Terms & Conditions',
  },
];
