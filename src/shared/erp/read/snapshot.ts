/*
 * Reads the books from the database and arranges them as the screens want them, whole or one
 * domain at a time. Records of the history come table by table through readRecords, oldest first,
 * and are then turned into lists: the ledger keeps that order, while the other lists are reversed
 * to newest first. Bank, cash and loan entries share the table bank_go, so their domains are read
 * in groups. Accounts have to be read before their entries are listed, because each account gets a
 * list even without entries.
 */
import type { ErpExecutor } from '../../db/executor';
import type { LedgerTxnRow, NonLedgerDocKey, NonLedgerDocRow } from '../../records/documents';
import type { AdjustmentRow } from '../../records/items';
import type { ChequeRow, ExpenseRow } from '../../records/money';
import { netOf, withOpening } from '../../rules/balances';
import { HISTORY_TABLES, noRecords, type HistoryRecords, type HistoryTable, type Listed } from '../history';
import { noBooks, type BusinessData, type ErpDomain, type ErpSnapshot } from '../snapshot';
import { HISTORY_READINGS } from './history';
import { hydrateItems } from './items';
import {
  hydrateBrands,
  hydrateCategories,
  hydrateExpenseCategories,
  hydrateParties,
  hydrateUnitConversions,
  hydrateUnits,
} from './masterData';
import { hydrateFiscalYearClose, readBankAccounts, readLoanAccounts } from './money';
import { read } from './reading';

/** The whole books as stored, in one go. A window reads them in slices instead. */
export async function hydrateAll(exec: ErpExecutor): Promise<BusinessData> {
  // Read first because historyOf needs both. The bank accounts reach the result only through
  // historyOf, which adds their openings; the loan accounts go in as they were read.
  const accounts = { bankAccounts: await readBankAccounts(exec), loanAccounts: await readLoanAccounts(exec) };
  return {
    parties: await hydrateParties(exec),
    categories: await hydrateCategories(exec),
    units: await hydrateUnits(exec),
    unitConversions: await hydrateUnitConversions(exec),
    brands: await hydrateBrands(exec),
    items: await hydrateItems(exec),
    expenseCategories: await hydrateExpenseCategories(exec),
    loanAccounts: accounts.loanAccounts,
    fiscalYearClose: await hydrateFiscalYearClose(exec),
    ...historyOf(await readRecords(exec, ...HISTORY_TABLES), accounts),
  };
}

type Accounts = Pick<BusinessData, 'bankAccounts' | 'loanAccounts'>;

/** All records of the history as the lists of the books, and the bank accounts with the openings that follow. */
export function historyOf(records: HistoryRecords, { bankAccounts, loanAccounts }: Accounts) {
  // Listed before the rest because the openings below are worked out from the net of each
  // account's entries. The records must therefore hold all entries of an account, not a slice of
  // them.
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
  } satisfies ErpSnapshot;
}

/** One domain of the books, with those that can only be read together with it. */
export const hydrateDomain = (exec: ErpExecutor, domain: ErpDomain): Promise<ErpSnapshot> =>
  DOMAIN_READERS[domain](exec);

/**
 * Domains that share a reader come back together, so asking for cashTxns also brings bankAccounts
 * and bankTxns. Whoever takes the answer must expect more domains than the one asked for.
 */
const DOMAIN_READERS: Record<ErpDomain, (exec: ErpExecutor) => Promise<ErpSnapshot>> = {
  parties: async (exec) => ({ parties: await hydrateParties(exec) }),
  categories: async (exec) => ({ categories: await hydrateCategories(exec) }),
  units: async (exec) => ({ units: await hydrateUnits(exec) }),
  unitConversions: async (exec) => ({ unitConversions: await hydrateUnitConversions(exec) }),
  brands: async (exec) => ({ brands: await hydrateBrands(exec) }),
  items: async (exec) => ({ items: await hydrateItems(exec) }),
  ledger: async (exec) => ({ ledger: await hydrateLedger(exec) }),
  expenseCategories: async (exec) => ({ expenseCategories: await hydrateExpenseCategories(exec) }),
  expenseTxns: async (exec) => ({ expenseTxns: await hydrateExpenseTxns(exec) }),
  bankAccounts: hydrateBankAndCash,
  bankTxns: hydrateBankAndCash,
  cashTxns: hydrateBankAndCash,
  loanAccounts: hydrateLoans,
  loanTxns: hydrateLoans,
  cheques: async (exec) => ({ cheques: await hydrateCheques(exec) }),
  nonLedgerDocs: async (exec) => ({ nonLedgerDocs: await hydrateNonLedgerDocs(exec) }),
  fiscalYearClose: async (exec) => ({ fiscalYearClose: await hydrateFiscalYearClose(exec) }),
  adjustments: async (exec) => ({ adjustments: await hydrateAdjustments(exec) }),
};

export const hydrateLedger = async (exec: ErpExecutor): Promise<LedgerTxnRow[]> =>
  ledgerOf(await readRecords(exec, 'sales', 'purchases', 'deposits'));

/**
 * Proformas are rows of the sales table, so reading it yields them beside the sales, which are
 * dropped here.
 */
export const hydrateNonLedgerDocs = async (exec: ErpExecutor): Promise<Record<NonLedgerDocKey, NonLedgerDocRow[]>> =>
  nonLedgerDocsOf(await readRecords(exec, 'sales', 'quotes'));

export const hydrateExpenseTxns = async (exec: ErpExecutor): Promise<Record<number, ExpenseRow[]>> =>
  lists((await readRecords(exec, 'expenses')).expenses);

/**
 * Reversing in place is fine here, since the records were just read and nobody else holds them.
 * historyOf gets its records from a caller and copies instead.
 */
export const hydrateCheques = async (exec: ErpExecutor): Promise<ChequeRow[]> =>
  (await readRecords(exec, 'payments')).cheques.reverse();

export const hydrateAdjustments = async (exec: ErpExecutor): Promise<AdjustmentRow[]> =>
  (await readRecords(exec, 'adjustment_items')).adjustments.reverse();

export async function hydrateBankAndCash(
  exec: ErpExecutor,
): Promise<Pick<BusinessData, 'bankAccounts' | 'bankTxns' | 'cashTxns'>> {
  // No loan accounts are needed, as the loan lists that historyOf also makes are thrown away.
  const accounts = { bankAccounts: await readBankAccounts(exec), loanAccounts: [] };
  const { bankAccounts, bankTxns, cashTxns } = historyOf(await readRecords(exec, 'bank_go'), accounts);
  return { bankAccounts, bankTxns, cashTxns };
}

export async function hydrateLoans(exec: ErpExecutor): Promise<Pick<BusinessData, 'loanAccounts' | 'loanTxns'>> {
  const loanAccounts = await readLoanAccounts(exec);
  return { loanAccounts, loanTxns: lists((await readRecords(exec, 'bank_go')).loanTxns, loanAccounts) };
}

/**
 * Lists of tables that aren't asked for stay as noRecords made them, so historyOf can run on a
 * partial reading. Object.assign replaces a list rather than joining it, so no two tables read
 * together may yield the same one.
 */
async function readRecords(exec: ErpExecutor, ...tables: HistoryTable[]): Promise<HistoryRecords> {
  const records = noRecords();
  for (const table of tables) Object.assign(records, await read(exec, HISTORY_READINGS[table]));
  return records;
}

/** Sales, then purchases, then payments, each oldest first and numbered by place. */
export function ledgerOf({ sales, purchases, deposits }: HistoryRecords): LedgerTxnRow[] {
  const ledger = sales.concat(purchases, deposits);
  // With two sales, one purchase and one deposit the ids are 1 to 4; one more sale moves the
  // purchase from 3 to 4. An id is thus a place in this list and no key of a stored row. It is set
  // on the row objects themselves, which `records` still shares.
  ledger.forEach((txn, place) => (txn.id = place + 1));
  return ledger;
}

/** By kind, newest first. */
function nonLedgerDocsOf({ proformas, quotes }: HistoryRecords): Record<NonLedgerDocKey, NonLedgerDocRow[]> {
  const docs = noBooks().nonLedgerDocs;
  // `concat` makes a new array, so reversing it leaves the lists in the records as they were.
  for (const doc of proformas.concat(quotes).reverse()) docs[doc.docKey].push(doc);
  return docs;
}

/** Rows by what they are listed under, newest first. Every one of `owners` has a list, if only an empty one. */
function lists<Row>(rows: readonly Listed<Row>[], owners: readonly { id: number }[] = []): Record<number, Row[]> {
  const byOwner: Record<number, Row[]> = Object.fromEntries(owners.map(({ id }) => [id, []]));
  // Rows a, b, c under 1, 2, 1 with owners 1, 2, 3 give 1: [c, a], 2: [b], 3: []. A row under an
  // id that is not among the owners still gets a list.
  for (const { under, row } of rows.toReversed()) (byOwner[under] ??= []).push(row);
  return byOwner;
}
