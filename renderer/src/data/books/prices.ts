import type { ItemRow } from '#shared/records/items';
import { withoutDust } from '#shared/rules/amounts';
import { packOfItem, type Pack } from '#shared/rules/packs';
import { lastPricedLine } from '#shared/rules/prices';
import { areConverted, unitFactor, type Units } from '#shared/rules/units';
import { partyLedger } from './excerpts';
import { getUnitShort } from './items';
import type { Id } from './lists';
import { UNIT_CONVERSIONS, itemById } from './mirror';
import { applyRoundOff } from './money';

type Item = ItemRow | null | undefined;

/** Whether a conversion links two units, whichever is the bigger. */
export const hasUnitConversion = (a: Id, b: Id): boolean => areConverted(UNIT_CONVERSIONS, a, b);

/** How many of the item's base units one `unitId` makes. */
export const getItemUnitFactor = (item: Item, unitId: Id): number => unitFactor(item, unitId, UNITS_OF_SHOP);
const UNITS_OF_SHOP: Units = { conversions: UNIT_CONVERSIONS, shortNameOf: getUnitShort };

/** A quantity in the item's base unit, in which stock is held. */
export const toBaseQty = (item: Item, unitId: Id, qty: number): number => qty * getItemUnitFactor(item, unitId);

/** The pack that the item is also sold in, if it has one. */
export const getItemPack = (item: ItemRow): Pack | undefined =>
  packOfItem(item, { base: getUnitShort(item.unitId), second: getUnitShort(item.secondaryUnitId) });

/** Whether a unit is the pack that the item is sold in, of which the pack's own size says what it holds. */
export function isBoxLikeUnit(item: Item, unitId: Id): boolean {
  const pack = item && getItemPack(item);
  if (!pack || pack.kind === 'base unit') return false;
  const isSecondUnit = pack.kind === 'box' && pack.isSecondUnit && unitId === item.secondaryUnitId;
  return isSecondUnit || getUnitShort(unitId).toLowerCase() === 'box';
}

/** How many times the price of its base unit one `unitId` of the item costs. */
export function getItemUnitPriceFactor(item: Item, unitId: Id): number {
  if (!item || !unitId || unitId === item.unitId) return 1;
  return isBoxLikeUnit(item, unitId) ? packOf(item) : getItemUnitFactor(item, unitId);
}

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
 * The price that a party last paid for one base unit of an item. A walk-in customer has no last price. The checkout,
 * which has no history, sees to `ensurePartyLedger` first.
 */
export function getPartyItemLastPrice(partyId: Id, itemId: Id): number | undefined {
  if (!partyId || !itemId) return undefined;
  const item = itemById(itemId);
  const line = lastPricedLine(partyLedger(partyId), itemId, item);
  return line && line.price / getItemUnitPriceFactor(item, line.unitId);
}

/** The price of one `unitId` of the item for this party: by its last price, if it has one. */
export function getPartyPriceForUnit(item: Item, unitId: Id, partyId: Id): number {
  if (!item) return 0;
  return priceOfUnit(item, unitId, getPartyItemLastPrice(partyId, item.id) ?? item.salePrice);
}

/** The price of one pack of the item for this party. */
export function getPartyBoxPrice(item: Item, partyId: Id): number {
  if (!item) return 0;
  const lastPrice = getPartyItemLastPrice(partyId, item.id);
  if (lastPrice !== undefined) return applyRoundOff(withoutDust(lastPrice * packOf(item)));
  return item.boxPrice && item.boxPrice > 0 ? item.boxPrice : item.salePrice * packOf(item);
}

/** How many base units the item's pack holds; 1 without a pack. */
export const packOf = (item: ItemRow): number => getItemPack(item)?.size ?? 1;
