import type { ErpExecutor } from '../../db/executor';
import type { LedgerDraft, LedgerTxnRow } from '../../records/documents';
import { balanceOrNothing, openBalance } from '../../rules/balances';
import { DOC_KINDS, isPayment } from '../../rules/documentKinds';
import { goesThroughBank, isByCheque, isOnCredit } from '../../rules/paymentMethods';
import { PURCHASES, SALES } from '../read/documents';
import { read } from '../read/reading';
import {
  MONEY_SIGN,
  newPayments,
  paymentsOf,
  paymentsOfNew,
  settlementOf,
  type PaidDocument,
  type PaidWith,
  type Payment,
  type Settlement,
} from './settlement';

/** What a stored document says of its payment. An edit that changes nothing says the same. */
const settlementOfStored = (doc: LedgerTxnRow): Settlement =>
  settlementOf({ ...doc, balance: isReturn(doc) ? openBalance(doc.total, doc.refunded ?? 0) : doc.onCredit });

const isReturn = ({ docKey }: LedgerDraft): boolean => docKey === 'sale-return' || docKey === 'purchase-return';

/** How a sale or purchase is paid that takes the place of a stored one. */
export async function paymentsOfReplaced(
  exec: ErpExecutor,
  draft: LedgerDraft,
  { table, pk }: PaidDocument,
): Promise<PaidWith> {
  const [stored] =
    table === 'sales' ? (await read(exec, SALES, [pk])).sales : (await read(exec, PURCHASES, [pk])).purchases;
  return stored ? paymentsOfEdited(draft, stored, await paymentsOf(exec, { table, pk })) : paymentsOfNew(draft);
}

/**
 * What is paid of an edited document, and by which payments. Its payments stay as they are, whatever has become of them
 * since: cleared, bounced, made by another device, or without an entry because that or its account was deleted. Only
 * what the edit adds to the paid sum or takes from it moves money. What a bill gets beside what was paid before comes in
 * the way that it names now. If no more is paid, another way corrects how all of it was paid.
 */
export function paymentsOfEdited(draft: LedgerDraft, stored: LedgerTxnRow, itsPayments: readonly Payment[]): PaidWith {
  const said = settlementOf(draft);
  const { total, ...before } = { ...stored, ...settlementOfStored(stored) };
  const change = balanceOrNothing(said.paid - before.paid);
  const isPaidAsBefore = said.method === before.method && said.account === before.account;
  const getsMore = change > 0 && !isPayment(draft.docKey);
  if (draft.docKey !== before.docKey || (!isPaidAsBefore && !getsMore)) return paymentsOfNew(draft);
  // What a return left on credit is no money that was paid back.
  const payments = isReturn(draft) ? itsPayments.filter(({ method }) => !isOnCredit(method)) : itsPayments;
  const wasPaidInFull = openBalance(total, before.paid) === 0;
  // A cheque can be larger than its document, from which rows were taken off. It pays for them when they come back.
  const covered = wasPaidInFull ? Math.max(before.paid, sumOf(payments)) : before.paid;
  if (change === 0) return { paid: Math.min(covered, draft.total), payments };
  if (change < 0) return { paid: said.paid, payments: lowered(draft, payments, covered - said.paid) };
  const paid = Math.max(said.paid, Math.min(covered, draft.total));
  return { paid, payments: raised(draft, said, payments, paid - covered) };
}

/**
 * The payment that keeps on its party's account what was paid with an edited bill above the new total, where that lies. None
 * where no money had moved; a cheque stays what was written on it.
 */
export async function leftOverPayment(
  exec: ErpExecutor,
  draft: LedgerDraft,
  bill: PaidDocument,
): Promise<{ draft: LedgerDraft; payments: Payment[] } | undefined> {
  const { leftOver = 0, partyId, ref, date, total, docKey } = draft;
  if (!leftOver || !partyId) return undefined;
  const { payments: received } = await paymentsOfReplaced(exec, { ...draft, total: total + leftOver }, bill);
  const moved = received.filter(({ method, entries }) => !isByCheque(method) && entries.length > 0);
  const kind = MONEY_SIGN[docKey] > 0 ? 'payment-in' : 'payment-out';
  const type = DOC_KINDS[kind].txnTitle;
  const payments = [...cutsOf(moved.toReversed(), leftOver)].map(([{ method, entries }, amount]): Payment => {
    const signedPrice = MONEY_SIGN[docKey] * amount;
    const notes = { t: type, r: ref };
    return { method, amount, entries: entries.slice(0, 1).map(({ account }) => ({ account, signedPrice, notes })) };
  });
  const amount = balanceOrNothing(sumOf(payments));
  const [latest] = payments;
  if (!latest || amount <= 0) return undefined;
  const payment = { type, ref, date, partyId, items: [], total: amount, paymentMethod: latest.method };
  return { draft: { docKey: kind, ...payment }, payments };
}

const sumOf = (payments: readonly Payment[]): number => payments.reduce((sum, { amount }) => sum + amount, 0);

/**
 * Adds to the payment that was made in the same way, which is the latest from then on: it tells how the document was paid. A
 * cheque can't grow, so there is one more.
 */
function raised(draft: LedgerDraft, said: Settlement, payments: readonly Payment[], more: number): readonly Payment[] {
  if (balanceOrNothing(more) <= 0) return payments;
  const grows = payments.find(
    ({ method, entries }) =>
      method === said.method &&
      !isByCheque(method) &&
      (said.account === null || entries.some(({ account }) => said.account === 'cash' || account === said.account)),
  );
  if (!grows) return [...payments, ...newPayments(draft, { ...said, paid: more })];
  return [...payments.filter((payment) => payment !== grows), changedBy(draft, grows, more)];
}

/**
 * Takes from the latest payments first, and from cheques last. A cheque stays what was written on it when the document
 * has only become smaller.
 */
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
