import { getItemById } from '#data/books';
import { formatNum, toNumber, withoutDust } from '#shared/rules/amounts';
import { batchesAfter, stockAfterBatches, totalOf } from '#shared/rules/batches';
import type { ItemFormState } from './itemForm';
import { batchesOf, type StockRow } from './stockRows';

/** New batches, with the stock that they leave. */
export function batchesChange(form: ItemFormState, rows: StockRow[]): Partial<ItemFormState> {
  const { before, after } = stockWith(form, rows);
  const { opened } = form;
  if (!opened) {
    const typedStock = typedStockOf(form);
    return { batches: rows, typedStock, stock: after === toNumber(typedStock) ? typedStock : String(after) };
  }
  // Sales since the form opened are no change of this form.
  return { batches: rows, stock: String(withoutDust((opened.stock ?? 0) + after - before)) };
}

/** The quantity that the user gave a new item. While the item has batches, its box shows what follows from them. */
const typedStockOf = ({ stock, typedStock = stock, batches }: ItemFormState): string =>
  batches.length > 0 ? typedStock : stock;

/** Says what new batches will do to the stock. */
export function batchNotice(form: ItemFormState, rows: readonly StockRow[]): string {
  const { before, after, batches } = stockWith(form, rows);
  const change =
    after === before
      ? `The stock stays at ${formatNum(after)}.`
      : `The stock changes from ${formatNum(before)} to ${formatNum(after)}.`;
  const inNoBatch = withoutDust(after - totalOf(batches));
  return inNoBatch > 0 ? `${change} ${formatNum(inNoBatch)} of it in no batch.` : change;
}

/** The item's stock as it is, and with these batches. */
function stockWith(form: ItemFormState, rows: readonly StockRow[]) {
  const { opened, stock } = form;
  const entered = batchesOf(rows);
  if (!opened) {
    // A mistyped batch that is put right leaves no trace: each time counts from what was typed.
    const typed = { stock: toNumber(typedStockOf(form)), batches: [] };
    return { batches: entered, before: toNumber(stock), after: stockAfterBatches(entered, typed) };
  }
  const stored = getItemById(opened.id) ?? opened;
  const left = batchesAfter(entered, opened.batches, stored.batches);
  return { batches: left, before: stored.stock ?? 0, after: stockAfterBatches(left, stored, opened) };
}
