import type { ErpExecutor } from '../../db/executor';
import type { LedgerDraft, LedgerTxnRow } from '../../records/documents';
import { balanceOrNothing, openBalance } from '../../rules/balances';
import { DOC_KINDS } from '../../rules/documentKinds';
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

/** A document as it was before an edit: what it said of its payment, and the payments that it had. */
interface PaidBefore extends Settlement {
  docKey: LedgerDraft['docKey'];
  total: number;
  payments: readonly Payment[];
}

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
 * what the edit adds to the paid sum or takes from it moves money. If the edit says that the document was paid in
 * another way, it is paid anew.
 */
export function paymentsOfEdited(draft: LedgerDraft, stored: LedgerTxnRow, itsPayments: readonly Payment[]): PaidWith {
  const said = settlementOf(draft);
  const before = { ...stored, ...settlementOfStored(stored), payments: itsPayments };
  if (!isPaidAsBefore(draft, said, before)) return paymentsOfNew(draft);
  const { total } = before;
  // What a return left on credit is no money that was paid back.
  const payments = isReturn(draft) ? before.payments.filter(({ method }) => !isOnCredit(method)) : before.payments;
  const wasPaidInFull = openBalance(total, before.paid) === 0;
  // A cheque can be larger than its document, from which rows were taken off. It pays for them when they come back.
  const covered = wasPaidInFull ? Math.max(before.paid, sumOf(payments)) : before.paid;
  const change = balanceOrNothing(said.paid - before.paid);
  if (change === 0) return { paid: Math.min(covered, draft.total), payments };
  if (change < 0) return { paid: said.paid, payments: lowered(draft, payments, covered - said.paid) };
  const paid = Math.max(said.paid, Math.min(covered, draft.total));
  return { paid, payments: raised(draft, said, payments, paid - covered) };
}

/**
 * The payment that keeps on its party's account what was paid with an edited bill above the new total. None where no money
 * had moved; a cheque stays what was written on it.
 */
export async function leftOverPayment(
  exec: ErpExecutor,
  draft: LedgerDraft,
  bill: PaidDocument,
): Promise<LedgerDraft | undefined> {
  const { leftOver = 0, partyId, ref, date, total, docKey } = draft;
  if (!leftOver || !partyId) return undefined;
  const payments = (await paymentsOf(exec, bill)).filter(
    ({ method, entries }) => !isByCheque(method) && entries.length > 0,
  );
  const amount = balanceOrNothing(Math.min(leftOver, sumOf(payments) - total));
  if (amount <= 0) return undefined;
  const { method, account } = wayFor(settlementOf(draft), payments);
  const payment = MONEY_SIGN[docKey] > 0 ? 'payment-in' : 'payment-out';
  return {
    docKey: payment,
    type: DOC_KINDS[payment].txnTitle,
    ref,
    date,
    partyId,
    items: [],
    total: amount,
    paymentMethod: method,
    bankAccountId: typeof account === 'number' ? account : undefined,
  };
}

const sumOf = (payments: readonly Payment[]): number => payments.reduce((sum, { amount }) => sum + amount, 0);

/** Purchases don't tell how they were paid. An edit that names what their payments were made by changes nothing either. */
function isPaidAsBefore({ docKey }: LedgerDraft, { method, account }: Settlement, before: PaidBefore): boolean {
  if (docKey !== before.docKey) return false;
  if (method === before.method && account === before.account) return true;
  const isSame = (payment: Payment) =>
    payment.method === method &&
    (!goesThroughBank(method) || payment.entries.some((entry) => entry.account === account));
  return before.payments.length > 0 && before.payments.every(isSame);
}

/** Adds to the payment that was made in the same way. A cheque can't grow, so there is one more. */
function raised(draft: LedgerDraft, said: Settlement, payments: readonly Payment[], more: number): readonly Payment[] {
  if (balanceOrNothing(more) <= 0) return payments;
  const way = wayFor(said, payments);
  const grows = payments.find(
    ({ method, entries }) =>
      method === way.method &&
      !isByCheque(method) &&
      (way.account === null || entries.some(({ account }) => way.account === 'cash' || account === way.account)),
  );
  if (!grows) return [...payments, ...newPayments(draft, { ...way, paid: more })];
  return payments.map((payment) => (payment === grows ? changedBy(draft, payment, more) : payment));
}

const wayFor = (said: Settlement, payments: readonly Payment[]): Omit<Settlement, 'paid'> =>
  (isOnCredit(said.method) && wayOf(payments)) || said;

/** How a document was paid that is called one on credit, as every purchase is. */
function wayOf(payments: readonly Payment[]): Omit<Settlement, 'paid'> | undefined {
  const payment = payments.find(({ method }) => !isOnCredit(method));
  if (!payment) return undefined;
  const { method, entries } = payment;
  return { method, account: isByCheque(method) ? null : (entries[0]?.account ?? null) };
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
  const cuts = new Map<Payment, number>();
  let left = less;
  for (const payment of isPaidInFull ? others : [...others, ...cheques]) {
    const cut = Math.min(left, Math.max(0, payment.amount));
    left -= cut;
    if (cut > 0) cuts.set(payment, cut);
  }
  return payments.flatMap((payment) => {
    const cut = cuts.get(payment);
    if (cut === undefined) return payment;
    const rest = changedBy(draft, payment, -cut);
    // The entry of an unpaid document still names its bank account.
    return balanceOrNothing(rest.amount) > 0 || goesThroughBank(rest.method) ? rest : [];
  });
}

function changedBy({ docKey }: LedgerDraft, payment: Payment, change: number): Payment {
  const [entry, ...others] = payment.entries;
  const amount = payment.amount + change;
  if (!entry) return { ...payment, amount };
  const signedPrice = entry.signedPrice + MONEY_SIGN[docKey] * change;
  return { ...payment, amount, entries: [{ ...entry, signedPrice }, ...others] };
}
