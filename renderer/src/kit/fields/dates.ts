/** A moment as the computer's own locale writes it, to the minute. */
export function formatDateTime(iso: string | null | undefined): string {
  if (!iso) return '—';
  const moment = new Date(iso);
  return `${moment.toLocaleDateString()} · ${moment.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}`;
}

/** A moment within a sentence: "today 14:05", "3 December 10:15". */
export function inWords(iso: string, now = new Date()): string {
  const moment = new Date(iso);
  const time = moment.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  if (moment.toDateString() === now.toDateString()) return `today ${time}`;
  const year = moment.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return `${moment.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year })} ${time}`;
}
