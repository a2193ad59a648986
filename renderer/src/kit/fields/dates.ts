import { formatDMY } from '#shared/rules/dates';
import { dmyToIso, isoToDmy } from './typedText';

/** Whether a text is a real day written as dd/mm/yyyy. */
export function isValidDate(text: string): boolean {
  return parseDateStr(text) !== null;
}

/** The local day at midnight that a dd/mm/yyyy text names, or nothing. */
export function parseDateStr(text: string): Date | null {
  const [, day, month, year] = (/^(\d{2})\/(\d{2})\/(\d{4})$/.exec(text) ?? []).map(Number);
  if (day === undefined || month === undefined || year === undefined) return null;
  const date = new Date(year, month - 1, day);
  return date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day ? date : null;
}

/** The same for what a person types, who may leave out the noughts: 5/3/2026. */
export const parseTypedDate = (text: string): Date | null => parseDateStr(isoToDmy(dmyToIso(text.trim())));

/** A day as dd/mm/yyyy; no day gives an empty text. */
export function formatDateValue(date: Date | null | undefined): string {
  return date ? formatDMY(date) : '';
}

/** A moment as the computer's own locale writes it, to the minute. */
export function formatDateTime(iso: string | null | undefined): string {
  if (!iso) return '—';
  const moment = new Date(iso);
  return `${moment.toLocaleDateString()} · ${moment.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}`;
}
