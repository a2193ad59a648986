import type { FocusEvent, KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { focusRefused } from '#kit';
import { useBillEntry } from './useBill';

/**
 * For what holds the boxes of a bill: Escape puts back what a box held when the cursor came, and does nothing else then.
 * Enter leaves no figure behind that can't be meant. What is typed after it would go somewhere else.
 */
export function useBoxKeys() {
  const entry = useBillEntry();
  return {
    onFocus: (_: FocusEvent): void => entry.enterBox(),
    // Before a list hears of it, which would only close.
    onKeyDownCapture: (event: KeyboardEvent): void => {
      const { key, target, currentTarget } = event;
      const isBox = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
      // A dialog over the bill has boxes of its own.
      if (!isBox || !currentTarget.contains(target)) return;
      const isTakenBack = key === 'Escape' && flushSync(entry.takeBackTyped);
      const isRefused = key === 'Enter' && target.inputMode === 'decimal' && entry.refusesFigure();
      if (!isTakenBack && !isRefused) return;
      event.preventDefault();
      event.stopPropagation();
      if (isTakenBack) focusRefused(target);
    },
  };
}
