import { focusOn, isDialogOpen } from '#kit';

let endWaiting = (): void => {};

/**
 * Focuses the box as soon as no dialog is in front of it, however long that takes. It gives up once the box has had the
 * focus: the user may have gone on from there already. So it does when another box is to get it.
 */
export function focusWhenFree({ current: box }: { current: HTMLInputElement | null }): void {
  endWaiting();
  if (!box || document.activeElement === box) return;
  // At once if it can be, because the cashier may have gone on to another field a moment later.
  if (!isDialogOpen(box)) return focusOn(box, { preventScroll: true });
  const dialogs = new MutationObserver(() => {
    if (isDialogOpen(box)) return;
    dialogs.disconnect();
    focusOn(box, { preventScroll: true });
  });
  endWaiting = () => dialogs.disconnect();
  dialogs.observe(document.body, { childList: true, subtree: true });
  box.addEventListener('focus', () => dialogs.disconnect(), { once: true });
}
