import type { DaySpan } from '#data/books';
import { parseDmy, readTypedDate, todayStr } from '#shared/rules/dates';

export const DATE_RANGE_OPTIONS = [
  { value: 'today', label: 'Today' },
  { value: 'week', label: 'This Week' },
  { value: 'month', label: 'This Month' },
  { value: 'quarter', label: 'This Quarter' },
  { value: 'year', label: 'This Year' },
  { value: 'custom', label: 'Custom' },
] as const;

export type PeriodKind = (typeof DATE_RANGE_OPTIONS)[number]['value'];

export interface Period {
  kind: PeriodKind;
  /**
   * The days that "Custom" begins and ends with, as typed, in either order. An empty one sets no limit. A text that names
   * no day counts none: the figures of other days would look like those that were asked for.
   */
  from: string;
  to: string;
}

/** The name of the period that holds all dates. */
export const ALL_TIME = 'All Time';

/** The days of a period, as the name of what is printed or exported: "This Month" would be another one next month. */
export function periodName(period: Period, now = new Date()): string {
  const span = spanOf(period, now);
  if (span === NO_DAY) return `${period.from} to ${period.to}`;
  const [from, to] = [span.from, span.to].map((day) => day !== undefined && todayStr(new Date(day)));
  if (from && to) return from === to ? from : `${from} to ${to}`;
  return from ? `from ${from}` : to ? `up to ${to}` : ALL_TIME;
}

/** The days of a period. All but "Custom" end today, and leave out what is dated ahead. */
export function spanOf(period: Period, now = new Date()): DaySpan {
  const { kind } = period;
  if (kind === 'custom') return customSpan(period);
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const midnight = (m: number, d: number): number => new Date(year, m, d).getTime();
  const starts: Record<typeof kind, number> = {
    today: midnight(month, day),
    // A week begins on Monday.
    week: midnight(month, day - ((now.getDay() + 6) % 7)),
    month: midnight(month, 1),
    quarter: midnight(month - (month % 3), 1),
    year: midnight(0, 1),
  };
  return { from: starts[kind], to: starts.today };
}

const NO_DAY: DaySpan = { from: Infinity, to: -Infinity };

function customSpan(period: Period): DaySpan {
  const typed = [period.from, period.to].map((text) => text.trim());
  const days = typed.map((text) => readTypedDate(text));
  if (typed.some((text, place) => text && !days[place])) return NO_DAY;
  const [from, to] = days.map((day) => (day ? parseDmy(day) : undefined));
  return from !== undefined && to !== undefined && from > to ? { from: to, to: from } : { from, to };
}
