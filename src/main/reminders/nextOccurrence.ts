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
