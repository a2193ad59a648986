// The host sends the keys that a write touched with the records that they have now. Here this becomes changes of lists.
import { firstIndex } from '#basics/firstIndex';
import { listDeltaOf, type BookChanges, type GroupsDelta, type ListDelta, type MasterChanges } from '#shared/erp/delta';
import type {
  HistoryChange,
  HistoryDomain,
  HistoryList,
  HistoryRecords,
  HistoryTable,
  Listed,
} from '#shared/erp/history';
import type { LedgerTxnRow, NonLedgerDocKey } from '#shared/records/documents';
import { forEachKey, mergeInPlace, type Stored } from './inPlace';
import { BANK_TXNS, EXPENSE_TXNS, LOAN_TXNS } from './mirror';

/** Brings records that were read before a change, or after it, to how it left them. */
export function layOverRecords(all: HistoryRecords, { keys, records }: HistoryChange): void {
  // Changes the lists of `all` themselves, which must stand by ascending key. A put row replaces
  // the one with its key, so laying the same change over twice ends the same.
  forEachKey(STORED_IN, <List extends HistoryList>(list: List) => {
    const [table, keyOf] = STORED_IN[list];
    mergeInPlace(all[list], records[list], keys[table] ?? [], keyOf);
  });
}

/** What changes in the mirror's lists of the history. A new account gets a list, one that is gone loses it. */
export function changesToMirror(
  { keys, records }: HistoryChange,
  master: MasterChanges,
): { [D in HistoryDomain]: BookChanges[D] } {
  // Lists that share a table are all given its touched keys, but each just its own records.
  const deltaOf = <List extends HistoryList>(list: List) => {
    const [table, keyOf] = STORED_IN[list];
    return listDeltaOf(records[list], keys[table], keyOf);
  };
  // Four kinds of document share the table of quotes, so the records are parted by kind while the
  // keys go to each.
  const quotesOf = (docKey: NonLedgerDocKey) =>
    listDeltaOf(
      records.quotes.filter((doc) => doc.docKey === docKey),
      keys.quotes,
      idOf,
    );
  // A category's list goes with its last expense, but the list of a bank or loan account stays,
  // even empty, until the account itself is gone.
  return {
    ledger: { sales: deltaOf('sales'), purchases: deltaOf('purchases'), deposits: deltaOf('deposits') },
    nonLedgerDocs: {
      proforma: deltaOf('proformas'),
      estimate: quotesOf('estimate'),
      'sale-order': quotesOf('sale-order'),
      'delivery-challan': quotesOf('delivery-challan'),
      'purchase-order': quotesOf('purchase-order'),
    },
    expenseTxns: ifAny(withoutEmptied(EXPENSE_TXNS, inGroups(EXPENSE_TXNS, records.expenses, keys.expenses))),
    bankTxns: ifAny(withAccounts(BANK_TXNS, inGroups(BANK_TXNS, records.bankTxns, keys.bank_go), master.bankAccounts)),
    loanTxns: ifAny(withAccounts(LOAN_TXNS, inGroups(LOAN_TXNS, records.loanTxns, keys.bank_go), master.loanAccounts)),
    cashTxns: deltaOf('cashTxns'),
    cheques: deltaOf('cheques'),
    adjustments: deltaOf('adjustments'),
  };
}

/**
 * These key readers must stand above `STORED_IN`, which takes them as the module loads. The
 * functions further up read that table only when called.
 */
const idOf = ({ id }: Stored): number => id;
const idOfListed = ({ row }: Listed<Stored>): number => row.id;
const keyOfTxn = ({ __src }: LedgerTxnRow): number => __src.pk;

/** For each list of records, the table that they are stored in, and where each has its key. */
const STORED_IN: { [List in HistoryList]: [HistoryTable, (record: HistoryRecords[List][number]) => number] } = {
  sales: ['sales', keyOfTxn],
  proformas: ['sales', idOf],
  purchases: ['purchases', keyOfTxn],
  deposits: ['deposits', keyOfTxn],
  quotes: ['quotes', idOf],
  expenses: ['expenses', idOfListed],
  bankTxns: ['bank_go', idOfListed],
  cashTxns: ['bank_go', idOf],
  loanTxns: ['bank_go', idOfListed],
  cheques: ['payments', idOf],
  adjustments: ['adjustment_items', idOf],
};

type Groups<Row> = Readonly<Record<number, readonly Row[]>>;

/**
 * Sorts touched entries by their account or category. The rows of each group must stand newest
 * first, for the search below relies on it.
 */
function inGroups<Row extends Stored>(
  groups: Groups<Row>,
  now: readonly Listed<Row>[],
  touched: readonly number[] = [],
) {
  const delta: GroupsDelta<number, Row> = {};
  for (const { under, row } of now) ((delta[under] ??= {}).put ??= []).push(row);
  // Where each entry is now. A touched key that is missing here was deleted.
  const groupOf = new Map(now.map(({ under, row }) => [row.id, under]));
  for (const [name, newestFirst] of touched.length > 0 ? Object.entries(groups) : []) {
    const group = Number(name);
    // In a group with the ids 9, 6, 4, key 6 stops at 6 and is held. Key 5 stops at 4, and key 3
    // runs past the end, so neither is.
    const holds = (key: number) => newestFirst[firstIndex(newestFirst, ({ id }) => id <= key)]?.id === key;
    // An entry that moved from account 1 to 2 is gone from 1 and put into 2. One that stayed is
    // only put, which replaces its old row.
    const gone = touched.filter((key) => groupOf.get(key) !== group && holds(key));
    if (gone.length > 0) (delta[group] ??= {}).gone = gone;
  }
  return delta;
}

function withoutEmptied<Row>(groups: Groups<Row>, delta: GroupsDelta<number, Row>): GroupsDelta<number, Row> {
  // `gone` names only keys that the group holds, so equal lengths mean that nothing is left: rows
  // 6 and 4 with both gone and none put make the group null.
  for (const group of Object.keys(delta).map(Number))
    if (!delta[group]?.put && delta[group]?.gone?.length === groups[group]?.length) delta[group] = null;
  return delta;
}

function withAccounts<Row>(groups: Groups<Row>, delta: GroupsDelta<number, Row>, accounts: ListDelta<Stored> = {}) {
  // A new account without entries still gets an empty change, and so a list. `??=` keeps rows that
  // were already sorted into it.
  for (const { id } of accounts.put ?? []) if (!groups[id]) delta[id] ??= {};
  // Overrides whatever was worked out for its single entries, as the whole list goes.
  for (const id of accounts.gone ?? []) if (groups[id]) delta[id] = null;
  return delta;
}

/**
 * An empty change becomes undefined, so a domain that nothing touched carries no change at all.
 */
const ifAny = <Delta extends object>(delta: Delta): Delta | undefined =>
  Object.keys(delta).length > 0 ? delta : undefined;
