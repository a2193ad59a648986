/** The time of day and the alarms of every service, so that a test can move them by hand. */
export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  /**
   * Runs once when that time has come by the clock on the wall, also after the machine slept. Answers how to cancel it.
   */
  at(time: number, run: () => unknown): () => void;
}

/** A timer stands still while the machine sleeps, so none may run for longer than this before it looks at the clock. */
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

/** Runs again and again with a pause after each run. Answers how to stop it. */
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
