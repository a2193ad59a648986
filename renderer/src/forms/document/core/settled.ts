import { formatRs, getPartyById, getTxnBySource, settlersOf } from '#data/books';
import { isLedgerDoc } from '#shared/records/documents';
import { balanceOrNothing, openBalance } from '#shared/rules/balances';
import { isPayment } from '#shared/rules/documentKinds';
import { isOnCredit } from '#shared/rules/paymentMethods';
import type { EnteredBill } from '../../bill';
import type { DocumentDraft } from './draft';
import { receivedWith } from './reopening';

/** The part of a bill that other documents of its party have settled. */
export interface Settled {
  /** Their numbers, as text. */
  by: string;
  amount: number;
}

/** What is settled of the stored document that a draft shows, beside the money that was paid with it. */
export function settledOf({ opened, partyId }: Pick<DocumentDraft, 'opened' | 'partyId'>): Settled | undefined {
  const doc = opened && isLedgerDoc(opened.doc) ? getTxnBySource(opened.doc.__src) : undefined;
  if (!doc || isPayment(doc.docKey) || doc.partyId !== partyId) return undefined;
  const amount = balanceOrNothing(openBalance(doc.total, doc.paid) - (doc.open ?? 0));
  if (amount === 0) return undefined;
  const [first = 'the opening balance', ...others] = settlersOf(doc).map(({ ref }) => ref);
  const more = others.length > 1 ? `${others.length} more` : others[0];
  return { by: more ? `${first} and ${more}` : first, amount };
}

/** The question before a bill goes on credit with which money was paid. Perhaps only its rest is meant. */
export function nothingPaid({ draft: { ref, paidBefore, paymentMethod } }: EnteredBill<DocumentDraft>) {
  if (!paidBefore?.amount || !isOnCredit(paymentMethod) || isOnCredit(paidBefore.paymentMethod)) return undefined;
  const paid = formatRs(paidBefore.amount);
  return {
    title: `Was nothing paid with ${ref}?`,
    message: `${paid} were paid with it. On credit, they count as never paid. If only the rest is on credit, go back and choose how the ${paid} were paid.`,
    confirmLabel: 'Nothing was paid',
  };
}

/** The question before a bill is paid that is settled already. None while it gets no more money than is open. */
export function doublePayment({ draft, figures }: EnteredBill<DocumentDraft>) {
  const settled = settledOf(draft);
  const { opened } = draft;
  if (!settled || !opened) return undefined;
  // What is handed over above the total goes back as change.
  const unpaid = Math.max(0, figures.balance);
  const more = balanceOrNothing(figures.grandTotal - unpaid - receivedWith(opened.doc));
  const twice = balanceOrNothing(Math.min(more, settled.amount - unpaid));
  if (twice <= 0) return undefined;
  return {
    title: `Is ${opened.doc.ref} paid twice?`,
    message: `${formatRs(settled.amount)} of it is settled by ${settled.by}. With what you entered, ${formatRs(twice)} would be paid once more.`,
    confirmLabel: 'Save anyway',
  };
}

/** The question before a new return moves money while its party's account is unpaid, perhaps for these very goods. */
export function unpaidReturn({ kind: { isReturn, isSale }, draft, figures }: EnteredBill<DocumentDraft>) {
  if (!isReturn || draft.opened) return undefined;
  const { balance = 0 } = getPartyById(draft.partyId) ?? {};
  const owed = isSale ? balance : -balance;
  const toPay = openBalance(figures.grandTotal, Math.max(0, owed));
  if (openBalance(figures.grandTotal - figures.balance, toPay) === 0) return undefined;
  return {
    title: 'Were these goods paid for?',
    message: `${formatRs(owed)} are unpaid on the account of ${draft.party}. To take the return off that, go back and refund ${formatRs(toPay)}.`,
    confirmLabel: 'Save anyway',
  };
}
