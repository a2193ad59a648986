/*
 * Defines the reports about items: stock on hand, low stock, profit by item and the history of
 * stock adjustments. The two stock reports share their columns and their choice of items and cover
 * all time, while the other two follow the chosen span. Each report computes its rows first, and
 * its tiles sum those same rows, so the totals match the table.
 */
import { comparable } from '#basics/comparable';
import { finderFor } from '#basics/textSearch';
import {
  ADJUSTMENTS,
  ITEMS,
  lineCost,
  lineRevenues,
  listedName,
  listedNameOf,
  parseDmy,
  stockValueOf,
  txnsBetween,
  type AdjustmentRow,
  type DaySpan,
  type ItemRow,
  type LedgerDocKey,
} from '#data/books';
import { countColumn, moneyColumn, textColumn } from '#forms/lists/columns';
import { TONES } from '#kit';
import { balanceOrNothing } from '#shared/rules/balances';
import { sumBy } from '#shared/rules/exactSum';
import { countSum, countTile, dayColumn, moneySum, report, wideColumn } from './reportDef';

/** Stock at or below this is low, whatever the item. */
const REORDER_LEVEL = 10;

/** The items that are counted. Services are not. */
const stockedProducts = (): ItemRow[] => ITEMS.filter(({ kind, stock }) => kind === 'product' && stock !== null);

/**
 * The stock reports have already dropped the items without a stock, so the zero only serves the
 * type.
 */
const stockOf = ({ stock }: ItemRow): number => stock ?? 0;

const ITEM = wideColumn('item', 'Item', listedName);
const STOCK = countColumn('qty', 'Stock Qty', 120, stockOf);

export const STOCK_SUMMARY = report<ItemRow>({
  columns: [ITEM, STOCK, moneyColumn('value', 'Stock Value', 140, stockValueOf)],
  id: ({ id }) => id,
  rows: stockedProducts,
  tiles: (items) => [
    countTile('Total Items', items.length),
    countSum('Stock Qty', items, stockOf),
    moneySum('Stock Value', items, stockValueOf),
  ],
  isAllTime: true,
});

export const LOW_STOCK = report<ItemRow>({
  columns: [ITEM, STOCK, countColumn('reorder', 'Reorder Level', 130, () => REORDER_LEVEL)],
  id: ({ id }) => id,
  // The level itself counts as low, so an item with exactly 10 left is listed, as is one at zero
  // or below.
  rows: () => stockedProducts().filter((item) => stockOf(item) <= REORDER_LEVEL),
  tiles: (items) => [countTile('Items Low on Stock', items.length), countSum('Units Remaining', items, stockOf)],
  isAllTime: true,
});

interface ItemProfit {
  itemId: number;
  sale: number;
  cost: number;
}

const profitOf = ({ sale, cost }: ItemProfit): number => balanceOrNothing(sale - cost);

export const ITEM_PROFIT = report<ItemProfit>({
  columns: [
    wideColumn('item', 'Item', ({ itemId }) => listedNameOf(itemId)),
    moneyColumn('sale', 'Sale Amount', 130, ({ sale }) => sale),
    moneyColumn('cost', 'Cost', 120, ({ cost }) => cost),
    {
      ...moneyColumn('profit', 'Profit', 120, profitOf),
      // An item that only breaks even is shown in green.
      color: (row) => (profitOf(row) >= 0 ? TONES.green : TONES.red),
    },
  ],
  id: ({ itemId }) => itemId,
  itemOf: ({ itemId }) => itemId,
  rows: ({ span }) => profitByItem(span),
  tiles: (rows) => [
    moneySum('Total Sale', rows, ({ sale }) => sale),
    moneySum('Total Cost', rows, ({ cost }) => cost),
    moneySum('Total Profit', rows, profitOf),
  ],
});

/** The sales and the cost of each item, less its returns, in the order in which the items were first sold. */
function profitByItem(span: DaySpan): ItemProfit[] {
  // A map keeps the order of insertion, and that becomes the order of the rows. An item that was
  // only returned within the span follows the sold ones, with its amounts below zero.
  const profits = new Map<number, ItemProfit>();
  const count = (kind: LedgerDocKey, times: 1 | -1): void => {
    for (const txn of txnsBetween([kind], span)) {
      // The revenues are matched to the lines by their place in the document.
      const revenues = lineRevenues(txn);
      txn.items.forEach((line, place) => {
        // Lines with the same item share one entry, within a document and across documents.
        // Setting it again does not change its place.
        const profit = profits.get(line.itemId) ?? { itemId: line.itemId, sale: 0, cost: 0 };
        profits.set(line.itemId, profit);
        profit.sale += times * (revenues[place] ?? 0);
        profit.cost += times * lineCost(line);
      });
    }
  };
  // Sales are counted before returns, since the first sale fixes the order. A sale of 500 that
  // cost 300 and a return of 100 that cost 60 leave 400 and 240, a profit of 160.
  count('sale-invoices', 1);
  count('sale-return', -1);
  return [...profits.values()].map(({ sale, cost, ...item }) => ({
    ...item,
    sale: balanceOrNothing(sale),
    cost: balanceOrNothing(cost),
  }));
}

/**
 * Any type other than a subtraction counts as added, and the signs of the quantities and the tiles
 * rest on this.
 */
const isReduced = ({ type }: AdjustmentRow): boolean => type === 'subtraction';
const changeOf = (line: AdjustmentRow): number => (isReduced(line) ? -line.qty : line.qty);

export const ADJUSTMENT_HISTORY = report<AdjustmentRow>({
  columns: [
    dayColumn(({ date }) => date),
    wideColumn('item', 'Item', ({ itemId }) => listedNameOf(itemId)),
    textColumn('type', 'Type', 110, (line) => (isReduced(line) ? 'Reduced' : 'Added')),
    countColumn('qty', 'Qty', 100, changeOf),
    textColumn('reference', 'Reference No', 140, ({ referenceNo }) => referenceNo),
    textColumn('reason', 'Reason', 220, ({ reason }) => reason || '—'),
  ],
  id: ({ id }) => id,
  itemOf: ({ itemId }) => itemId,
  // A missing bound is replaced by an infinite one, so an open span keeps everything on that side.
  // Both end days belong to the span.
  rows({ span: { from = -Infinity, to = Infinity }, itemQuery }) {
    // Built once for all the rows. The names go through the same listing function as the column,
    // so the search matches what is shown.
    const isFound = finderFor(itemQuery);
    return ADJUSTMENTS.filter(({ date, itemId }) => {
      const day = parseDmy(date);
      return day >= from && day <= to && isFound(comparable(listedNameOf(itemId)));
    });
  },
  tiles(lines) {
    // Each line falls on one side only: changes of 5, -2 and 1 give 6 added, 2 reduced and a net
    // change of 4.
    const added = sumBy(lines, (line) => Math.max(0, changeOf(line)));
    const reduced = sumBy(lines, (line) => Math.max(0, -changeOf(line)));
    return [
      countTile('Total Adjustments', lines.length),
      countTile('Units Added', added),
      countTile('Units Reduced', reduced),
      countTile('Net Change', added - reduced),
    ];
  },
  asksForItem: true,
});
