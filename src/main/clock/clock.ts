/** The time of day and the alarms of every service, so that a test can move them by hand. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  /**
   * Calls `run` once when that time has come, also if the machine slept meanwhile. Returns a function that cancels it.
   */
  at(time: number, run: () => unknown): () => void;
}

/**
 * A timer stands still while the machine sleeps. So none runs for longer than this before the time of day is checked
 * again.
 */
const LONGEST_STEP_MS = 20_000;

export const systemClock: Clock = {
  now: Date.now,
  at(time, run) {
    let timer: NodeJS.Timeout;
    const step = (): void => {
      const left = time - Date.now();
      timer = setTimeout(left > LONGEST_STEP_MS ? step : run, Math.min(Math.max(left, 0), LONGEST_STEP_MS));
      timer.unref();
    };
    step();
    return () => clearTimeout(timer);
  },
};

/** Calls `run` again and again, with a pause after each call. Returns a function that stops it. */
export function every(clock: Clock, pauseMs: number, run: () => Promise<unknown> | void): () => void {
  let stopped = false;
  let cancel: () => void;
  const arm = (): void => {
    cancel = clock.at(clock.now() + pauseMs, async () => {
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
