import {
  isLedgerDoc,
  type LedgerLine,
  type LedgerTxnRow,
  type MovedLine,
  type StoredDoc,
} from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { priceOfOne, priceOfUnit, priceThatMakes, withoutDust } from '#shared/rules/amounts';
import { parseDmy } from '#shared/rules/dates';
import { packOfItem, pricedSize, type Pack } from '#shared/rules/packs';
import { isWholesaleQty, lastPaidLine, lastPricedLine } from '#shared/rules/prices';
import { soldOf } from '#shared/rules/soldLines';
import { areConverted, conversionFactor, unitFactor } from '#shared/rules/units';
import { partyLedger } from './excerpts';
import { getUnitShort } from './items';
import type { Id } from './lists';
import { UNIT_CONVERSIONS, getItemById, txnsByKind } from './mirror';
import { applyRoundOff } from './money';

type Item = ItemRow | null | undefined;

/** Whether a conversion links two units, whichever is the bigger. */
export const hasUnitConversion = (a: Id, b: Id): boolean => areConverted(UNIT_CONVERSIONS, a, b);

/** How many of one unit another makes, if the shop has said so. */
export const getUnitConversion = (from: Id, to: Id): number | undefined => conversionFactor(UNIT_CONVERSIONS, from, to);

/** How many of the item's base units one `unitId` makes. */
export const getItemUnitFactor = (item: Item, unitId: Id): number => unitFactor(item, unitId, UNIT_CONVERSIONS);

type Moved = Pick<MovedLine, 'qty' | 'unitId' | 'baseQty'>;

/** The quantity of a line in its item's base unit, in which stock is held. */
export const toBaseQty = (item: Item, { qty, unitId, baseQty }: Moved): number =>
  baseQty ?? qty * getItemUnitFactor(item, unitId);

/** Whether a stored bill has enough of an item for its wholesale price, in whatever units it was sold. */
export const isSoldWholesale = (item: ItemRow, { items }: { items: readonly MovedLine[] }): boolean =>
  isWholesaleQty(
    item,
    withoutDust(items.reduce((sum, line) => (line.itemId === item.id ? sum + toBaseQty(item, line) : sum), 0)),
  );

/** The box or carton that the item is also sold in, if it has one. */
export const getItemPack = (item: Pick<ItemRow, 'packQty' | 'secondaryUnitId' | 'conversionRate'>): Pack | undefined =>
  packOfItem(item);

/** Whether a unit is the box or carton that the item is sold in. */
export const isBoxLikeUnit = (item: Item, unitId: Id): boolean =>
  !!item && !!unitId && unitId === item.secondaryUnitId && getItemPack(item)?.kind === 'second unit';

/** What a unit that holds `size` base units costs everybody: its part of them, unless somebody typed a price for it. */
export function getUsualPrice(item: ItemRow, size: number, field: 'salePrice' | 'purchasePrice' = 'salePrice'): number {
  const isPriced = size !== 1 && withoutDust(size) === withoutDust(pricedSize(item));
  const typed = isPriced && (field === 'salePrice' ? item.boxPrice : item.packCost);
  return charged(typed || item[field] * size, size);
}

/** What a unit is bought for, before any discount: as typed for the item, or else as the latest bill names it. */
export function getSupplierPrice(item: ItemRow, size: number): number {
  const bills = txnsByKind('purchase-bills');
  const line = item.isPriceOfBill ? lastPaidLine(bills, item.id, 'purchase-bills', () => true)?.line : undefined;
  const purchasePrice = line ? (line.qty * line.price) / toBaseQty(item, line) : item.purchasePrice;
  return getUsualPrice({ ...item, purchasePrice }, size, 'purchasePrice');
}

/** The price of a unit as it is charged. Round-off spares a part of the base unit. */
function charged(price: number, size: number): number {
  const exact = size === 1 ? priceOfOne(price) : priceOfUnit(price / size, size);
  return size < 1 ? exact : applyRoundOff(exact);
}

/**
 * The price that a party last paid for one base unit of an item. A walk-in customer has no last price. The checkout, which
 * has no history, sees to `ensurePartyLedger` first.
 */
export const getPartyItemLastPrice = (partyId: Id, itemId: Id, before?: StoredDoc): number | undefined =>
  lastPriceOf(getItemById(itemId), 1, partyId, before);

/**
 * What a party last paid for an item, for a unit that holds `size` base units. It holds in any unit, but a part sets no
 * price for whole ones, a pack with a price of its own none for others, and a wholesale bill none at all.
 */
function lastPriceOf(item: Item, size: number, partyId: Id, before?: StoredDoc): number | undefined {
  if (!partyId || !item) return undefined;
  const pricedPack = item.boxPrice ? pricedSize(item) : undefined;
  const sets = (line: MovedLine): boolean => {
    const sold = sizeSold(item, line);
    return sold === withoutDust(size) || (sold >= 1 && sold !== pricedPack && size !== pricedPack);
  };
  const bills = ledgerBefore(partyId, before).filter((bill) => !isSoldWholesale(item, bill));
  const line = lastPricedLine(bills, item.id, sets);
  return line && (soldOf(line).price * size) / sizeSold(item, line);
}

/**
 * What was last paid for a unit that holds `size` base units, less its discounts, and the rate of the tax on that: by this
 * customer, or to this supplier. So much it is worth when it goes back. A piece with a serial number is worth what was paid
 * for that one, whoever brings it.
 */
export function getPaid(
  item: ItemRow,
  size: number,
  { partyId, isSale, before, serial }: { partyId: Id; isSale: boolean; before?: StoredDoc; serial?: string },
): { price: number; taxRate: number } | undefined {
  const isInUnit = (line: MovedLine): boolean => sizeSold(item, line) === withoutDust(size);
  const isPiece = ({ itemId, serialNo }: MovedLine): boolean => itemId === item.id && serialNo === serial;
  const docKey = isSale ? 'sale-invoices' : 'purchase-bills';
  const withPiece = serial ? txnsByKind(docKey).filter(({ items }) => items.some(isPiece)) : [];
  const last =
    lastPaidLine(withPiece, item.id, docKey, isPiece) ??
    (partyId ? lastPaidLine(ledgerBefore(partyId, before), item.id, docKey, isInUnit) : undefined);
  if (!last) return undefined;
  const { line, paid, taxRate } = last;
  return { price: priceThatMakes(paid, (soldOf(line).qty * sizeSold(item, line)) / size), taxRate };
}

/** The documents of a party, or those that are older than one of them. */
function ledgerBefore(partyId: number, before?: StoredDoc): readonly LedgerTxnRow[] {
  const ledger = partyLedger(partyId);
  return before ? ledger.filter((txn) => isOlder(txn, before)) : ledger;
}

/** How many base units the unit of a line held. One of which nothing was known then has the size of today. */
function sizeSold(item: Item, line: MovedLine): number {
  const size = withoutDust(toBaseQty(item, line) / soldOf(line).qty);
  return size === 1 && !line.soldQty ? withoutDust(getItemUnitFactor(item, line.unitId)) : size;
}

function isOlder({ date, id }: LedgerTxnRow, than: StoredDoc): boolean {
  const [day, other] = [parseDmy(date), parseDmy(than.date)];
  return day < other || (day === other && isLedgerDoc(than) && id < than.id);
}

/**
 * The price of a unit that holds `size` base units for this party: by its last price, if it has one. `before` asks for the
 * price that the party had when that document was entered.
 */
export function getPartyPrice(item: ItemRow, size: number, partyId: Id, before?: StoredDoc): number {
  const paid = lastPriceOf(item, size, partyId, before);
  if (paid !== undefined) return charged(paid, size);
  const usual = getUsualPrice(item, size);
  const single = getPartyItemLastPrice(partyId, item.id, before);
  // Who paid the usual price for whole ones still gets the box for less, and pays what a loose piece costs.
  const isSpecial = single !== undefined && single < getUsualPrice(item, 1);
  return isSpecial ? Math.min(usual, charged(single * size, size)) : usual;
}

/** A stored line as it was entered: its quantity, the price of one, and its unit as papers name it. */
export function lineAsSold(line: LedgerLine): { qty: number; price: number; unit: string } {
  const { qty, price, unit } = soldOf(line);
  return { qty, price, unit: unit ?? getUnitShort(line.unitId || getItemById(line.itemId)?.unitId) };
}

/** How many base units the item's pack holds; 1 without a pack. */
export const packOf = (item: ItemRow): number => getItemPack(item)?.size ?? 1;
