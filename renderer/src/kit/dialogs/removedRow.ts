import { focusOn } from '../fields/figureBoxes';
/**
 * Finds where the keyboard goes on when a row is gone with the button that removed it: the same button of the next row, or
 * else of the one before. Where no row is left, that is the first button of the card, which adds one. It has to be asked
 * for while the row is still there, and called when it is gone.
 */
export function besideRow(button: Element, row = button.closest('[role=group], li')): () => HTMLElement | null {
  const card = row?.closest('section, [role=tabpanel], [role=dialog]');
  if (!card) return () => null;
  const name = CSS.escape(button.getAttribute('aria-label') ?? '');
  const alike = [...card.querySelectorAll<HTMLElement>(`button[aria-label="${name}"]`)];
  const place = alike.findIndex((one) => one === button);
  const nearest = [...alike.slice(place + 1), ...alike.slice(0, place).reverse()];
  return () =>
    nearest.find(({ isConnected }) => isConnected) ?? (card.isConnected ? card.querySelector('button') : null);
}

/** The `ref` of a row that one of its own buttons removes at once, so that the focus doesn't go with it. */
export const passesFocusOn = (row: HTMLElement | null) => () => {
  const { activeElement } = document;
  if (!activeElement || !row?.contains(activeElement)) return;
  const findPlace = besideRow(activeElement, row);
  requestAnimationFrame(() => {
    if (document.activeElement === document.body) focusOn(findPlace());
  });
};
