import { firstIndex } from '#basics/firstIndex';
import type { DomainDelta, BookChanges, LedgerTable } from '#shared/erp/delta';
import type { ErpSnapshot } from '#shared/erp/snapshot';
import {
  NON_LEDGER_DOC_KEYS,
  type LedgerSource,
  type LedgerTxnRow,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '#shared/records/documents';
import type { AdjustmentRow, BrandRow, CategoryRow, ItemRow, UnitConversionRow, UnitRow } from '#shared/records/items';
import type {
  BankAccountRow,
  BankTxnRow,
  CashTxnRow,
  ChequeRow,
  ExpenseCategoryRow,
  ExpenseRow,
  FiscalYearClose,
  LoanAccountRow,
  LoanTxnRow,
} from '#shared/records/money';
import type { PartyRow } from '#shared/records/parties';
import { balanceOrNothing, loanBalance, moneyDelta, partyLedgerDelta } from '#shared/rules/balances';
import { createReferenceCounter } from '#shared/rules/numbering';
import { mergeInPlace, type ListChange } from './inPlace';
import { mirrorGroups, mirrorList, type MirrorList } from './lists';
import { sumOf, sumsBy } from './sums';
import { noteChanged } from './versions';

const parties = mirrorList<PartyRow>('parties');
const categories = mirrorList<CategoryRow>('categories');
const units = mirrorList<UnitRow>('units');
const brands = mirrorList<BrandRow>('brands');
const items = mirrorList<ItemRow>('items');
const ledger = mirrorList<LedgerTxnRow>('ledger');
const expenseCategories = mirrorList<ExpenseCategoryRow>('expenseCategories');
const bankAccounts = mirrorList<BankAccountRow>('bankAccounts');
const loanAccounts = mirrorList<LoanAccountRow>('loanAccounts');
const cheques = mirrorList<ChequeRow>('cheques', 'newest first');
const unitConversions = mirrorList<UnitConversionRow>('unitConversions');
const cashTxns = mirrorList<CashTxnRow>('cashTxns', 'newest first');
const adjustments = mirrorList<AdjustmentRow>('adjustments', 'newest first');
const expenseTxns = mirrorGroups<ExpenseRow>('expenseTxns');
const bankTxns = mirrorGroups<BankTxnRow>('bankTxns');
const loanTxns = mirrorGroups<LoanTxnRow>('loanTxns');
const nonLedgerDocs = {
  estimate: mirrorList<NonLedgerDocRow>('nonLedgerDocs', 'newest first'),
  proforma: mirrorList<NonLedgerDocRow>('nonLedgerDocs', 'newest first'),
  'sale-order': mirrorList<NonLedgerDocRow>('nonLedgerDocs', 'newest first'),
  'delivery-challan': mirrorList<NonLedgerDocRow>('nonLedgerDocs', 'newest first'),
  'purchase-order': mirrorList<NonLedgerDocRow>('nonLedgerDocs', 'newest first'),
};

// The shop's books, as every screen reads them. Each stays the same list or map for the life of the page, and only
// `applyHydration` and `applyChanges` change what is in it.
export const PARTIES = parties.rows;
export const ITEM_CATEGORIES = categories.rows;
export const UNITS = units.rows;
export const UNIT_CONVERSIONS = unitConversions.rows;
export const ITEM_BRANDS = brands.rows;
export const ITEMS = items.rows;
/** Every posted ledger document: sales, then purchases, then payments, each oldest first. */
export const SAMPLE_TXNS = ledger.rows;
export const EXPENSE_CATEGORIES = expenseCategories.rows;
/** By expense category. */
export const EXPENSE_TXNS = expenseTxns.rows;
export const BANK_ACCOUNTS = bankAccounts.rows;
/** By bank account. */
export const BANK_TXNS = bankTxns.rows;
export const CASH_TXNS = cashTxns.rows;
export const LOAN_ACCOUNTS = loanAccounts.rows;
/** By loan account. */
export const LOAN_TXNS = loanTxns.rows;
export const CHEQUES = cheques.rows;
export const ADJUSTMENTS = adjustments.rows;
export const NON_LEDGER_DOCS: Record<NonLedgerDocKey, NonLedgerDocRow[]> = {
  estimate: nonLedgerDocs.estimate.rows,
  proforma: nonLedgerDocs.proforma.rows,
  'sale-order': nonLedgerDocs['sale-order'].rows,
  'delivery-challan': nonLedgerDocs['delivery-challan'].rows,
  'purchase-order': nonLedgerDocs['purchase-order'].rows,
};
export const FISCAL_YEAR_CLOSE: { current: FiscalYearClose | null } = { current: null };

/** What names are compared by: neither letter case nor blanks around them count. */
export const nameKey = (name: string): string => name.trim().toLowerCase();

// How lookups find rows, at the same cost in a small shop and a large one.
export const partyById = parties.byId;
export const partiesByName = parties.findBy((party) => [nameKey(party.name)]);
export const partiesByEmail = parties.findBy((party) => [party.email.trim().toLowerCase()]);
export const categoryById = categories.byId;
export const categoriesByName = categories.findBy((category) => [nameKey(category.name)]);
export const unitById = units.byId;
export const unitsByShort = units.findBy((unit) => [unit.short]);
export const unitsByName = units.findBy((unit) => [nameKey(unit.full), nameKey(unit.short)]);
export const brandById = brands.byId;
export const itemById = items.byId;
export const itemsByName = items.findBy((item) => [nameKey(item.name)]);
export const itemsByText = items.findBy(({ id, name, barcode, itemCode, boxBarcode, altBarcodes }) =>
  [barcode, itemCode, boxBarcode, ...altBarcodes, String(id), name].map((text) => text.toLowerCase()),
);
export const expenseCategoryById = expenseCategories.byId;
export const bankAccountById = bankAccounts.byId;
export const loanAccountById = loanAccounts.byId;
export const chequeById = cheques.byId;
/** The mirror's own list, to be read at once; `txnsForDocKey` makes a copy to keep. */
export const txnsByKind = ledger.findBy((txn) => [txn.docKey]);
export const txnsByParty = ledger.findBy((txn) => [txn.partyId]);
export const txnsByRef = ledger.findBy((txn) => [txn.ref]);
export const followParties = parties.follow;
export const followItems = items.follow;
export const followLedger = ledger.follow;
export const followExpenses = expenseTxns.follow;

// What documents and entries come to, without adding them all up after each sale.
const owedByParty = ledger.follow(() => sumsBy<LedgerTxnRow>((txn) => txn.partyId, partyLedgerDelta));
const spentOn = expenseTxns.follow(() => sumOf<ExpenseRow>((expense) => expense.total));
export const bankNet = bankTxns.follow(() => sumOf(moneyDelta));
export const cashNet = cashTxns.follow(() => sumOf(moneyDelta));

type AnyDoc = LedgerTxnRow | NonLedgerDocRow;
const allDocs = (): AnyDoc[] => [...SAMPLE_TXNS, ...Object.values(NON_LEDGER_DOCS).flat()];
const referencesIn = (table: LedgerSource['table']) =>
  createReferenceCounter(allDocs, (doc) => doc.__src.table === table);

/** The references in use, by the table that keeps them unique. */
export const REFERENCES = {
  sales: referencesIn('sales'),
  purchases: referencesIn('purchases'),
  deposits: referencesIn('deposits'),
  quotes: referencesIn('quotes'),
} satisfies Record<LedgerSource['table'], unknown>;

/** Replaces the books, or the parts of them that are given, and recomputes every balance. */
export function applyHydration(snapshot: ErpSnapshot): void {
  parties.replace(snapshot.parties);
  categories.replace(snapshot.categories);
  units.replace(snapshot.units);
  unitConversions.replace(snapshot.unitConversions);
  brands.replace(snapshot.brands);
  items.replace(snapshot.items);
  ledger.replace(snapshot.ledger);
  expenseCategories.replace(snapshot.expenseCategories);
  expenseTxns.replace(snapshot.expenseTxns);
  bankAccounts.replace(snapshot.bankAccounts);
  bankTxns.replace(snapshot.bankTxns);
  cashTxns.replace(snapshot.cashTxns);
  loanAccounts.replace(snapshot.loanAccounts);
  loanTxns.replace(snapshot.loanTxns);
  cheques.replace(snapshot.cheques);
  adjustments.replace(snapshot.adjustments);
  if (snapshot.nonLedgerDocs)
    for (const docKey of NON_LEDGER_DOC_KEYS) nonLedgerDocs[docKey].replace(snapshot.nonLedgerDocs[docKey] ?? []);
  replaceYearClose(snapshot.fiscalYearClose);

  for (const references of Object.values(REFERENCES)) references.forget();
  reconcileAll();
}

/** Lays what a write changed over the books. It costs what the write touched, and ends as a fresh load would. */
export function applyChanges(changes: BookChanges): void {
  const changedParties = parties.merge(changes.parties);
  categories.merge(changes.categories);
  units.merge(changes.units);
  unitConversions.merge(changes.unitConversions);
  brands.merge(changes.brands);
  items.merge(changes.items);
  const changedTxns = mergeLedger(changes.ledger);
  expenseCategories.merge(changes.expenseCategories);
  bankAccounts.merge(changes.bankAccounts);
  loanAccounts.merge(changes.loanAccounts);
  cheques.merge(changes.cheques);
  adjustments.merge(changes.adjustments);
  cashTxns.merge(changes.cashTxns);
  expenseTxns.merge(changes.expenseTxns);
  bankTxns.merge(changes.bankTxns);
  loanTxns.merge(changes.loanTxns);
  countReferences(changedTxns);
  for (const docKey of NON_LEDGER_DOC_KEYS)
    countReferences(nonLedgerDocs[docKey].merge(changes.nonLedgerDocs?.[docKey] ?? undefined));
  replaceYearClose(changes.fiscalYearClose);

  const touched = [...changedTxns.gone, ...changedTxns.added].map((txn) => txn.partyId);
  reconcileParties(new Set([...changedParties.added.map((party) => party.id), ...touched]));
  reconcileAccounts();
}

function replaceYearClose(close: FiscalYearClose | null | undefined): void {
  if (close === undefined) return;
  FISCAL_YEAR_CLOSE.current = close;
  noteChanged('fiscalYearClose');
}

const TABLE_RANK: Record<LedgerTable, number> = { sales: 0, purchases: 1e15, deposits: 2e15 };
const rankOf = ({ table, pk }: LedgerSource): number => (table === 'quotes' ? NaN : TABLE_RANK[table] + pk);
const ledgerRank = ({ __src }: LedgerTxnRow): number => rankOf(__src);

/** The ledger document that is stored under a handle. */
export function getTxnBySource(source: LedgerSource): LedgerTxnRow | undefined {
  const rank = rankOf(source);
  const txn = SAMPLE_TXNS[firstIndex(SAMPLE_TXNS, (row) => ledgerRank(row) >= rank)];
  return txn && ledgerRank(txn) === rank ? txn : undefined;
}

/** Merges documents into the ledger, and numbers all by their new place. */
function mergeLedger(changes: DomainDelta<'ledger'> = {}): ListChange<LedgerTxnRow> {
  const tables = ['sales', 'purchases', 'deposits'] as const;
  const put = tables.flatMap((table) => changes[table]?.put ?? []).map((txn): LedgerTxnRow => ({ id: 0, ...txn }));
  const gone = tables.flatMap((table) => (changes[table]?.gone ?? []).map((pk) => TABLE_RANK[table] + pk));
  const change = mergeInPlace(SAMPLE_TXNS, put, gone, ledgerRank);
  for (let place = change.from; place < SAMPLE_TXNS.length; place++) {
    const txn = SAMPLE_TXNS[place];
    if (txn) txn.id = place + 1;
  }
  ledger.noteChange(change);
  return change;
}

/** Recomputes every balance that follows from documents and entries. */
export function reconcileAll(): void {
  reconcileParties(PARTIES.map((party) => party.id));
  reconcileAccounts();
}

function reconcileParties(ids: Iterable<number>): void {
  const touched = [...ids].flatMap((id) => partyById(id) ?? []);
  derive(parties, touched, 'balance', ({ id, openingBalance }) =>
    balanceOrNothing(openingBalance + owedByParty().of(id)),
  );
}

function reconcileAccounts(): void {
  derive(bankAccounts, BANK_ACCOUNTS, 'balance', ({ id, opening }) =>
    balanceOrNothing(opening + bankNet(id).sum.value),
  );
  derive(loanAccounts, LOAN_ACCOUNTS, 'balance', ({ id }) => loanBalance(LOAN_TXNS[id] ?? []));
  derive(expenseCategories, EXPENSE_CATEGORIES, 'total', ({ id }) => spentOn(id).sum.value);
}

/** Gives records the figure that follows for them. One whose figure differs is replaced, never edited. */
function derive<Field extends string, Row extends Record<Field, number>>(
  list: MirrorList<Row>,
  rows: readonly Row[],
  field: Field,
  figureOf: (row: Row) => number,
): void {
  const put = rows.flatMap((row) => {
    const figure = figureOf(row);
    return figure === row[field] ? [] : [{ ...row, [field]: figure }];
  });
  list.merge({ put });
}

function countReferences(change: ListChange<AnyDoc>): void {
  for (const references of Object.values(REFERENCES)) references.update(change);
}
