/*
 * Pins the results of the kit's plain functions with small inputs and exact outputs: date texts,
 * field checks, sort orders, column widths, the page menu and the feedback ticket. They are called
 * directly, with no component drawn. The sorting tests read the order back through row ids, and
 * the page menu test counts calls to a subscriber, so there the order of the steps matters.
 */
import { describe, expect, it } from 'vitest';
import { checkFields, type ActionDialogField } from './actionFields';
import { contentWidths, fitWidths, shareWidth } from './columnWidths';
import { formatDateValue, isValidDate, parseDateStr } from './dates';
import { toTicket } from './FeedbackDialog';
import { makeCompare, sortRows, type GridColumn, type GridRow } from './gridModel';
import { clearPageMenu, pageMenuSnapshot, setPageMenu, subscribePageMenu } from './pageMenu';

describe('dates', () => {
  it.each([
    ['29/02/2024', true],
    ['29/02/2023', false],
    ['31/04/2024', false],
    ['1/2/2024', false],
    ['00/01/2024', false],
    ['01/01/0099', false],
    ['01/01/2024 ', false],
  ])('%s is a day: %s', (text, valid) => {
    // Valid needs two-digit days and months and no stray space, besides a day that exists: 29
    // February passes in 2024 but not in 2023.
    expect(isValidDate(text)).toBe(valid);
    if (valid) expect(formatDateValue(parseDateStr(text))).toBe(text);
  });
});

describe('fields', () => {
  const field = (more: Partial<ActionDialogField>): ActionDialogField => ({ key: 'f', label: 'Rate', ...more });
  // Blank text fails only where the field is required. `Number` would read 0x10 as 16 and 1e999 as
  // Infinity, yet both are refused. "many" is too long and also no number: the length is reported
  // first.
  it.each<[Partial<ActionDialogField>, string, string | undefined]>([
    [{ required: true }, '  ', 'Rate is required'],
    [{}, '  ', undefined],
    [{ type: 'number' }, '-5', 'Rate cannot be negative'],
    [{ type: 'number' }, '0', undefined],
    [{ type: 'number' }, ' 1.5e3 ', undefined],
    [{ type: 'number' }, '0x10', 'Rate must be a valid number'],
    [{ type: 'number' }, '1e999', 'Rate must be a valid number'],
    [{ type: 'number' }, '1,000', 'Rate must be a valid number'],
    [{ type: 'number', maxLength: 3 }, 'many', 'Rate cannot be longer than 3 characters'],
    [{ type: 'date' }, '31/02/2024', 'Rate must be a valid date (dd/mm/yyyy)'],
  ])('%j with "%s": %s', (more, value, error) => {
    expect(checkFields([field(more)], { f: value }).f).toBe(error);
  });
});

describe('sorting', () => {
  // Each id is the row's index in the input, so an expected array lists old positions in their new
  // order. `type` must equal the column's key, or the cells are not found.
  const rows = (type: string, values: (string | number | undefined)[]): GridRow[] =>
    values.map((value, id) => ({ id, cells: { [type]: value } }));
  const order = (column: GridColumn, list: GridRow[], direction: 'ascending' | 'descending' = 'ascending') =>
    sortRows(list, [column], { key: column.key, direction }).map(({ id }) => id);

  it('compares dates as dates, numbers as numbers and texts by the locale', () => {
    // The dash comes first, and 05/01 and 5/1 are the same day, so they keep their given order.
    expect(
      order(
        { key: 'd', label: '', sortType: 'date' },
        rows('d', ['1/2/2024', '31/1/2024', '—', '05/01/2024', '5/1/2024']),
      ),
    ).toEqual([2, 3, 4, 1, 0]);
    expect(
      order({ key: 'n', label: '', sortType: 'num' }, rows('n', [10, '9', undefined, 'Rs 5']), 'descending'),
    ).toEqual([0, 1, 2, 3]);
    // By character code Ç would come after d.
    expect(order({ key: 't', label: '' }, rows('t', ['b', 'Ç', 'a', 'd']))).toEqual([2, 0, 1, 3]);
  });

  it('takes the sort value before the cell, and leaves fixed columns alone', () => {
    const list: GridRow[] = [
      { id: 'dear', cells: { a: 'Rs 1,000' }, sortVals: { a: 1000 } },
      { id: 'cheap', cells: { a: 'Rs 5' }, sortVals: { a: 5 } },
      { id: 'cell', cells: { a: 50 }, sortVals: { a: null } },
    ];
    // A null sort value falls back to the cell, so the order is 5, 50, 1000.
    expect(order({ key: 'a', label: '', sortType: 'num' }, list)).toEqual(['cheap', 'cell', 'dear']);
    expect(order({ key: 'a', label: '', sortable: false }, list)).toEqual(['dear', 'cheap', 'cell']);
    expect(makeCompare({ key: 'a', label: '', sortable: false })).toBeUndefined();
  });
});

describe('column widths', () => {
  const column = (key: string, width?: number): GridColumn => ({ key, label: key, width });

  it('come from the widest text, where no text can be measured', () => {
    const rows: GridRow[] = [{ id: 1, cells: { '#': 1, Date: '01/01/2024' } }];
    expect(contentWidths([column('#'), column('Date')], rows)).toEqual([56, 98]);
  });

  it('share the spare width by weight, the last one taking the rest', () => {
    const columns = [column('a', 110), column('b', 130), column('c', 120)];
    // The spare 450 is split 110:130:120. The first two get 137.5 and 162.5, rounded down to 227
    // and 262 in all, and the last takes the remaining 231.
    expect(shareWidth(columns, [90, 100, 80], 720)).toEqual([227, 262, 231]);
    expect(shareWidth(columns, [90, 100, 80], 270)).toEqual([90, 100, 80]);
    // Least widths hold even when they exceed the space.
    expect(shareWidth(columns, [90, 100, 80], 100)).toEqual([90, 100, 80]);
  });

  it('fit again after a drag: the last columns give way first, down to their least', () => {
    // Of the 100 too many, the last column gives 20, the middle 50 and the first 30.
    expect(fitWidths([300, 200, 100], [50, 150, 80], 500)).toEqual([270, 150, 80]);
    expect(fitWidths([100, 100, 100], [50, 50, 50], 500)).toEqual([100, 100, 300]);
  });
});

it('notifies of each new page menu, and of clearing one that has entries', () => {
  let calls = 0;
  const stop = subscribePageMenu(() => calls++);
  const list = [{ key: 'print', label: 'Print', icon: null as never, onClick: () => undefined }];
  setPageMenu(list);
  // Setting the same list again still notifies.
  setPageMenu(list);
  expect([calls, pageMenuSnapshot()]).toEqual([2, list]);
  clearPageMenu();
  // The menu is already empty, so this adds no third-plus-one call.
  clearPageMenu();
  stop();
  setPageMenu([]);
  expect(calls).toBe(3);
});

it('turns feedback into a ticket with a subject of its first line', () => {
  // The whole message is trimmed, but its inner line break stays.
  expect(toTicket({ type: 'bug', message: ' No sound\nwhen I scan ', email: 'a@b.pk' })).toEqual({
    type: 'issue',
    subject: 'Bug report: No sound',
    message: 'No sound\nwhen I scan\n\nAnswer to: a@b.pk',
  });
});
