import { getItemById } from '#data/books';
import { formatNum, toNumber, withoutDust } from '#shared/rules/amounts';
import { batchesAfter, stockAfterBatches, totalOf } from '#shared/rules/batches';
import type { ItemFormState } from './itemForm';
import { batchesOf, type StockRow } from './stockRows';

/** New batches, with the stock that they leave. */
export function batchesChange(form: ItemFormState, rows: StockRow[]): Partial<ItemFormState> {
  const { before, after } = stockWith(form, rows);
  // Sales since the form opened are no change of this form.
  const stock = form.opened ? (form.opened.stock ?? 0) : before;
  return { batches: rows, stock: String(withoutDust(stock + after - before)) };
}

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
function stockWith({ opened, stock, batches }: ItemFormState, rows: readonly StockRow[]) {
  const entered = batchesOf(rows);
  if (!opened) {
    const typed = { stock: toNumber(stock), batches: batchesOf(batches) };
    return { batches: entered, before: typed.stock, after: stockAfterBatches(entered, typed) };
  }
  const stored = getItemById(opened.id) ?? opened;
  const left = batchesAfter(entered, opened.batches, stored.batches);
  return { batches: left, before: stored.stock ?? 0, after: stockAfterBatches(left, stored, opened) };
}
