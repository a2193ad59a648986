import { focusOn } from '../fields/figureBoxes';
import { useCallback, useLayoutEffect, useRef, useState, type KeyboardEvent, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { defaultRangeExtractor, type Range } from '@tanstack/react-virtual';
import { placeInList } from '../dialogs/dialogFocus';

interface RowFocus {
  /** The one row that Tab stops at. */
  active: number;
  /** For a row that got the focus by other means. */
  setActive: (index: number) => void;
  /** Keeps that row drawn, however far the list is scrolled away from it. */
  rangeExtractor: (range: Range) => number[];
  /** Moves the focus on from a row as the key asks, and answers the row to scroll to; nothing for any other key. */
  step: (key: string, from: number) => number | undefined;
}

/** The keyboard in a list that draws only the rows in view. Each row carries its place as `data-index`. */
export function useRowFocus(scroller: RefObject<HTMLElement | null>, count: number): RowFocus {
  const [focused, setActive] = useState(0);
  const active = Math.max(0, Math.min(focused, count - 1));
  const rangeExtractor = useCallback(
    (range: Range) => [...new Set([...defaultRangeExtractor(range), active])].sort((a, b) => a - b),
    [active],
  );

  useFocusAfterDeletion(scroller, count);

  const step = (key: string, from: number): number | undefined => {
    const { clientHeight = 0, scrollHeight = 1 } = scroller.current ?? {};
    const page = Math.max(1, Math.floor((count * clientHeight) / scrollHeight) - 2);
    const wanted = {
      ArrowDown: from + 1,
      ArrowUp: from - 1,
      PageDown: from + page,
      PageUp: from - page,
      Home: 0,
      End: count - 1,
    }[key];
    if (wanted === undefined) return undefined;
    const next = Math.max(0, Math.min(count - 1, wanted));
    // The row may not be drawn yet.
    flushSync(() => setActive(next));
    focusOn(scroller.current?.querySelector<HTMLElement>(`[data-index="${next}"]`), { preventScroll: true });
    return next;
  };

  return { active, setActive, rangeExtractor, step };
}

/**
 * A row that is deleted takes the focus with it. The list then gives it to the row that moves up, or to the button of
 * its empty state.
 */
export function useFocusAfterDeletion(list: RefObject<HTMLElement | null>, count: number): void {
  const last = useRef(count);
  useLayoutEffect(() => {
    const isFewer = count < last.current;
    last.current = count;
    if (isFewer && list.current && document.activeElement === document.body)
      focusOn(placeInList(list.current), { preventScroll: true });
  }, [list, count]);
}

/** Where a drawn row stands now. A record that comes in above it moves it, and it keeps the focus. */
export const placeOf = (row: HTMLElement): number => Number(row.dataset.index);

/** For the search box over a list: the arrow key down leads from there to what was found. */
export function goToFound(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'ArrowDown') return;
  event.preventDefault();
  // The list that lies nearest to the box.
  let around = event.currentTarget.parentElement;
  while (around && !placeInList(around)) around = around.parentElement;
  focusOn(around && placeInList(around));
}
