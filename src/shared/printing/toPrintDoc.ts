import { num, str } from '../records/values';
import { withoutDust } from '../rules/amounts';
import { parseDmy, timeStr, todayStr } from '../rules/dates';
import type { PrintDoc, PrintDocItem } from './document';

type Details = Partial<Record<'batch' | 'serial' | 'exp' | 'mfg' | 'model' | 'size' | 'descr', string>>;

/** One row of a bill that was just saved. */
export interface TxnRow extends Details {
  /** A row without a name isn't printed. */
  item: string;
  qty: string | number;
  unit: string;
  /** The price charged for one unit. */
  price: string | number;
  mrp?: number;
  /** The listed price, where a wholesale price took its place. */
  normalPrice?: string | number;
  wholesale?: boolean;
  /** The row's own percentages. Without them those of the bill apply. */
  discP?: number;
  taxP?: number;
}

/** What every kind of document says beside its lines and totals. */
interface Head extends Pick<
  PrintDoc,
  'paidLabel' | 'isPayment' | 'isReturn' | 'isPurchase' | 'payMode' | 'notes' | 'partyGstin'
> {
  docLabel?: string;
  number?: string | number;
  /** The date it was saved under. Without one, that and the time of day are those of `savedAt`. */
  date?: string;
  savedAt?: Date;
  party?: string;
  phone?: string;
  /** What the party owes altogether. */
  currentBal?: number;
}

/** A bill that was just saved. */
export interface TxnDocInput extends Head {
  docLabel: string;
  number: string | number;
  party: string;
  rows: readonly TxnRow[];
  discountPct: string | number;
  taxRate?: number;
  /** Missing for an offer or an order, with which no money changes hands. */
  received?: string | number;
  grandTotal: number;
  roundOff?: boolean;
  authorityInvoiceNumber?: string;
}

export interface GenericDocItem extends Partial<Omit<PrintDocItem, 'hsn' | 'wholesale' | 'entry' | 'normalPrice'>> {
  name: string;
  amount?: number;
  /** The listed price of a line that was charged at the wholesale price. */
  normalPrice?: number;
}

/** What one entry adds to a balance. An opening balance has no date. */
export interface StatementEntry {
  date?: string;
  name: string;
  amount: number;
}

/** A stored document, statement or report to print from a list. */
export interface GenericDoc extends Head {
  items?: readonly GenericDocItem[];
  /** The entries of a statement, in place of items. They print by their dates, with the balance after each. */
  entries?: readonly StatementEntry[];
  /** Printed as it is stored. Without it the lines are added up. */
  total?: number;
  /** The unpaid part of the total. Statements, quotations and orders have none. */
  balance?: number;
  taxAuthorityInvoiceNo?: string | null;
}

export const WALK_IN = 'Walk-in Customer';

export function txnToDoc(bill: TxnDocInput, now = bill.savedAt ?? new Date()): PrintDoc {
  const { grandTotal, received } = bill;
  return {
    ...headOf(bill, now),
    items: bill.rows.filter(({ item }) => item !== '').map((row) => billLine(row, bill)),
    ...(received !== undefined && { receivedRatio: grandTotal > 0 ? num(received) / grandTotal : 0 }),
    roundOff: bill.roundOff,
    total: grandTotal,
    authorityInvoiceNumber: bill.authorityInvoiceNumber,
  };
}

export function genericDocToDoc(doc: GenericDoc = {}, now = doc.savedAt ?? new Date()): PrintDoc {
  const { total, balance } = doc;
  return {
    ...headOf(doc, now),
    items: doc.entries ? statementLines(doc.entries) : (doc.items ?? []).map(listLine),
    ...(balance !== undefined && { receivedRatio: total ? (total - balance) / total : 1 }),
    total,
    authorityInvoiceNumber: doc.taxAuthorityInvoiceNo || undefined,
  };
}

/** The label that tells several copies of one document apart. `index` counts from 0. */
export function copyLabelFor(index: number, total: number): string | undefined {
  if (total <= 1) return undefined;
  return ['Original for Recipient', 'Duplicate for Transporter'][index] ?? 'Office Copy';
}

const headOf = (doc: Head, now: Date) => ({
  title: doc.docLabel ?? null,
  invNo: str(doc.number) || '—',
  // A given date has no time of day.
  ...(doc.date ? { date: doc.date, time: '' } : { date: todayStr(now), time: timeStr(now) }),
  due: '',
  partyName: doc.party || WALK_IN,
  partyPhone: doc.phone,
  currentBal: doc.currentBal,
  paidLabel: doc.paidLabel,
  isPayment: doc.isPayment,
  isReturn: doc.isReturn,
  isPurchase: doc.isPurchase,
  notes: doc.notes,
  partyGstin: doc.partyGstin,
  payMode: doc.payMode,
});

function billLine(row: TxnRow, bill: TxnDocInput): PrintDocItem {
  const price = num(row.price);
  return {
    name: row.item,
    hsn: '',
    qty: num(row.qty),
    unit: row.unit || 'Pcs',
    mrp: row.mrp,
    price,
    discP: row.discP ?? num(bill.discountPct),
    taxP: row.taxP ?? bill.taxRate ?? 0,
    ...detailsOf(row),
    wholesale: row.wholesale,
    normalPrice: row.normalPrice === undefined ? price : num(row.normalPrice),
  };
}

function statementLines(entries: readonly StatementEntry[]): PrintDocItem[] {
  let balance = 0;
  return [...entries]
    .sort((one, other) => parseDmy(one.date ?? '') - parseDmy(other.date ?? ''))
    .map(({ date = '', name, amount }) => {
      balance = withoutDust(balance + amount);
      return { ...listLine({ name, qty: 1, amount }), entry: { date, balance } };
    });
}

function listLine({ name, qty = 0, amount = 0, price, ...line }: GenericDocItem): PrintDocItem {
  const each = qty === 0 ? amount : amount / qty;
  return {
    name,
    hsn: '',
    qty,
    unit: line.unit ?? '',
    mrp: line.mrp,
    price: price ?? each,
    discP: num(line.discP),
    taxP: num(line.taxP),
    ...detailsOf(line),
    ...(line.normalPrice !== undefined && { wholesale: true, normalPrice: line.normalPrice }),
  };
}

const detailsOf = ({ batch = '', serial = '', exp = '', mfg = '', model = '', size = '', descr = '' }: Details) => ({
  batch,
  serial,
  exp,
  mfg,
  model,
  size,
  descr,
});
