import { PAYMENT_METHODS, type PaymentMethod, type StoredPaymentMethod } from '../records/money';
import { word } from '../records/values';
import type { DocKind } from './documentKinds';

/** All that follows from how something is paid. */
interface PaymentRules {
  /** As lists and prints name it. */
  label: string;
  /** As the choice on a bill names it, which has less room. */
  shortLabel: string;
  /** What moves when the document is saved. A cheque's money follows when it clears, and "nothing" is owed. */
  moves: 'cash' | 'bankAccount' | 'cheque' | 'nothing';
  /** How the tax authorities call it. They know no other ways to pay. */
  taxPaymentMode: 'Card' | 'Cash';
  /** The kinds of document that offer it. Expenses, loans and cleared cheques ask for an account instead. */
  offeredOn: readonly DocKind['kind'][];
}

const RULES: Readonly<Record<PaymentMethod, PaymentRules>> = {
  credit: {
    label: 'Credit',
    shortLabel: 'Credit',
    moves: 'nothing',
    taxPaymentMode: 'Cash',
    offeredOn: ['doc'],
  },
  cash: {
    label: 'Cash',
    shortLabel: 'Cash',
    moves: 'cash',
    taxPaymentMode: 'Cash',
    offeredOn: ['doc', 'payment'],
  },
  bank: {
    label: 'Bank Transfer',
    shortLabel: 'Bank',
    moves: 'bankAccount',
    taxPaymentMode: 'Card',
    offeredOn: ['doc', 'payment'],
  },
  cheque: {
    label: 'Cheque',
    shortLabel: 'Cheque',
    moves: 'cheque',
    taxPaymentMode: 'Cash',
    offeredOn: [],
  },
};

/** A method as it was chosen or stored. Stored words can be unknown here, and what they name moves nothing. */
type Method = StoredPaymentMethod | null | undefined;

export const isOnCredit = (method: Method): boolean => rulesOf(method)?.moves === 'nothing';
export const isInCash = (method: Method): boolean => rulesOf(method)?.moves === 'cash';
export const isByCheque = (method: Method): boolean => rulesOf(method)?.moves === 'cheque';
/** Whether the money goes through a bank account, which then has to be named. */
export const goesThroughBank = (method: Method): boolean => rulesOf(method)?.moves === 'bankAccount';

/** How a bill from old books was paid. No rule is for such a word, so it moves none of today's money. */
export const paidInOldBooks = (method: StoredPaymentMethod): StoredPaymentMethod => word(method + IN_OLD_BOOKS, method);
const IN_OLD_BOOKS = ' (old books)';

export const withoutOldBooks = (method: StoredPaymentMethod): StoredPaymentMethod =>
  word(method.replace(IN_OLD_BOOKS, ''), method);

/** As lists and prints name a method. An unknown word has no label. */
export const paymentLabel = (method: Method): string | undefined => rulesOf(method && withoutOldBooks(method))?.label;

/** The choices on a kind of document, in the order in which they are offered. */
export const methodsFor = (kind: DocKind['kind']): { method: PaymentMethod; label: string }[] =>
  PAYMENT_METHODS.filter((method) => RULES[method].offeredOn.includes(kind)).map((method) => ({
    method,
    label: RULES[method].shortLabel,
  }));

/** How the tax authorities call a method. One that is unknown here counts as cash. */
export const taxPaymentMode = (method: Method): PaymentRules['taxPaymentMode'] =>
  rulesOf(method)?.taxPaymentMode ?? 'Cash';

function rulesOf(method: Method): PaymentRules | undefined {
  const known = PAYMENT_METHODS.find((one) => one === method);
  return known && RULES[known];
}
