import { useSyncExternalStore } from 'react';
import { Listeners } from '#basics/listeners';
import { openOnce } from './openOnce';

const LOCK = 'tavo.database';

let isWaiting = false;
const listeners = new Listeners();

/**
 * Resolves once this tab has locked the browser's database, which it then keeps until it closes. Each tab saves the
 * whole database, so two at once would overwrite each other's sales. A tab that had to wait for the lock reloads
 * itself.
 */
export const becomeOnlyTab = openOnce(async (): Promise<void> => {
  if (await claim({ ifAvailable: true })) return;
  isWaiting = true;
  listeners.tell();
  await claim({});
  // The other tab may have changed anything that this one has already read, such as the settings or the session.
  location.reload();
  await new Promise(() => undefined);
});

/** Whether this tab is waiting for another one to close. */
export const useIsOtherTabOpen = (): boolean => useSyncExternalStore(listeners.add, () => isWaiting);

const claim = (options: LockOptions): Promise<boolean> =>
  new Promise((resolve, reject) => {
    const hold = (lock: Lock | null): Promise<void> | undefined => {
      resolve(lock !== null);
      // The lock is held until this promise ends, which it never does. The browser releases it when the page closes.
      return lock ? new Promise(() => undefined) : undefined;
    };
    navigator.locks.request(LOCK, options, hold).catch(reject);
  });
