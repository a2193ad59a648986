// The clock of a till that is off, while the service keeps the right time.
import Database from 'better-sqlite3';
import { vi } from 'vitest';

const right = new Database(':memory:');
const rightNow = Date.now;

/** Does something while the clock is that many minutes ahead, for the program and for its database. */
export async function byClock<T>(minutes: number, db: Database.Database, work: () => Promise<T>): Promise<T> {
  if (minutes === 0) return work();
  setDatabaseClock(minutes, db);
  vi.useFakeTimers({ toFake: ['Date'], now: rightNow() + minutes * 60_000 });
  return work().finally(() => vi.useRealTimers());
}

/** It stays so until it is set again. */
export function setDatabaseClock(minutes: number, db: Database.Database): void {
  const tell = (name: string, before: unknown[], [time = 'now', ...how]: unknown[]): unknown => {
    const isNow = time === 'now' || time === 'subsec';
    const said = isNow ? ['now', `${minutes} minutes`, ...(time === 'subsec' ? [time] : []), ...how] : [time, ...how];
    const all = [...before, ...said];
    const sql = `SELECT ${name}(${all.map(() => '?').join()})`;
    return right.prepare(sql).pluck().get(all);
  };
  db.function('unixepoch', { varargs: true }, (...args) => tell('unixepoch', [], args));
  db.function('strftime', { varargs: true }, (form, ...args) => tell('strftime', [form], args));
}

/** Does something elsewhere meanwhile. */
export async function byRightClock<T>(minutes: number, work: () => Promise<T>): Promise<T> {
  if (minutes === 0) return work();
  vi.useRealTimers();
  return work().finally(() => vi.useFakeTimers({ toFake: ['Date'], now: rightNow() + minutes * 60_000 }));
}
