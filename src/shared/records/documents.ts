import type { StoredPaymentMethod, TaxAuthorityStatus } from './money';
import type { UnknownWord } from './values';

export const LEDGER_DOC_KEYS = [
  'sale-invoices',
  'sale-return',
  'purchase-bills',
  'purchase-return',
  'payment-in',
  'payment-out',
] as const;
export const NON_LEDGER_DOC_KEYS = [
  'estimate',
  'proforma',
  'sale-order',
  'delivery-challan',
  'purchase-order',
] as const;

/** The kinds of document that move stock or money. */
export type LedgerDocKey = (typeof LEDGER_DOC_KEYS)[number];
/** The kinds that record an offer or an intention and move neither. */
export type NonLedgerDocKey = (typeof NON_LEDGER_DOC_KEYS)[number];
export type DocKey = LedgerDocKey | NonLedgerDocKey;

/** Names a stored document by its table and key. An edit stores a sale or purchase anew, so its handle changes. */
export interface LedgerSource {
  table: 'sales' | 'purchases' | 'deposits' | 'quotes';
  pk: number;
  /** What an edited payment or estimate said when it was read: only this tells that another window was faster. */
  said?: string;
}

/** One line of a document. `qty` and `price` count in the line's own unit; unit 0 means the item's base unit. */
export interface LedgerLine {
  itemId: number;
  qty: number;
  unitId: number;
  price: number;
  /**
   * How many were sold, as it was entered, where `qty` counts in another unit: 2 boxes. The price of one is its part of
   * `qty` times `price`.
   */
  soldQty?: number;
  /** What the unit in which it was entered was called then. */
  soldUnit?: string;
  batchNo?: string;
  serialNo?: string;
  expDate?: string;
  mfgDate?: string;
  taxId?: string;
  taxRate?: number;
  taxAmt?: number;
  discountPct?: number;
  discountAmt?: number;
  /**
   * In an edit or a conversion: which line of the stored document this one was, from 0. Its unit keeps the size that it
   * had there, and the line of a deleted item its code and name.
   */
  storedLine?: number;
}

/** One line of a stored document. */
export interface MovedLine extends LedgerLine {
  /**
   * What it moved, in the item's base unit, or will move once an offer is converted. Lines of earlier versions and of
   * other services don't say it, and go by the size that the unit has now.
   */
  baseQty?: number;
  /** The MRP of one base unit when the document was saved. */
  mrp?: number;
}

/** Goes with a document whose receipt prints as soon as it is stored. */
export interface ReceiptToPrint {
  /** The money that was handed over, which may be more than the total. */
  received: number;
}

/** What every document says. Dates are "DD/MM/YYYY", amounts rupees. */
interface EveryDocument {
  ref: string;
  date: string;
  /** The net amount payable, after discount and tax; for a payment the amount paid. */
  total: number;
  subtotal?: number;
  discount?: number;
  tax?: number;
  taxRate?: number;
  note?: string;
}

interface EveryDraft extends EveryDocument {
  /** Whether an edit keeps the name of a party that is gone and has no id any more. */
  keepsParty?: boolean;
  items: LedgerLine[];
  /** The part of `total` that isn't paid with the document itself. Below 0, what is paid above a corrected total. */
  balance?: number;
  bankAccountId?: number;
  receipt?: ReceiptToPrint;
}

/** A ledger document to post. */
export interface LedgerDraft extends EveryDraft {
  docKey: LedgerDocKey;
  type: string;
  partyId: number | null;
  /** The number that was typed beside the party, which becomes the party's if it has none. Without one the bill keeps it. */
  partyPhone?: string;
  paymentMethod: StoredPaymentMethod;
  allowNegativeStock?: boolean;
  /** Refuses the sale if there isn't enough of an item. The till does; the editor sells what the shelf has anyway. */
  onlyInStock?: boolean;
  /** Of a bill from older books: whether today's stock, or what its party owes, has it in it already. */
  keepsStock?: boolean;
  keepsBalance?: boolean;
  taxAuthorityPending?: boolean;
  /** Whether it was sold at the till, which can print its last receipt once more. */
  isFromTill?: boolean;
}

export interface NonLedgerDraft extends EveryDraft {
  docKey: NonLedgerDocKey;
  partyId: number;
  paymentMethod?: StoredPaymentMethod;
}

/** A posted ledger document as the screens hold it. */
export interface LedgerTxnRow extends EveryDocument {
  /** Its place in the ledger, dealt afresh in every snapshot; `__src` is its lasting name. */
  id: number;
  docKey: LedgerDocKey;
  type: string;
  partyId: number;
  partyName?: string;
  /** Where no party is named, the number that was typed. */
  partyPhone?: string;
  itemId: number | null;
  items: MovedLine[];
  /** The money that moved with it, also when the total is corrected. What is paid later is another document. */
  paid: number;
  /** What is still open by all that its party has traded and paid (`openAmounts`), or without a party by itself. */
  open?: number;
  paymentMethod: StoredPaymentMethod;
  bankAccountId?: number;
  taxAuthorityStatus?: TaxAuthorityStatus | UnknownWord;
  taxAuthorityInvoiceNo?: string | null;
  taxAuthorityError?: string | null;
  /** The sums that the sale had when it was reported, if they are others now. */
  reportedWith?: { total: number; tax: number };
  __src: LedgerSource;
}

export interface NonLedgerDocRow extends Required<EveryDocument> {
  id: number;
  docKey: NonLedgerDocKey;
  partyId: number;
  partyName: string;
  partyPhone?: undefined;
  itemId: number | null;
  items: MovedLine[];
  status?: string;
  balance?: number;
  paymentMethod?: StoredPaymentMethod;
  __src: LedgerSource;
}

/** A document of any kind as the books hold it. Its `__src` names it for as long as it is stored. */
export type StoredDoc = LedgerTxnRow | NonLedgerDocRow;

export const isLedgerDoc = (doc: StoredDoc): doc is LedgerTxnRow => 'type' in doc;
