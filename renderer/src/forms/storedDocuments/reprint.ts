import { getItemById, getPartyById, getUnitShort, itemNamesOf } from '#data/books';
import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import type { GenericDoc, GenericDocItem } from '#shared/printing/toPrintDoc';
import { isLedgerDoc, type StoredDoc } from '#shared/records/documents';
import { openBalance } from '#shared/rules/balances';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { paymentLabel } from '#shared/rules/paymentMethods';
import { partyNameOf } from './storedDocument';

/**
 * A stored document to print again, under its own number and date and with the total that was stored. Items that were
 * deleted since print under the names that they were sold by.
 */
export async function reprintOf(doc: StoredDoc): Promise<GenericDoc> {
  const isAnyGone = doc.items.some(({ itemId }) => !getItemById(itemId));
  const names = isAnyGone ? await itemNamesOf(doc) : [];
  const party = getPartyById(doc.partyId);
  return {
    docLabel: DOC_KINDS[doc.docKey].txnTitle,
    party: partyNameOf(doc),
    phone: normalizeLocalPhoneForOutput(party?.phone),
    partyGstin: party?.gstin,
    number: doc.ref,
    date: doc.date,
    items: printItemsForRecord(doc, names),
    total: doc.total,
    balance: unpaidOf(doc),
    currentBal: party?.balance,
    payMode: payModeOf(doc),
    notes: doc.note,
    taxAuthorityInvoiceNo: isLedgerDoc(doc) ? doc.taxAuthorityInvoiceNo : undefined,
  };
}

/** A line without its own discount or tax prints that of the document. */
function printItemsForRecord(
  { items, discount = 0, taxRate = 0 }: StoredDoc,
  names: readonly string[],
): GenericDocItem[] {
  const subtotal = items.reduce((sum, { qty, price }) => sum + qty * price, 0);
  const discountPct = subtotal > 0 ? (discount * 100) / subtotal : 0;
  return items.map((line, i) => {
    const item = getItemById(line.itemId);
    return {
      name: item?.name ?? names[i] ?? '',
      qty: line.qty,
      unit: getUnitShort(line.unitId || item?.unitId),
      price: line.price,
      amount: line.qty * line.price,
      discP: line.discountPct ?? discountPct,
      taxP: line.taxRate ?? taxRate,
      batch: line.batchNo,
      serial: line.serialNo,
      exp: line.expDate,
      mfg: line.mfgDate,
      model: item?.modelNumber,
      size: item?.size,
    };
  });
}

/** Estimates and orders have no payment method. They print as on credit, since the print would otherwise say cash. */
function payModeOf(doc: StoredDoc): string | undefined {
  const paidBy = isLedgerDoc(doc) ? doc.paidBy : undefined;
  return paymentLabel(paidBy ?? doc.paymentMethod ?? 'credit');
}

/** A return is stored without a balance. What wasn't paid back is its total less the refund. */
function unpaidOf(doc: StoredDoc): number | undefined {
  const isReturn = doc.docKey === 'sale-return' || doc.docKey === 'purchase-return';
  return isReturn ? openBalance(doc.total, doc.refunded ?? 0) : doc.balance;
}
