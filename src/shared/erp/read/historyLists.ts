import type { LedgerTxnRow, NonLedgerDocKey, NonLedgerDocRow } from '../../records/documents';
import { netOf, withOpening } from '../../rules/balances';
import type { HistoryDomain, HistoryRecords, Listed } from '../history';
import type { BusinessData } from '../snapshot';

/** All records of the history as the lists of the books, and the bank accounts with the openings that follow. */
export function historyOf(
  records: HistoryRecords,
  { bankAccounts, loanAccounts }: Pick<BusinessData, 'bankAccounts' | 'loanAccounts'>,
): Pick<BusinessData, HistoryDomain | 'bankAccounts'> {
  const bankTxns = lists(records.bankTxns, bankAccounts);
  return {
    ledger: ledgerOf(records),
    nonLedgerDocs: nonLedgerDocsOf(records),
    expenseTxns: lists(records.expenses),
    bankAccounts: bankAccounts.map((account) => withOpening(account, netOf(bankTxns[account.id] ?? []))),
    bankTxns,
    cashTxns: records.cashTxns.toReversed(),
    loanTxns: lists(records.loanTxns, loanAccounts),
    cheques: records.cheques.toReversed(),
    adjustments: records.adjustments.toReversed(),
  };
}

/** Sales, then purchases, then payments, each oldest first and numbered by place. */
export function ledgerOf({ sales, purchases, deposits }: HistoryRecords): LedgerTxnRow[] {
  const ledger = sales.concat(purchases, deposits);
  ledger.forEach((txn, place) => (txn.id = place + 1));
  return ledger;
}

/** By kind, newest first. */
function nonLedgerDocsOf({ proformas, quotes }: HistoryRecords): Record<NonLedgerDocKey, NonLedgerDocRow[]> {
  const docs: Record<NonLedgerDocKey, NonLedgerDocRow[]> = {
    estimate: [],
    proforma: [],
    'sale-order': [],
    'delivery-challan': [],
    'purchase-order': [],
  };
  for (const doc of proformas.concat(quotes).reverse()) docs[doc.docKey].push(doc);
  return docs;
}

/** Rows by what they are listed under, newest first. Every one of `owners` has a list, if only an empty one. */
function lists<Row>(rows: readonly Listed<Row>[], owners: readonly { id: number }[] = []): Record<number, Row[]> {
  const byOwner: Record<number, Row[]> = Object.fromEntries(owners.map(({ id }) => [id, []]));
  for (const { under, row } of rows.toReversed()) (byOwner[under] ??= []).push(row);
  return byOwner;
}
