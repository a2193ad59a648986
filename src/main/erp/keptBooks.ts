import type { ErpExecutor } from '#shared/db/executor';
import type { ErpDelta, GroupsDelta, ListDelta, UnnumberedTxn } from '#shared/erp/delta';
import type { Keys } from '#shared/erp/read/columns';
import { readPayments, readProformas, readPurchases, readQuotes, readSales } from '#shared/erp/read/documents';
import { hydrateAdjustments, hydrateItems } from '#shared/erp/read/items';
import {
  hydrateBrands,
  hydrateCategories,
  hydrateExpenseCategories,
  hydrateParties,
  hydrateUnitConversions,
  hydrateUnits,
} from '#shared/erp/read/masterData';
import {
  hydrateCheques,
  hydrateFiscalYearClose,
  readBankAccounts,
  readBankTxns,
  readCashTxns,
  readExpenses,
  readLoanAccounts,
  readLoanTxns,
  type Listed,
} from '#shared/erp/read/money';
import type { BankTxnRow } from '#shared/records/money';
import type { RecordTable } from './touchedRecords';

type Changes = ErpDelta['changes'];

/** The records of one kind as last read. */
interface Shelf {
  table: RecordTable;
  /** Reads the records of these keys again, or all, and answers what that changed. */
  read(exec: ErpExecutor, keys?: Keys): Promise<Changes | null>;
  /** Everything on the shelf, as for a reader who has nothing. */
  whole(): Changes;
}

/** The books as the host last read them, so that a change can be told from what it was. */
export class KeptBooks {
  private readonly shelves = createShelves();

  /** Reads the records that were touched, or all, and answers the differences, or null when there are none. */
  async update(exec: ErpExecutor, touched?: ReadonlyMap<string, Keys>): Promise<Changes | null> {
    const found: Changes[] = [];
    for (const shelf of this.shelves) {
      const keys = touched?.get(shelf.table);
      const changes = touched && !keys ? null : await shelf.read(exec, keys);
      if (changes) found.push(changes);
    }
    return found.length > 0 ? found.reduce(together) : null;
  }

  whole(): Changes {
    return this.shelves.map((shelf) => shelf.whole()).reduce(together);
  }
}

function createShelves(): Shelf[] {
  /** The sum of each bank account's entries, which its opening balance is told from. */
  const nets = new Map<number, number>();
  const addToNet = ({ under, row }: Listed<BankTxnRow>, sign: 1 | -1) =>
    nets.set(under, (nets.get(under) ?? 0) + (row.direction === 'in' ? row.amount : -row.amount) * sign);

  return [
    list('companies', hydrateParties, idOf, (parties) => ({ parties })),
    list('categories', hydrateCategories, idOf, (categories) => ({ categories })),
    list('units', hydrateUnits, idOf, (units) => ({ units })),
    list('unit_conversions', hydrateUnitConversions, idOf, (unitConversions) => ({ unitConversions })),
    list('brands', hydrateBrands, idOf, (brands) => ({ brands })),
    list('products', hydrateItems, idOf, (items) => ({ items })),
    list('adjustment_items', hydrateAdjustments, idOf, (adjustments) => ({ adjustments: newestFirst(adjustments) })),

    list('sales', readSales, keyOf, (sales) => ({ ledger: { sales } })),
    list('purchases', readPurchases, keyOf, (purchases) => ({ ledger: { purchases } })),
    list('deposits', readPayments, keyOf, (deposits) => ({ ledger: { deposits } })),
    list('sales', readProformas, idOf, (proformas) => ({ nonLedgerDocs: { proforma: newestFirst(proformas) } })),
    groups(
      'quotes',
      async (exec, keys) => (await readQuotes(exec, keys)).map((row) => ({ under: row.docKey, row })),
      (nonLedgerDocs) => ({ nonLedgerDocs }),
    ),

    list('expense_categories', hydrateExpenseCategories, idOf, (expenseCategories) => ({ expenseCategories })),
    groups('expenses', readExpenses, (expenseTxns, sizeOf) => {
      for (const category of Object.keys(expenseTxns).map(Number))
        if (sizeOf(category) === 0) expenseTxns[category] = null;
      return { expenseTxns };
    }),
    // Entries come before their accounts: an account is read with their sum, and its going takes its list along.
    groups('bank_go', readBankTxns, (bankTxns) => ({ bankTxns }), addToNet),
    list('bank_go', readCashTxns, idOf, (cashTxns) => ({ cashTxns: newestFirst(cashTxns) })),
    groups('bank_go', readLoanTxns, (loanTxns) => ({ loanTxns })),
    list(
      'accounts',
      (exec, keys) => readBankAccounts(exec, nets, keys),
      idOf,
      (bankAccounts) => ({ bankAccounts, bankTxns: listsOf(bankAccounts) }),
    ),
    list('accounts', readLoanAccounts, idOf, (loanAccounts) => ({ loanAccounts, loanTxns: listsOf(loanAccounts) })),
    list('payments', hydrateCheques, idOf, (cheques) => ({ cheques: newestFirst(cheques) })),
    fiscalYearClose(),
  ];
}

const idOf = (row: { id: number }) => row.id;
const keyOf = (txn: UnnumberedTxn) => txn.__src.pk;

/** A list for each account, empty if nothing else fills it, and none for an account that is gone. */
const listsOf = ({ put = [], gone = [] }: ListDelta<{ id: number }>): Record<number, Record<string, never> | null> =>
  Object.fromEntries([...put.map(({ id }) => [id, {}]), ...gone.map((id) => [id, null])]);

const newestFirst = <Row>(delta: ListDelta<Row>): ListDelta<Row> =>
  delta.put ? { ...delta, put: delta.put.reverse() } : delta;

/** Records that make one list. */
function list<Row>(
  table: RecordTable,
  read: (exec: ErpExecutor, keys?: Keys) => Promise<Row[]>,
  key: (row: Row) => number,
  place: (delta: ListDelta<Row>) => Changes,
): Shelf {
  const kept = new Map<number, Row>();
  return {
    table,
    async read(exec, keys) {
      const { put, gone } = replace(kept, await read(exec, keys), key, keys);
      if (put.length === 0 && gone.length === 0) return null;
      return place({ ...(put.length > 0 && { put }), ...(gone.length > 0 && { gone: gone.map(key) }) });
    },
    whole: () => place({ put: inOrder(kept) }),
  };
}

/** Records that make several lists, newest first in each. */
function groups<Group extends string | number, Row extends { id: number }>(
  table: RecordTable,
  read: (exec: ErpExecutor, keys?: Keys) => Promise<{ under: Group; row: Row }[]>,
  place: (delta: GroupsDelta<Group, Row>, sizeOf: (group: Group) => number) => Changes,
  count?: (record: { under: Group; row: Row }, sign: 1 | -1) => void,
): Shelf {
  type Record = { under: Group; row: Row };
  const kept = new Map<number, Record>();
  const sizes = new Map<Group, number>();
  const sizeOf = (group: Group) => sizes.get(group) ?? 0;
  const tally = (record: Record, sign: 1 | -1) => {
    sizes.set(record.under, sizeOf(record.under) + sign);
    count?.(record, sign);
  };
  const byGroup = (put: Record[], gone: Record[]) => {
    const delta: GroupsDelta<Group, Row> = {};
    for (const { under, row } of put.reverse()) ((delta[under] ??= {}).put ??= []).push(row);
    for (const { under, row } of gone) ((delta[under] ??= {}).gone ??= []).push(row.id);
    return delta;
  };
  return {
    table,
    async read(exec, keys) {
      const { put, gone, replaced } = replace(kept, await read(exec, keys), ({ row }) => row.id, keys);
      for (const record of [...gone, ...replaced]) tally(record, -1);
      for (const record of put) tally(record, 1);
      const now = new Map(put.map((record) => [record.row.id, record.under]));
      const moved = replaced.filter(({ under, row }) => now.get(row.id) !== under);
      return put.length === 0 && gone.length === 0 ? null : place(byGroup(put, [...gone, ...moved]), sizeOf);
    },
    whole: () => place(byGroup(inOrder(kept), []), sizeOf),
  };
}

function fiscalYearClose(): Shelf {
  let kept: Changes = {};
  return {
    table: 'fiscal_year_closes',
    read: async (exec) => (kept = { fiscalYearClose: await hydrateFiscalYearClose(exec) }),
    whole: () => kept,
  };
}

/** Takes what was read under `keys` into what is kept, and answers what differs, by ascending key. */
function replace<Row>(kept: Map<number, Row>, rows: Row[], keyOf: (row: Row) => number, keys?: Keys) {
  const put: Row[] = [];
  const replaced: Row[] = [];
  const gone: Row[] = [];
  const left = new Set(keys);
  for (const row of rows) {
    const key = keyOf(row);
    left.delete(key);
    const was = kept.get(key);
    if (was !== undefined && JSON.stringify(was) === JSON.stringify(row)) continue;
    if (was !== undefined) replaced.push(was);
    put.push(row);
    kept.set(key, row);
  }
  for (const key of left) {
    const was = kept.get(key);
    if (was !== undefined) gone.push(was);
    kept.delete(key);
  }
  return { put: put.sort((a, b) => keyOf(a) - keyOf(b)), replaced, gone };
}

const inOrder = <Row>(kept: Map<number, Row>): Row[] => [...kept].sort(([a], [b]) => a - b).map(([, row]) => row);

/** Two parts of one delta. They meet only in domains that several shelves fill, each its own lists. */
function together(a: Changes, b: Changes): Changes {
  const both = { ...a, ...b };
  if (a.ledger && b.ledger) both.ledger = { ...a.ledger, ...b.ledger };
  if (a.nonLedgerDocs && b.nonLedgerDocs) both.nonLedgerDocs = { ...a.nonLedgerDocs, ...b.nonLedgerDocs };
  if (a.bankTxns && b.bankTxns) both.bankTxns = ownedLists(a.bankTxns, b.bankTxns);
  if (a.loanTxns && b.loanTxns) both.loanTxns = ownedLists(a.loanTxns, b.loanTxns);
  return both;
}

/** Lists of entries, once those of their accounts are known: a new account has a list, one that is gone has none. */
function ownedLists<Row>(
  entries: GroupsDelta<number, Row>,
  accounts: GroupsDelta<number, Row>,
): GroupsDelta<number, Row> {
  const lists = { ...entries };
  for (const [id, list] of Object.entries(accounts)) lists[Number(id)] = list && { ...entries[Number(id)], ...list };
  return lists;
}
