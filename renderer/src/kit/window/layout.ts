import { useSyncExternalStore } from 'react';
import { pageZoom } from './pageZoom';

type Layout = 'phone' | 'tablet' | 'desktop';

/** Widths in pixels. */
export const BREAKPOINTS = {
  /** Below it the layout is the phone's. */
  PHONE_MAX: 768,
  /** From it up the layout is the desktop's. */
  TABLET_MAX: 1024,
  /** The width at which the top bar can show all its actions beside the navigation rail. */
  FULL_ACTIONS_MIN: 900,
} as const;

export const TOPBAR_HEIGHT = 56;
export const BOTTOMNAV_HEIGHT = 60;
export const SIDE_WIDTH_COLLAPSED = 48;

export function layoutFor(width: number): Layout {
  if (width < BREAKPOINTS.PHONE_MAX) return 'phone';
  return width < BREAKPOINTS.TABLET_MAX ? 'tablet' : 'desktop';
}

/**
 * Styles for windows up to a width. A media query would go by the size on the screen, and keep the wide layout in a page
 * that is zoomed in until little fits beside each other.
 */
export const windowUpTo = (width: number) => `@container window (max-width: ${width}px)` as const;
export const windowFrom = (width: number) => `@container window (min-width: ${width}px)` as const;

/** The layout class and width of the window; draws the view again when it is resized. */
export function useResponsiveLayout(): { layout: Layout; width: number } {
  const width = useSyncExternalStore(watchSize, () => window.innerWidth / pageZoom());
  return { layout: layoutFor(width), width };
}

function watchSize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}
