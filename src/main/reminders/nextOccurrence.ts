import type { Reminder } from '#shared/reminders/reminder';

/**
 * When a reminder is due again in local time, or undefined if it doesn't repeat. With -1 for `step`, when it was due
 * before.
 */
export function nextOccurrence(triggerAt: string, repeat: Reminder['repeat'], step: 1 | -1 = 1): string | undefined {
  const next = new Date(triggerAt);
  // If the next month has no such day, the reminder moves into the month after it: from 31 January to 3 March.
  if (repeat === 'monthly') next.setMonth(next.getMonth() + step);
  else if (repeat === 'weekly') next.setDate(next.getDate() + 7 * step);
  else if (repeat === 'daily') next.setDate(next.getDate() + step);
  else return undefined;
  return next.toISOString();
}

/**
 * A reminder with the time at which it is really due next. One that was last shown in the future was moved on too far by
 * a clock that ran ahead.
 */
export function inTime(reminder: Reminder, now: number): Reminder {
  if (!(Date.parse(reminder.shownAt ?? '') > now)) return reminder;
  let { triggerAt } = reminder;
  for (let earlier: string | undefined = triggerAt; earlier && Date.parse(earlier) > now;)
    earlier = nextOccurrence((triggerAt = earlier), reminder.repeat, -1);
  return { ...reminder, triggerAt, shownAt: new Date(now).toISOString() };
}
