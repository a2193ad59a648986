import { useSyncExternalStore, type ReactElement } from 'react';
import { Listeners } from '#basics/listeners';

/** An entry that a page adds to the top bar's menu, or that a phone's detail page offers. */
export interface PageMenuItem {
  key: string;
  label: string;
  icon: ReactElement;
  onClick: () => void;
  color?: string;
}

let items: readonly PageMenuItem[] = [];
const listeners = new Listeners();

/** Puts the page's own entries into the top bar's menu, in place of any others. */
export function setPageMenu(next: readonly PageMenuItem[] = []): void {
  items = next;
  listeners.tell();
}

/** Takes the page's entries out again. */
export function clearPageMenu(): void {
  if (items.length > 0) setPageMenu();
}

/** Calls `listener` after each change of the page menu, until the function it returns is called. */
export const subscribePageMenu = listeners.add;

/** The entries now in the page menu. */
export const pageMenuSnapshot = (): readonly PageMenuItem[] => items;

/** The page menu as a live value. */
export const usePageMenu = (): readonly PageMenuItem[] => useSyncExternalStore(subscribePageMenu, pageMenuSnapshot);
