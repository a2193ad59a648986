/** One value of a chart, under the key that the caller turns into its label. */
export interface ChartPoint<Key = string> {
  x: Key;
  y: number;
}

/** The props of every chart. A chart fills the box that it stands in. */
export interface ChartProps<Key = string> {
  data: readonly ChartPoint<Key>[];
  formatValue: (value: number) => string;
  /** For the axis, which has less room; `formatValue` when absent. */
  formatAxisValue?: (value: number) => string;
  ariaLabel: string;
}

/** Where the value axis has its labels, from the top down. */
export const buildTicks = (max: number): number[] => (max > 0 ? [max, max / 2, 0] : [0]);
