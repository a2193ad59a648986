import { focusOn } from '../fields/figureBoxes';
import { useCallback, useLayoutEffect, useRef, useState, type KeyboardEvent, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { defaultRangeExtractor, useVirtualizer, type Range, type VirtualizerOptions } from '@tanstack/react-virtual';
import { placeInList } from '../dialogs/dialogFocus';

/** Draws the rows in view, mostly `height` high, and leads the keyboard by the `data-index` that each carries. */
export function useRows(
  scroller: RefObject<HTMLElement | null>,
  count: number,
  height: number,
  measures?: Partial<VirtualizerOptions<HTMLElement, HTMLElement>>,
) {
  const [focused, setActive] = useState(0);
  /** The one row that Tab stops at. It stays drawn, however far the list is scrolled away from it. */
  const active = Math.max(0, Math.min(focused, count - 1));
  const rangeExtractor = useCallback(
    (range: Range) => [...new Set([...defaultRangeExtractor(range), active])].sort((a, b) => a - b),
    [active],
  );
  const virtualizer = useVirtualizer({
    ...measures,
    count,
    getScrollElement: () => scroller.current,
    estimateSize: () => height,
    overscan: 6,
    initialRect: { width: 0, height: 800 },
    useFlushSync: false,
    rangeExtractor,
  });

  useFocusAfterDeletion(scroller, count);

  const goTo = (index: number): void => {
    // The row may not be drawn yet.
    flushSync(() => setActive(index));
    focusOn(scroller.current?.querySelector<HTMLElement>(`[data-index="${index}"]`), { preventScroll: true });
    virtualizer.scrollToIndex(index);
  };

  /** Moves the focus on from a row as the key asks, and answers whether it did. */
  const step = (key: string, from: number): boolean => {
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
    if (wanted === undefined) return false;
    goTo(Math.max(0, Math.min(count - 1, wanted)));
    return true;
  };

  return { virtualizer, active, setActive, goTo, step };
}

/** Gives the focus of a deleted row to the one that moves up, or to the button of the list's empty state. */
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
