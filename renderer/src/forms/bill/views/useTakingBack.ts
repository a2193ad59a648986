import type { FocusEvent, KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { focusRefused } from '#kit';
import { useBillEntry } from './useBill';

/** For what holds the boxes of a bill: Escape puts back what a box held when the cursor came, and does nothing else then. */
export function useTakingBack() {
  const entry = useBillEntry();
  return {
    onFocus: (_: FocusEvent): void => entry.enterBox(),
    // Before a list hears of it, which would only close.
    onKeyDownCapture: (event: KeyboardEvent): void => {
      const { key, target, currentTarget } = event;
      const isBox = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
      // A dialog over the bill has boxes of its own.
      if (key !== 'Escape' || !isBox || !currentTarget.contains(target)) return;
      if (!flushSync(entry.takeBackTyped)) return;
      event.preventDefault();
      event.stopPropagation();
      focusRefused(target);
    },
  };
}
