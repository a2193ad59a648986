import { sum } from '#basics/sum';
import type { LedgerDocKey, LedgerTxnRow, MovedLine } from '#shared/records/documents';
import { costOf } from '#shared/rules/amounts';
import { ExactSum } from '#shared/rules/exactSum';
import { txnsBetween, type DaySpan } from './days';
import type { Follower } from './lists';
import { followLedger, getItemById, purchasePriceOf } from './mirror';
import { toBaseQty } from './prices';

/** The value of the goods sold and taken back, and the cost of both, without tax. */
export interface ProfitTotals {
  sales: number;
  returns: number;
  /** The cost of the goods that were sold and not returned. */
  cogs: number;
}

/** The profit of a span of days, or of all time, which is followed and so costs the items and not the sales. */
export function profitTotals({ from, to }: DaySpan = {}): ProfitTotals {
  if (from === undefined && to === undefined) return ofAllTime().totals();
  const trade = tradeOf();
  for (const txn of txnsBetween(['sale-invoices', 'sale-return'], { from, to })) trade.add(txn);
  return trade.totals();
}

/** The cost of a line's goods at today's purchase price, or at the last one of an item that is gone. A service costs nothing. */
export function lineCost(line: Pick<MovedLine, 'itemId' | 'qty' | 'unitId' | 'baseQty'>): number {
  const item = getItemById(line.itemId);
  return item?.kind === 'service' ? 0 : toBaseQty(item, line) * purchasePriceOf(line.itemId);
}

/**
 * The amount of each line of a sale or return, without tax. The document's own discount, charges and round-off are
 * spread over its lines, so that they add up to what it was sold for.
 */
export function lineRevenues({ items, total, tax = 0 }: Pick<LedgerTxnRow, 'items' | 'total' | 'tax'>): number[] {
  const gross = items.map(({ qty, price, discountAmt = 0 }) => costOf(qty, price) - discountAmt);
  const worth = sum(gross);
  const net = total - tax;
  return worth >= 0.005 ? gross.map((amount) => (amount * net) / worth) : gross;
}

/**
 * Adds up sales and returns. Prices change, so it keeps what was sold as quantities: in the item's base unit, or by unit
 * where a line doesn't say what it moved.
 */
function tradeOf(): Follower<LedgerTxnRow> & { totals(): ProfitTotals } {
  const net = { 'sale-invoices': new ExactSum(), 'sale-return': new ExactSum() };
  const sold = new Map<number, Map<number, ExactSum>>();

  const soldIn = (itemId: number, unitId: number): ExactSum => {
    let byUnit = sold.get(itemId);
    if (!byUnit) sold.set(itemId, (byUnit = new Map()));
    let qty = byUnit.get(unitId);
    if (!qty) byUnit.set(unitId, (qty = new ExactSum(PARTS_OF_A_UNIT)));
    return qty;
  };
  const count = ({ docKey, total, tax = 0, items }: LedgerTxnRow, times: 1 | -1): void => {
    if (!isTrade(docKey)) return;
    net[docKey].add(total - tax, times);
    const leaves = docKey === 'sale-invoices' ? times : times === 1 ? -1 : 1;
    for (const { itemId, unitId, qty, baseQty } of items)
      soldIn(itemId, baseQty === undefined ? unitId : BASE_UNIT).add(baseQty ?? qty, leaves);
  };
  const cost = (): number => {
    const sum = new ExactSum();
    for (const [itemId, byUnit] of sold)
      for (const [unitId, { value }] of byUnit) sum.add(lineCost({ itemId, unitId, qty: value }));
    return sum.value;
  };
  return {
    add: (txn) => count(txn, 1),
    remove: (txn) => count(txn, -1),
    totals: () => ({ sales: net['sale-invoices'].value, returns: net['sale-return'].value, cogs: cost() }),
  };
}

/** A metre is a 27th of a roll, and with a dear roll a millionth of it would show in the cost. */
const PARTS_OF_A_UNIT = 1e12;

/** Stands for the base unit of any item. */
const BASE_UNIT = 0;

const isTrade = (docKey: LedgerDocKey) => docKey === 'sale-invoices' || docKey === 'sale-return';

const ofAllTime = followLedger(tradeOf);
