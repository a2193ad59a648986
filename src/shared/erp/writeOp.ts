import type { LedgerDraft, LedgerSource, NonLedgerDraft } from '../records/documents';
import type { ItemEdit, ItemFigures, ItemInput } from '../records/items';
import type {
  ChequeStatus,
  DepositForm,
  ExpenseForm,
  LoanKind,
  MoneyDirection,
  TaxAuthorityStatus,
} from '../records/money';
import type { PartyChanges, PartyForm } from '../records/parties';

/** The fields of each kind of business write. Dates are "DD/MM/YYYY", amounts rupees, stock counts in base units. */
export interface WriteFields {
  /** `converts` names what the document is made from, which is closed with it. An import may be of any day. */
  postLedgerTxn: { draft: LedgerDraft; source?: LedgerSource; converts?: LedgerSource; isImported?: boolean };
  removeLedgerTxn: { source: LedgerSource };
  postNonLedgerDoc: { draft: NonLedgerDraft; source?: LedgerSource; converts?: LedgerSource; isImported?: boolean };
  removeNonLedgerDoc: { source: LedgerSource };
  setSaleTaxAuthorityStatus: { saleRef: string; status: TaxAuthorityStatus; invoiceNo?: string; error?: string };
  closeFiscalYear: { periodStart: string; periodEnd: string };

  createParty: { form: PartyForm };
  updateParty: { id: number; changes: PartyChanges };
  deleteParty: { id: number };

  createItem: { form: ItemInput };
  updateItem: ItemEdit;
  deleteItem: { id: number };
  adjustStock: { itemId: number; delta: number; reason?: string };
  /** All of them are stored, or none. */
  setItemFigures: { items: ItemFigures[] };
  setItemCategory: { itemId: number; categoryId?: number | null };
  /** `boxPrice` is what a whole box costs, if its price was typed. Otherwise it follows. */
  setItemPrice: { itemId: number; price: number; boxPrice?: number };
  setItemBrand: { itemId: number; brandId?: number | null };

  createCategory: { name: string };
  updateCategory: { id: number; name: string };
  deleteCategory: { id: number };
  createUnit: { full: string; short: string };
  updateUnit: { id: number; changes: Partial<WriteFields['createUnit']> };
  createUnitConversion: { bigUnitId: number; smallUnitId: number; factor: number };
  deleteUnitConversion: { id: number };
  createBrand: { name: string };
  updateBrand: { id: number; name: string };
  deleteBrand: { id: number };

  createExpense: { form: ExpenseForm };
  updateExpense: { id: number; changes: Partial<ExpenseForm> };
  deleteExpense: { id: number };
  createExpenseCategory: { name: string };
  updateExpenseCategory: { id: number; name: string };
  clearExpenseCategory: { id: number };
  deleteExpenseCategory: { id: number; cascade?: boolean };
  createDeposit: { form: DepositForm };
  deleteDeposit: { id: number };

  createBankAccount: { name: string; accountNo: string; opening: number };
  updateBankAccount: { id: number; changes: Partial<WriteFields['createBankAccount']> };
  deleteBankAccount: { id: number };
  postBankTxn: { accountId: number; amount: number; direction: MoneyDirection; ref: string };
  postCashTxn: { amount: number; direction: MoneyDirection; desc?: string };
  removeMoneyTxn: { id: number };
  moneyTransfer: { bankAccountId: number; direction: 'bankToCash' | 'cashToBank'; amount: number };

  createLoanAccount: { name: string; amount: number; ref: string };
  postLoanTxn: {
    loanId: number;
    loanKind: LoanKind;
    /** Of a charge, which one it is. Other entries are called by their kind. */
    txnType?: string;
    amount: number;
    ref: string;
    date?: string;
    settlementMethod?: 'cash' | 'bank';
    settlementAccountId?: number;
  };
  removeLoanTxn: { id: number };
  createCheque: { date: string; ref: string; amount: number; direction: MoneyDirection; partyId: number };
  settleCheque: { id: number; result: ChequeStatus; destination?: 'bank' | 'cash'; bankAccountId?: number };
  removeCheque: { id: number };
}

export type ErpWriteKind = keyof WriteFields;

/** What the host knows of whoever writes. No page can say it. */
interface Writer {
  /** They may add such records, but not edit them. */
  onlyAdds?: boolean;
  /** They are of the staff, at a till that doesn't have the shop's books yet, nor knows which year is closed. */
  onlyToday?: boolean;
}

/** One business write of the given kind, or of any kind. */
export type ErpWriteOp<Kind extends ErpWriteKind = ErpWriteKind> = {
  [K in Kind]: { kind: K } & WriteFields[K] & Writer;
}[Kind];
