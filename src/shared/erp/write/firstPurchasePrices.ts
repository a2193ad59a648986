import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerDraft, LedgerSource } from '../../records/documents';
import { isSamePrice, withoutDust } from '../../rules/amounts';
import type { ItemPrices } from '../../rules/itemEdits';
import { costsWhatIsInIt, packOfItem } from '../../rules/packs';
import { PURCHASE_STATUS } from '../codes';
import { readPrices } from '../read/items';
import { ITEM_COLUMNS } from './itemColumns';
import { changedColumns, updateRow } from './rowStatements';

/**
 * Gives products without a purchase price what was paid for one on this bill, free goods and discounts counted in: 10
 * at 120 and 2 at 0 cost 100 apiece. If `edited` is the stored form of the bill, the prices that came from it are
 * corrected, too. `baseQtys` are the lines' quantities in base units.
 */
export async function pricesFromBill(
  exec: ErpExecutor,
  { items, total, subtotal = total, discount = 0 }: LedgerDraft,
  baseQtys: readonly number[],
  edited?: LedgerSource,
): Promise<SqlStatement[]> {
  const costs = new Map<number, number>();
  const counts = new Map<number, number>();
  items.forEach(({ itemId, qty, price }, i) => {
    costs.set(itemId, (costs.get(itemId) ?? 0) + qty * price * (1 - discount / (subtotal || Infinity)));
    counts.set(itemId, (counts.get(itemId) ?? 0) + (baseQtys[i] ?? 0));
  });
  const ofOne = [...costs].map(([id, cost]) => [id, withoutDust(cost / (counts.get(id) || Infinity))] as const);
  const paid = new Map(ofOne.filter(([, price]) => price > 0));
  const unpriced = await exec.query<{ id: number }>(
    `SELECT id FROM products WHERE id IN (SELECT value FROM json_each(?))
      AND coalesce(cost, 0) = 0 AND lower(coalesce(type, '')) <> 'service'`,
    [JSON.stringify([...paid.keys()])],
  );
  const given = edited ? await pricesGivenBy(exec, edited) : [];
  const prices = new Map(unpriced.map(({ id }) => [id, paid.get(id) ?? 0]));
  for (const { id, cost, elsewhere } of given)
    if (!isSamePrice(paid.get(id) ?? 0, cost)) prices.set(id, paid.get(id) ?? elsewhere);
  return setPrices(exec, prices);
}

/** Takes back the purchase prices that came from a bill which is deleted. Another bill's price takes their place. */
export async function takeBackPrices(exec: ErpExecutor, bill: LedgerSource): Promise<SqlStatement[]> {
  const given = await pricesGivenBy(exec, bill);
  return setPrices(exec, new Map(given.map(({ id, elsewhere }) => [id, elsewhere])));
}

/** A price that was typed since, or that another bill paid as well, stands without this bill. */
async function pricesGivenBy(exec: ErpExecutor, { table, pk }: LedgerSource) {
  if (table !== 'purchases') return [];
  const given = await exec.query<{ id: number; cost: number; elsewhere: number | null }>(
    `SELECT DISTINCT products.id, cost, (
        SELECT ${paidForOne('other')} FROM purchase_items AS other
        WHERE other.product_id = products.id AND other.purchase_id <> line.purchase_id
          AND ${paidForOne('other')} > 0 AND ${isOfBill('other')}
        ORDER BY ${isCost('other')} DESC, other.purchase_id, other.id LIMIT 1
      ) AS elsewhere
      FROM purchase_items AS line CROSS JOIN products ON products.id = line.product_id
      WHERE line.purchase_id = ? AND cost > 0 AND cost = billed_cost AND ${isCost('line')} AND ${isOfBill('line')}`,
    [pk],
  );
  return given
    .map(({ id, cost, elsewhere }) => ({ id, cost, elsewhere: withoutDust(elsewhere ?? 0) }))
    .filter(({ cost, elsewhere }) => !isSamePrice(elsewhere, cost));
}

/** What one of a line's item cost in all of its bill. */
export const paidForOne = (
  line: string,
): string => `((SELECT sum(unit_cost * quantity) / sum(base_quantity) FROM purchase_items
    WHERE purchase_id = ${line}.purchase_id AND product_id = ${line}.product_id)
  * (SELECT 1 - coalesce(total_discount / nullif(total, 0), 0) FROM purchases WHERE id = ${line}.purchase_id))`;
/** Older costs are stored in whole paisas. */
export const isCost = (line: string): string => `abs(${paidForOne(line)} - products.cost) < 0.0051`;
export const isOfBill = (line: string): string =>
  `(SELECT lower(status) FROM purchases WHERE id = ${line}.purchase_id) IS NOT '${PURCHASE_STATUS.return}'`;

/** Gives items the purchase prices that were `paid` for one, or none. */
export async function setPrices(exec: ErpExecutor, prices: ReadonlyMap<number, number>): Promise<SqlStatement[]> {
  if (prices.size === 0) return [];
  const stored = await readPrices(exec, [...prices.keys()]);
  const updated_at = new Date().toISOString();
  return [...stored].map(([id, before]) => {
    const cost = prices.get(id) ?? 0;
    const changes = { purchasePrice: cost, ...(!hasOwnBoxCost(before) && { packCost: null }) };
    return updateRow('products', id, { ...changedColumns(ITEM_COLUMNS, changes), billed_cost: cost, updated_at });
  });
}

/** A carton with a cost of its own keeps it, as long as its pieces have one. */
const hasOwnBoxCost = (item: ItemPrices): boolean =>
  !!item.packCost &&
  !!item.purchasePrice &&
  !costsWhatIsInIt(item.packCost, item.purchasePrice, packOfItem(item)?.size ?? 1);
