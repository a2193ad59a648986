import type { DocKey, LedgerSource, NonLedgerDocKey } from '../records/documents';

/** The names of a kind of document, and where it belongs. */
export interface DocKind {
  /** A "doc" has item lines, totals and a balance; a "payment" an amount and a method. */
  kind: 'doc' | 'payment';
  /** The name of the kind's list. */
  title: string;
  addLabel: string;
  numberLabel: string;
  /** One document of the kind. No two kinds share it, so it leads back to its kind. */
  txnTitle: string;
  /** Customer side; if not, supplier side. */
  isSale: boolean;
  affectsLedger?: true;
  /** Where its documents are stored. References are unique there. */
  table: LedgerSource['table'];
}

/** In the order in which search, settings and lists name them. */
export const DOC_KINDS: Readonly<Record<DocKey, DocKind>> = {
  'sale-invoices': {
    kind: 'doc',
    title: 'Sale Invoices',
    addLabel: 'Add Sale',
    numberLabel: 'Invoice No',
    txnTitle: 'Sale Invoice',
    isSale: true,
    affectsLedger: true,
    table: 'sales',
  },
  estimate: {
    kind: 'doc',
    title: 'Estimate / Quotation',
    addLabel: 'Add Estimate',
    numberLabel: 'Estimate No',
    txnTitle: 'Estimate',
    isSale: true,
    table: 'quotes',
  },
  proforma: {
    kind: 'doc',
    title: 'Proforma Invoice',
    addLabel: 'Add Proforma',
    numberLabel: 'Proforma No',
    txnTitle: 'Proforma Invoice',
    isSale: true,
    table: 'sales',
  },
  'sale-order': {
    kind: 'doc',
    title: 'Sale Orders',
    addLabel: 'Add Sale Order',
    numberLabel: 'Order No',
    txnTitle: 'Sale Order',
    isSale: true,
    table: 'quotes',
  },
  'delivery-challan': {
    kind: 'doc',
    title: 'Delivery Challan',
    addLabel: 'Add Delivery Challan',
    numberLabel: 'Challan No',
    txnTitle: 'Delivery Challan',
    isSale: true,
    table: 'quotes',
  },
  'sale-return': {
    kind: 'doc',
    title: 'Sale Return / Credit Note',
    addLabel: 'Add Sale Return',
    numberLabel: 'Return No',
    txnTitle: 'Sale Return',
    isSale: true,
    affectsLedger: true,
    table: 'sales',
  },
  'purchase-bills': {
    kind: 'doc',
    title: 'Purchase Bills',
    addLabel: 'Add Purchase',
    numberLabel: 'Bill No',
    txnTitle: 'Purchase Bill',
    isSale: false,
    affectsLedger: true,
    table: 'purchases',
  },
  'purchase-order': {
    kind: 'doc',
    title: 'Purchase Orders',
    addLabel: 'Add Purchase Order',
    numberLabel: 'Order No',
    txnTitle: 'Purchase Order',
    isSale: false,
    table: 'quotes',
  },
  'purchase-return': {
    kind: 'doc',
    title: 'Purchase Return / Dr. Note',
    addLabel: 'Add Purchase Return',
    numberLabel: 'Return No',
    txnTitle: 'Purchase Return',
    isSale: false,
    affectsLedger: true,
    table: 'purchases',
  },
  'payment-in': {
    kind: 'payment',
    title: 'Payment-In',
    addLabel: 'Add Payment-In',
    numberLabel: 'Receipt No',
    txnTitle: 'Payment In',
    isSale: true,
    affectsLedger: true,
    table: 'deposits',
  },
  'payment-out': {
    kind: 'payment',
    title: 'Payment-Out',
    addLabel: 'Add Payment-Out',
    numberLabel: 'Voucher No',
    txnTitle: 'Payment Out',
    isSale: false,
    affectsLedger: true,
    table: 'deposits',
  },
};

/** What an offer or order can be converted into. */
export type ConvertedTo = 'sale-invoices' | 'purchase-bills' | 'proforma';
export const CONVERSIONS: Readonly<Record<NonLedgerDocKey, readonly ConvertedTo[]>> = {
  estimate: ['sale-invoices', 'proforma'],
  'sale-order': ['sale-invoices', 'proforma'],
  'purchase-order': ['purchase-bills'],
  proforma: ['sale-invoices'],
  'delivery-challan': [],
};

/** The status of an estimate or order that was converted. */
export const COMPLETED = 'Completed';

export const isPayment = (docKey: DocKey): boolean => DOC_KINDS[docKey].kind === 'payment';

export const isReturn = (docKey: DocKey): boolean => docKey === 'sale-return' || docKey === 'purchase-return';

/** A payment has no reference of its own, and goes by its id. So an edit leaves it in its row. */
export const paymentRef = (id: number): string => `DEP-${id}`;
