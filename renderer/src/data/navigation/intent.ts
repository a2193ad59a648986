import type { SettingsCategoryKey } from './settingsCategories';

/** What the page that opens next should select, and which page it is meant for. */
export type NavIntent =
  | { type: 'party' | 'item-category' | 'expense-category' | 'bank-account' | 'loan-account' | 'cheque'; id: number }
  | { type: 'item'; id: number; tab: 'products' | 'services' }
  | { type: 'doc'; docKey: string; ref: string }
  | { type: 'report'; key: string }
  | { type: 'setting'; category: SettingsCategoryKey; label: string };

export type IntentOf<T extends NavIntent['type']> = NavIntent & { type: T; at: number };

/** After this a page opens as usual, so that an unclaimed intent doesn't surprise anybody later. */
const LIFETIME_MS = 5000;

let pending: (NavIntent & { at: number }) | undefined;

/** Leaves word for the page that the caller is about to open; without an intent, takes it back. */
export function setNavIntent(intent?: NavIntent): void {
  pending = intent && { ...intent, at: Date.now() };
}

/** Takes the waiting intent if it is of this type. Each page asks once, when it opens. */
export function consumeNavIntent<T extends NavIntent['type']>(type: T): IntentOf<T> | undefined {
  const found = pending;
  if (!found || !isOfType(found, type)) return undefined;
  pending = undefined;
  return Date.now() - found.at <= LIFETIME_MS ? found : undefined;
}

const isOfType = <T extends NavIntent['type']>(intent: NavIntent & { at: number }, type: T): intent is IntentOf<T> =>
  intent.type === type;
