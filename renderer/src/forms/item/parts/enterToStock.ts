import type { KeyboardEvent, RefObject } from 'react';
import { flushSync } from 'react-dom';
import { focusOn, refusesFigure } from '#kit';

/**
 * Leads Enter from the last price of a new item to its opening quantity, which stands on the next tab: without one the
 * till refuses to sell it. `open` shows that tab in `panel`.
 */
export const enterToStock =
  (panel: RefObject<HTMLElement | null>, open: () => void) =>
  (event: KeyboardEvent<HTMLElement>): void => {
    const boxes = [...event.currentTarget.querySelectorAll('input:not([readonly]), textarea')];
    if (event.key !== 'Enter' || event.target !== boxes.at(-1)) return;
    event.preventDefault();
    event.stopPropagation();
    if (refusesFigure(panel.current)) return;
    flushSync(open);
    focusOn(panel.current?.querySelector('input'));
  };
