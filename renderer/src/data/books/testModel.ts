// The plainest way to lay changes over the books, which tests hold the mirror against.
import { firstIndex } from '#basics/firstIndex';
import type { BookChanges, DomainDelta, GroupsDelta, LedgerTable, ListDelta } from '#shared/erp/delta';
import type { BusinessData } from '#shared/erp/snapshot';
import type { LedgerTxnRow } from '#shared/records/documents';

/**
 * Lists that no change names are handed on as the same arrays. Rows are placed by searching for
 * their key, so each list of `was` must already be in its order by id. Balances aren't worked out
 * here: they stay as the rows carry them. For `fiscalYearClose` only undefined means no change, so
 * null replaces an earlier value.
 */
export function booksAfter(was: BusinessData, changes: BookChanges): BusinessData {
  return {
    parties: oldestFirst(was.parties, changes.parties),
    goneParties: oldestFirst(was.goneParties, changes.goneParties),
    categories: oldestFirst(was.categories, changes.categories),
    units: oldestFirst(was.units, changes.units),
    unitConversions: oldestFirst(was.unitConversions, changes.unitConversions),
    brands: oldestFirst(was.brands, changes.brands),
    items: oldestFirst(was.items, changes.items),
    goneItems: oldestFirst(was.goneItems, changes.goneItems),
    ledger: ledgerWith(was.ledger, changes.ledger),
    expenseCategories: oldestFirst(was.expenseCategories, changes.expenseCategories),
    expenseTxns: groupsWith(was.expenseTxns, changes.expenseTxns),
    bankAccounts: oldestFirst(was.bankAccounts, changes.bankAccounts),
    bankTxns: groupsWith(was.bankTxns, changes.bankTxns),
    cashTxns: newestFirst(was.cashTxns, changes.cashTxns),
    loanAccounts: oldestFirst(was.loanAccounts, changes.loanAccounts),
    loanTxns: groupsWith(was.loanTxns, changes.loanTxns),
    cheques: newestFirst(was.cheques, changes.cheques),
    nonLedgerDocs: groupsWith(was.nonLedgerDocs, changes.nonLedgerDocs),
    fiscalYearClose: changes.fiscalYearClose === undefined ? was.fiscalYearClose : changes.fiscalYearClose,
    adjustments: newestFirst(was.adjustments, changes.adjustments),
  };
}

const idOf = (row: { id: number }) => row.id;
const oldestFirst = <Row extends { id: number }>(was: Row[], change?: ListDelta<Row>) => listWith(was, change, idOf);
const newestFirst = <Row extends { id: number }>(was: Row[], change?: ListDelta<Row>) =>
  listWith(was, change, idOf, -1);

function groupsWith<Group extends string | number, Row extends { id: number }>(
  was: Record<Group, Row[]>,
  changes?: GroupsDelta<Group, Row>,
): Record<Group, Row[]> {
  if (!changes) return was;
  const groups = { ...was };
  // A group named without a change goes whole, and one not named stays. A group whose last row is
  // in `gone` stays too, as an empty list.
  for (const group in changes) {
    const change = changes[group];
    if (change) groups[group] = newestFirst(groups[group] ?? [], change);
    else delete groups[group];
  }
  return groups;
}

/**
 * The order matters: the ledger holds its sales first, then purchases, then deposits, and a
 * table's place here is its rank.
 */
const LEDGER_TABLES = ['sales', 'purchases', 'deposits'] as const satisfies readonly LedgerTable[];

function ledgerWith(was: LedgerTxnRow[], changes?: DomainDelta<'ledger'>): LedgerTxnRow[] {
  if (!changes) return was;
  let start = 0;
  const parts = LEDGER_TABLES.map((table, rank) => {
    // A part ends at the first row of a later table, so a table without rows gives an empty part
    // and the next one starts at the same place.
    const end = firstIndex(was, (row) => LEDGER_TABLES.findIndex((name) => name === row.__src.table) > rank);
    const part = was.slice(start, end);
    start = end;
    const change = changes[table];
    return listWith(
      part,
      change && { ...change, put: change.put?.map((row) => ({ id: 0, ...row })) },
      (row) => row.__src.pk,
    );
  });
  const ledger = parts.reduce((all, part) => all.concat(part));
  // Ids are places counted from 1, so they hold up to the first row that isn't the same object as
  // before. With two sales and a purchase, a new third sale lands at place 2: it gets id 3, and
  // the purchase moves from 3 to 4. When only the last rows went, nothing moved.
  const firstMoved = ledger.findIndex((row, place) => row !== was[place]);
  if (firstMoved < 0) return ledger;
  ledger.slice(firstMoved).forEach((row, index) => {
    // Rows that merely moved are shared with `was`, so their ids change there too.
    row.id = firstMoved + index + 1;
  });
  return ledger;
}

/** A list in ascending order of its keys, or descending with `direction` -1, after a change. */
function listWith<Row>(
  was: Row[],
  change: ListDelta<Row> | undefined,
  keyOf: (row: Row) => number,
  direction: 1 | -1 = 1,
): Row[] {
  if (!change) return was;
  const { put = [], gone = [] } = change;
  if (put.length === 0 && gone.length === 0) return was;
  // `put` becomes the list as it is, so it must come in the list's own order, with no key twice.
  if (was.length === 0) return put;
  const rows = was.slice();
  const find = (key: number) => {
    // Finds the row with the key or the place where it belongs. Descending through 9, 7, 4, key 7
    // is found at 1, while key 5 isn't found and belongs at 2.
    const index = firstIndex(rows, (row) => (keyOf(row) - key) * direction >= 0);
    const row = rows[index];
    return { index, found: row !== undefined && keyOf(row) === key };
  };
  for (const key of gone) {
    const { index, found } = find(key);
    if (found) rows.splice(index, 1);
  }
  // Puts come after removals, so a key in both ends up in the list.
  for (const row of put) {
    const { index, found } = find(keyOf(row));
    rows.splice(index, found ? 1 : 0, row);
  }
  return rows;
}
