import type { UnknownWord } from './values';

/** In the order in which a bill offers them. What follows from each stands in `rules/paymentMethods.ts`. */
export const PAYMENT_METHODS = ['credit', 'cash', 'bank', 'cheque'] as const;
export type PaymentMethod = (typeof PAYMENT_METHODS)[number];
/** Imported documents and other devices can bring ways to pay that this program doesn't know. */
export type StoredPaymentMethod = PaymentMethod | UnknownWord;

export type MoneyDirection = 'in' | 'out';
export type LoanKind = 'disbursement' | 'payment' | 'charge';
export type ChequeStatus = 'open' | 'cleared' | 'bounced';

/** Where a sale stands with the tax authority. */
export type TaxAuthorityStatus = 'not_applicable' | 'pending' | 'synced' | 'failed';

export interface BankAccountRow {
  id: number;
  name: string;
  accountNo: string;
  balance: number;
  opening: number;
}

interface MoneyTxnRow {
  id: number;
  date: string;
  type: string;
  amount: number;
  direction: MoneyDirection;
  /** Pairs the two sides of a transfer. */
  transferId?: number;
}

export interface BankTxnRow extends MoneyTxnRow {
  ref: string;
}

export interface CashTxnRow extends MoneyTxnRow {
  desc: string;
}

export interface LoanAccountRow {
  id: number;
  name: string;
  balance: number;
  emi: number;
  rate: number;
}

export interface LoanTxnRow {
  id: number;
  date: string;
  type: string;
  ref: string;
  kind: LoanKind | UnknownWord;
  amount: number;
}

export interface ChequeRow {
  id: number;
  date: string;
  partyId: number;
  ref: string;
  amount: number;
  status: ChequeStatus;
  direction: MoneyDirection;
}

export interface ExpenseCategoryRow {
  id: number;
  name: string;
  total: number;
}

export interface ExpenseRow {
  id: number;
  date: string;
  ref: string;
  item: string;
  total: number;
  paymentMethod: StoredPaymentMethod;
  bankAccountId?: number;
}

export interface ExpenseForm {
  categoryId: number;
  date: string;
  ref?: string;
  item?: string;
  total: number;
  paymentMethod?: 'cash' | 'bank';
  bankAccountId?: number;
}

export interface DepositForm {
  date: string;
  companyId: number;
  amount: number;
  paymentMethod?: StoredPaymentMethod;
  bankAccountId?: number;
  chequeNo?: string;
  ccNo?: string;
  ccHolder?: string;
  ccMonth?: string;
  ccYear?: string;
  ccType?: string;
  note?: string;
  type?: number;
  salesmanId?: number;
  location?: string;
  warehouseId?: number;
}

/** The latest closed financial year; nothing dated up to its end can change. */
export interface FiscalYearClose {
  periodStart: string;
  periodEnd: string;
}
