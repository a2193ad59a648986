import {
  isLedgerDoc,
  type LedgerLine,
  type LedgerTxnRow,
  type MovedLine,
  type StoredDoc,
} from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import { parseDmy } from '#shared/rules/dates';
import { packOfItem, type Pack } from '#shared/rules/packs';
import { lastPricedLine } from '#shared/rules/prices';
import { areConverted, unitFactor } from '#shared/rules/units';
import { partyLedger } from './excerpts';
import type { Id } from './lists';
import { UNIT_CONVERSIONS, itemById } from './mirror';
import { applyRoundOff } from './money';

type Item = ItemRow | null | undefined;

/** Whether a conversion links two units, whichever is the bigger. */
export const hasUnitConversion = (a: Id, b: Id): boolean => areConverted(UNIT_CONVERSIONS, a, b);

/** How many of the item's base units one `unitId` makes. */
export const getItemUnitFactor = (item: Item, unitId: Id): number => unitFactor(item, unitId, UNIT_CONVERSIONS);

type Moved = Pick<MovedLine, 'qty' | 'unitId' | 'baseQty'>;

/** The quantity of a line in its item's base unit, in which stock is held. */
export const toBaseQty = (item: Item, { qty, unitId, baseQty }: Moved): number =>
  baseQty ?? qty * getItemUnitFactor(item, unitId);

/** The box or carton that the item is also sold in, if it has one. */
export const getItemPack = (item: Pick<ItemRow, 'packQty' | 'secondaryUnitId' | 'conversionRate'>): Pack | undefined =>
  packOfItem(item);

/** Whether a unit is the box or carton that the item is sold in. */
export const isBoxLikeUnit = (item: Item, unitId: Id): boolean =>
  !!item && !!unitId && unitId === item.secondaryUnitId && getItemPack(item)?.kind === 'second unit';

/** How many times the price of its base unit one `unitId` of the item costs. */
export const getItemUnitPriceFactor = getItemUnitFactor;

/** The price of one `unitId` of the item. */
export const getPriceForUnit = (item: Item, unitId: Id, field: 'salePrice' | 'purchasePrice' = 'salePrice'): number =>
  item ? priceOfUnit(item, unitId, item[field]) : 0;

/** Round-off spares a unit that is smaller than the base unit: a gram at 400 a kg would cost nothing. */
function priceOfUnit(item: ItemRow, unitId: Id, basePrice: number): number {
  const factor = getItemUnitPriceFactor(item, unitId);
  const price = withoutDust(basePrice * factor);
  return factor < 1 ? price : applyRoundOff(price);
}

/**
 * The price that a party last paid for one base unit of an item, when it didn't buy a box. A walk-in customer has no last
 * price. The checkout, which has no history, sees to `ensurePartyLedger` first.
 */
export const getPartyItemLastPrice = (partyId: Id, itemId: Id, before?: StoredDoc): number | undefined =>
  lastPriceOf(partyId, itemId, 'unit', before);

function lastPriceOf(partyId: Id, itemId: Id, packing: 'unit' | 'box', before?: StoredDoc): number | undefined {
  if (!partyId || !itemId) return undefined;
  const item = itemById(itemId);
  const ledger = partyLedger(partyId);
  const known = before ? ledger.filter((txn) => isOlder(txn, before)) : ledger;
  const other = packing === 'box' ? 'units' : 'boxes';
  const line = lastPricedLine(known, itemId, item, (one) => soldAs(item, one) !== other);
  return line && line.price / unitsPaidFor(item, line);
}

/** How many base units the price of a line was for. A unit of which nothing was known then has the size of today. */
function unitsPaidFor(item: Item, { qty, unitId, baseQty }: Moved): number {
  const isKnown = baseQty !== undefined && baseQty !== qty && baseQty * qty > 0;
  return isKnown ? baseQty / qty : getItemUnitPriceFactor(item, unitId);
}

function isOlder({ date, id }: LedgerTxnRow, than: StoredDoc): boolean {
  const [day, other] = [parseDmy(date), parseDmy(than.date)];
  return day < other || (day === other && isLedgerDoc(than) && id < than.id);
}

/**
 * The price of one `unitId` of the item for this party: by its last price, if it has one. `before` asks for the price
 * that the party had when that document was entered.
 */
export function getPartyPriceForUnit(item: Item, unitId: Id, partyId: Id, before?: StoredDoc): number {
  if (!item) return 0;
  return priceOfUnit(item, unitId, getPartyItemLastPrice(partyId, item.id, before) ?? item.salePrice);
}

/** The price of one pack of the item for this party. */
export function getPartyBoxPrice(item: Item, partyId: Id, before?: StoredDoc): number {
  if (!item) return 0;
  const priceBy = (lastPrice: number): number => applyRoundOff(withoutDust(lastPrice * packOf(item)));
  const lastInBox = lastPriceOf(partyId, item.id, 'box', before);
  if (lastInBox !== undefined) return priceBy(lastInBox);
  const usual = getUsualBoxPrice(item, 'salePrice');
  const lastSingle = getPartyItemLastPrice(partyId, item.id, before);
  // Who paid the usual price for single pieces still gets the box for less.
  return lastSingle === undefined ? usual : Math.min(usual, priceBy(lastSingle));
}

/** What one pack of the item costs everybody: what is in it, unless somebody typed a price for the whole. */
export const getUsualBoxPrice = (item: ItemRow, field: 'salePrice' | 'purchasePrice'): number =>
  (field === 'salePrice' ? item.boxPrice : item.packCost) || withoutDust(item[field] * packOf(item));

/** Boxes on a stored line, and the price of one. */
interface BoxesSold {
  qty: number;
  price: number;
  size: number;
}

/**
 * The boxes that a stored line was entered as. It holds them as base units, each at its part of the price: 24 pieces at
 * Rs 45.8333… are a box for Rs 1,100. Nobody types such a price. An even one is a box's if it makes the price of today's.
 */
export function boxesOfLine(item: ItemRow, line: PricedLine, isSale: boolean): BoxesSold | undefined {
  const boxes = wholeBoxesIn(item, line);
  const [single, box] = isSale ? [item.salePrice, item.boxPrice] : [item.purchasePrice, item.packCost];
  if (!boxes || line.price === single) return undefined;
  return boxes.price === box || (!isTypable(line.price) && isTypable(boxes.price)) ? boxes : undefined;
}

type PricedLine = Pick<LedgerLine, 'qty' | 'unitId' | 'price'>;

/** How many boxes the base units of a line fill, if none is left over. */
function wholeBoxesIn(item: ItemRow, { qty, unitId, price }: PricedLine): BoxesSold | undefined {
  const pack = getItemPack(item);
  if (pack?.kind !== 'box' || (unitId && unitId !== item.unitId)) return undefined;
  const boxes = { qty: withoutDust(qty / pack.size), price: withoutDust(price * pack.size), size: pack.size };
  return Number.isInteger(boxes.qty) ? boxes : undefined;
}

const isTypable = (price: number): boolean => Number.isInteger(withoutDust(price * 10_000));

/**
 * What a party pays the price of a line for. Where a box costs as much as its pieces, nobody can tell 24 pieces from a box
 * of 24, and their price is the party's for both. Where it costs less, who paid more than that has bought pieces, and who
 * paid no more a box: a special price for a carton is none for a single piece.
 */
function soldAs(item: Item, line: LedgerLine): 'units' | 'boxes' | 'either' {
  if (!item) return 'units';
  if (isBoxLikeUnit(item, line.unitId) || boxesOfLine(item, line, true)) return 'boxes';
  const boxes = wholeBoxesIn(item, line);
  if (!boxes) return 'units';
  const usual = getUsualBoxPrice(item, 'salePrice');
  if (roundToCents(usual / boxes.size) >= roundToCents(item.salePrice)) return 'either';
  return boxes.price <= usual ? 'boxes' : 'units';
}

/** How many base units the item's pack holds; 1 without a pack. */
export const packOf = (item: ItemRow): number => getItemPack(item)?.size ?? 1;
