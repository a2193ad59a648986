import type { FiscalYearClose } from '#shared/records/money';
import { displayDateToDb, formatDMY, parseDisplayDate, todayStr } from '#shared/rules/dates';

/** The first and the last day, each as "DD/MM/YYYY". */
export interface Period {
  start: string;
  end: string;
}

/**
 * The financial year that is open: from the day after the latest close until today, or before any close from the first
 * document to the last one.
 */
export function openPeriod(close: FiscalYearClose | null, documentDates: Iterable<string>, today = todayStr()): Period {
  if (close) return { start: dayAfter(close.periodEnd) || today, end: today };
  // Each date is parsed only once, as a shop has far more documents than days.
  const days = [...new Set(documentDates)].flatMap((date) => parseDisplayDate(date) ?? []);
  days.sort((a, b) => a.getTime() - b.getTime());
  const [first, last] = [days.at(0), days.at(-1)];
  return first && last ? { start: formatDMY(first), end: formatDMY(last) } : { start: today, end: today };
}

/** Whether the open year begins after today, as it does on the day through which the last one was closed. */
export const isToCome = ({ start, end }: Period): boolean => displayDateToDb(start) > displayDateToDb(end);

/** The day after a "DD/MM/YYYY" one; empty for a text that is no date. */
export function dayAfter(text: string): string {
  const day = parseDisplayDate(text);
  return day ? formatDMY(addDays(day, 1)) : '';
}

const addDays = (date: Date, days: number): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
