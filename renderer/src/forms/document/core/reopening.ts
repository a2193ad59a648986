import {
  type DocListRecord,
  getItemById,
  getPartyById,
  getUnitShort,
  isAutoRoundOffOn,
  lineAsSold,
  storedNow,
  toBaseQty,
} from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { BOX_UNIT_ID, TAX_AS_PAID, draftNumber, getItemUnits, itemWiseSwitches, listPriceOf, newRow } from '../../bill';
import type { BillKind, CartRow, ItemWise, RowTerms } from '../../bill';
import { isLedgerDoc, type MovedLine, type StoredDoc } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { chargedPercent, roundToCents, shownPercent, withoutDust } from '#shared/rules/amounts';
import { balanceOrNothing, openBalance } from '#shared/rules/balances';
import { piecesOn } from '#shared/rules/billRows';
import { calendarDay } from '#shared/rules/dates';
import { goesThroughBank, isOnCredit } from '#shared/rules/paymentMethods';
import { billTaxRate } from '#shared/rules/prices';
import { termsOf } from './changes';
import { newDraft, type DocumentDraft } from './draft';
import { workedOut } from './figures';

/** A stored document, as any screen holds it. */
export type DocRecord = DocListRecord | StoredDoc;

/** The draft of a stored document. If nothing is changed, it saves the same figures, whatever the settings are now. */
export function draftFromRecord(record: DocRecord, kind: BillKind): DocumentDraft {
  const given = 'txn' in record ? record.txn : record;
  const doc = storedNow(given) ?? given;
  const fresh = newDraft(kind);
  const party = getPartyById(doc.partyId);
  const itemWise = itemWiseOf(doc, kind);
  const paymentMethod = doc.paymentMethod ?? fresh.paymentMethod;
  // The books answer a document in cash with the cash account, which can't be chosen here.
  const bankAccountId = goesThroughBank(paymentMethod) && isLedgerDoc(doc) ? (doc.bankAccountId ?? null) : null;
  const [digits] = /\d+/.exec(doc.ref) ?? [];
  const terms = termsOf({ ...fresh, partyId: doc.partyId }, kind);
  const received = receivedWith(doc);
  const rows = rowsOf(doc, terms);
  const draft: DocumentDraft = {
    ...fresh,
    number: digits ? Number(digits) : draftNumber(),
    ref: doc.ref,
    date: calendarDay(doc.date),
    paymentMethod,
    bankAccountId,
    party: party?.name ?? doc.partyName ?? '',
    partyId: doc.partyId,
    phone: party?.phone ?? doc.partyPhone ?? '',
    rows: [...rows, newRow()],
    ...(kind.isInvoice && { soldRows: rows }),
    ...(!itemWise.itemWiseDiscount && billDiscountOf(doc)),
    ...billTaxOf(doc, itemWise, kind),
    received: String(roundToCents(received) || ''),
    ...(kind.kind === 'doc' && isLedgerDoc(doc) && { paidBefore: { amount: received, paymentMethod, bankAccountId } }),
    // What was paid in full follows a corrected total only where nobody is named who could owe the rest. What was on credit
    // is paid in full, as a new bill is, once another way to pay is chosen.
    receivedTouched: !isOnCredit(paymentMethod) && (doc.partyId !== 0 || openBalance(doc.total, received) > 0),
    isRestOwed: openBalance(doc.total, received) > 0,
    roundOff: wasRoundedOff(doc),
    description: doc.note ?? '',
  };
  const opened = { doc, itemWise, switches: itemWiseSwitches(), sums: NO_SUMS };
  return { ...draft, opened: { ...opened, sums: workedOut({ ...draft, opened }, kind) } };
}

const NO_SUMS = { subtotal: 0, discountRs: 0, taxRs: 0, grandTotal: 0 };

/** The money that was paid with a document: none with an offer or an order, which has no balance. */
export const receivedWith = (doc: StoredDoc): number =>
  balanceOrNothing(isLedgerDoc(doc) ? doc.paid : doc.total - (doc.balance ?? doc.total));

function rowsOf(doc: StoredDoc, terms: RowTerms): CartRow[] {
  const rows = doc.items.map((line, i) => ({ ...rowOf(line), storedLine: i }));
  const pieces = piecesOn(rows);
  return rows.map((row) => {
    const item = getItemById(row.itemId);
    return item ? { ...row, listPrice: listPriceOf(row, item, terms, { doc, pieces }) } : row;
  });
}

function rowOf(line: MovedLine): CartRow {
  const item = getItemById(line.itemId);
  const { qty, price } = lineAsSold(line);
  return {
    ...newRow(),
    itemId: line.itemId,
    item: item?.name ?? '',
    qty: String(qty),
    price: String(price),
    ...unitOf(line, item),
    priceHeld: true,
    batch: line.batchNo ?? '',
    serial: line.serialNo ?? '',
    exp: line.expDate ?? '',
    mfg: line.mfgDate ?? '',
    mrp: line.mrp,
    taxId: line.taxId ?? 'none',
    taxRate: line.taxRate,
    discountPct: String(line.discountPct || ''),
  };
}

/** The unit that a stored row was sold in, with the size that it had. One that the item has no more counts as a box. */
function unitOf(line: MovedLine, item: ItemRow | undefined) {
  const { qty, unit } = lineAsSold(line);
  const size = qty > 0 ? toBaseQty(item, line) / qty : 1;
  const countedIn = line.unitId || (item?.unitId ?? null);
  if (line.soldQty === undefined) return { unit, unitId: countedIn, conversionFactor: size };
  const units = getItemUnits(line.itemId);
  // A unit that was renamed since still holds as much, and another one may have its name now.
  const holding = units.filter(({ factor }) => withoutDust(factor / size) === 1);
  const hasName = ({ short }: { short: string }): boolean => short === unit;
  const sold = holding.find(hasName) ?? holding[0] ?? units.find(hasName);
  return sold && sold.id !== BOX_UNIT_ID
    ? { unit, unitId: sold.id, conversionFactor: size }
    : { unit, unitId: null, boxPack: size, baseUnit: getUnitShort(countedIn) };
}

/** Names the rows whose item was deleted since, as it was called when the document was stored. */
export const withItemNames = (draft: DocumentDraft, names: readonly string[]): DocumentDraft => ({
  ...draft,
  rows: draft.rows.map((row) =>
    row.item === '' && row.storedLine !== undefined ? { ...row, item: names[row.storedLine] ?? '' } : row,
  ),
});

/**
 * Whether the lines have their own tax and discount. If the whole bill was charged, lines with 0 percent don't count as such;
 * otherwise they do. An invoice that was charged nothing yet, as one that was an order, has both where the shop has them now.
 */
function itemWiseOf({ items, tax, discount }: StoredDoc, { isInvoice }: BillKind): ItemWise {
  const shops = itemWiseSwitches();
  const isOnLines = (percent: 'taxRate' | 'discountPct', onBill: number | undefined, isShops: boolean): boolean =>
    items.some((line) => (onBill ? !!line[percent] : (isInvoice && isShops) || line[percent] !== undefined));
  return {
    itemWiseTax: isOnLines('taxRate', tax, shops.itemWiseTax),
    itemWiseDiscount: isOnLines('discountPct', discount, shops.itemWiseDiscount),
  };
}

function billDiscountOf({ subtotal = 0, discount = 0 }: StoredDoc): Partial<DocumentDraft> {
  if (subtotal <= 0 || discount <= 0) return {};
  const exactDiscountPct = chargedPercent(discount, subtotal);
  return { exactDiscountPct, discountPct: String(shownPercent(exactDiscountPct)) };
}

function billTaxOf(doc: StoredDoc, { itemWiseTax }: ItemWise, { isReturn }: BillKind): Partial<DocumentDraft> {
  if (isReturn && itemWiseTax) return { taxId: TAX_AS_PAID };
  const taxRate = itemWiseTax ? (doc.taxRate ?? 0) : billTaxRate(doc);
  const known = taxRate > 0 ? getSettings().taxRates.find(({ rate }) => rate === taxRate) : undefined;
  return { taxRate, taxId: known?.id ?? 'none' };
}

/** If the total was a whole number before rounding, it can't tell, and the shop's setting decides. */
function wasRoundedOff({ total, subtotal = total, discount = 0, tax = 0 }: StoredDoc): boolean {
  if (!Number.isInteger(total)) return false;
  const off = Math.abs(balanceOrNothing(subtotal - discount + tax - total));
  return off === 0 ? isAutoRoundOffOn() : withoutDust(off) <= 0.5;
}
