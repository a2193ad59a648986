import { addTo } from '#basics/sum';
import { parseDisplayDate } from '#shared/rules/dates';
import type { ChartPoint } from '../charts';
import type { GridColumn, GridRow } from '../grid/gridModel';
import { isNumericColumn, parseNumeric, textIn } from './measures';

/** The columns that a user may choose from. */
interface Offer {
  measures: readonly GridColumn[];
  groupings: readonly GridColumn[];
}

/** The keys of the chosen columns. */
export interface Choices {
  measure?: string;
  groupBy?: string;
}

export function offerOf(columns: readonly GridColumn[], rows: readonly GridRow[]): Offer {
  const measures = columns.filter((column) => isNumericColumn(column, rows));
  const others = columns.filter((column) => !measures.includes(column));
  return { measures, groupings: others.length > 0 ? others : columns };
}

/** The chosen columns, or the first that fit where they aren't offered. Undefined for a list without numbers. */
export function chosenColumns(
  { measures, groupings }: Offer,
  choices: Choices,
): { measure: GridColumn; groupBy: GridColumn } | undefined {
  const measure = measures.find(({ key }) => key === choices.measure) ?? measures[0];
  const groupBy =
    groupings.find(({ key }) => key === choices.groupBy) ??
    groupings.find(({ key }) => key !== measure?.key) ??
    groupings[0];
  return measure && groupBy && { measure, groupBy };
}

interface Sums {
  points: ChartPoint[];
  total: number;
}

/** The measure summed for each text of `groupBy`: dates in their order, other groups in that of the rows. */
export function sumByGroup(rows: readonly GridRow[], measure: GridColumn, groupBy: GridColumn): Sums {
  const groups = new Map<string, number>();
  for (const row of rows) {
    const value = parseNumeric(measure, row);
    if (Number.isNaN(value)) continue;
    const label = textIn(groupBy, row) || '—';
    addTo(groups, label, value);
  }
  const points = Array.from(groups, ([x, sum]) => ({ x, y: zeroIfCancelled(sum) }));
  return {
    points: groupBy.sortType === 'date' ? inDateOrder(points) : points,
    total: zeroIfCancelled(points.reduce((sum, { y }) => sum + y, 0)),
  };
}

/** Amounts that cancel out leave a floating-point rest, which would show as a loss in red. */
const zeroIfCancelled = (sum: number): number => (Math.abs(sum) < 1e-6 ? 0 : sum);

/** Groups without a date come first, so that the line ends on the latest day. */
function inDateOrder(points: readonly ChartPoint[]): ChartPoint[] {
  const days = points.map((point) => ({ point, day: parseDisplayDateMs(point.x) }));
  const undated = days.filter(({ day }) => Number.isNaN(day));
  const dated = days.filter(({ day }) => !Number.isNaN(day)).sort((a, b) => a.day - b.day);
  return [...undated, ...dated].map(({ point }) => point);
}

/** The local midnight of a D/M/YYYY date; `NaN` for any other text. */
const parseDisplayDateMs = (text: string): number => parseDisplayDate(text)?.getTime() ?? NaN;
