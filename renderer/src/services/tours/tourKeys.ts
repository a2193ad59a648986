import { isNavKey, pageFor } from '#data/navigation/nav';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
import type { TourStep } from './steps';
import { TOURS, type TourKey } from './tours';

/** The pages that list documents of one kind share a tour. */
const DOC_TOUR_KEYS: ReadonlySet<string> = new Set([...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS]);

const isTourKey = (key: string): key is TourKey => Object.hasOwn(TOURS, key);

/** Which tour a page plays. Takes a navigation key, or what a screen named itself with `setScreenKey`. */
export function tourKeyFor(key: string | undefined): TourKey {
  if (!key) return '_default';
  const page = isNavKey(key) ? pageFor(key) : key;
  if (DOC_TOUR_KEYS.has(page)) return 'doc-list';
  return isTourKey(page) ? page : '_default';
}

export const stepsFor = (key: string | undefined): readonly TourStep[] => TOURS[tourKeyFor(key)];
