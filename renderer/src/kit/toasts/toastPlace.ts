import { useEffect, useSyncExternalStore, type RefObject } from 'react';

/** The corner that new toasts go to, their distance from its two edges in pixels, and how many it holds. */
interface ToastPlace {
  position: 'bottom-end' | 'top-end';
  vertical: number;
  horizontal: number;
  most: number;
}

const CORNER: ToastPlace = { position: 'bottom-end', vertical: 16, horizontal: 20, most: Infinity };
/** What a toast takes, with some air to both sides. */
const TOAST_WIDTH = 330;
const MOST_BESIDE_WORK = 2;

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
 * Keeps toasts out of the way of a page where one thing quickly follows another, for as long as it shows. They stand
 * beside its `head` where there is room, else above its `foot`, and the oldest one goes when there would be more than
 * two.
 */
export function useToastsClearOf(head: RefObject<HTMLElement | null>, foot: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const measure = (): void => {
      const above = head.current?.getBoundingClientRect();
      const below = foot.current?.getBoundingClientRect();
      if (!above || !below) return;
      const isMirrored = getComputedStyle(document.documentElement).direction === 'rtl';
      const room = isMirrored ? above.left : innerWidth - above.right;
      if (room >= TOAST_WIDTH)
        move({ ...CORNER, position: 'top-end', vertical: above.top - CORNER.vertical, most: MOST_BESIDE_WORK });
      else move({ ...CORNER, vertical: innerHeight - below.top + CORNER.vertical, most: MOST_BESIDE_WORK });
    };
    const sizes = new ResizeObserver(measure);
    for (const element of [head.current, foot.current, document.documentElement]) if (element) sizes.observe(element);
    return () => {
      sizes.disconnect();
      move(CORNER);
    };
  }, [head, foot]);
}
