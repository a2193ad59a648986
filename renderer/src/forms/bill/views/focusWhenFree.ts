import { focusOn, isDialogOpen } from '#kit';

/** Marks the box for the money. */
export const TAKES_MONEY = { 'data-takes-money': '' };

let endWaiting = (): void => {};

/**
 * Focuses the box as soon as no dialog is in front of it, however long that takes. It gives up once the box has had the
 * focus: the user may have gone on from there already. So it does when another box is to get it.
 * A cashier who gets one more item while they take the money goes on taking it.
 */
export function focusWhenFree({ current: box }: { current: HTMLInputElement | null }, isItemAdded = false): void {
  endWaiting();
  const { activeElement: at } = document;
  if (!box || at === box) return;
  // The box follows the total, and what is typed next replaces that.
  if (isItemAdded && at instanceof HTMLInputElement && at.matches('[data-takes-money]'))
    return void setTimeout(() => at.select());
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
