import type { LedgerTxnRow, NonLedgerDocKey, NonLedgerDocRow } from '../records/documents';
import type {
  AdjustmentRow,
  BrandRow,
  CategoryRow,
  GoneItem,
  ItemRow,
  UnitConversionRow,
  UnitRow,
} from '../records/items';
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
} from '../records/money';
import type { GoneParty, PartyRow } from '../records/parties';

/** Everything that a shop's books hold, as the screens read it. */
export interface BusinessData {
  parties: PartyRow[];
  /** Deleted parties with an opening balance, which their documents still settle. */
  goneParties: GoneParty[];
  categories: CategoryRow[];
  units: UnitRow[];
  unitConversions: UnitConversionRow[];
  brands: BrandRow[];
  items: ItemRow[];
  /** Deleted items that had a purchase price, which their sales still cost. */
  goneItems: GoneItem[];
  ledger: LedgerTxnRow[];
  expenseCategories: ExpenseCategoryRow[];
  /** By expense category. */
  expenseTxns: Record<number, ExpenseRow[]>;
  bankAccounts: BankAccountRow[];
  /** By bank account. */
  bankTxns: Record<number, BankTxnRow[]>;
  cashTxns: CashTxnRow[];
  loanAccounts: LoanAccountRow[];
  /** By loan account. */
  loanTxns: Record<number, LoanTxnRow[]>;
  cheques: ChequeRow[];
  nonLedgerDocs: Record<NonLedgerDocKey, NonLedgerDocRow[]>;
  fiscalYearClose: FiscalYearClose | null;
  adjustments: AdjustmentRow[];
}

/** One part of the books, whose changes a screen can follow by itself. */
export type ErpDomain = keyof BusinessData;

/** The books, whole or in part. A domain that is present is complete and replaces what the reader had. */
export type ErpSnapshot = Partial<BusinessData>;
