import { inLatinDigits } from '#basics/inLatinDigits';
import { str } from '../records/values';

export const pad2 = (n: number): string => String(n).padStart(2, '0');

/** The local day of a moment as "DD/MM/YYYY". */
export function formatDMY(moment: Date): string {
  return `${pad2(moment.getDate())}/${pad2(moment.getMonth() + 1)}/${moment.getFullYear()}`;
}

/** Today's local date as "DD/MM/YYYY". */
export const todayStr = (now = new Date()): string => formatDMY(now);

/** The local time of day, as "04:07 PM" in whatever language the computer has. */
export function timeStr(now = new Date()): string {
  const hours = now.getHours();
  return `${pad2(hours % 12 || 12)}:${pad2(now.getMinutes())} ${hours < 12 ? 'AM' : 'PM'}`;
}

/** The local day that a D/M/YYYY text names. A day past the end of its month counts into the next: 31/02 is in March. */
export function parseDisplayDate(text: string): Date | undefined {
  const [, day, month, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(text.trim()) ?? [];
  return year ? new Date(Number(year), Number(month) - 1, Number(day)) : undefined;
}

/** The day that a stored date counts as. Older documents may be of the 30th of February, which no form lets through. */
export function calendarDay(text: string): string {
  const day = parseDisplayDate(text);
  return day ? formatDMY(day) : text;
}

/** A D/M/Y date as a number to sort by. A text that is no date sorts before every real one. */
export function parseDmy(text: string): number {
  const [day, month, year] = text.split('/').map(Number);
  return new Date(year || 1900, (month || 1) - 1, day || 1).getTime();
}

/** How many days from now a D/M/Y date is, and below 0 how many ago. */
export const daysAhead = (text: string): number => (parseDmy(text) - Date.now()) / 86_400_000;

/** A stored date as "DD/MM/YYYY", whatever the time zone. Text that is no date stays as it is. */
export function dbDateToDisplay(value: unknown): string {
  const text = str(value);
  if (text === '' || text.startsWith('0000')) return '';
  const [year, ...rest] = text.slice(0, 10).split('-');
  const [month = NaN, day = NaN] = rest.map((part) => parseInt(part, 10));
  return year && month >= 0 && day >= 0 ? `${pad2(day)}/${pad2(month)}/${year}` : text;
}

/** The local day of a stamp, as "DD/MM/YYYY". Midnight sharp is a day without a time, which stays that day. */
export function stampToDisplay(value: unknown): string {
  const text = str(value);
  const moment = text.endsWith('Z') && !text.endsWith('T00:00:00.000Z') ? new Date(text) : undefined;
  return moment && moment.getFullYear() > 1 ? formatDMY(moment) : dbDateToDisplay(text);
}

/** A typed date (D/M/YYYY, or one that begins YYYY-MM-DD) as YYYY-MM-DD, or the empty text when it is neither. */
export function displayDateToDb(value: unknown): string {
  const text = str(value).trim();
  const [, day, month, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(text) ?? [];
  if (day && month && year) return `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return /^\d{4}-\d{2}-\d{2}/.test(text) ? text.slice(0, 10) : '';
}

/** Whether a typed date, as `displayDateToDb` reads it, is a day of the calendar. An earlier year than 1900 is a slip. */
export function isRealDate(text: string): boolean {
  const iso = displayDateToDb(text);
  const day = new Date(`${iso}T00:00:00Z`);
  // The 31st of February would come back as a day of March.
  return day.getUTCFullYear() >= 1900 && day.toISOString().startsWith(iso);
}

/**
 * The day that a person or a spreadsheet wrote, as "DD/MM/YYYY": 5/3/2026, 05-03-2026, 5.3.26, 5-Mar-26, March 5, 2026 or
 * 2026-03-05. Nothing for a text that names no day of the calendar. `dayOfMonth` is the one that a mere month stands for.
 */
export function readTypedDate(text: string, dayOfMonth?: DayOfMonth): string | undefined {
  for (const form of dayOfMonth ? [...WRITTEN_DATES, ...WRITTEN_MONTHS] : WRITTEN_DATES) {
    const { day, month, year = '' } = form.exec(inLatinDigits(text.trim()))?.groups ?? {};
    if (!month) continue;
    const [mm, yyyy] = [monthOf(month), year.padStart(4, '20')];
    const lastDay = new Date(Date.UTC(Number(yyyy), Number(mm), 0)).getUTCDate();
    const date = [pad2(Number(day ?? (dayOfMonth === 'last' ? lastDay : 1))), mm, yyyy].join('/');
    return isRealDate(date) ? date : undefined;
  }
  return undefined;
}

/** The day that a month on a packet stands for: what expires 12/2028 is good until its last. */
export type DayOfMonth = 'first' | 'last';

const WRITTEN_MONTHS = [
  /^(?<month>\d{1,2})[-/. ](?<year>\d{4}|\d{2})$/,
  /^(?<month>[a-z]{3,9})[-/., ]*(?<year>\d{4}|\d{2})$/i,
];

const WRITTEN_DATES = [
  /^(?<day>\d{1,2})[-/.](?<month>\d{1,2})[-/.](?<year>\d{4}|\d{2})$/,
  /^(?<year>\d{4})[-/.](?<month>\d{1,2})[-/.](?<day>\d{1,2})$/,
  /^(?<day>\d{1,2})[-/., ]*(?<month>[a-z]{3,9})[-/., ]*(?<year>\d{4}|\d{2})$/i,
  /^(?<month>[a-z]{3,9})[. ]*(?<day>\d{1,2})[, ]+(?<year>\d{4}|\d{2})$/i,
];

/** A month that is written as a number or by its name, as its two digits. An unknown name gives "00". */
function monthOf(text: string): string {
  const named = MONTHS.findIndex((name) => name.startsWith(text.toLowerCase()));
  return pad2(Number(text) || named + 1);
}

const MONTHS = 'january february march april may june july august september october november december'.split(' ');
