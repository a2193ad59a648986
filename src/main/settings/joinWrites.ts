import type { Clock } from '../clock/clock';

export const JOIN_MS = 400;

export function joinWrites<T>(clock: Clock, write: () => Promise<T>) {
  let endPause: (() => void) | undefined;
  let waiting: Promise<T> | undefined;
  let settle: ((written: Promise<T>) => void) | undefined;

  const writeAndPause = (): Promise<T> => {
    endPause = clock.after(JOIN_MS, flush);
    return write();
  };
  /** Ends the pause and starts the write that is waiting. */
  const flush = (): void => {
    const due = settle;
    endPause?.();
    endPause = waiting = settle = undefined;
    due?.(writeAndPause());
  };
  return {
    /** Writes at once unless there was a write a moment ago. All calls until the pause is over share one write. */
    ask: (): Promise<T> => (endPause ? (waiting ??= new Promise((resolve) => (settle = resolve))) : writeAndPause()),
    flush,
  };
}
