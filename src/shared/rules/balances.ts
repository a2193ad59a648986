import type { LedgerDocKey, LedgerTxnRow } from '../records/documents';
import type { BankAccountRow, LoanTxnRow, MoneyDirection } from '../records/money';
import { roundToCents } from './amounts';
import { isPayment } from './documentKinds';

/** 1 where a document brings money in, -1 where it takes money out. */
export const MONEY_SIGN: Record<LedgerDocKey, 1 | -1> = {
  'sale-invoices': 1,
  'payment-in': 1,
  'purchase-return': 1,
  'purchase-bills': -1,
  'payment-out': -1,
  'sale-return': -1,
};

/**
 * What a document adds to what its party owes: what is to be paid for it, less what was paid with it. Parts of a paisa,
 * which its receipt doesn't show, would add up, and nobody could pay them.
 */
export const partyLedgerDelta = ({
  docKey,
  partyId,
  total,
  paid,
}: Pick<LedgerTxnRow, 'docKey' | 'partyId' | 'total' | 'paid'>): number =>
  partyId ? MONEY_SIGN[docKey] * inWholePaisas(balanceOrNothing((isPayment(docKey) ? 0 : total) - paid)) || 0 : 0;

/** Rounded as on paper. Most amounts are whole already, and this runs for every document of the shop. */
const inWholePaisas = (amount: number): number =>
  Math.round(amount * 100) / 100 === amount ? amount : Math.sign(amount) * roundToCents(Math.abs(amount));

export const partyBalance = ({ openingBalance }: { openingBalance: number }, txns: readonly LedgerTxnRow[]): number =>
  balanceOrNothing(txns.reduce((balance, txn) => balance + partyLedgerDelta(txn), openingBalance));

/** The effect of one entry on what is left of a loan. */
export const loanBalanceDelta = ({ kind, amount }: Pick<LoanTxnRow, 'kind' | 'amount'>): number =>
  kind === 'payment' ? -amount : amount;

/** The amount still owed of a loan. Overpaying it leaves 0, not less. */
export const loanBalance = (entries: readonly Pick<LoanTxnRow, 'kind' | 'amount'>[]): number =>
  Math.max(0, balanceOrNothing(entries.reduce((sum, entry) => sum + loanBalanceDelta(entry), 0)));

type MoneyEntry = { amount: number; direction: MoneyDirection };

/** The effect of one bank or cash entry on its account. */
export const moneyDelta = ({ amount, direction }: MoneyEntry): number => (direction === 'out' ? -amount : amount);

/** The money that entries brought into an account, less the money that they took out. */
export const netOf = (entries: readonly MoneyEntry[]): number =>
  balanceOrNothing(entries.reduce((sum, entry) => sum + moneyDelta(entry), 0));

/** An account with its opening balance, which isn't stored: it is the balance less what the entries come to. */
export const withOpening = (account: BankAccountRow, net: number): BankAccountRow => ({
  ...account,
  // An opening balance has few decimals. Any more are rounding errors of the sum.
  opening: Math.round((account.balance - net) * 10_000) / 10_000 || 0,
});

/** A computed balance. Half a paisa and less, above or below zero, counts as nothing: nobody could pay it. */
export const balanceOrNothing = (balance: number): number => (Math.abs(balance) < 0.00501 ? 0 : balance);

/** The unpaid rest of a total. */
export const openBalance = (total: number, paid: number): number => Math.max(0, balanceOrNothing(total - paid));

/** What is left of a total, or the change to give back. The rest of a return goes against the party's account. */
export function restOf(balance: number, isReturn = false): { label: string; amount: number } {
  if (balanceOrNothing(balance) < 0) return { label: 'Change', amount: -balance };
  return { label: isReturn ? 'Taken off the account' : 'Balance', amount: balance };
}
