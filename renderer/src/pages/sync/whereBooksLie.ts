/*
 * Picks the notice about where synced records are kept, by the first case that holds: a browser
 * build, a service with accounts of its own, a service reached over plain http, and otherwise the
 * cloud.
 */
import { isDesktopBuild } from '#device/build';
import { API_BASE_URL, HAS_OWN_ACCOUNTS } from '#services/account';

/** Where the service keeps what is synced, and what it doesn't hold. */
export function whereBooksLie(): { title: string; text: string } {
  if (!isDesktopBuild())
    return {
      title: 'Sales stay here',
      text: 'New items and parties are shared. Changes to them, stock and sales are only in this browser, without a copy.',
    };
  // Stands before the test of the address, which therefore makes no difference here.
  if (HAS_OWN_ACCOUNTS)
    return { title: 'Not a backup', text: 'The synced books lie on this computer too. Keep a backup on another disk.' };
  if (API_BASE_URL.startsWith('http:'))
    return {
      title: 'As safe as its computer',
      text: 'The synced books lie on the computer that runs the service. If that is this one, keep a backup on another disk.',
    };
  return {
    title: 'A copy in the cloud',
    text: 'It has your books as of the last sync, without the settings of this computer.',
  };
}
