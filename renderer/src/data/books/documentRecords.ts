import type { LedgerDocKey, LedgerSource, LedgerTxnRow, StoredDoc } from '#shared/records/documents';
import { isPayment, isReturn } from '#shared/rules/documentKinds';
import { byDateThenNumber } from '#shared/rules/openAmounts';
import { isOnCredit, paymentLabel } from '#shared/rules/paymentMethods';
import { firstSourceOf, followLedger } from './mirror';
import { SortedRows } from './sortedRows';

/** A kind's documents, oldest first, in a list of the caller's own. An unchanged one keeps its record. */
export const ledgerRecords = (docKey: LedgerDocKey): DocListRecord[] => recordsByKind().of(docKey).slice();

export const txnToRecord = (txn: LedgerTxnRow): DocListRecord => new DocListRecord(txn);

/** Names a stored document among those of all kinds, as a row's key or a tick. Its place in the ledger shifts. */
export const sourceKey = ({ table, pk }: LedgerSource): string => `${table}:${pk}`;

/** The id of a document's row in a list. It outlasts a correction, so that the focus and a tick stay with the document. */
export const rowIdOf = ({ __src }: StoredDoc | DocListRecord): string => sourceKey(firstSourceOf(__src));

/**
 * A ledger document as its list shows it. It reads each field from the document when asked: a list shows thirty of its
 * records, and copies of them all would take a large shop's window a hundred megabytes.
 */
export class DocListRecord {
  /** The whole document, with its lines. */
  readonly txn: LedgerTxnRow;

  constructor(txn: LedgerTxnRow) {
    this.txn = txn;
  }

  get id(): string {
    return sourceKey(this.txn.__src);
  }
  get __src() {
    return this.txn.__src;
  }
  get date() {
    return this.txn.date;
  }
  get ref() {
    return this.txn.ref;
  }
  get partyId() {
    return this.txn.partyId;
  }
  get partyName() {
    return this.txn.partyName;
  }
  get itemId() {
    return this.txn.itemId;
  }
  get total() {
    return this.txn.total;
  }
  get bankAccountId() {
    return this.txn.bankAccountId;
  }
  get taxAuthorityStatus() {
    return this.txn.taxAuthorityStatus;
  }
  get taxAuthorityInvoiceNo() {
    return this.txn.taxAuthorityInvoiceNo;
  }
  get taxAuthorityError() {
    return this.txn.taxAuthorityError;
  }
  get balance(): number {
    return this.txn.open ?? 0;
  }

  // Only payments have `amount` and `type`; only other documents have `status` and `paymentMethod`.
  get amount(): number | undefined {
    return isPayment(this.txn.docKey) ? this.txn.total : undefined;
  }
  get type(): string | undefined {
    if (!isPayment(this.txn.docKey)) return undefined;
    const method = this.txn.paymentMethod;
    // A payment is money that changed hands, whatever word it was stored with.
    return (isOnCredit(method) ? undefined : paymentLabel(method)) ?? paymentLabel('cash');
  }
  get status(): 'Closed' | 'Paid' | 'Open' | undefined {
    if (isPayment(this.txn.docKey)) return undefined;
    if (isReturn(this.txn.docKey)) return 'Closed';
    return this.balance <= 0 ? 'Paid' : 'Open';
  }
  get paymentMethod(): string | undefined {
    const method = this.txn.paymentMethod;
    return isPayment(this.txn.docKey) ? undefined : (paymentLabel(method) ?? method);
  }
}

const recordsByKind = followLedger(() => {
  const kinds: Partial<Record<LedgerDocKey, SortedRows<DocListRecord>>> = {};
  const listed = (kind: LedgerDocKey) => (kinds[kind] ??= new SortedRows((a, b) => byDateThenNumber(a.txn, b.txn)));
  return {
    of: (kind: LedgerDocKey) => listed(kind).all(),
    add: (txn: LedgerTxnRow) => listed(txn.docKey).add(txnToRecord(txn)),
    remove: (txn: LedgerTxnRow) => listed(txn.docKey).remove((one) => one.txn === txn),
  };
});
