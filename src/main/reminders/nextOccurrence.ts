import type { Reminder } from '#shared/reminders/reminder';

/** When a reminder is due again in local time, or undefined if it doesn't repeat. */
export function nextOccurrence(triggerAt: string, repeat: Reminder['repeat']): string | undefined {
  const next = new Date(triggerAt);
  // If the next month has no such day, the reminder moves into the month after it: from 31 January to 3 March.
  if (repeat === 'monthly') next.setMonth(next.getMonth() + 1);
  else if (repeat === 'weekly') next.setDate(next.getDate() + 7);
  else if (repeat === 'daily') next.setDate(next.getDate() + 1);
  else return undefined;
  return next.toISOString();
}

/** A reminder is shown for each time that it has missed, but not for months of them. */
const LONGEST_MISSED_MS = 31 * 24 * 60 * 60 * 1000;

/** A reminder with its next time. One last shown in the future was moved on too far by a clock that ran ahead. */
export function inTime(reminder: Reminder, now: number): Reminder {
  const { triggerAt, repeat, shownAt = '' } = reminder;
  const due = new Date(triggerAt);
  const isInTime = !(Date.parse(shownAt) > now) && due.getTime() > now - LONGEST_MISSED_MS;
  if (isInTime || !nextOccurrence(triggerAt, repeat)) return reminder;
  const today = new Date(now);
  const daysAhead = repeat === 'weekly' ? (due.getDay() - today.getDay() + 7) % 7 : 0;
  const day = repeat === 'monthly' ? due.getDate() : today.getDate() + daysAhead;
  due.setFullYear(today.getFullYear(), today.getMonth(), day);
  const next = due.toISOString();
  return {
    ...reminder,
    triggerAt: (due.getTime() <= now && nextOccurrence(next, repeat)) || next,
    shownAt: today.toISOString(),
  };
}
