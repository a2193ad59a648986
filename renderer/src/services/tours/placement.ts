import type { TipPlace } from './steps';

/** All in the page's own pixels. */
export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

export type Side = 'bottom' | 'top' | 'right' | 'left';

/** Where a step shows. One without a control to light has its tip in the middle of the window. */
export interface TipGeometry {
  tip: { left: number; top: number; width: number; maxHeight: number };
  /** The frame around the control. */
  spot?: Box;
  /** The tip's corner that points at the control: on which side of it the tip stands, and how far along its edge. */
  beak?: { side: Side; along: number };
}

const TIP_WIDTH = 340;
/** The space between the tip and the window's edges. */
const MARGIN = 12;
/** The space between the tip and the control. */
const GAP = 14;
const SPOT_PAD = 6;
/** How near the beak comes to the tip's corners. */
const BEAK_INSET = 18;

const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(value, high));

/** Puts a tip of this height beside a control, on the side that the step prefers if there is room. */
export function placeTip(
  window: Pick<Box, 'width' | 'height'>,
  tipHeight: number,
  control?: Box,
  place: TipPlace = 'auto',
): TipGeometry {
  const width = Math.min(TIP_WIDTH, window.width - 2 * MARGIN);
  const maxHeight = window.height - 2 * MARGIN;
  const height = Math.min(tipHeight, maxHeight);
  const inWindow = (left: number, top: number): TipGeometry['tip'] => ({
    left: clamp(left, MARGIN, Math.max(MARGIN, window.width - width - MARGIN)),
    top: clamp(top, MARGIN, Math.max(MARGIN, window.height - height - MARGIN)),
    width,
    maxHeight,
  });
  if (!control) return { tip: inWindow((window.width - width) / 2, (window.height - height) / 2) };

  const right = control.left + control.width;
  const bottom = control.top + control.height;
  const centreX = control.left + control.width / 2;
  const centreY = control.top + control.height / 2;
  const side = sideFor(place, {
    bottom: { room: window.height - bottom, needed: height + GAP },
    top: { room: control.top, needed: height + GAP },
    right: { room: window.width - right, needed: width + GAP },
    left: { room: control.left, needed: width + GAP },
  });
  const tip = {
    bottom: () => inWindow(centreX - width / 2, bottom + GAP),
    top: () => inWindow(centreX - width / 2, control.top - GAP - height),
    right: () => inWindow(right + GAP, centreY - height / 2),
    left: () => inWindow(control.left - GAP - width, centreY - height / 2),
  }[side]();
  const along =
    side === 'bottom' || side === 'top'
      ? clamp(centreX - tip.left, BEAK_INSET, width - BEAK_INSET)
      : clamp(centreY - tip.top, BEAK_INSET, height - BEAK_INSET);
  const spot = {
    left: control.left - SPOT_PAD,
    top: control.top - SPOT_PAD,
    width: control.width + 2 * SPOT_PAD,
    height: control.height + 2 * SPOT_PAD,
  };
  return { tip, spot, beak: { side, along } };
}

/** In the order in which they are tried. */
const SIDES: readonly Side[] = ['bottom', 'top', 'right', 'left'];

function sideFor(place: TipPlace, space: Record<Side, { room: number; needed: number }>): Side {
  const fits = (side: Side): boolean => space[side].room > space[side].needed;
  const wanted = SIDES.find((side) => side === place);
  if (wanted && fits(wanted)) return wanted;
  return SIDES.find(fits) ?? SIDES.reduce((best, side) => (space[side].room > space[best].room ? side : best));
}
