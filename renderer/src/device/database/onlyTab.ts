import { useSyncExternalStore } from 'react';
import { openOnce } from './openOnce';

const LOCK = 'tavo.database';

let isWaiting = false;
const listeners = new Set<() => void>();

/**
 * Resolves once this tab alone has the browser's database, and keeps it until the tab closes. Two tabs that each save
 * the whole of it would undo each other's sales. A tab that had to wait starts anew.
 */
export const becomeOnlyTab = openOnce(async (): Promise<void> => {
  if (await claim({ ifAvailable: true })) return;
  isWaiting = true;
  for (const listener of [...listeners]) listener();
  await claim({});
  // The other tab may have changed anything that this one has read: the settings, or who is signed in.
  location.reload();
  await new Promise(() => undefined);
});

/** Whether this tab waits for another one to close. */
export const useIsOtherTabOpen = (): boolean =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    () => isWaiting,
  );

const claim = (options: LockOptions): Promise<boolean> =>
  new Promise((resolve, reject) => {
    const hold = (lock: Lock | null): Promise<void> | undefined => {
      resolve(lock !== null);
      // The browser gives the lock back when the page ends.
      return lock ? new Promise(() => undefined) : undefined;
    };
    navigator.locks.request(LOCK, options, hold).catch(reject);
  });
