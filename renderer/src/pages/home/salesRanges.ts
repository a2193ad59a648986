// A range is a run of hours, days, weeks or months that ends now. Its total, its change and its chart are computed
// together, so that all three cover the same days.
import { totalBetween, totalsByDay } from '#data/books';
import { toNumber } from '#shared/rules/amounts';

type BucketUnit = 'hour' | 'day' | 'week' | 'month';

export const SALES_RANGE_OPTIONS = [
  { value: 'today', label: 'Today' },
  { value: 'week', label: 'This Week' },
  { value: 'month', label: 'This Month' },
  { value: 'quarter', label: 'This Quarter' },
  { value: 'year', label: 'This Year' },
] as const;

export type SalesRange = (typeof SALES_RANGE_OPTIONS)[number]['value'];

const RANGE_BUCKETS: Record<SalesRange, { unit: BucketUnit; count: number }> = {
  today: { unit: 'hour', count: 24 },
  week: { unit: 'day', count: 7 },
  month: { unit: 'day', count: 30 },
  quarter: { unit: 'week', count: 13 },
  year: { unit: 'month', count: 12 },
};

/** The sales of one bucket, by the moment when it starts. */
interface TrendPoint {
  x: Date;
  y: number;
}

/** The size of a change in percent, and whether it went up. */
export interface KpiDelta {
  deltaPct: number;
  up: boolean;
}

interface RangeSales {
  points: TrendPoint[];
  total: number;
  /** The change against the period of the same length before it. Undefined when that had no sales. */
  delta: KpiDelta | undefined;
}

export function salesInRange(range: SalesRange, now = new Date()): RangeSales {
  const { unit, count } = RANGE_BUCKETS[range];
  const current = bucketStart(now, unit);
  const start = stepDate(current, unit, 1 - count);
  const end = stepDate(current, unit, 1);
  const points = Array.from({ length: count }, (_, place) => ({ x: stepDate(start, unit, place), y: 0 }));
  for (const [midnight, sales] of totalsByDay('sale-invoices', daysFrom(start, end))) {
    const point = points.findLast(({ x }) => x.getTime() <= midnight);
    if (point) point.y += sales;
  }
  const total = totalBetween('sale-invoices', daysFrom(start, end));
  const prior = totalBetween('sale-invoices', daysFrom(stepDate(start, unit, -count), start));
  return { points, total, delta: deltaFrom(total, prior) };
}

const daysFrom = (start: Date, end: Date) => ({ from: start.getTime(), to: end.getTime() - 1 });

/** The start of the hour, day, week or month that a moment lies in. A week begins on Sunday. */
function bucketStart(moment: Date, unit: BucketUnit): Date {
  const [year, month, day] = [moment.getFullYear(), moment.getMonth(), moment.getDate()];
  if (unit === 'hour') return new Date(year, month, day, moment.getHours());
  if (unit === 'month') return new Date(year, month);
  return new Date(year, month, unit === 'week' ? day - moment.getDay() : day);
}

function stepDate(from: Date, unit: BucketUnit, steps: number): Date {
  const date = new Date(from);
  if (unit === 'hour') date.setHours(date.getHours() + steps);
  else if (unit === 'month') date.setMonth(date.getMonth() + steps);
  else date.setDate(date.getDate() + steps * (unit === 'week' ? 7 : 1));
  return date;
}

export function deltaFrom(current: number, prior: number): KpiDelta | undefined {
  if (!toNumber(prior)) return undefined;
  const change = ((current - prior) / prior) * 100;
  return { deltaPct: Math.round(Math.abs(change) * 10) / 10, up: change >= 0 };
}

const LABELS: Record<BucketUnit, Intl.DateTimeFormat> = {
  hour: new Intl.DateTimeFormat('en-US', { hour: 'numeric', hour12: true }),
  day: new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' }),
  week: new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' }),
  month: new Intl.DateTimeFormat('en-US', { month: 'short', year: 'numeric' }),
};

/** The chart's label for a bucket: 3 PM, Jan 5 or Jan 2025. */
export const formatTrendDate = (start: Date, range: SalesRange): string =>
  LABELS[RANGE_BUCKETS[range].unit].format(start);
