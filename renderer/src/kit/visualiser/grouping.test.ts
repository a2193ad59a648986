/*
 * Checks which two columns get charted and how the rows are then summed. The first table runs
 * `offerOf` and `chosenColumns` together, as the dialog does; the sums go through a helper that
 * writes each point as "label sum" and puts the total last.
 */
import { describe, expect, it } from 'vitest';
import type { GridColumn, GridRow } from '../grid/gridModel';
import { chosenColumns, offerOf, sumByGroup, type Choices } from './grouping';

const NAME: GridColumn = { key: 'name', label: 'Name' };
const DAY: GridColumn = { key: 'day', label: 'Day', sortType: 'date' };
const PHONE: GridColumn = { key: 'phone', label: 'Phone', sortType: 'text' };
const AMOUNT: GridColumn = { key: 'amount', label: 'Amount' };
const QTY: GridColumn = { key: 'qty', label: 'Qty', sortType: 'num' };
/**
 * One row is enough to sort the untyped columns: "Rs 5" reads as a number and "Ali" doesn't. Qty
 * has no cell here and counts as a measure by its `sortType` alone.
 */
const ROW: GridRow = { id: 1, cells: { name: 'Ali', day: '05/03/2024', phone: '03001234567', amount: 'Rs 5' } };

it.each<[string, GridColumn[], Choices, string[] | undefined]>([
  ['the first that fit', [NAME, PHONE, AMOUNT, DAY, QTY], {}, ['amount', 'name']],
  ['what was chosen', [NAME, AMOUNT, DAY, QTY], { measure: 'qty', groupBy: 'day' }, ['qty', 'day']],
  ['others for what is not on offer', [NAME, AMOUNT, QTY], { measure: 'name', groupBy: 'qty' }, ['amount', 'name']],
  ['the second measure where all are measures', [AMOUNT, QTY], {}, ['amount', 'qty']],
  ['the only column twice', [AMOUNT], {}, ['amount', 'amount']],
  ['nothing without a measure', [NAME, PHONE], {}, undefined],
])('charts %s', (_, columns, choices, keys) => {
  const chosen = chosenColumns(offerOf(columns, [ROW]), choices);
  expect(chosen && [chosen.measure.key, chosen.groupBy.key]).toEqual(keys);
});

describe('the sums', () => {
  // The first of each pair goes under the key of `groupBy`, the second under `amount`, which is
  // the key that `AMOUNT` reads.
  function sum(groupBy: GridColumn, ...entries: [string | null, string | number][]) {
    const rows = entries.map(([label, amount], id) => ({ id, cells: { [groupBy.key]: label, amount } }));
    const { points, total } = sumByGroup(rows, AMOUNT, groupBy);
    return [...points.map(({ x, y }) => `${x} ${y}`), total];
  }

  // Labels are trimmed but keep their case, so 1 and 8 meet in "Cash". The null and the blank
  // share the dash: 4 − 16 = −12. "7" stays last because a `Map` keeps the order of insertion,
  // where a plain object would put it first.
  it('are made for each exact text in the order of the rows, without the rows that have no value', () => {
    expect(
      sum(NAME, ['Card', 'n/a'], ['Cash', 1], ['cash', 2], [null, 4], [' Cash ', 8], [' ', -16], ['7', 32]),
    ).toEqual(['Cash 9', 'cash 2', '— -12', '7 32', 31]);
  });

  // 31/02/2024 rolls over to 2 March, the same day as 2/3/2024. They stay two groups, as their
  // texts differ, and the stable sort leaves them in the order of the rows.
  it('follow the calendar, however many rows between them have no date', () => {
    expect(
      sum(DAY, ['01/01/2025', 1], [null, 2], ['31/02/2024', 4], ['soon', 8], ['2/3/2024', 16], ['01/03/2024', 32]),
    ).toEqual(['— 2', 'soon 8', '01/03/2024 32', '31/02/2024 4', '2/3/2024 16', '01/01/2025 1', 63]);
  });

  // In floating point, 0.3 − 0.1 − 0.2 leaves about −2.8e-17, which is below the limit of 1e-6 and
  // becomes 0.
  it('are no loss where amounts cancel out', () => {
    expect(sum(NAME, ['Ali', 0.3], ['Ali', -0.1], ['Ali', -0.2])).toEqual(['Ali 0', 0]);
  });
});
