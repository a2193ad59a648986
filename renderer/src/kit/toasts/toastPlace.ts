import { useEffect, useSyncExternalStore, type RefObject } from 'react';
import { Listeners } from '#basics/listeners';
import { pageZoom } from '../window/pageZoom';
import { heightUnderToasts, onToastsMoved } from './underToasts';

/** How far toasts stand from the window's bottom and end edges in pixels, and how many successes show at once. */
interface ToastPlace {
  kind: 'corner' | 'besideWork' | 'besideTiles';
  vertical: number;
  horizontal: number;
  most: number;
}

const CORNER: ToastPlace = { kind: 'corner', vertical: 16, horizontal: 20, most: Infinity };
/** Wider than in the corner, so that a sentence takes fewer lines. */
export const WIDTH_BESIDE_WORK = 340;
/** So narrow that the tiles beneath the rows can still be read and pressed where a toast lies over their ends. */
export const WIDTH_BESIDE_TILES = 216;
const GAP = 12;
/** The room that the corner beneath a `foot` needs for a toast. */
const ROOM_BENEATH = 140;
/** The room beside the figures from which on the toasts leave the buttons there free. */
const ROOM_FOR_TWO = 2 * WIDTH_BESIDE_WORK;

/** Where toasts stand while no busy page keeps them away. */
let rest = CORNER;
let place = rest;
const listeners = new Listeners();

function move(next: ToastPlace): void {
  place = next;
  listeners.tell();
}

function restAt(next: ToastPlace): void {
  const isResting = place === rest;
  rest = next;
  if (isResting) move(next);
}

export const toastPlace = (): ToastPlace => place;
export const useToastPlace = (): ToastPlace => useSyncExternalStore(listeners.add, toastPlace);

/** How far a phone's tabs, and the button that floats above them, reach up from the foot of the window. */
const reaches = new Set<{ height: number }>();

/** Keeps toasts above a part at the foot of a phone's window, for as long as that shows. */
export function useToastsAbove(part: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (!part.current) return undefined;
    const reach = { height: (innerHeight - part.current.getBoundingClientRect().top) / pageZoom() };
    const rise = (): void => {
      const height = Math.max(...[...reaches].map((one) => one.height));
      restAt(reaches.size ? { ...CORNER, vertical: height + CORNER.vertical, horizontal: GAP } : CORNER);
    };
    reaches.add(reach);
    rise();
    return () => {
      reaches.delete(reach);
      rise();
    };
  }, [part]);
}

/**
 * Keeps toasts from covering a busy page such as the checkout, for as long as it shows. They stand above its `foot`, unless
 * there is room beneath, and beside its `figures`, if it has any, where there is room. Else those can be scrolled above them.
 * Two successes show at a time, or only a narrow one where they would lie over the buttons beneath the rows.
 */
export function useToastsClearOf(figures: RefObject<HTMLElement | null>, foot: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const measure = (): void => {
      const beside = figures.current?.getBoundingClientRect();
      const below = foot.current?.getBoundingClientRect();
      if (!below) return;
      const zoom = pageZoom();
      if ((innerHeight - below.bottom) / zoom > ROOM_BENEATH) {
        move(rest);
        return;
      }
      const isRtl = getComputedStyle(document.documentElement).direction === 'rtl';
      const room = beside ? (isRtl ? innerWidth - beside.right : beside.left) / zoom : 0;
      const isBeside = room >= WIDTH_BESIDE_WORK + GAP;
      const isRoomy = room >= ROOM_FOR_TWO;
      move({
        kind: isBeside && !isRoomy ? 'besideTiles' : 'besideWork',
        vertical: (innerHeight - below.top) / zoom + GAP,
        horizontal: isBeside ? innerWidth / zoom - room + GAP : GAP,
        most: isRoomy ? 2 : 1,
      });
    };
    const sizes = new ResizeObserver(measure);
    for (const element of [figures.current, foot.current, document.documentElement])
      if (element) sizes.observe(element);
    const unfollow = onToastsMoved(() => {
      const [above, below] = [figures.current, foot.current];
      if (above && below)
        above.style.marginBlockEnd = `${heightUnderToasts(above, below.getBoundingClientRect().top)}px`;
    });
    return () => {
      unfollow();
      sizes.disconnect();
      move(rest);
    };
  }, [figures, foot]);
}
