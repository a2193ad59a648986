import { pageZoom } from '#kit';
import type { TourStep } from './steps';

/** How far inside its scrolling pane a control is brought. */
const SCROLL_MARGIN = 28;

/** The query for a step's control: a name stands for the element with that `data-tour`. */
function resolveSel(sel: string | undefined): string | undefined {
  if (!sel) return undefined;
  return /^[.#[]/.test(sel) ? sel : `[data-tour="${sel}"]`;
}

/** The control that a step points at, if it can be seen in this window. */
export function anchorOf({ sel }: TourStep): Element | undefined {
  const query = resolveSel(sel);
  const anchor = query ? document.querySelector(query) : null;
  return anchor && isVisible(anchor) ? anchor : undefined;
}

/** Those steps of a tour that the page has something to show for. */
export const visibleSteps = (steps: readonly TourStep[]): readonly TourStep[] =>
  steps.filter((step) => !step.sel || anchorOf(step));

function isVisible(element: Element): boolean {
  if (element.getClientRects().length === 0) return false;
  const { visibility, display, opacity } = getComputedStyle(element);
  if (visibility === 'hidden' || display === 'none' || opacity === '0') return false;
  const { width, height } = element.getBoundingClientRect();
  return width > 1 && height > 1;
}

/** Scrolls every pane around a control until it shows, the outermost first. */
export function scrollTargetIntoView(target: Element): void {
  for (const pane of panesAround(target).reverse()) {
    const shift = scrollShift(target.getBoundingClientRect(), pane.getBoundingClientRect(), pane.clientHeight);
    if (Math.abs(shift) > 1) pane.scrollTop += Math.round(shift / pageZoom());
  }
}

function panesAround(target: Element): Element[] {
  const panes: Element[] = [];
  for (let pane = target.parentElement; pane && pane !== document.body; pane = pane.parentElement) {
    const scrolls = /^(auto|scroll)$/.test(getComputedStyle(pane).overflowY);
    if (scrolls && pane.scrollHeight > pane.clientHeight + 4) panes.push(pane);
  }
  return panes;
}

type Span = Pick<DOMRect, 'top' | 'bottom' | 'height'>;

function scrollShift(target: Span, pane: Span, room: number): number {
  const toTop = target.top - pane.top - SCROLL_MARGIN;
  if (toTop < 0 || target.height > room - 2 * SCROLL_MARGIN) return toTop;
  return Math.max(0, target.bottom - pane.bottom + SCROLL_MARGIN);
}
