import { Listeners } from '#basics/listeners';
import { pageZoom } from '../window/pageZoom';

// Most toasts go before anybody misses what they cover. Those that stay would keep the last rows of a list from being
// pressed, so the list lets them be scrolled above the toasts.

const staying = new Set<HTMLElement>();
const listeners = new Listeners();

/** Calls `listener` when toasts that stay come, move or go, until the function it returns is called. */
export const onToastsMoved = listeners.add;

/** The `ref` of a toast that stays. */
export function markAsStaying(toast: HTMLElement | null): (() => void) | undefined {
  // The toasts stand on each other, so that each moves with the size of the whole stack.
  const stack = toast?.parentElement?.closest('[data-toaster-position]');
  if (!toast || !stack) return undefined;
  staying.add(toast);
  const sizes = new ResizeObserver(() => listeners.tell());
  sizes.observe(stack);
  return () => {
    sizes.disconnect();
    staying.delete(toast);
    listeners.tell();
  };
}

/** How much of an element's foot lies under toasts that stay, in the page's own pixels. It may be in sight only down to `end`. */
export function heightUnderToasts(element: HTMLElement, end?: number): number {
  const { left, right, bottom } = element.getBoundingClientRect();
  const heights = [...staying].map((toast) => {
    const place = toast.getBoundingClientRect();
    return place.left < right && place.right > left ? (end ?? bottom) - place.top : 0;
  });
  return Math.max(0, ...heights) / pageZoom();
}
