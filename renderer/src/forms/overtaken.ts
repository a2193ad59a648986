import { formatRs } from '#data/books';

/** Stands beside a figure that another window has changed since the form opened, before the user's own replaces it. */
export const overtaken = (now: number): string => `Changed to ${formatRs(now)} meanwhile. Save again to keep yours`;

/** Whether another window has changed a figure that was also typed over. `before` is what the user saw of it last. */
export const isOvertaken = (typed: number, before: number, now: number): boolean =>
  now !== before && typed !== before && typed !== now;
