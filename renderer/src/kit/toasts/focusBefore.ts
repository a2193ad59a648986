import { focusOn } from '../fields/figureBoxes';
/** The `ref` of a toast. When a toast goes that has the focus, the focus returns to where it was before the toasts. */
export function returnFocus(toast: HTMLElement | null): (() => void) | undefined {
  // The focus may also lie on the frame that the toaster puts around a toast.
  const frame = toast?.closest('[role=listitem]');
  if (!frame) return undefined;
  let before = workIn(document.activeElement);
  const follow = ({ target }: FocusEvent): void => {
    before = workIn(target) ?? before;
  };
  document.addEventListener('focusin', follow);
  return () => {
    document.removeEventListener('focusin', follow);
    // React ignores what happens while it removes the toast.
    if (frame.contains(document.activeElement)) queueMicrotask(() => focusOn(before));
  };
}

/** An element in which somebody works: none of a toast, nor the invisible ones that lead the Tab key from group to group. */
const workIn = (element: EventTarget | null): HTMLElement | undefined =>
  element instanceof HTMLElement &&
  element !== document.body &&
  !element.closest('[data-toaster-position], [data-tabster-dummy]')
    ? element
    : undefined;
