import { focusOn } from '../fields/figureBoxes';
import { useEffect, useLayoutEffect, useState } from 'react';
import { besideRow } from './removedRow';
import { followEnter } from './secondClick';

/** Where the focus returns after a dialog. An entry of a menu is gone by then, so that is the menu's button. */
function openerOf(focused: Element | null): HTMLElement | null {
  const menuButton = focused?.closest('[role=menu]')?.getAttribute('aria-labelledby');
  const opener = menuButton ? document.getElementById(menuButton) : focused;
  return opener instanceof HTMLElement && opener !== document.body ? opener : null;
}

/** Whether a dialog covers the window, or a view in it. What lies under it then leaves the keyboard alone. */
export const isDialogOpen = (over: Element | null = null): boolean =>
  [...document.querySelectorAll('[aria-modal=true]')].some((dialog) => !dialog.contains(over));

const frontDialog = (): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('[aria-modal=true]')].at(-1);

/** Marks the button of a dialog that the key for saving presses, too. It never is one that throws something away. */
export const FINISHES = { 'data-finishes': '' };

/** Marks a form in which nobody has entered anything yet. The key for saving was meant for what lies beneath it. */
export const UNTOUCHED = { 'data-untouched': '' };

/** Presses that button in the dialog that lies in front. The focus goes there first, as it does at a click. */
export function finishDialog(): void {
  const button = frontDialog()?.querySelector<HTMLElement>('[data-finishes]:not([data-untouched] *)');
  focusOn(button);
  button?.click();
}

/**
 * Lets a dialog take the keyboard in the moment in which it shows. What moves the focus are effects, which React puts off
 * until the dialog is painted, and a key pressed before that would go to what lies behind. A change of state has them run
 * at once. Place it inside the dialog's surface.
 */
export function FocusAtOnce() {
  const [, hurry] = useState(false);
  useLayoutEffect(() => hurry(true), []);
  return null;
}

/** The element that had the focus when `open` last turned on. */
export function useOpener(open: boolean): HTMLElement | null {
  const [{ opener, wasOpen }, set] = useState<{ opener: HTMLElement | null; wasOpen: boolean }>({
    opener: null,
    wasOpen: false,
  });
  if (open !== wasOpen) set({ opener: open ? openerOf(document.activeElement) : opener, wasOpen: open });
  return opener;
}

/**
 * Where the keyboard goes on in a list after a record was deleted: the row that Tab stops at, or the button that adds the
 * first record to an empty list. A grid goes before the master list beside it.
 */
export const placeInList = (around: ParentNode): HTMLElement | null =>
  around.querySelector<HTMLElement>('[role=grid] [data-index][tabindex="0"]') ??
  around.querySelector<HTMLElement>('[data-index][tabindex="0"], [data-adds-first]');

/**
 * Returns the focus to what had it before the dialog, or to the list if that was deleted with its record. If the list is
 * gone too, the dialog beneath takes it, or the page. Place it inside the dialog's surface: it acts when that disappears.
 */
export function ReturnFocus({ to }: { to: HTMLElement | null }) {
  useEffect(() => {
    const [grid, page] = [to?.closest('[role=grid]'), to?.closest('[role=dialog], main')];
    const findBeside = to && !grid ? besideRow(to) : undefined;
    const ignoreSecondEnter = followEnter();
    return () => {
      let place = to;
      ignoreSecondEnter(() => place);
      requestAnimationFrame(() => {
        if (!isFocusLost(to)) return;
        // The last row takes its grid with it.
        const around = [grid, page].find((one) => one?.isConnected);
        if (!to?.isConnected) place = findBeside?.() ?? (around ? placeInList(around) : null);
        if (place) return focusOn(place);
        // A dialog that closed together with this one may return the focus to its own opener first.
        requestAnimationFrame(() => {
          const front = frontDialog();
          const isLost = front ? !front.contains(document.activeElement) : isFocusLost(to);
          if (isLost) focusOn(front ?? document.querySelector('main'));
        });
      });
    };
  }, [to]);
  return null;
}

const isFocusLost = (opener: HTMLElement | null): boolean => {
  const { activeElement } = document;
  return !activeElement || activeElement === document.body || wasMovedByToolkit(activeElement, opener);
};

/**
 * Whether Fluent UI moved the focus there by itself. It only remembers the buttons of menus and pop-ups, so it returns
 * to the one that was used last, whatever opened the dialog.
 */
const wasMovedByToolkit = (focused: Element, opener: HTMLElement | null): boolean =>
  focused.matches('[data-tabster*=restorer]') &&
  focused.closest('[aria-modal=true]') === (opener?.closest('[aria-modal=true]') ?? null);

/** Where the typing in a form begins. */
export const firstField = (form: HTMLElement | null): HTMLElement | null | undefined =>
  form?.querySelector<HTMLElement>(
    'input:not(:disabled, [type=hidden], [type=radio]), textarea:not(:disabled), select:not(:disabled), [role=combobox]',
  );
