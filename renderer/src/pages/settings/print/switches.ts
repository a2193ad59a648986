import type { Check } from '../parts/switches';

export const REGULAR_PAPER: readonly Check[] = [{ key: 'pr_repeatHeader', label: 'Print repeat header in all pages' }];

export const THERMAL_PAPER: readonly Check[] = [
  { key: 'pr_textStyling', label: 'Use Text Styling(Bold)' },
  { key: 'pr_autoCut', label: 'Auto Cut Paper After Printing' },
  { key: 'pr_cashDrawer', label: 'Open Cash Drawer After Printing' },
];

export const HEADER: readonly Check[] = [
  { key: 'pr_dateTime', label: 'Show Date & Time on Invoice' },
  {
    key: 'pr_partyGstin',
    label: "Party's GSTIN",
    info: "Prints the customer's own tax registration number (set on their party record) in the Bill To block",
  },
];

export const ITEM_TABLE: readonly Check[] = [
  { key: 'pr_sNo', label: 'S.No' },
  { key: 'pr_units', label: 'Units of Measurement' },
  { key: 'pr_mrp', label: 'MRP' },
  { key: 'pr_descr', label: 'Description' },
];

export const ITEM_DETAILS: readonly Check[] = [
  { key: 'pr_dBatch', label: 'Batch No.' },
  { key: 'pr_dExp', label: 'Exp. Date' },
  { key: 'pr_dMfg', label: 'Mfg. Date' },
  { key: 'pr_dSize', label: 'Size' },
  { key: 'pr_dModel', label: 'Model No.' },
  { key: 'pr_dSerial', label: 'Serial No.' },
];

export const TOTALS: readonly Check[] = [
  { key: 'pr_totalQty', label: 'Total Item Quantity' },
  { key: 'pr_amtDecimal', label: 'Amount with Decimal' },
  { key: 'pr_received', label: 'Received Amount' },
  { key: 'pr_balance', label: 'Balance Amount' },
  { key: 'pr_currentBal', label: 'Current Balance of Party' },
  { key: 'pr_taxDetails', label: 'Tax Details' },
  { key: 'pr_youSaved', label: 'You Saved' },
  { key: 'pr_grouping', label: 'Print Amount with Grouping' },
];

export const ABOVE_SIGNATURE: readonly Check[] = [
  { key: 'pr_fDescr', label: 'Print Description' },
  { key: 'pr_fTerms', label: 'Print Terms and Conditions' },
  { key: 'pr_fReceived', label: 'Print Received by details' },
  { key: 'pr_fDelivered', label: 'Print Delivered by details' },
];

export const BELOW_SIGNATURE: readonly Check[] = [
  { key: 'pr_fPayMode', label: 'Payment Mode' },
  { key: 'pr_fAck', label: 'Print Acknowledgement' },
  {
    key: 'pr_bankDetails',
    label: 'Print Bank Details',
    info: 'Prints your bank name, account number and IFSC/routing code in the footer, next to Terms & Conditions',
  },
];
