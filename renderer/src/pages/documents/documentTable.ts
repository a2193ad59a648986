import { comparable } from '#basics/comparable';
import { finderFor } from '#basics/textSearch';
import { DocListRecord, formatRs, getItemName, partyNameOf, rowIdOf, type NonLedgerDocRow } from '#data/books';
import { billKindOf } from '#forms/bill/billKinds';
import { openColor } from '#forms/lists/columns';
import { unreportedReason } from '#services/tax/storedSales';
import { TONES, type GridColumn, type ListColumn, type ListTable, type RowMenuItem } from '#kit';
import type { DocKey, StoredDoc } from '#shared/records/documents';
import { balanceOrNothing } from '#shared/rules/balances';
import { sumBy } from '#shared/rules/exactSum';

/** A row of a document list. */
type DocRecord = DocListRecord | NonLedgerDocRow;

export const documentOf = (record: DocRecord): StoredDoc => (record instanceof DocListRecord ? record.txn : record);

/** The list of one kind of document, in the columns that the kind names. `isNumber` says whether one has just this number. */
export const documentTable = (
  columns: readonly GridColumn[],
  menuOf: (doc: StoredDoc) => RowMenuItem[],
  isNumber = (_: string): boolean => false,
): ListTable<DocRecord> => ({
  columns: columns.map((column) => ({ ...column, value: () => '', ...CELLS[column.key] })),
  id: rowIdOf,
  searchText: (record) => {
    const doc = documentOf(record);
    let text = `${record.ref} ${partyNameOf(doc)} ${getItemName(record.itemId)} ${record.date}`;
    // Who brings a phone back on its warranty rarely brings the bill. A search reads all documents, so this makes no lists.
    for (const { serialNo } of doc.items) if (serialNo) text += ` ${serialNo}`;
    return text;
  },
  // A whole number finds its document alone: INV-11 is also the beginning of INV-119.
  finder(typed) {
    const sought = typed.trim();
    return isNumber(sought) ? (text) => text.startsWith(comparable(`${sought} `)) : finderFor(typed);
  },
  menu: (record) => menuOf(documentOf(record)),
});

type Cell = Omit<ListColumn<DocRecord>, keyof GridColumn>;

const TOTAL: Cell = { value: ({ total }) => formatRs(total), sortBy: ({ total }) => total, bold: true };
const SETTLED_STATUSES = ['Paid', 'Completed', 'Closed'];

const CELLS: Partial<Record<string, Cell>> = {
  date: { value: ({ date }) => date },
  ref: { value: ({ ref }) => ref, warning: (record) => unreportedReason(documentOf(record)) },
  party: { value: (record) => partyNameOf(documentOf(record)) },
  type: { value: (record) => ('type' in record ? record.type : '') },
  paymentMethod: { value: ({ paymentMethod }) => paymentMethod },
  total: TOTAL,
  amount: TOTAL,
  balance: {
    value: ({ balance }) => formatRs(balance),
    sortBy: ({ balance }) => balance,
    color: ({ balance = 0 }) => openColor(balance),
  },
  status: {
    value: ({ status }) => status,
    color: ({ status = '' }) => (SETTLED_STATUSES.includes(status) ? TONES.green : TONES.amber),
  },
};

export const totalsOf = (records: readonly DocRecord[]) => ({
  total: sumBy(records, ({ total }) => total),
  paid: sumBy(records, paidOn),
  balance: sumBy(records, ({ balance = 0 }) => balance),
});

/** What is paid of a document. Of a return, that is the money that went back, and not what its party was credited. */
function paidOn(record: DocRecord): number {
  const isReturn = record instanceof DocListRecord && billKindOf(record.txn.docKey).isReturn;
  return isReturn ? record.txn.paid : record.total - (record.balance ?? 0);
}

/** The figures in the card above the list. */
export function summaryOf(docKey: DocKey, { total, paid, balance }: ReturnType<typeof totalsOf>) {
  const { kind, title, isCreditOnlyDoc, amountLabel } = billKindOf(docKey);
  if (kind === 'payment') return { label: `Total ${title} Amount`, value: formatRs(total) };
  // Offers and orders are not paid.
  if (isCreditOnlyDoc) return { label: `Total ${title}`, value: formatRs(total) };
  const subs = [
    { label: amountLabel, value: formatRs(balanceOrNothing(paid)) },
    { label: 'Balance', value: formatRs(balanceOrNothing(balance)) },
  ];
  return { label: `Total ${title}`, value: formatRs(total), subs };
}
