import type { ToastMessage } from './notify';

/**
 * Chooses the toasts to remove early, given those that show with the oldest first. Of the successes only the newest
 * `most` stay. Errors, warnings and messages about running work also stay, unless there are too many toasts and a newer
 * one says the same.
 */
export function toastsToRemove<Toast extends ToastMessage>(shown: readonly Toast[], most: number): Toast[] {
  if (shown.length <= most) return [];
  const oldNews = shown.filter((toast) => !mustBeRead(toast)).slice(0, -most);
  const isSaidAgain = ({ title, body }: Toast, place: number): boolean =>
    shown.slice(place + 1).some((newer) => newer.title === title && newer.body === body);
  return shown.filter((toast, place) => (mustBeRead(toast) ? isSaidAgain(toast, place) : oldNews.includes(toast)));
}

/** Whether a toast is an error, a warning or a message about running work. */
export const mustBeRead = ({ intent, until }: ToastMessage): boolean =>
  intent === 'error' || intent === 'warning' || until !== undefined;
