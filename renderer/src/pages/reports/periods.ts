import type { DaySpan } from '#data/books';

export const DATE_RANGE_OPTIONS = [
  { value: 'today', label: 'Today' },
  { value: 'week', label: 'This Week' },
  { value: 'month', label: 'This Month' },
  { value: 'quarter', label: 'This Quarter' },
  { value: 'year', label: 'This Year' },
  { value: 'custom', label: 'Custom' },
] as const;

export type Period = (typeof DATE_RANGE_OPTIONS)[number]['value'];

/** The name of the period that holds all dates. */
export const ALL_TIME = 'All Time';

/** A period as a printed report names it. */
export const periodName = (period: Period): string =>
  period === 'custom' ? ALL_TIME : (DATE_RANGE_OPTIONS.find(({ value }) => value === period)?.label ?? '');

/** The days of a period up to today. "Custom" sets no limit, not even for what is dated ahead. */
export function spanOf(period: Period, now = new Date()): DaySpan {
  if (period === 'custom') return {};
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const midnight = (m: number, d: number): number => new Date(year, m, d).getTime();
  const starts: Record<typeof period, number> = {
    today: midnight(month, day),
    // A week begins on Monday.
    week: midnight(month, day - ((now.getDay() + 6) % 7)),
    month: midnight(month, 1),
    quarter: midnight(month - (month % 3), 1),
    year: midnight(0, 1),
  };
  return { from: starts[period], to: starts.today };
}
