import type { FiscalYearClose } from '../records/money';
import { displayDateToDb, formatDMY, parseDisplayDate, todayStr } from './dates';

/** The first and the last day, each as "DD/MM/YYYY". */
export interface Period {
  start: string;
  end: string;
}

/** The open financial year: the twelve months after a close, or else from the first document to the last one. */
export function openPeriod(close: FiscalYearClose | null, documentDates: Iterable<string>, today = todayStr()): Period {
  const closed = parseDisplayDate(close?.periodEnd ?? '');
  if (closed) {
    const start = addDays(closed, 1);
    return { start: formatDMY(start), end: formatDMY(addDays(inNextYear(start), -1)) };
  }
  if (close) return { start: today, end: today };
  // Each date is parsed only once, as a shop has far more documents than days.
  const days = [...new Set(documentDates)].flatMap((date) => parseDisplayDate(date) ?? []);
  days.sort((a, b) => a.getTime() - b.getTime());
  const [first, last] = [days.at(0), days.at(-1)];
  return first && last ? { start: formatDMY(first), end: formatDMY(last) } : { start: today, end: today };
}

export const isToCome = (day: string): boolean => displayDateToDb(day) > displayDateToDb(todayStr());

/** The day after a "DD/MM/YYYY" one; empty for a text that is no date. */
export function dayAfter(text: string): string {
  const day = parseDisplayDate(text);
  return day ? formatDMY(addDays(day, 1)) : '';
}

const inNextYear = (date: Date): Date => new Date(date.getFullYear() + 1, date.getMonth(), date.getDate());

const addDays = (date: Date, days: number): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
