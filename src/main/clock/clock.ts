import { uptime } from 'node:os';

/** The time of day and the alarms of every service, so that a test can move them by hand. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  /** Calls `run` once that time has come, also if the machine slept meanwhile. Answers what cancels it. */
  at(time: number, run: () => unknown): () => void;
  /** The same after a pause, which lasts no longer when somebody sets the computer's clock back meanwhile. */
  after(ms: number, run: () => unknown): () => void;
}

/** Timers stand still while the machine sleeps, so the time of day is checked again at least this often. */
const LONGEST_STEP_MS = 20_000;

export const systemClock: Clock = {
  now: () => Date.now(),
  at: (time, run) => runOnce(() => time - Date.now(), run),
  after(ms, run) {
    const [timeOfDay, running] = [Date.now(), performance.now()];
    // The time of day passes while the machine sleeps; the running time can't be set.
    return runOnce(() => ms - Math.max(Date.now() - timeOfDay, performance.now() - running), run);
  },
};

function runOnce(msLeft: () => number, run: () => unknown): () => void {
  let timer: NodeJS.Timeout;
  const step = (): void => {
    const left = msLeft();
    timer = setTimeout(left > LONGEST_STEP_MS ? step : run, Math.min(Math.max(left, 0), LONGEST_STEP_MS));
    timer.unref();
  };
  step();
  return () => clearTimeout(timer);
}

/** Calls `run` again and again, with a pause after each call. Returns a function that stops it. */
export function every(clock: Clock, pauseMs: number, run: () => Promise<unknown> | void): () => void {
  let stopped = false;
  let cancel: () => void;
  const arm = (): void => {
    cancel = clock.after(pauseMs, async () => {
      try {
        await run();
      } finally {
        if (!stopped) arm();
      }
    });
  };
  arm();
  return () => {
    stopped = true;
    cancel();
  };
}

const MINUTE_MS = 60_000;

/**
 * Calls `run` when somebody, or the network, has set the computer's clock: with the minutes by which it was put forward, and when
 * the computer was switched on by the old time.
 */
export function onClockSet(clock: Clock, run: (minutesLater: number, switchedOn: Date) => void): () => void {
  // The time since then can't be set, and passes while the computer sleeps.
  const switchedOn = (): number => clock.now() - uptime() * 1000;
  let before = switchedOn();
  return every(clock, 1000, () => {
    const now = switchedOn();
    const minutes = Math.round((now - before) / MINUTE_MS);
    if (minutes !== 0) run(minutes, new Date(before));
    before = now;
  });
}
