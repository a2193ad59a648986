import type { PointerEvent } from 'react';

/** Gives a text that is cut off a tip with the whole of it, as soon as the pointer is on it. */
export function showWhole({ currentTarget: text }: PointerEvent<HTMLElement>): void {
  const isCut = text.scrollWidth > text.clientWidth || text.scrollHeight > text.clientHeight;
  const whole = text instanceof HTMLInputElement ? text.value : text.innerText;
  text.title = isCut ? whole : '';
}
