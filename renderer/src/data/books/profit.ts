import type { LedgerDocKey, LedgerLine, LedgerTxnRow } from '#shared/records/documents';
import { txnsBetween, type DaySpan } from './days';
import { getItemById } from './items';
import { toBaseQty } from './prices';

/** What the shop has sold, taken back and paid for the goods of both, without tax. */
export interface ProfitTotals {
  sales: number;
  returns: number;
  /** The cost of the goods that were sold and not returned. */
  cogs: number;
}

/** The profit of a span of days, or of all time. */
export function profitTotals(span: DaySpan = {}): ProfitTotals {
  const sold = netAndCost('sale-invoices', span);
  const returned = netAndCost('sale-return', span);
  return { sales: sold.net, returns: returned.net, cogs: sold.cost - returned.cost };
}

/** What a line's goods cost at today's purchase price. A service, or an item that is gone, costs nothing. */
export function lineCost({ itemId, qty, unitId }: Pick<LedgerLine, 'itemId' | 'qty' | 'unitId'>): number {
  const item = getItemById(itemId);
  return !item || item.kind === 'service' ? 0 : toBaseQty(item, unitId, qty) * (item.purchasePrice ?? 0);
}

/**
 * What each line of a sale or return comes to without tax. The document's own discount, charges and round-off are spread
 * over its lines, so that they add up to what it was sold for.
 */
export function lineRevenues({ items, total, tax = 0 }: Pick<LedgerTxnRow, 'items' | 'total' | 'tax'>): number[] {
  const gross = items.map(({ qty, price, discountAmt = 0 }) => qty * price - discountAmt);
  const sum = gross.reduce((all, amount) => all + amount, 0);
  const net = total - tax;
  return sum > 0 && net >= 0 ? gross.map((amount) => (amount * net) / sum) : gross;
}

function netAndCost(kind: LedgerDocKey, span: DaySpan): { net: number; cost: number } {
  let [net, cost] = [0, 0];
  for (const { total, tax, items } of txnsBetween([kind], span)) {
    net += total - (tax ?? 0);
    for (const line of items) cost += lineCost(line);
  }
  return { net, cost };
}
