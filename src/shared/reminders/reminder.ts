export type ReminderRepeat = 'none' | 'daily' | 'weekly' | 'monthly';

/** A stored reminder, shown as a desktop notification when `triggerAt` comes. Times are ISO texts. */
export interface Reminder {
  id: string;
  title: string;
  body: string;
  triggerAt: string;
  repeat: ReminderRepeat;
  createdAt: string;
  /** When a repeating reminder was last shown. */
  shownAt?: string;
}

export interface ReminderInput {
  title: string;
  body: string;
  /** A date text, or milliseconds since the epoch. */
  at: string | number;
  repeat?: ReminderRepeat;
}
