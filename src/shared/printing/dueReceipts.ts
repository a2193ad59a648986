import type { DocKey } from '../records/documents';
import { DOC_KINDS } from '../rules/documentKinds';

/** What a document doesn't say of the moment when it was paid. */
export interface Payment {
  /** When the document was saved, in milliseconds. Its date has no time of day. */
  savedAt?: number;
  /** The money that was handed over, which may be more than the total. */
  received?: number;
}

/** A receipt that is to be printed from a stored document. */
export interface DueReceipt extends Payment {
  /** The document, such as "Sale Invoice INV-1". */
  label: string;
  docKey: DocKey;
  ref: string;
  /** A sale of the checkout: its receipt goes to the receipt printer, also where the office prints invoices on pages. */
  isFromTill?: boolean;
}

/** A receipt that didn't print. */
export interface MissingReceipt extends DueReceipt {
  reason: string;
  /** Only a look at the paper tells whether it is missing. */
  mayHavePrinted?: boolean;
}

export const PRINT_INTERRUPTED =
  'TAVO was closed before it was done. Look at the paper, and print it again if it is missing there.';

export const receiptOfStored = ({ docKey, ref }: { docKey: DocKey; ref: string }): DueReceipt => ({
  label: `${DOC_KINDS[docKey].txnTitle} ${ref}`,
  docKey,
  ref,
});
