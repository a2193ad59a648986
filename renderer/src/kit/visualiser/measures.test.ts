/*
 * Checks how cells are read as numbers, and what follows from that: which columns count as
 * measures and which currency mark is found. The small builders make one column and rows that
 * share its key, so that each case needs to give only its cells.
 */
import { expect, it } from 'vitest';
import type { GridColumn, GridRow } from '../grid/gridModel';
import { detectUnit, isNumericColumn, parseNumeric } from './measures';

type Cell = GridRow['cells'][string];

const column = (sortType?: GridColumn['sortType']): GridColumn => ({ key: 'a', label: 'A', sortType });
/**
 * Without `sortsBy` the sort value is undefined, and the cell itself is read.
 */
const rowOf = (cell: Cell, sortsBy?: Cell): GridRow => ({ id: 1, cells: { a: cell }, sortVals: { a: sortsBy } });
const rowsWith = (cells: Cell[]): GridRow[] => cells.map((cell) => rowOf(cell));

// Only Latin letters left after the currency mark turn a cell down, so the Urdu word is just
// stripped. 400 nines pass as digits but overflow to `Infinity`, which is answered with `NaN`.
it.each<[Cell, number]>([
  ['Rs 1,250.00', 1250],
  ['-Rs 300', -300],
  ['Rs. 500', 500],
  ['rs.1,250.50', 1250.5],
  ['$.5', 0.5],
  ['USD9.99', 9.99],
  ['17%', 17],
  ['(500)', 500],
  ['5.', 5],
  ['500 روپے', 500],
  [1234.5, 1234.5],
  ...['12 pcs', '10:30', '05/03/2024', '1.2.3', '12-3', 'Rs', '-', ' ', null, '9'.repeat(400)].map(
    (cell): [Cell, number] => [cell, NaN],
  ),
])('reads the cell %j as %d', (cell, value) => {
  // `toBe` compares with `Object.is`, so an expected `NaN` matches.
  expect(parseNumeric(column(), rowOf(cell))).toBe(value);
});

// The letters of "1.2 MB" would make it `NaN`, so its number can only come from the sort value.
// `Infinity` and the text "8" are passed over for the cell, and a date column is refused before
// its sort value is looked at.
it('takes what a cell sorts by when that is a number, unless it is a date', () => {
  expect(parseNumeric(column(), rowOf('1.2 MB', 1_200_000))).toBe(1_200_000);
  expect(parseNumeric(column(), rowOf('7', Infinity))).toBe(7);
  expect(parseNumeric(column(), rowOf('7', '8'))).toBe(7);
  expect(parseNumeric(column('date'), rowOf('05/03/2024', 20240305))).toBeNaN();
});

// Blank cells don't count as filled: the first case has 3 numbers among 5 filled cells, exactly
// the 0.6 that is needed.
it.each<[string, GridColumn['sortType'], Cell[], boolean]>([
  ['three numbers of five', undefined, ['1', 2, 'Rs 3', 'x', 'y', '', ' ', null], true],
  ['two numbers of five', undefined, ['1', 2, 'x', 'y', 'z'], false],
  ['one number of two', undefined, ['1', 'x'], false],
  ['only blanks', undefined, ['', undefined], false],
  ['no rows', undefined, [], false],
  ['a number column without rows', 'num', [], true],
  ['phones marked as text', 'text', ['+923001234567', '03001234567'], false],
  ['a date column', 'date', [2024], false],
])('knows a measure: %s', (_, sortType, cells, isMeasure) => {
  expect(isNumericColumn(column(sortType), rowsWith(cells))).toBe(isMeasure);
});

// The first cell with a mark decides, and the mark keeps its case: "rs " and not "Rs ". Within a
// cell the leftmost mark wins.
it.each<[Cell[], string]>([
  [[5, 'rs 10', 'Rs 20'], 'rs '],
  [['10 PKR or $1'], 'PKR '],
  [['3 orders', '5 hrs'], ''],
])('finds the unit of %j', (cells, unit) => {
  expect(detectUnit(column(), rowsWith(cells))).toBe(unit);
});
