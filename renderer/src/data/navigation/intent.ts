import { useEffectEvent, useLayoutEffect } from 'react';
import { Listeners } from '#basics/listeners';
import type { SettingsCategoryKey } from './settingsCategories';

/** Something for the page that opens next to select, such as a party. The type says which page it is meant for. */
export type NavIntent =
  | { type: 'party' | 'item-category' | 'expense-category' | 'bank-account' | 'loan-account' | 'cheque'; id: number }
  | { type: 'item'; id: number; tab: 'products' | 'services' }
  | { type: 'doc'; docKey: string; ref: string }
  | { type: 'report'; key: string }
  | { type: 'setting'; category: SettingsCategoryKey; label: string };

type IntentOf<T extends NavIntent['type']> = NavIntent & { type: T; at: number };

/** An intent that no page has taken by then is dropped, so that it doesn't take effect at some later visit. */
const LIFETIME_MS = 5000;

let pending: (NavIntent & { at: number }) | undefined;
const openPages = new Listeners();

/** Sets the intent for the page that opens next, or is open already. Without one, it removes what is waiting. */
export function setNavIntent(intent?: NavIntent): void {
  pending = intent && { ...intent, at: Date.now() };
  openPages.tell();
}

/** Takes the waiting intent away while the user is asked something. What it answers sets the intent again. */
export function holdNavIntent(): () => void {
  const held = pending;
  pending = undefined;
  return () => setNavIntent(held);
}

/**
 * Calls `follow` with each intent of this type: the one that is waiting when the page opens, and any that is set while
 * it is open. Where several pages share a type, as the document lists do, `isMine` leaves the others' intents to them.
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
  // A layout effect, so that the selection is made before the page is first painted.
  useLayoutEffect(() => {
    const listener = (): void => ask();
    listener();
    return openPages.add(listener);
  }, []);
}

/** Returns and removes the waiting intent if it is of this type. */
export function consumeNavIntent<T extends NavIntent['type']>(type: T): IntentOf<T> | undefined {
  const found = pending;
  if (!found || !isOfType(found, type)) return undefined;
  pending = undefined;
  return Date.now() - found.at <= LIFETIME_MS ? found : undefined;
}

const isOfType = <T extends NavIntent['type']>(intent: NavIntent & { at: number }, type: T): intent is IntentOf<T> =>
  intent.type === type;
