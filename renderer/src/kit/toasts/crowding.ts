import type { ToastMessage } from './notify';

/**
 * Chooses the toasts to remove early, given those that show with the oldest first. A newer one that says the same takes
 * the place of an older one: many records may be deleted at once. Of the other successes only the newest `most` stay.
 */
export function toastsToRemove<Toast extends ToastMessage>(shown: readonly Toast[], most: number): Toast[] {
  const isSaidAgain = ({ title, body }: Toast, place: number): boolean =>
    shown.slice(place + 1).some((newer) => newer.title === title && newer.body === body);
  const repeated = shown.filter(isSaidAgain);
  const news = shown.filter((toast) => !mustBeRead(toast) && !repeated.includes(toast));
  return [...repeated, ...news.slice(0, -most)];
}

/** Whether a toast is an error, a warning or a message about running work. */
export const mustBeRead = ({ intent, until }: ToastMessage): boolean =>
  intent === 'error' || intent === 'warning' || until !== undefined;
