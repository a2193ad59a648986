import { formatDMY, timeOfDay } from '#shared/rules/dates';

/** A moment to the minute: "28/12/2026 · 02:05 PM". */
export function formatDateTime(iso: string | null | undefined): string {
  if (!iso) return '—';
  const moment = new Date(iso);
  return `${formatDMY(moment)} · ${timeOfDay(moment)}`;
}

/** A moment within a sentence: "today 02:05 PM", "3 December 10:15 AM". */
export function inWords(iso: string, now = new Date()): string {
  const moment = new Date(iso);
  const time = timeOfDay(moment);
  if (moment.toDateString() === now.toDateString()) return `today ${time}`;
  const year = moment.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return `${moment.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year })} ${time}`;
}
