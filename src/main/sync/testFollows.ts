// What must follow from the records that a till shows, whichever of two tills' edits became the later one.
import type { BusinessData } from '#shared/erp/snapshot';
import type { LedgerDocKey } from '#shared/records/documents';
import { countsOf, offersIn } from './testDeeds';
import { keyOf, serialOf, type Model } from './testModel';
import { round } from './testShown';

/** The documents that are there more than once, since two tills have edited them, by their first serial numbers. */
export function documentsTwice(books: BusinessData, model: Model): number[] {
  const first = [...books.ledger, ...offersIn(books)].map(({ total }) => model.firstSerialOf(serialOf(total)));
  return first.filter((serial, place) => first.indexOf(serial) !== place);
}

/** The documents that count more money than was ever paid with them. */
export const paidTooMuch = ({ ledger }: BusinessData, model: Model) =>
  ledger.filter(({ total, paid }) => paid > (model.mostPaid.get(model.firstSerialOf(serialOf(total))) ?? 0));

const ADDS_TO_STOCK: Partial<Record<LedgerDocKey, number>> = {
  'sale-invoices': -1,
  'sale-return': 1,
  'purchase-bills': 1,
  'purchase-return': -1,
};

/** The stock of each item, as shown and as its count, documents and adjustments make it. */
export function stocksOf(books: BusinessData, model: Model) {
  const known = books.items.filter(({ name }) => !model.deleted.has(keyOf(name)));
  const sumFor = <Row extends { itemId: number }>(id: number, rows: readonly Row[], moved: (row: Row) => number) =>
    rows.reduce((sum, row) => sum + (row.itemId === id ? moved(row) : 0), 0);
  const shown = known.map(({ name, stock }) => [name, round(stock ?? 0)]);
  const reckoned = known.map((item) => {
    const factors = new Map(countsOf(item, books));
    const sold = books.ledger.reduce((sum, { docKey, items }) => {
      const inBaseUnits = sumFor(item.id, items, ({ qty, unitId }) => qty * (factors.get(unitId ?? 0) ?? 1));
      return sum + (ADDS_TO_STOCK[docKey] ?? 0) * inBaseUnits;
    }, 0);
    const adjusted = sumFor(item.id, books.adjustments, ({ qty, type }) => (type === 'subtraction' ? -qty : qty));
    const stocks = [model.masters.get(keyOf(item.name))?.opening ?? 0, 0].map((opening) =>
      round(opening + sold + adjusted),
    );
    // The till whose count holds may have come by it with bills and adjustments alone.
    const isFromNothing = model.madeTwice.has(keyOf(item.name)) && round(item.stock ?? 0) === stocks[1];
    return [item.name, stocks[isFromNothing ? 1 : 0]];
  });
  return { shown, reckoned };
}
