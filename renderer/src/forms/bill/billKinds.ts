import type { DocKey } from '#shared/records/documents';
import { DOC_KINDS, isReturn, type DocKind } from '#shared/rules/documentKinds';

/** How a kind of document is entered. */
export interface BillKind extends DocKind {
  docKey: DocKey;
  /**
   * Only sale invoices are reported to the tax authority, and have batches, serials, taxes and discounts in their rows.
   */
  isInvoice: boolean;
  isReturn: boolean;
  /** An offer or an order, with which no money changes hands. */
  isCreditOnlyDoc: boolean;
  /** What the money paid with it is called. */
  paidLabel: 'Refund' | 'Received' | 'Paid';
  /** The label of the box for it. */
  amountLabel: 'Amount' | 'Refund' | 'Received' | 'Paid';
}

export function billKindOf(docKey: DocKey): BillKind {
  const kind = DOC_KINDS[docKey];
  const paidLabel = isReturn(docKey) ? 'Refund' : kind.isSale ? 'Received' : 'Paid';
  return {
    ...kind,
    docKey,
    isInvoice: docKey === 'sale-invoices',
    isReturn: isReturn(docKey),
    isCreditOnlyDoc: kind.table === 'quotes',
    paidLabel,
    amountLabel: kind.kind === 'payment' ? 'Amount' : paidLabel,
  };
}

export const SALE_INVOICE = billKindOf('sale-invoices');
