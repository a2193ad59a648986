import type { DaySpan } from '#data/books';
import { parseDmy, readTypedDate } from '#shared/rules/dates';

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

/** A period as a printed report names it. */
export function periodName(period: Period): string {
  const { kind } = period;
  if (kind !== 'custom') return DATE_RANGE_OPTIONS.find(({ value }) => value === kind)?.label ?? '';
  const [from, to] = typedDays(period);
  if (from && to) return from === to ? from : `${from} to ${to}`;
  return from ? `from ${from}` : to ? `up to ${to}` : ALL_TIME;
}

/** The days of a period. All but "Custom" end today, and leave out what is dated ahead. */
export function spanOf(period: Period, now = new Date()): DaySpan {
  const { kind } = period;
  if (kind === 'custom') {
    const [from, to] = typedDays(period);
    if ([from, to].some((day) => day && !readTypedDate(day))) return NO_DAY;
    return { ...(from && { from: parseDmy(from) }), ...(to && { to: parseDmy(to) }) };
  }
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

/** The earlier and the later day of "Custom". A text that names no day stays as it is. */
function typedDays({ from, to }: Period): [from: string, to: string] {
  const [one, other] = [readTypedDate(from) ?? from.trim(), readTypedDate(to) ?? to.trim()];
  return one && other && parseDmy(one) > parseDmy(other) ? [other, one] : [one, other];
}
