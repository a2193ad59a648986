const MIN_BAR_HEIGHT_PCT = 1.2;
const DENSE_LABEL_THRESHOLD = 10;
const MIN_BAR_SLOT_PX = 96;
/** Slots drawn beyond each edge, so that scrolling shows no gap before the next drawing. */
const SPARE_SLOTS = 4;

/** The visible part of a plot, in pixels. */
export interface PlotView {
  width: number;
  scrolled: number;
}

/**
 * How wide each of `count` slots is, and which of them to draw: from `first` up to `end`. A few bars share the plot;
 * many keep their room, and the plot scrolls.
 */
export function slotsInView(count: number, { width, scrolled }: PlotView) {
  if (count <= DENSE_LABEL_THRESHOLD) return { dense: false, slot: width / (count || 1), first: 0, end: count };
  const slot = MIN_BAR_SLOT_PX;
  // A list that has just become shorter is still scrolled as far as it was.
  const left = Math.min(scrolled, count * slot - width);
  return {
    dense: true,
    slot,
    first: Math.max(0, Math.floor(left / slot) - SPARE_SLOTS),
    end: Math.min(count, Math.ceil((left + width) / slot) + SPARE_SLOTS),
  };
}

export const maxMagnitudeOf = (values: readonly number[]): number =>
  values.reduce((max, value) => Math.max(max, Math.abs(value)), 0);

/** How far below the top of the plot a value lies, in percent. */
export const pctForValue = (value: number, max: number): number => ((max - value) / (max || 1)) * 100;

/**
 * A bar's height in percent. A value below zero gets the same height as one above it, and zero still gets a thin bar.
 */
export const barHeightPct = (value: number, max: number): number =>
  Math.max(MIN_BAR_HEIGHT_PCT, (Math.abs(value) / (max || 1)) * 100);
