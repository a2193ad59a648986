import type { ErpExecutor } from '../../db/executor';
import type { LedgerDraft, LedgerTxnRow } from '../../records/documents';
import { MONEY_SIGN, balanceOrNothing, openBalance } from '../../rules/balances';
import { isPayment, isReturn } from '../../rules/documentKinds';
import { goesThroughBank, isByCheque, isOnCredit } from '../../rules/paymentMethods';
import { readStored } from '../read/storedDocument';
import {
  newPayments,
  paymentsOf,
  paymentsOfNew,
  settlementOf,
  type PaidDocument,
  type PaidWith,
  type Payment,
  type Settlement,
} from './settlement';

/** How a sale or purchase is paid that takes the place of a stored one. */
export async function paymentsOfReplaced(
  exec: ErpExecutor,
  draft: LedgerDraft,
  { table, pk }: PaidDocument,
): Promise<PaidWith> {
  const { posted } = await readStored(exec, { table, pk });
  return posted ? paymentsOfEdited(draft, posted, await paymentsOf(exec, { table, pk })) : paymentsOfNew(draft);
}

/**
 * How an edited document is paid. Its payments stay as they are: cleared, bounced, made by another device, or without
 * an entry. Only what the edit adds to the paid sum or takes from it moves money, in the way that the document names
 * now, and what it adds is of today. If no more is paid, another way corrects how all of it was paid on its day.
 */
export function paymentsOfEdited(draft: LedgerDraft, stored: LedgerTxnRow, itsPayments: readonly Payment[]): PaidWith {
  const said = settlementOf(draft);
  // An edit that changes nothing says the same.
  const before = settlementOf(stored);
  const change = balanceOrNothing(said.paid - stored.paid);
  const isPaidAsBefore = said.method === before.method && said.account === before.account;
  const getsMore = change > 0 && !isPayment(draft.docKey);
  if (draft.docKey !== stored.docKey) return paymentsOfNew(draft);
  const [latest] = itsPayments.flatMap(({ entries }) => entries).reverse();
  if (!isPaidAsBefore && !getsMore) return paymentsOfNew(draft, latest?.timestamp);
  // What a return left on credit is no money that was paid back.
  const payments = isReturn(draft.docKey) ? itsPayments.filter(({ method }) => !isOnCredit(method)) : itsPayments;
  if (change === 0) return { paid: stored.paid, payments };
  const changed = change < 0 ? lowered(draft, payments, -change) : raised(draft, said, payments, change);
  // A cheque that is gone from the list of cheques has paid its bill all the same.
  return { paid: stored.paid + sumOf(changed) - sumOf(payments), payments: changed };
}

const sumOf = (payments: readonly Payment[]): number => payments.reduce((sum, { amount }) => sum + amount, 0);

/** Adds a payment, whose money is in the drawer or the bank since today. A payment of its own has a wrong sum corrected. */
function raised(draft: LedgerDraft, said: Settlement, payments: readonly Payment[], more: number): readonly Payment[] {
  if (isPayment(draft.docKey)) return payments.map((payment) => changedBy(draft, payment, more));
  return [...payments.filter(({ amount }) => amount !== 0), ...newPayments(draft, { ...said, paid: more })];
}

/** Takes from the latest payments first. Cheques come last, and stay as written when only the total went down. */
function lowered(draft: LedgerDraft, payments: readonly Payment[], less: number): readonly Payment[] {
  const isPaidInFull = openBalance(draft.balance ?? 0, 0) === 0;
  const newestFirst = payments.toReversed();
  const cheques = newestFirst.filter(({ method }) => isByCheque(method));
  const others = newestFirst.filter(({ method }) => !isByCheque(method));
  const cuts = cutsOf(isPaidInFull ? others : [...others, ...cheques], less);
  return payments.flatMap((payment) => {
    const cut = cuts.get(payment);
    if (cut === undefined) return payment;
    const rest = changedBy(draft, payment, -cut);
    // The entry of an unpaid document still names its bank account.
    return balanceOrNothing(rest.amount) > 0 || goesThroughBank(rest.method) ? rest : [];
  });
}

/** What is taken from each payment, one after the other. */
function cutsOf(payments: readonly Payment[], less: number): Map<Payment, number> {
  const cuts = new Map<Payment, number>();
  let left = less;
  for (const payment of payments) {
    const cut = Math.min(left, Math.max(0, payment.amount));
    left -= cut;
    if (cut > 0) cuts.set(payment, cut);
  }
  return cuts;
}

function changedBy({ docKey }: LedgerDraft, payment: Payment, change: number): Payment {
  const [entry, ...others] = payment.entries;
  const amount = payment.amount + change;
  if (!entry) return { ...payment, amount };
  const signedPrice = entry.signedPrice + MONEY_SIGN[docKey] * change;
  return { ...payment, amount, entries: [{ ...entry, signedPrice }, ...others] };
}
