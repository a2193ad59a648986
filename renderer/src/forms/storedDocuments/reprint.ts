import {
  getItemById,
  getPartyById,
  getUsualPrice,
  isSoldWholesale,
  itemNamesOf,
  lineAsSold,
  partyNameOf,
  toBaseQty,
} from '#data/books';
import { printedBalanceOf, printedOpenOf } from '#services/printing/printedBalance';
import { fiscalNumberOf } from '#services/tax/storedSales';
import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import type { DueReceipt } from '#shared/printing/dueReceipts';
import type { GenericDoc, GenericDocItem } from '#shared/printing/toPrintDoc';
import { isLedgerDoc, type MovedLine, type StoredDoc } from '#shared/records/documents';
import { openBalance } from '#shared/rules/balances';
import { chargedPercent, costOf, withoutDust } from '#shared/rules/amounts';
import { todayStr } from '#shared/rules/dates';
import { isPayment, isReturn } from '#shared/rules/documentKinds';
import { paymentLabel } from '#shared/rules/paymentMethods';
import { billTaxRate, wholesalePriceFor } from '#shared/rules/prices';
import { billKindOf, printedOfItem } from '../bill';

/**
 * A stored document to print again, under its own number and date and with the total that was stored. Items that were
 * deleted since print under the names that they were sold by.
 */
export async function reprintOf(doc: StoredDoc): Promise<GenericDoc> {
  const isAnyGone = doc.items.some(({ itemId }) => !getItemById(itemId));
  const names = isAnyGone ? await itemNamesOf(doc) : [];
  const party = getPartyById(doc.partyId);
  const kind = billKindOf(doc.docKey);
  return {
    docLabel: kind.txnTitle,
    party: partyNameOf(doc),
    phone: normalizeLocalPhoneForOutput(party?.phone ?? doc.partyPhone),
    partyGstin: party?.gstin,
    number: doc.ref,
    date: doc.date,
    items: printItemsForRecord(doc, names),
    total: doc.total,
    balance: await unpaidOf(doc),
    paidLabel: kind.paidLabel,
    isPayment: kind.kind === 'payment',
    isReturn: kind.isReturn,
    isPurchase: !kind.isSale,
    currentBal: party && (await printedBalanceOf(party.id, kind)),
    payMode: payModeOf(doc),
    notes: doc.note,
    taxAuthorityInvoiceNo: fiscalNumberOf(doc),
  };
}

/**
 * A receipt that didn't print when its document was saved. It shows the money that was handed over, the time of day and
 * what the wholesale prices saved, as it would have then.
 */
export async function missingReceiptOf({ savedAt, received = 0 }: DueReceipt, doc: StoredDoc): Promise<GenericDoc> {
  const again = await reprintOf(doc);
  const saved = savedAt === undefined ? undefined : new Date(savedAt);
  return {
    ...again,
    items: again.items?.map((line, i) => ({ ...line, normalPrice: priceBeforeWholesale(doc, doc.items[i]) })),
    // A document of another day has no time.
    ...(saved && todayStr(saved) === doc.date && { date: undefined, savedAt: saved }),
    ...(received > doc.total && { balance: doc.total - received }),
  };
}

/** What one of the line's unit costs who buys fewer. */
function priceBeforeWholesale(doc: StoredDoc, line: MovedLine | undefined): number | undefined {
  const item = line && getItemById(line.itemId);
  if (doc.docKey !== 'sale-invoices' || !item || !isSoldWholesale(item, doc)) return undefined;
  const { qty, price } = lineAsSold(line);
  const size = withoutDust(toBaseQty(item, line) / qty);
  return price === wholesalePriceFor(item, size) ? getUsualPrice(item, size) : undefined;
}

/** A line without its own discount or tax prints that of the document. */
function printItemsForRecord(doc: StoredDoc, names: readonly string[]): GenericDocItem[] {
  const { items, discount = 0 } = doc;
  const taxRate = billTaxRate(doc);
  const subtotal = items.reduce((sum, { qty, price }) => sum + costOf(qty, price), 0);
  const discountPct = subtotal > 0 ? chargedPercent(discount, subtotal) : 0;
  return items.map((line, i) => {
    const item = getItemById(line.itemId);
    const { qty, unit, price } = lineAsSold(line);
    return {
      name: item?.name ?? names[i] ?? '',
      qty,
      unit,
      price,
      amount: costOf(qty, price),
      mrp: line.mrp && withoutDust((line.mrp * toBaseQty(item, line)) / qty),
      discP: line.discountPct ?? discountPct,
      taxP: line.taxRate ?? taxRate,
      batch: line.batchNo,
      serial: line.serialNo,
      exp: line.expDate,
      mfg: line.mfgDate,
      ...printedOfItem(item),
    };
  });
}

/** Estimates and orders have no payment method. They print as on credit, since the print would otherwise say cash. */
const payModeOf = ({ paymentMethod = 'credit' }: StoredDoc): string | undefined => paymentLabel(paymentMethod);

/** A return says what was paid back. The rest of it went to the party's account. */
async function unpaidOf(doc: StoredDoc): Promise<number | undefined> {
  if (!isLedgerDoc(doc)) return doc.balance;
  return isReturn(doc.docKey) || isPayment(doc.docKey) ? openBalance(doc.total, doc.paid) : printedOpenOf(doc);
}
