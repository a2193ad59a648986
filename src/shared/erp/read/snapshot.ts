import type { ErpExecutor } from '../../db/executor';
import type { LedgerTxnRow, NonLedgerDocKey, NonLedgerDocRow } from '../../records/documents';
import type {
  BankAccountRow,
  BankTxnRow,
  CashTxnRow,
  ExpenseRow,
  LoanAccountRow,
  LoanTxnRow,
} from '../../records/money';
import { noBooks } from '../books';
import type { UnnumberedTxn } from '../delta';
import type { BusinessData, ErpDomain, ErpSnapshot } from '../snapshot';
import { readPayments, readProformas, readPurchases, readQuotes, readSales } from './documents';
import { hydrateAdjustments, hydrateItems } from './items';
import {
  hydrateBrands,
  hydrateCategories,
  hydrateExpenseCategories,
  hydrateParties,
  hydrateUnitConversions,
  hydrateUnits,
} from './masterData';
import {
  hydrateCheques,
  hydrateFiscalYearClose,
  readBankAccounts,
  readBankNets,
  readBankTxns,
  readCashTxns,
  readExpenses,
  readLoanAccounts,
  readLoanTxns,
  type Listed,
} from './money';

/** The whole books as stored. */
export const hydrateAll = async (exec: ErpExecutor): Promise<BusinessData> => ({
  parties: await hydrateParties(exec),
  categories: await hydrateCategories(exec),
  units: await hydrateUnits(exec),
  unitConversions: await hydrateUnitConversions(exec),
  brands: await hydrateBrands(exec),
  items: await hydrateItems(exec),
  ledger: await hydrateLedger(exec),
  expenseCategories: await hydrateExpenseCategories(exec),
  expenseTxns: await hydrateExpenseTxns(exec),
  ...(await hydrateBankAndCash(exec)),
  ...(await hydrateLoans(exec)),
  cheques: await hydrateCheques(exec),
  nonLedgerDocs: await hydrateNonLedgerDocs(exec),
  fiscalYearClose: await hydrateFiscalYearClose(exec),
  adjustments: await hydrateAdjustments(exec),
});

/** One domain of the books, with those that can only be read together with it. */
export const hydrateDomain = (exec: ErpExecutor, domain: ErpDomain): Promise<ErpSnapshot> =>
  DOMAIN_READERS[domain](exec);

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

/** Sales, then purchases, then payments, each oldest first and numbered by place. */
export async function hydrateLedger(exec: ErpExecutor): Promise<LedgerTxnRow[]> {
  const txns: UnnumberedTxn[] = (await readSales(exec)).concat(await readPurchases(exec), await readPayments(exec));
  return txns.map((txn, index) => ({ id: index + 1, ...txn }));
}

export async function hydrateNonLedgerDocs(exec: ErpExecutor): Promise<Record<NonLedgerDocKey, NonLedgerDocRow[]>> {
  const docs = noBooks().data.nonLedgerDocs;
  for (const doc of [...(await readProformas(exec)), ...(await readQuotes(exec))]) docs[doc.docKey].push(doc);
  return docs;
}

export const hydrateExpenseTxns = async (exec: ErpExecutor): Promise<Record<number, ExpenseRow[]>> =>
  lists(await readExpenses(exec));

export async function hydrateBankAndCash(
  exec: ErpExecutor,
): Promise<{ bankAccounts: BankAccountRow[]; bankTxns: Record<number, BankTxnRow[]>; cashTxns: CashTxnRow[] }> {
  const bankAccounts = await readBankAccounts(exec, await readBankNets(exec));
  return { bankAccounts, bankTxns: lists(await readBankTxns(exec), bankAccounts), cashTxns: await readCashTxns(exec) };
}

export async function hydrateLoans(
  exec: ErpExecutor,
): Promise<{ loanAccounts: LoanAccountRow[]; loanTxns: Record<number, LoanTxnRow[]> }> {
  const loanAccounts = await readLoanAccounts(exec);
  return { loanAccounts, loanTxns: lists(await readLoanTxns(exec), loanAccounts) };
}

/** Rows by what they are listed under. Every one of `owners` has a list, if only an empty one. */
function lists<Row>(rows: readonly Listed<Row>[], owners: readonly { id: number }[] = []): Record<number, Row[]> {
  const byOwner: Record<number, Row[]> = Object.fromEntries(owners.map(({ id }) => [id, []]));
  for (const { under, row } of rows) (byOwner[under] ??= []).push(row);
  return byOwner;
}
