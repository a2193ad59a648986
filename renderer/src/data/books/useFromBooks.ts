import { useMemo, useSyncExternalStore, type DependencyList } from 'react';
import { followClock } from '#kit/page/useToday';
import type { ErpDomain } from '#shared/erp/snapshot';
import { todayStr } from '#shared/rules/dates';
import { sellsWithoutStock, subscribe as followSettings } from '../settings/settingsStore';
import { goneNamesVersion } from './goneItems';
import { listedName } from './items';
import { BANK_ACCOUNTS, ITEMS, PARTIES } from './mirror';
import { isAutoRoundOffOn } from './money';
import { namesVersion } from './namesVersion';
import { subscribe as followBooks, versionOf, wholeVersion } from './versions';

/** What a view may follow beside the domains of the books. Each answers another value once it has changed. */
const BESIDE_DOMAINS = {
  /** Which parties there are, and what they are called. Every sale on credit changes a balance, but no name. */
  partyNames: namesVersion('parties', PARTIES),
  itemNames: namesVersion('items', ITEMS, listedName),
  /** What deleted items were called. */
  goneItemNames: goneNamesVersion,
  bankNames: namesVersion('bankAccounts', BANK_ACCOUNTS),
  /** How amounts are shown. */
  roundOff: isAutoRoundOffOn,
  /** Whether a sale may take more than there is. */
  negativeStock: () => sellsWithoutStock(),
  today: todayStr,
  /** For a view that can't know what it will read. */
  everything: wholeVersion,
};

export type Followed = ErpDomain | keyof typeof BESIDE_DOMAINS;

/**
 * Reads the books for a view, and follows them: the view is drawn again when something named has changed, and `read`
 * runs only then or when a dependency has changed.
 *
 * The mirror's lists are changed in place. Let `read` answer a copy of one (`[...UNITS]`), or what is made of the
 * answer won't see the change.
 */
export function useFromBooks<Answer>(
  read: () => Answer,
  dependencies: DependencyList,
  ...followed: readonly [Followed, ...Followed[]]
): Answer {
  const stateNow = (): string => followed.map(stateOf).join(' ');
  const state = useSyncExternalStore(followed.includes('today') ? followWithClock : follow, stateNow, stateNow);
  // eslint-disable-next-line react-hooks/exhaustive-deps -- Lint checks the dependencies where the hook is called.
  return useMemo(read, [state, ...dependencies]);
}

const isBesideDomains = (followed: Followed): followed is keyof typeof BESIDE_DOMAINS => followed in BESIDE_DOMAINS;

const stateOf = (followed: Followed): string | number | boolean =>
  isBesideDomains(followed) ? BESIDE_DOMAINS[followed]() : versionOf(followed);

function follow(look: () => void): () => void {
  const ends = [followBooks(look), followSettings(look)];
  return () => ends.forEach((end) => end());
}

function followWithClock(look: () => void): () => void {
  const ends = [follow(look), followClock(look)];
  return () => ends.forEach((end) => end());
}
