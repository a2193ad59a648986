import { isLedgerDoc, type LedgerDraft, type NonLedgerDraft, type StoredDoc } from '../../records/documents';
import { num } from '../../records/values';
import { costOf, roundToCents } from '../../rules/amounts';
import { addsUp, isChargedAsSaid, isChargedByItself } from '../../rules/bill';
import { isPayment } from '../../rules/documentKinds';
import { taxRatesOf } from '../../rules/prices';
import type { ErpWriteOp } from '../writeOp';
import { saleOfOffer } from './sales';
import { isAccountedFor } from './settlement';

type Draft = LedgerDraft | NonLedgerDraft;

/**
 * Whether a document, or an edit of `stored`, is for something, adds up, moves stock and balances, and has its money somewhere.
 * Imports need not.
 */
export function isSound(op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>, stored?: StoredDoc): boolean {
  const { draft, converts } = op;
  const isOffer = op.kind === 'postNonLedgerDoc';
  return (
    !('keepsStock' in draft || 'keepsBalance' in draft) &&
    isForSomething(draft, stored) &&
    (isCharged(draft, !!converts) ||
      (!!stored && !isCharged(asEntered(stored), isOffer) && isChargedAsBefore(draft, stored))) &&
    isAccountedFor(isOffer ? saleOfOffer(op.draft) : op.draft, stored && asEntered(stored))
  );
}

/** Whether a list that is imported can hold it: a sale or purchase of some items that adds up, and whose rest somebody owes. */
export const isOfList = ({ docKey, partyId, items, total, discount = 0, tax = 0, balance = 0 }: Draft): boolean =>
  (docKey === 'sale-invoices' || docKey === 'purchase-bills') &&
  items.length > 0 &&
  // Many lists have the amount of each row in whole rupees.
  Math.abs(worthOf({ items }) - discount + tax - total) <= items.length &&
  (balance === 0 || (balance > 0 && !!partyId));

/** A payment has a party and an amount, and any other document an item. An old payment may stay without its party. */
const isForSomething = ({ docKey, items, total, partyId }: Draft, stored?: StoredDoc): boolean =>
  isPayment(docKey) ? total > 0 && (!!partyId || stored?.partyId === 0) : items.length > 0;

/** Offers are stored without the percentages of their rows. */
const isCharged = (draft: Draft, isOffered: boolean): boolean =>
  addsUp(draft, isOffered) && (isOffered || isChargedAsSaid(draft));

/**
 * Old bills, and those of other services, have charges that none of their rows says. They stay while each row costs the same, and the
 * rows name the discounts and taxes that they did, or none.
 */
const isChargedAsBefore = (draft: Draft, stored: StoredDoc): boolean =>
  (['total', 'subtotal', 'discount', 'tax'] as const).every((sum) => num(draft[sum]) === num(stored[sum])) &&
  (!draft.taxRate || taxRatesOf(stored).includes(draft.taxRate)) &&
  // Reports go by what the rows say of it.
  draft.items.every(isChargedByItself) &&
  rowsWith(undefined, draft) === rowsWith(undefined, stored) &&
  (['discountPct', 'taxRate'] as const).every(
    (charge) => draft.items.every((line) => !line[charge]) || rowsWith(charge, draft) === rowsWith(charge, stored),
  );

const rowsWith = (charge: 'discountPct' | 'taxRate' | undefined, { items }: Pick<Draft, 'items'>): string =>
  items
    .map((line) => `${roundToCents(costOf(line.qty, line.price))} ${charge ? num(line[charge]) : ''}`)
    .sort()
    .join();

const worthOf = ({ items }: Pick<Draft, 'items'>): number =>
  items.reduce((worth, { qty, price }) => worth + costOf(qty, price), 0);

const asEntered = (stored: StoredDoc): LedgerDraft =>
  isLedgerDoc(stored) ? { ...stored, balance: stored.total - stored.paid } : saleOfOffer(stored);
