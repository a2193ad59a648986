import type { GridColumn } from '#kit/grid/gridModel';
import type { DocKey, LedgerDocKey, NonLedgerDocKey, NonLedgerDocRow } from '#shared/records/documents';
import { DOC_KINDS, type DocKind } from '#shared/rules/documentKinds';
import { ledgerRecords, type DocListRecord } from './documentRecords';
import { getNonLedgerDocs } from './documents';

export interface DocConfigEntry<
  Doc extends DocListRecord | NonLedgerDocRow = DocListRecord | NonLedgerDocRow,
> extends DocKind {
  /** The columns of the kind's list. */
  columns: readonly GridColumn[];
  /** The documents of the kind, as they are at each read. */
  readonly records: readonly Doc[];
}

/** The columns that the document lists choose from. */
export const C = {
  date: { key: 'date', label: 'Date', sortType: 'date', width: 110 },
  // As text, or a chart would add up numbers that have no prefix.
  ref: (label: string): GridColumn => ({ key: 'ref', label, sortType: 'text', width: 130 }),
  party: { key: 'party', label: 'Party Name', width: 200 },
  item: { key: 'item', label: 'Item', width: 160 },
  total: { key: 'total', label: 'Total', align: 'right', sortType: 'num', width: 120 },
  balance: { key: 'balance', label: 'Balance', align: 'right', sortType: 'num', width: 120 },
  /** What a party has paid or was credited above all that it owes. */
  unused: { key: 'balance', label: 'Unused', align: 'right', sortType: 'num', width: 120 },
  status: { key: 'status', label: 'Status', align: 'center', width: 110 },
  type: { key: 'type', label: 'Type', width: 120 },
  amount: { key: 'amount', label: 'Amount', align: 'right', sortType: 'num', width: 130 },
  paymentMethod: { key: 'paymentMethod', label: 'Payment Method', width: 130 },
} as const satisfies Record<string, GridColumn | ((label: string) => GridColumn)>;

const entry = <Doc extends DocListRecord | NonLedgerDocRow>(
  key: DocKey,
  recordsNow: () => readonly Doc[],
  figures: GridColumn[],
): DocConfigEntry<Doc> => ({
  ...DOC_KINDS[key],
  columns: [C.date, C.ref(DOC_KINDS[key].numberLabel), C.party, ...figures],
  get records() {
    return recordsNow();
  },
});
// The newest first, as the other kinds are: what was just sold is looked for more often than the shop's first bill.
const ledgerKind = (key: LedgerDocKey, ...figures: GridColumn[]) =>
  entry(key, () => ledgerRecords(key).reverse(), figures);
const otherKind = (key: NonLedgerDocKey, ...figures: GridColumn[]) => entry(key, () => getNonLedgerDocs(key), figures);

/** The kinds of document: what the shop calls them, how their lists look and what is in them. */
export const DOC_CONFIG = {
  'sale-invoices': ledgerKind('sale-invoices', C.paymentMethod, C.total, C.balance),
  estimate: otherKind('estimate', C.total, C.status),
  proforma: otherKind('proforma', C.total),
  'sale-order': otherKind('sale-order', C.total, C.status),
  'delivery-challan': otherKind('delivery-challan', C.total, C.status),
  'sale-return': ledgerKind('sale-return', C.total, C.unused),
  'purchase-bills': ledgerKind('purchase-bills', C.total, C.balance),
  'purchase-order': otherKind('purchase-order', C.total, C.status),
  'purchase-return': ledgerKind('purchase-return', C.total, C.unused),
  'payment-in': ledgerKind('payment-in', C.type, C.amount, C.unused),
  'payment-out': ledgerKind('payment-out', C.type, C.amount, C.unused),
} as const satisfies Record<DocKey, DocConfigEntry>;
