import { useEffect, type FocusEvent, type KeyboardEvent, type RefObject } from 'react';
import { flushSync } from 'react-dom';
import { focusOn, focusRefused, isDialogOpen, writeAnew } from '#kit';
import { isField } from '#services/scanning';
import { writesText, type KeyPress } from '#shared/shortcuts/accelerator';
import { focusLastQty } from './CartTable';
import { useBillEntry } from './useBill';

/**
 * For what holds the boxes of a bill: Escape puts back what a box held when the cursor came. Else it leads to the search box,
 * also from a list of choices or a button. Enter leaves no figure behind that can't be meant. What is typed after it would go
 * somewhere else. A name that is typed on a button or a switch, or in place of a figure, is for the search box. So is all that
 * is typed while the cursor is nowhere, as after a click beside the boxes.
 */
export function useBoxKeys(search: RefObject<HTMLInputElement | null>) {
  const entry = useBillEntry();
  useEffect(() => {
    const onKeyDown = (event: globalThis.KeyboardEvent): void => {
      const { current: box } = search;
      const isNowhere = event.target instanceof Node && event.target !== box && event.target.contains(box);
      if (isNowhere && isText(event) && !isDialogOpen(box)) writeAnew(box);
    };
    window.addEventListener('keydown', onKeyDown, { capture: true });
    return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
  }, [search]);
  return {
    onFocus: (_: FocusEvent): void => entry.enterBox(),
    // Before a list hears of it, which would only close.
    onKeyDownCapture: (event: KeyboardEvent): void => {
      const { key, target, currentTarget } = event;
      const isBox = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
      // A dialog over the bill has boxes of its own.
      if (!(target instanceof Element) || !currentTarget.contains(target)) return;
      if (isForSearch(event)) return writeAnew(search.current);
      // An open list closes first.
      const isLeft = key === 'Escape' && target.ariaExpanded !== 'true';
      if (!isBox) return isLeft ? focusOn(search.current) : undefined;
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
      if (isLeft && !isTakenBack) focusOn(search.current);
      const isRefused = key === 'Enter' && target.inputMode === 'decimal' && entry.refusesFigure();
      if (!isTakenBack && !isRefused) return;
      event.preventDefault();
      event.stopPropagation();
      if (isTakenBack) focusRefused(target);
    },
  };
}

/** A space presses buttons and scrolls pages. */
const isText = (press: KeyPress): boolean => press.key !== ' ' && writesText(press);

const isForSearch = (event: KeyboardEvent): boolean => {
  const { key, target } = event;
  if (!isText(event)) return false;
  // A list of choices goes to the one that begins with the letter.
  if (!isField(target)) return target instanceof Element && target.role !== 'combobox';
  return target instanceof HTMLInputElement && target.inputMode === 'decimal' && /\p{L}/u.test(key) && isMarked(target);
};

/** Whether the next key replaces all that the box holds. */
const isMarked = ({ selectionStart, selectionEnd, value }: HTMLInputElement): boolean =>
  selectionStart === 0 && selectionEnd === value.length;
