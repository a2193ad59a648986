import { comparable } from '#basics/comparable';
import { firstIndex } from '#basics/firstIndex';
import type { BookChanges, DomainDelta, LedgerTable, MasterChanges, MasterList } from '#shared/erp/delta';
import type { BusinessData, ErpDomain, ErpSnapshot } from '#shared/erp/snapshot';
import {
  NON_LEDGER_DOC_KEYS,
  type LedgerSource,
  type LedgerTxnRow,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '#shared/records/documents';
import type { ExpenseRow, FiscalYearClose } from '#shared/records/money';
import { nameWithSize } from '#shared/records/items';
import { balanceOrNothing, loanBalance, moneyDelta, partyLedgerDelta } from '#shared/rules/balances';
import { codeOnLabel, codesOfItem } from '#shared/rules/itemCodes';
import { createReferenceCounter } from '#shared/rules/numbering';
import { tidyName } from '#shared/rules/sameName';
import { forEachKey, mergeInPlace, type ListChange } from './inPlace';
import { mirrorGroups, mirrorList, type MirrorList } from './lists';
import { owingByParty } from './owing';
import { sumOf, sumsBy } from './sums';
import { noteChanged } from './versions';

/** The lists of master data. One that stands here is loaded, brought up to date and followed like the others. */
const masterLists: { [D in MasterList]: MirrorList<BusinessData[D][number]> } = {
  // Before the parties and items, whose going makes their documents look here.
  goneParties: mirrorList('goneParties'),
  goneItems: mirrorList('goneItems'),
  parties: mirrorList('parties'),
  categories: mirrorList('categories'),
  units: mirrorList('units'),
  unitConversions: mirrorList('unitConversions'),
  brands: mirrorList('brands'),
  items: mirrorList('items'),
  expenseCategories: mirrorList('expenseCategories'),
  bankAccounts: mirrorList('bankAccounts'),
  loanAccounts: mirrorList('loanAccounts'),
};
const { parties, goneParties, categories, units, brands, items, expenseCategories, bankAccounts, loanAccounts } =
  masterLists;

// The lists of the history.
const ledger = mirrorList('ledger');
const cheques = mirrorList('cheques', 'newest first');
const cashTxns = mirrorList('cashTxns', 'newest first');
const adjustments = mirrorList('adjustments', 'newest first');
const expenseTxns = mirrorGroups('expenseTxns');
const bankTxns = mirrorGroups('bankTxns');
const loanTxns = mirrorGroups('loanTxns');
const nonLedgerDocs = {
  estimate: mirrorList('nonLedgerDocs', 'newest first'),
  proforma: mirrorList('nonLedgerDocs', 'newest first'),
  'sale-order': mirrorList('nonLedgerDocs', 'newest first'),
  'delivery-challan': mirrorList('nonLedgerDocs', 'newest first'),
  'purchase-order': mirrorList('nonLedgerDocs', 'newest first'),
};

/** How a snapshot replaces a domain, and how a change is laid over it. */
interface MirroredDomain<D extends ErpDomain> {
  replace(next: BusinessData[D] | undefined): void;
  merge(change: DomainDelta<D> | undefined): unknown;
}

/** All that the mirror holds. Snapshots and changes go through it domain by domain. */
const MIRROR: { [D in ErpDomain]: MirroredDomain<D> } = {
  ...masterLists,
  parties: { replace: parties.replace, merge: mergeParties },
  ledger: { replace: ledger.replace, merge: mergeLedger },
  nonLedgerDocs: { replace: replaceNonLedgerDocs, merge: mergeNonLedgerDocs },
  expenseTxns,
  bankTxns,
  cashTxns,
  loanTxns,
  cheques,
  adjustments,
  fiscalYearClose: { replace: replaceYearClose, merge: replaceYearClose },
};

// The shop's books, as every screen reads them. Each stays the same list or map for the life of the page, and only
// the functions below that apply snapshots and changes alter what is in it.
export const PARTIES = parties.rows;
export const ITEM_CATEGORIES = categories.rows;
export const UNITS = units.rows;
export const UNIT_CONVERSIONS = masterLists.unitConversions.rows;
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

/** The form in which names are compared: neither letter case nor blanks around them count, nor the keyboard. */
export const normLower = (name: string): string => comparable(tidyName(name));

// How lookups find rows, at the same cost in a small shop and a large one.
export const getPartyById = parties.byId;
/** What a party owed the shop when that began with it, also of one that is gone. */
export const openingBalanceOf = (partyId: number): number =>
  (getPartyById(partyId) ?? goneParties.byId(partyId))?.openingBalance ?? 0;
export const partiesByName = parties.findBy((party) => [normLower(party.name)]);
export const partiesByEmail = parties.findBy((party) => [party.email.trim().toLowerCase()]);
export const getCategoryById = categories.byId;
export const categoriesByName = categories.findBy((category) => [normLower(category.name)]);
export const getUnitById = units.byId;
export const unitsByShort = units.findBy((unit) => [unit.short]);
export const unitsByName = units.findBy((unit) => [normLower(unit.full), normLower(unit.short)]);
export const getBrandById = brands.byId;
export const getItemById = items.byId;
/** What one of an item costs, also of one that is gone. */
export const purchasePriceOf = (itemId: number): number =>
  (getItemById(itemId) ?? masterLists.goneItems.byId(itemId))?.purchasePrice ?? 0;
export const itemsByName = items.findBy((item) => [item.name, nameWithSize(item)].map(normLower));
export const itemsByText = items.findBy((item) => {
  const codes = codesOfItem(item);
  return [...(codes.length > 0 ? codes : [codeOnLabel(item)]), item.name, nameWithSize(item)].map(comparable);
});
export const getBankAccountById = bankAccounts.byId;
export const getChequeById = cheques.byId;
/** The mirror's own list, which the next change may alter: read it at once, or keep a copy. */
export const txnsByKind = ledger.findBy((txn) => [txn.docKey]);
export const txnsByParty = ledger.findBy((txn) => [txn.partyId]);
/** All documents with a reference. A purchase may have the number of a sale. */
export const getTxnsByRef = ledger.findBy((txn) => [txn.ref]);
export const followParties = parties.follow;
export const followItems = items.follow;
export const followLedger = ledger.follow;
export const followExpenses = expenseTxns.follow;

// Sums of documents and entries that are kept up to date, so that a sale doesn't add them all up anew.
const owedByParty = ledger.follow(() => sumsBy<LedgerTxnRow>((txn) => txn.partyId, partyLedgerDelta));
const owing = ledger.follow(owingByParty);
/** The documents that count in a party's balance, in the order in which they are settled. */
export const owingTxns = (partyId: number): readonly LedgerTxnRow[] => owing().of(partyId);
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
  forEachKey(MIRROR, <D extends ErpDomain>(domain: D) => MIRROR[domain].replace(snapshot[domain]));
  for (const references of Object.values(REFERENCES)) references.forget();
  // No view has seen these documents yet, so their records needn't be exchanged.
  for (const [txn, open] of reconcileBalances(allParties())) txn.open = open;
  reconcileAccounts();
}

/** Replaces all master data by what a change of everything brings. The history stays. */
export function applyMasterData({ fiscalYearClose = null, ...lists }: MasterChanges): void {
  forEachKey(masterLists, <D extends MasterList>(domain: D) => masterLists[domain].replace(lists[domain]?.put ?? []));
  replaceYearClose(fiscalYearClose);
  reconcileAll();
}

/** Lays what a write changed over the books. It costs what the write touched, and ends as a fresh load would. */
export function applyChanges(changes: BookChanges): void {
  forEachKey(MIRROR, <D extends ErpDomain>(domain: D) => MIRROR[domain].merge(changes[domain]));
  reconcileAccounts();
}

function mergeParties(change: DomainDelta<'parties'> | undefined): void {
  const { gone, added } = parties.merge(change);
  reconcileParties(new Set([...gone, ...added].map((party) => party.id)));
}

function replaceNonLedgerDocs(docs: BusinessData['nonLedgerDocs'] | undefined): void {
  if (docs) for (const docKey of NON_LEDGER_DOC_KEYS) nonLedgerDocs[docKey].replace(docs[docKey]);
}

function mergeNonLedgerDocs(changes: DomainDelta<'nonLedgerDocs'> = {}): void {
  for (const docKey of NON_LEDGER_DOC_KEYS) countReferences(nonLedgerDocs[docKey].merge(changes[docKey] ?? undefined));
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

/** Where documents that were corrected since this window opened stood before, by the rank that they have now. */
const firstSources = new Map<number, LedgerSource>();

/** The handle that a document had when this window first showed it. Each correction is stored under a new one. */
export const firstSourceOf = (source: LedgerSource): LedgerSource => firstSources.get(rankOf(source)) ?? source;

function noteCorrected({ gone, added }: ListChange<LedgerTxnRow>): void {
  if (gone.length === 0) return;
  const numberOf = ({ __src, ref }: LedgerTxnRow): string => `${__src.table} ${ref}`;
  const before = new Map(gone.map((txn) => [numberOf(txn), txn.__src]));
  for (const txn of added) {
    const source = before.get(numberOf(txn));
    if (source && source.pk !== txn.__src.pk) firstSources.set(ledgerRank(txn), firstSourceOf(source));
  }
}

/** Merges documents into the ledger, and numbers all by their new place. What their parties owe follows. */
function mergeLedger(changes: DomainDelta<'ledger'> = {}): void {
  const tables = ['sales', 'purchases', 'deposits'] as const;
  const put = tables.flatMap((table) => changes[table]?.put ?? []).map((txn): LedgerTxnRow => ({ id: 0, ...txn }));
  const gone = tables.flatMap((table) => (changes[table]?.gone ?? []).map((pk) => TABLE_RANK[table] + pk));
  const change = mergeInPlace(SAMPLE_TXNS, put, gone, ledgerRank);
  noteCorrected(change);
  for (let place = change.from; place < SAMPLE_TXNS.length; place++) {
    const txn = SAMPLE_TXNS[place];
    if (txn) txn.id = place + 1;
  }
  ledger.noteChange(change);
  countReferences(change);
  reconcileParties(new Set([...change.gone, ...change.added].map((txn) => txn.partyId)));
}

/** Recomputes every balance that follows from documents and entries. */
export function reconcileAll(): void {
  reconcileParties(allParties());
  reconcileAccounts();
}

/** Those that are gone too, as documents still name them. */
const allParties = (): Set<number> => new Set([...PARTIES.map((party) => party.id), ...owing().parties()]);

/** Recomputes what parties owe, and what is open on their documents. */
function reconcileParties(ids: ReadonlySet<number>): void {
  const put = reconcileBalances(ids).map(([txn, open]) => ({ ...txn, open }));
  ledger.noteChange(mergeInPlace(SAMPLE_TXNS, put, [], ledgerRank));
}

/** Recomputes what parties owe, and answers the documents on which something else is open by that. */
function reconcileBalances(ids: ReadonlySet<number>) {
  const touched = [...ids].flatMap((id) => getPartyById(id) ?? []);
  const balanceOf = (id: number): number => balanceOrNothing(openingBalanceOf(id) + owedByParty().of(id));
  derive(parties, touched, 'balance', ({ id }) => balanceOf(id));
  // What a deleted party hasn't paid stays open, as it was never received, and what it has paid stays paid.
  return [...ids].flatMap((id) => owing().settle(id, balanceOf(id)));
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
