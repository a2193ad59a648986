// The trend line is drawn in a space of its own, which is stretched over whatever box it gets.
import { scaleLinear } from 'd3-scale';
import { area, curveMonotoneX, line } from 'd3-shape';
import { buildTicks } from './chartModel';

export const VB_W = 1000;
export const VB_H = 320;
export const PAD_TOP = 34;
export const PAD_BOTTOM = 26;
const PAD_X = 34;
/** The fewest samples of a line, so that it runs straight between few points and is round only at them. */
const RESAMPLE_POINTS = 64;
/** The most: one for each unit across. */
const MAX_SAMPLES = VB_W - 2 * PAD_X;
/** It never swings past its points, so a day without sales doesn't dip below zero. */
const CURVE = curveMonotoneX;
/** Units that two labels of the value axis need between them. */
const TICK_ROOM = 16;

export interface TrendLine {
  /** How far down the drawing space each sample lies. */
  heights: readonly number[];
  /** The same for a value of zero. */
  baseline: number;
  ticks: number[];
  /** How far down the drawing space a value lies. */
  valueToPixelY: (value: number) => number;
}

/** The line through evenly spaced values. With values below zero the baseline moves up to make room for them. */
export function traceTrend(values: readonly number[]): TrendLine {
  const highest = values.reduce((max, value) => Math.max(max, value), 0);
  const lowest = values.reduce((min, value) => Math.min(min, value), 0);
  const valueToPixelY = scaleLinear([lowest, highest === lowest ? 1 : highest], [VB_H - PAD_BOTTOM, PAD_TOP]);
  return {
    heights: samplesOf(values).map((value) => valueToPixelY(value)),
    baseline: valueToPixelY(0),
    ticks: [...buildTicks(highest), lowest]
      .filter((tick) => Math.abs(valueToPixelY(tick) - valueToPixelY(0)) >= TICK_ROOM)
      .concat(0),
    valueToPixelY,
  };
}

const samplesToPoints = (heights: readonly number[]): [number, number][] =>
  heights.map((height, index) => [acrossPct(index, heights.length) * (VB_W / 100), height]);

/** The path of the line through samples. */
export const buildLineD = (heights: readonly number[]): string => line().curve(CURVE)(samplesToPoints(heights)) ?? '';

/** The path of the area between the line and the baseline. */
export const buildAreaD = (heights: readonly number[], baseline: number): string =>
  area().curve(CURVE).y0(baseline)(samplesToPoints(heights)) ?? '';

/** Evenly spaced values for the line. Every value is among them or, where they are too many, every peak and dip. */
export function samplesOf(values: readonly number[]): number[] {
  if (values.length > MAX_SAMPLES) return extremesOf(values, MAX_SAMPLES / 2);
  const gaps = Math.max(1, values.length - 1);
  return resample(values, Math.ceil((RESAMPLE_POINTS - 1) / gaps) * gaps + 1);
}

/** Exactly `count` numbers along the straight lines between the values. */
export function resample(values: readonly number[], count: number): number[] {
  return Array.from({ length: count }, (_, index) => {
    const at = (index * (values.length - 1)) / (count - 1);
    const before = values[Math.floor(at)] ?? 0;
    const after = values[Math.ceil(at)] ?? 0;
    return before + (after - before) * (at % 1);
  });
}

/** The lowest and the highest value of each stretch, in the order in which they come. */
function extremesOf(values: readonly number[], stretches: number): number[] {
  const startOf = (index: number): number => Math.round((index * values.length) / stretches);
  return Array.from({ length: stretches }, (_, index) => {
    const stretch = values.slice(startOf(index), startOf(index + 1));
    const low = Math.min(...stretch);
    const high = Math.max(...stretch);
    return stretch.indexOf(low) < stretch.indexOf(high) ? [low, high] : [high, low];
  }).flat();
}

/** The place across the box, in percent, of a fraction of the way from the first point to the last. */
const fracToPct = scaleLinear([(PAD_X / VB_W) * 100, (1 - PAD_X / VB_W) * 100]);

export const acrossPct = (index: number, count: number): number => fracToPct(count > 1 ? index / (count - 1) : 0);

/** The points that have a label under them: the first, the middle and the last one. */
export const labelledPoints = (count: number): number[] =>
  count === 0 ? [] : [...new Set([0, Math.round((count - 1) / 2), count - 1])];
