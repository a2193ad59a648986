// In a date such as 12/05/2026, either figure may be the day. What it is, only the other dates of the list can tell.
import { dateIn, isDayNumber } from './cellTexts';
import type { RowValues } from './domain';

const IN_FIGURES = /^\s*(\d{1,2})([-/.])(\d{1,2})(?=\2)/;
const swapped = (date: string): string => date.replace(IN_FIGURES, '$3$2$1');

/** Which figure of a date comes first. Nothing where that makes no difference, as in 05/05/2026 or 7-Mar-2026. */
function orderOf({ date = '' }: RowValues): 'day' | 'month' | 'either' | undefined {
  const written = isDayNumber(date) ? (dateIn(date) ?? '') : date;
  if (!IN_FIGURES.test(written)) return undefined;
  const [dayFirst, monthFirst] = [dateIn(written), dateIn(swapped(written))];
  if (dayFirst === monthFirst) return undefined;
  if (dayFirst && monthFirst) return 'either';
  return dayFirst ? 'day' : 'month';
}

/** The rows with the day first in each date, also where the whole list has the month first. */
export function withDayFirst(rows: readonly RowValues[]): readonly RowValues[] {
  const orders = rows.map(orderOf);
  const monthFirst = new Set(
    rows.flatMap(({ date = '' }, place) => (orders[place] === 'month' ? [dateIn(swapped(date))] : [])),
  );
  // A single one may be a slip.
  const isClear = monthFirst.size > 1 && !orders.includes('day');
  // A spreadsheet program with the day first may have made a day in May of 12/05/2026 when it opened the list.
  const mayBeTurned = rows.some(({ date = '' }, place) => orders[place] === 'either' && isDayNumber(date));
  if (!isClear || mayBeTurned) return rows;
  return rows.map((row, place) => (orders[place] ? { ...row, date: swapped(row.date ?? '') } : row));
}

/** The rows whose date may be another day, as one has its month first and none shows that the list has the day first. */
export function besideMonthFirst(rows: readonly RowValues[]): (readonly [RowValues, string])[] {
  const orders = rows.map(orderOf);
  const place = orders.indexOf('month');
  if (place < 0 || orders.includes('day')) return [];
  const reason = `row ${place + 1} has the month first, ${rows[place]?.date?.trim()}, so this date may be another day. Write the day first in all rows, such as 31/12/2025`;
  return rows.flatMap((row, at) => (orders[at] === 'either' ? [[row, reason] as const] : []));
}
