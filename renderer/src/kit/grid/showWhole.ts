import type { PointerEvent } from 'react';

/** Gives a text that is cut off a tip with the whole of it, as soon as the pointer is on it. */
export function showWhole({ currentTarget: text }: PointerEvent<HTMLElement>): void {
  text.title = text.scrollWidth > text.clientWidth ? text.innerText : '';
}
