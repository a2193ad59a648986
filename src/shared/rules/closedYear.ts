import { dbDateToDisplay, displayDateToDb, todayStr } from './dates';

/** Why the books can't be closed through a day (DD/MM/YYYY), if so: a mistyped 2062 would stop all sales for good. */
export function whyNotToClose(lastDay: string, now = new Date()): string | undefined {
  const iso = displayDateToDb(lastDay);
  if (iso <= displayDateToDb(todayStr(now))) return undefined;
  return `The year can’t be closed through ${dbDateToDisplay(iso)}, because that day is still to come. Correct the entry with this date first.`;
}

/** Says so of a day, or of what belongs to one. */
export const inClosedYear = (what: string): string =>
  `${what} falls within a closed financial year and cannot be modified`;
