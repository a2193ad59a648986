import { addTo } from '#basics/sum';
import {
  SAMPLE_TXNS,
  getItemById,
  getNonLedgerDocs,
  getPartyById,
  isClosedDay,
  itemNamesOf,
  nextFormattedRef,
  postLedgerTxnAction,
  postNewSaleAction,
  postNewProformaAction,
  toBaseQty,
} from '#data/books';
import { sellsWithoutStock } from '#data/settings/settingsStore';
import { labelsOf, labelsOfItem } from '#forms/bill/itemLabels';
import { findShortItems } from '#forms/bill/stock';
import { notify } from '#kit/toasts/notify';
import type { LedgerDraft, LedgerLine, NonLedgerDocRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { balanceOrNothing } from '#shared/rules/balances';
import { calendarDay, todayStr } from '#shared/rules/dates';
import { COMPLETED, CONVERSIONS, DOC_KINDS, type ConvertedTo } from '#shared/rules/documentKinds';
import { goesThroughBank } from '#shared/rules/paymentMethods';

export const CONVERSION_LABELS: Record<ConvertedTo, string> = {
  'sale-invoices': 'Convert to Sale',
  'purchase-bills': 'Convert to Purchase',
  proforma: 'Convert to Proforma',
};

export interface Conversion {
  source: NonLedgerDocRow;
  target: ConvertedTo;
}

/** The kinds of document that this one can still be turned into. */
export const conversionsOf = (source: NonLedgerDocRow): Conversion[] =>
  source.status === COMPLETED ? [] : CONVERSIONS[source.docKey].map((target) => ({ source, target }));

/** Details that the new document needs and the source lacks. */
interface Answers {
  /** Whoever owes what isn't paid, in place of a party that was deleted. */
  partyId?: number;
  /** The account that received the money of a proforma paid by bank. The proforma itself is stored without one. */
  bankAccountId?: number;
}

/** What has to be asked first. Nothing, if the document can't be converted as it is. */
export const questionsOf = (source: NonLedgerDocRow): Record<keyof Answers, boolean> => {
  const isWhole = goneRow(source) < 0;
  return {
    partyId: isWhole && !getPartyById(source.partyId) && paidOn(source) < source.total,
    bankAccountId: isWhole && goesThroughBank(source.paymentMethod) && paidOn(source) > 0,
  };
};

/** The products of which the new sale would take more than there is. */
export function shortItemsOf({ source, target }: Conversion): ItemRow[] {
  const sold = new Map<number, number>();
  if (target === 'sale-invoices' && goneRow(source) < 0)
    for (const line of source.items) addTo(sold, line.itemId, toBaseQty(getItemById(line.itemId), line));
  return findShortItems(sold);
}

/** The place of the first row whose item was deleted, or -1. */
const goneRow = ({ items }: NonLedgerDocRow): number => items.findIndex(({ itemId }) => !getItemById(itemId));

export const paidOn = ({ total, balance = total }: NonLedgerDocRow): number => balanceOrNothing(total - balance);

/** The running conversions by their sources. They run one after the other, because each takes the next free number. */
const underWay = new Map<string, Promise<boolean>>();

/**
 * Stores the new document, which completes or removes its source. Tells the user the outcome, and answers whether it was
 * stored. A second call for the same source joins the first one.
 */
export function convert(conversion: Conversion, answers: Answers = {}): Promise<boolean> {
  const key = `${conversion.source.docKey} ${conversion.source.id}`;
  const running = underWay.get(key);
  if (running) return running;
  const outcome = Promise.all(underWay.values())
    .then(() => convertNow(conversion, answers))
    .finally(() => underWay.delete(key));
  underWay.set(key, outcome);
  return outcome;
}

async function convertNow({ source: chosen, target }: Conversion, answers: Answers): Promise<boolean> {
  // The source may have been edited, converted or deleted while a menu or a question was open.
  const stored = getNonLedgerDocs(chosen.docKey).find(({ id }) => id === chosen.id);
  if (!stored || stored.status === COMPLETED) {
    const body = `${chosen.ref} has been converted, changed or deleted in the meantime. Look at the list again.`;
    notify({ title: 'Nothing was converted', body, intent: 'warning' });
    return false;
  }
  const gone = goneRow(stored);
  if (gone >= 0) {
    const name = (await itemNamesOf(stored))[gone] || `The item in row ${gone + 1}`;
    const body = `${name} has been deleted. Open ${stored.ref}, choose another item or take the row off, then convert it.`;
    notify({ title: 'Nothing was converted', body, intent: 'warning' });
    return false;
  }
  const source = { ...stored, partyId: answers.partyId ?? stored.partyId };
  const ref = await (target === 'proforma'
    ? postNewProformaAction(contentOf(source), { converts: source.__src })
    : postLedgerDoc(source, target, answers));
  if (ref !== undefined)
    notify({ title: `Converted to ${DOC_KINDS[target].txnTitle}`, body: `${source.ref} → ${ref}` });
  return ref !== undefined;
}

/** The date of its source, or today's if that year is closed. */
const dateOf = (date: string): string => (isClosedDay(calendarDay(date)) ? todayStr() : calendarDay(date));

/** The fields that a converted document takes over. */
const contentOf = ({ date, partyId, items, total, subtotal, discount, tax, taxRate, note }: NonLedgerDocRow) => ({
  date: dateOf(date),
  partyId,
  items: items.map((line, i) => ({ ...line, storedLine: i })),
  total,
  subtotal,
  discount,
  tax,
  taxRate,
  note,
});

/** Offers and orders leave open which batch goes out. The invoice says it, as one that is typed does. */
const withLabels = (line: LedgerLine): LedgerLine => ({ ...labelsOf(labelsOfItem(getItemById(line.itemId))), ...line });

async function postLedgerDoc(
  source: NonLedgerDocRow,
  docKey: 'sale-invoices' | 'purchase-bills',
  { bankAccountId }: Answers,
): Promise<string | undefined> {
  const draft: Omit<LedgerDraft, 'ref'> = {
    ...contentOf(source),
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    balance: source.balance ?? source.total,
    paymentMethod: source.paymentMethod ?? 'credit',
    bankAccountId,
    allowNegativeStock: sellsWithoutStock(),
  };
  // Tills take their numbers from the same sequence, so another one may be faster.
  if (docKey === 'sale-invoices')
    return postNewSaleAction({ ...draft, items: draft.items.map(withLabels) }, { converts: source.__src });
  const ref = nextFormattedRef(docKey, SAMPLE_TXNS, 'BILL');
  return (await postLedgerTxnAction({ ...draft, ref }, { converts: source.__src })) ? ref : undefined;
}
