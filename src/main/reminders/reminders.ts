import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { JsonFile } from '#platform/files';
import { isPlainObject } from '#shared/settings/merge';
import type { Reminder, ReminderInput } from '#shared/reminders/reminder';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import { inTime, nextOccurrence } from './nextOccurrence';

interface Options {
  dataFolder: string;
  clock: Clock;
  showNotification(title: string, body: string): unknown;
  log: Log;
}

export type Reminders = ReturnType<typeof openReminders>;

/** Each has a timer, and is written down when it is shown. */
const MOST = 500;

/** A reminder that doesn't repeat is dropped without a notification if it was due longer ago than this. */
const STALE_MS = 15 * 60_000;

/** The reminders in `reminders.json`. Each is shown as a notification when it is due. */
export function openReminders({ dataFolder, clock, showNotification, log }: Options) {
  const file = new JsonFile<Reminder[]>(join(dataFolder, 'reminders.json'), (stored) => {
    if (stored === undefined) return [];
    if (Array.isArray(stored)) return stored.filter(isReminder).slice(-MOST);
    throw new Error('The list of reminders is damaged. Remove reminders.json from the data folder to start a new one.');
  });
  const alarms = new Map<string, () => void>();

  const disarm = (id: string): void => {
    alarms.get(id)?.();
    alarms.delete(id);
  };
  const isStale = ({ repeat, triggerAt }: Reminder): boolean =>
    repeat === 'none' && clock.now() - Date.parse(triggerAt) > STALE_MS;
  const armTimer = (reminder: Reminder): void => {
    disarm(reminder.id);
    if (isStale(reminder)) return;
    const fire = (): Promise<void> =>
      fireAndReschedule(reminder).catch((error: unknown) =>
        log.error({ err: error }, 'A reminder could not be set again'),
      );
    alarms.set(reminder.id, clock.at(Date.parse(reminder.triggerAt), fire));
  };

  const fireAndReschedule = async ({ id, title, body }: Reminder): Promise<void> => {
    showNotification(title, body);
    const reminders = await file.change((stored) =>
      stored.flatMap((reminder) => (reminder.id === id ? againLater(reminder, clock.now()) : [reminder])),
    );
    const next = reminders.find((reminder) => reminder.id === id);
    if (next) armTimer(next);
    else disarm(id);
  };

  return {
    async addReminder({ title, body, at, repeat = 'none' }: ReminderInput): Promise<Reminder> {
      const due = new Date(at);
      if (!isNear(due.getTime())) throw new Error('Choose a date and time for the reminder.');
      const reminder: Reminder = {
        id: randomUUID(),
        title,
        body,
        triggerAt: due.toISOString(),
        repeat,
        createdAt: new Date(clock.now()).toISOString(),
      };
      await file.change((reminders) => {
        if (reminders.length >= MOST) throw new Error(`There are ${MOST} reminders already. Cancel one first.`);
        return [...reminders, reminder];
      });
      armTimer(reminder);
      return reminder;
    },
    async cancelReminder(id: string): Promise<{ removed: boolean }> {
      disarm(id);
      let removed = false;
      await file.change((reminders) => {
        const kept = reminders.filter((reminder) => reminder.id !== id);
        removed = kept.length < reminders.length;
        return kept;
      });
      // A repeating reminder that was due at this moment may have started its next timer in the meantime.
      disarm(id);
      return { removed };
    },
    listReminders: () => file.read(),
    /** Starts the timers of the stored reminders, and ends all others: when the host starts, and with another shop. */
    async initReminders(): Promise<void> {
      for (const id of [...alarms.keys()]) disarm(id);
      const now = clock.now();
      const stored = await file.read();
      const reminders = stored.map((reminder) => inTime(reminder, now));
      reminders.forEach(armTimer);
      if (reminders.some((reminder, at) => reminder !== stored[at] || isStale(reminder)))
        await file.change((latest) => latest.map((one) => inTime(one, now)).filter((one) => !isStale(one)));
    },
  };
}

/** The reminder with its next time, or an empty list if it doesn't repeat. */
function againLater(reminder: Reminder, now: number): Reminder[] {
  const triggerAt = nextOccurrence(reminder.triggerAt, reminder.repeat);
  return triggerAt === undefined ? [] : [inTime({ ...reminder, triggerAt, shownAt: new Date(now).toISOString() }, now)];
}

/** Whether a time lies in this century, and can be written down. */
const isNear = (time: number): boolean => time >= 0 && time < Date.UTC(2100);

/** The file may come from a backup that somebody changed. */
const isReminder = (value: unknown): value is Reminder =>
  isPlainObject(value) &&
  ['id', 'title', 'body', 'triggerAt'].every((key) => typeof value[key] === 'string') &&
  isNear(Date.parse(String(value.triggerAt)));

export function registerRemindersIpc(bridge: BridgeServer, reminders: Reminders): void {
  bridge.register('reminders', {
    add: (_caller, input) => reminders.addReminder(input),
    cancel: (_caller, id) => reminders.cancelReminder(id),
    list: () => reminders.listReminders(),
  });
}
