import type { ToastMessage } from './notify';

/**
 * The toasts that go early, of those that show, oldest first. Of good news the newest `most` stay. An error, a warning
 * and word of work that goes on stay beside them, unless there are too many and a newer toast says the same.
 */
export function crowdedOut<Toast extends ToastMessage>(shown: readonly Toast[], most: number): Toast[] {
  if (shown.length <= most) return [];
  const oldNews = shown.filter((toast) => !mustBeRead(toast)).slice(0, -most);
  const isSaidAgain = ({ title, body }: Toast, place: number): boolean =>
    shown.slice(place + 1).some((newer) => newer.title === title && newer.body === body);
  return shown.filter((toast, place) => (mustBeRead(toast) ? isSaidAgain(toast, place) : oldNews.includes(toast)));
}

/** Anything but good news. */
export const mustBeRead = ({ intent, until }: ToastMessage): boolean =>
  intent === 'error' || intent === 'warning' || until !== undefined;
