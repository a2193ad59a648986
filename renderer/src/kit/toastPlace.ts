import { useEffect, useSyncExternalStore, type RefObject } from 'react';

/** Where the stack of toasts stands, in pixels from the window's bottom and end, and how many it holds. */
interface ToastPlace {
  vertical: number;
  horizontal: number;
  most: number;
}

const CORNER: ToastPlace = { vertical: 16, horizontal: 20, most: Infinity };
/** What a toast takes, with some air to both sides. */
const TOAST_WIDTH = 324;
const MOST_BESIDE_WORK = 3;

let place = CORNER;
const listeners = new Set<() => void>();

function move(next: ToastPlace): void {
  place = next;
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const toastPlace = (): ToastPlace => place;
export const useToastPlace = (): ToastPlace => useSyncExternalStore(subscribe, toastPlace);

/**
 * Keeps toasts out of the way of a page where one thing quickly follows another, for as long as it shows. They stand above
 * `footer` and, where there is room, beside `side`, and the oldest one goes when there would be more than three.
 */
export function useToastsClearOf(footer: RefObject<HTMLElement | null>, side: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const elements = [footer.current, side.current, document.documentElement];
    const measure = (): void => {
      const [below, beside] = elements.map((element) => element?.getBoundingClientRect());
      const isMirrored = getComputedStyle(document.documentElement).direction === 'rtl';
      const taken = beside ? (isMirrored ? beside.right : innerWidth - beside.left) + CORNER.vertical : 0;
      move({
        vertical: below ? innerHeight - below.top + CORNER.vertical : CORNER.vertical,
        horizontal: innerWidth - taken < TOAST_WIDTH ? CORNER.horizontal : Math.max(taken, CORNER.horizontal),
        most: MOST_BESIDE_WORK,
      });
    };
    const sizes = new ResizeObserver(measure);
    for (const element of elements) if (element) sizes.observe(element);
    return () => {
      sizes.disconnect();
      move(CORNER);
    };
  }, [footer, side]);
}
