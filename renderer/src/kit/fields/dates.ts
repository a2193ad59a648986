import { formatDMY, timeStr } from '#shared/rules/dates';

/** A moment to the minute, in the form that dates have everywhere. */
export function formatDateTime(iso: string | null | undefined): string {
  if (!iso) return '—';
  const moment = new Date(iso);
  return `${formatDMY(moment)} · ${timeStr(moment)}`;
}

/** A moment within a sentence: "today 02:05 PM", "3 December 10:15 AM". */
export function inWords(iso: string): string {
  const [moment, now] = [new Date(iso), new Date()];
  const time = timeStr(moment);
  if (moment.toDateString() === now.toDateString()) return `today ${time}`;
  const year = moment.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return `${moment.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year })} ${time}`;
}
