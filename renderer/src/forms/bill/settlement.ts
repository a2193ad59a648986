import { accountBeside, chargedRs, type AccountBeside } from '#data/books';
import { num } from '#shared/records/values';
import { balanceOrNothing, openBalance, restOf } from '#shared/rules/balances';
import { balanceOf } from '#shared/rules/bill';
import type { BillKind } from './billKinds';
import type { BillDraft } from './draft';
import type { EnteredBill } from './savedBill';

/** How a bill stands once it is saved as it is entered. */
interface Settlement {
  /** The part that the party's account pays, without any money changing hands. */
  byAccount: number;
  /** What is left of the total, under its name: a balance, or change to give back. */
  rest: { label: string; amount: number };
  isOwed: boolean;
  /** What becomes of the party's account, where the figures alone don't tell. */
  notes: string[];
}

/**
 * The money that stays with a bill. What is handed over above the total goes back as change. What was paid before the total was
 * corrected moved long ago, so the party's account keeps it, unless less is typed as paid.
 */
export const paidWith = ({ draft: { partyId, paidBefore, received }, figures }: EnteredBill): number =>
  Math.min(num(received), Math.max(figures.grandTotal, (partyId && paidBefore?.amount) || 0));

/** The part of that above the total. */
export const leftOverOf = (bill: EnteredBill): number => openBalance(paidWith(bill), bill.figures.grandTotal);

/** What is to be given back, in words. */
export const changeOf = (bill: EnteredBill): string | undefined => {
  const change = openBalance(num(bill.draft.received), paidWith(bill));
  return change > 0 ? `Change ${chargedRs(change)}` : undefined;
};

/** The party's account beside the bill. Undefined until its documents have been read, and where the bill owes nothing. */
export const accountOf = (
  { partyId, ref }: Pick<BillDraft, 'partyId' | 'ref'>,
  { docKey }: BillKind,
): AccountBeside | undefined =>
  partyId && (docKey === 'sale-invoices' || docKey === 'purchase-bills')
    ? accountBeside(partyId, docKey, ref)
    : undefined;

/** What stays owed, in words. */
export function unpaidOf(bill: EnteredBill): string | undefined {
  const { isOwed, rest } = settlementOf(bill, accountOf(bill.draft, bill.kind));
  return isOwed ? `${chargedRs(rest.amount)} stay unpaid` : undefined;
}

/** What is left to pay or to give back if so much is received, and what becomes of the account, in words. */
export function outcomeOf(received: string, { kind, draft, figures }: EnteredBill): string {
  const balance = balanceOf(figures.grandTotal, received);
  const paid = { kind, draft: { ...draft, received }, figures: { ...figures, balance } };
  const { rest, notes } = settlementOf(paid, accountOf(draft, kind));
  return [`${rest.label} ${chargedRs(rest.amount)}.`, ...notes].join(' ');
}

/** Without an account, the bill is paid as one of somebody who has none. */
export function settlementOf(bill: EnteredBill, account?: AccountBeside): Settlement {
  const { kind, draft, figures } = bill;
  const { isSale, isReturn, paidLabel } = kind;
  const { grandTotal } = figures;
  const leftOver = leftOverOf(bill);
  const balance = figures.balance + leftOver;
  const { owed, newer } = account ?? { owed: 0, newer: 0 };
  const unpaid = Math.max(0, balance);
  const owedThen = balanceOrNothing(owed + unpaid - leftOver);
  const byAccount = account ? balanceOrNothing(unpaid - Math.min(unpaid, Math.max(0, owedThen - newer))) : 0;
  const open = balanceOrNothing(balance - byAccount);

  const notes = movedNow(bill);
  if (!isReturn && owed > 0 && balance < 0)
    notes.push(
      `${chargedRs(owed)} are owed from before. "${isSale ? 'Payment-In' : 'Payment-Out'}" takes money off that.`,
    );
  const settled = Math.min(leftOver, Math.max(0, owed));
  if (settled > 0) notes.push(`${chargedRs(settled)} of what was paid settle what else is owed.`);
  if (owedThen < 0 && grandTotal + leftOver > 0) {
    notes.push(`${chargedRs(-owedThen)} stay on the account.`);
    if (leftOver > 0) notes.push(`${isSale === isReturn ? '"Payment-In" takes' : '"Payment-Out" gives'} them back.`);
    // Whoever hands over the whole total leaves an advance untouched, which may be what both want.
    const toPay = openBalance(grandTotal, -owed);
    const pay = paidLabel === 'Paid' ? 'pay' : 'receive';
    const aim = byAccount > 0 && toPay > 0 ? 'give them as change' : 'use them';
    if (!draft.paidBefore?.amount && openBalance(grandTotal - balance, toPay) > 0)
      notes.push(`To ${aim}, ${pay} ${chargedRs(toPay)}.`);
  }
  return { byAccount, rest: restOf(open, isReturn), isOwed: open > 0 && !isReturn, notes };
}

/**
 * What moves when a corrected bill is saved. What was paid before stays where it is when more comes, also in another way. If no
 * more comes, the other way takes its place.
 */
export function movedNow(bill: EnteredBill): string[] {
  const { paidBefore, paymentMethod, bankAccountId, received } = bill.draft;
  if (!paidBefore?.amount) return [];
  const isSameWay = paidBefore.paymentMethod === paymentMethod && paidBefore.bankAccountId === bankAccountId;
  const added = balanceOrNothing(num(received) - paidBefore.amount);
  if (isSameWay && added === 0) return [];
  const paid = paidWith(bill);
  const inOtherWay = paid > 0 ? `${chargedRs(paid)} are now paid in this way alone` : 'Nothing counts as paid now';
  const less = isSameWay ? `${chargedRs(-added)} go back in the same way` : inOtherWay;
  // A toast may have room for no more than the beginning.
  const now = added > 0 ? `Only ${chargedRs(added)} are new` : less;
  return [`${now}. ${chargedRs(paidBefore.amount)} were paid before${isSameWay ? '' : ' in another way'}.`];
}
