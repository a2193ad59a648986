import { isAutoRoundOffOn, onlyBankAccount, todayStr } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { PaymentMethod, StoredPaymentMethod } from '#shared/records/money';
import { roundToCents } from '#shared/rules/amounts';
import { balanceOf, type Bill, type BillFigures } from '#shared/rules/bill';
import { readTypedDate } from '#shared/rules/dates';
import { goesThroughBank, isOnCredit } from '#shared/rules/paymentMethods';
import type { BillKind } from './billKinds';
import { newRow, type CartRow, type Rows } from './rows';

/** A bill being entered, at the checkout or in the editor. It is never changed in place. */
export interface BillDraft extends Omit<Bill<CartRow>, 'roundOff'>, Rows {
  /** Tells the drafts of one screen apart. */
  id: string;
  /** The number that is shown while the bill is entered. Once it is stored, it has a reference instead. */
  number: number;
  /** The reference of a stored bill. A new one has none yet. */
  ref?: string;
  paymentMethod: StoredPaymentMethod;
  /** The money that came with a stored bill, and how. */
  paidBefore?: { amount: number } & Pick<BillDraft, 'paymentMethod' | 'bankAccountId'>;
  /** The rows of a stored sale as it was opened. What they sold has left the stock already. */
  soldRows?: readonly CartRow[];
  /** Whether somebody typed the received amount. Until then it follows the total. */
  receivedTouched: boolean;
  /** Whether somebody has said that the rest stays unpaid. */
  isRestOwed?: boolean;
  bankAccountId: number | null;
  /** Empty for a walk-in customer, the picked party's name, or a typed name that is no party yet. */
  party: string;
  partyId: number | null;
  phone: string;
  /** "none", the id of a tax rate, or `TAX_AS_PAID`. */
  taxId: string;
  /** The rate of that tax when it was chosen, or at which a stored bill was charged. */
  taxRate?: number;
  /** As typed; empty means today. */
  date: string;
  /** Whether the total is in whole rupees, once somebody has said so. Until then it follows the shop's setting. */
  roundOff?: boolean;
  terms: string;
  description: string;
  imageName: string;
  docName: string;
}

/** The tax of a return until somebody chooses one: what was paid on the items that come back. */
export const TAX_AS_PAID = 'paid';

export const draftNumber = (): number => 1000 + Math.floor(Math.random() * 9000);

export const newBill = (paymentMethod: PaymentMethod): BillDraft => ({
  id: `d${crypto.randomUUID()}`,
  number: draftNumber(),
  paymentMethod,
  bankAccountId: null,
  party: '',
  partyId: null,
  phone: '',
  rows: [newRow()],
  lastAddedKey: null,
  pricedFor: null,
  discountPct: '',
  taxId: 'none',
  received: '',
  receivedTouched: false,
  date: '',
  terms: '',
  description: '',
  imageName: '',
  docName: '',
});

export const isRoundedOff = ({ roundOff }: BillDraft): boolean => roundOff ?? isAutoRoundOffOn();

/** Chooses how the bill is paid. On credit no money is received, and only a payment by bank has an account. */
export const withPaymentMethod = <Draft extends BillDraft>(draft: Draft, paymentMethod: PaymentMethod): Draft => ({
  ...draft,
  paymentMethod,
  bankAccountId: goesThroughBank(paymentMethod) ? (draft.bankAccountId ?? onlyBankAccount()?.id ?? null) : null,
  received: isOnCredit(paymentMethod) ? '' : draft.received,
  receivedTouched: draft.receivedTouched && !isOnCredit(paymentMethod),
});

/** The figures of a bill with the amount that is paid with it: the total, until somebody types another. */
export function withReceived<Draft extends BillDraft, Figures extends BillFigures<CartRow>>(
  draft: Draft,
  figures: Figures,
): { draft: Draft; figures: Figures } {
  if (draft.receivedTouched || isOnCredit(draft.paymentMethod)) return { draft, figures };
  const { grandTotal } = figures;
  const received = grandTotal > 0 ? String(roundToCents(grandTotal)) : '';
  if (received === draft.received) return { draft, figures };
  return { draft: { ...draft, received }, figures: { ...figures, balance: balanceOf(grandTotal, received) } };
}

/** The bank account of the bill, for the draft that is posted. */
export const bankAccountOf = ({ paymentMethod, bankAccountId }: BillDraft): { bankAccountId?: number } =>
  goesThroughBank(paymentMethod) && bankAccountId !== null ? { bankAccountId } : {};

export const mayTypeDate = ({ kind }: BillKind): boolean => kind === 'doc' && getSettings().toggles.txn_backdate;

/** The date that a bill was stored with, or that was typed, as its text stands. Empty if the bill is for today. */
export const typedDateOf = ({ ref, date }: BillDraft, kind: BillKind): string =>
  ref !== undefined || mayTypeDate(kind) ? date : '';

/** The day that a bill is stored under, once its checks have found that its date can be read. */
export const dateOf = (draft: BillDraft, kind: BillKind): string =>
  readTypedDate(typedDateOf(draft, kind)) ?? todayStr();
