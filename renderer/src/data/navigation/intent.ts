import { useEffectEvent, useLayoutEffect } from 'react';
import type { SettingsCategoryKey } from './settingsCategories';

/** What the page that opens next should select, and which page it is meant for. */
export type NavIntent =
  | { type: 'party' | 'item-category' | 'expense-category' | 'bank-account' | 'loan-account' | 'cheque'; id: number }
  | { type: 'item'; id: number; tab: 'products' | 'services' }
  | { type: 'doc'; docKey: string; ref: string }
  | { type: 'report'; key: string }
  | { type: 'setting'; category: SettingsCategoryKey; label: string };

type IntentOf<T extends NavIntent['type']> = NavIntent & { type: T; at: number };

/** After this a page opens as usual, so that an unclaimed intent doesn't surprise anybody later. */
const LIFETIME_MS = 5000;

let pending: (NavIntent & { at: number }) | undefined;
const openPages = new Set<() => void>();

/** Leaves word for the page that the caller is about to open, or that is open already; without an intent, takes it back. */
export function setNavIntent(intent?: NavIntent): void {
  pending = intent && { ...intent, at: Date.now() };
  for (const ask of openPages) ask();
}

/**
 * Hands a page its intents: the one that waits when it opens, and each that is set while it is open. Where several
 * pages share a type, as the document lists do, `isMine` leaves the others' intents for them.
 */
export function useNavIntent<T extends NavIntent['type']>(
  type: T,
  follow: (intent: IntentOf<T>) => void,
  isMine: (intent: IntentOf<T>) => boolean = () => true,
): void {
  const ask = useEffectEvent(() => {
    const intent = pending && isOfType(pending, type) && isMine(pending) && consumeNavIntent(type);
    if (intent) follow(intent);
  });
  // Before the paint, so that the page is never seen without what it was opened for.
  useLayoutEffect(() => {
    const listener = (): void => ask();
    listener();
    openPages.add(listener);
    return () => void openPages.delete(listener);
  }, []);
}

/** Takes the waiting intent if it is of this type. */
export function consumeNavIntent<T extends NavIntent['type']>(type: T): IntentOf<T> | undefined {
  const found = pending;
  if (!found || !isOfType(found, type)) return undefined;
  pending = undefined;
  return Date.now() - found.at <= LIFETIME_MS ? found : undefined;
}

const isOfType = <T extends NavIntent['type']>(intent: NavIntent & { at: number }, type: T): intent is IntentOf<T> =>
  intent.type === type;
