import { createContext, useContext, useSyncExternalStore } from 'react';
import type { BillState } from '../billState';
import type { BillEntry } from '../operations';

export const BillContext = createContext<BillEntry | null>(null);

export function useBillEntry(): BillEntry {
  const entry = useContext(BillContext);
  if (!entry) throw new Error('There is no bill around this view.');
  return entry;
}

/**
 * A part of the bill's state. The view is drawn again only when that part changes, so `pick` must not answer a new
 * object each time.
 */
export function useBill<Part>(pick: (state: BillState) => Part): Part {
  const { subscribe, getState } = useBillEntry();
  return useSyncExternalStore(subscribe, () => pick(getState()));
}
