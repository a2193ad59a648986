import type { Clock } from './clock';

export interface TestClock extends Clock {
  /** Lets the time pass, and waits for what each alarm does. */
  advanceTo(time: number): Promise<void>;
  advance(ms: number): Promise<void>;
  /** Moves the time as a machine that slept: what was due meanwhile runs only now. */
  sleepUntil(time: number): Promise<void>;
}

export function createTestClock(start: number): TestClock {
  let time = start;
  let alarms: { time: number; run: () => unknown }[] = [];
  const runNext = async (until: number): Promise<boolean> => {
    const next = alarms.filter((alarm) => alarm.time <= until).sort((a, b) => a.time - b.time)[0];
    if (!next) return false;
    alarms = alarms.filter((alarm) => alarm !== next);
    time = Math.max(time, next.time);
    await next.run();
    return true;
  };
  const advanceTo = async (until: number): Promise<void> => {
    while (await runNext(until));
    time = Math.max(time, until);
  };
  const at = (due: number, run: () => unknown): (() => void) => {
    const alarm = { time: due, run };
    alarms.push(alarm);
    return () => void (alarms = alarms.filter((other) => other !== alarm));
  };
  return {
    now: () => time,
    at,
    after: (ms, run) => at(time + ms, run),
    advanceTo,
    advance: (ms) => advanceTo(time + ms),
    async sleepUntil(until) {
      time = until;
      await advanceTo(until);
    },
  };
}
