/*
 * Sorts short lists through `sortRows` and compares the ids that come out. In the first test an id
 * is the value's place in the input, so the expected arrays also show that equal keys keep their
 * order.
 */
import { describe, expect, it } from 'vitest';
import { sortRows, type GridColumn, type GridRow } from './gridModel';

describe('sorting', () => {
  const rows = (type: string, values: (string | number | undefined)[]): GridRow[] =>
    values.map((value, id) => ({ id, cells: { [type]: value } }));
  const order = (column: GridColumn, list: GridRow[], direction: 'ascending' | 'descending' = 'ascending') =>
    sortRows(list, [column], { key: column.key, direction }).map(({ id }) => id);

  it('compares dates as dates, numbers as numbers and texts by the locale', () => {
    // '—' reads as day 0 and comes first. Both spellings of 5 January give 20240105, so they tie.
    expect(
      order(
        { key: 'd', label: '', sortType: 'date' },
        rows('d', ['1/2/2024', '31/1/2024', '—', '05/01/2024', '5/1/2024']),
      ),
    ).toEqual([2, 3, 4, 1, 0]);
    // A missing value and 'Rs 5' both count as 0, and descending order doesn't swap them.
    expect(
      order({ key: 'n', label: '', sortType: 'num' }, rows('n', [10, '9', undefined, 'Rs 5']), 'descending'),
    ).toEqual([0, 1, 2, 3]);
    expect(order({ key: 't', label: '' }, rows('t', ['b', 'Ç', 'a', 'd']))).toEqual([2, 0, 1, 3]);
  });

  it('takes the sort value before the cell, and leaves fixed columns alone', () => {
    const list: GridRow[] = [
      { id: 'dear', cells: { a: 'Rs 1,000' }, sortVals: { a: 1000 } },
      { id: 'cheap', cells: { a: 'Rs 5' }, sortVals: { a: 5 } },
      { id: 'cell', cells: { a: 50 }, sortVals: { a: null } },
    ];
    // A `null` sort value falls back to the cell, so 50 lands between 5 and 1000.
    expect(order({ key: 'a', label: '', sortType: 'num' }, list)).toEqual(['cheap', 'cell', 'dear']);
    expect(order({ key: 'a', label: '', sortable: false }, list)).toEqual(['dear', 'cheap', 'cell']);
  });
});
