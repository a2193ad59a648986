import type { Reminder } from '#shared/reminders/reminder';

/** When a reminder is due again by the local calendar and clock, or undefined when it doesn't repeat. */
export function nextOccurrence(triggerAt: string, repeat: Reminder['repeat']): string | undefined {
  const next = new Date(triggerAt);
  // A day that the next month doesn't have carries over into the month after it.
  if (repeat === 'monthly') next.setMonth(next.getMonth() + 1);
  else if (repeat === 'weekly') next.setDate(next.getDate() + 7);
  else if (repeat === 'daily') next.setDate(next.getDate() + 1);
  else return undefined;
  return next.toISOString();
}
