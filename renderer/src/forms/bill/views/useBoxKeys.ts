import type { FocusEvent, KeyboardEvent, RefObject } from 'react';
import { flushSync } from 'react-dom';
import { focusOn, focusRefused, writeAnew } from '#kit';
import { focusLastQty } from './CartTable';
import { useBillEntry } from './useBill';

/**
 * For what holds the boxes of a bill: Escape puts back what a box held when the cursor came, and else leads to the search box.
 * Enter leaves no figure behind that can't be meant. What is typed after it would go somewhere else. A text that is typed
 * on a button is for the search box: Enter would press the button, and the bill be stored without it.
 */
export function useBoxKeys(search: RefObject<HTMLInputElement | null>) {
  const entry = useBillEntry();
  return {
    onFocus: (_: FocusEvent): void => entry.enterBox(),
    // Before a list hears of it, which would only close.
    onKeyDownCapture: (event: KeyboardEvent): void => {
      const { key, target, currentTarget } = event;
      const isBox = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
      // A dialog over the bill has boxes of its own.
      if (!(target instanceof Node) || !currentTarget.contains(target)) return;
      if (isTextOnButton(event)) return writeAnew(search.current);
      if (!isBox) return;
      // A figure with a star counts the next item wherever it is typed. The money stays as it was.
      if (key === '*' && target.matches('[data-takes-money]')) {
        const figure = target.value;
        flushSync(entry.takeBackTyped);
        entry.setSearch(`${figure}*`);
        event.preventDefault();
        return focusRefused(target);
      }
      // The items stand above the money.
      if (key === 'ArrowUp' && target.inputMode === 'decimal' && !target.closest('tbody')) {
        event.preventDefault();
        event.stopPropagation();
        return focusLastQty(entry.getState().draft);
      }
      const isTakenBack = key === 'Escape' && flushSync(entry.takeBackTyped);
      // An open list closes first.
      if (key === 'Escape' && !isTakenBack && target.ariaExpanded !== 'true') focusOn(search.current);
      const isRefused = key === 'Enter' && target.inputMode === 'decimal' && entry.refusesFigure();
      if (!isTakenBack && !isRefused) return;
      event.preventDefault();
      event.stopPropagation();
      if (isTakenBack) focusRefused(target);
    },
  };
}

/** A space presses the button, and a list of choices goes to the one that begins with the letter. */
const isTextOnButton = ({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  target instanceof HTMLButtonElement &&
  target.role !== 'combobox' &&
  key.length === 1 &&
  key !== ' ' &&
  !(ctrlKey || altKey || metaKey);
