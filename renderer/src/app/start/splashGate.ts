import { useEffect, useState } from 'react';
import { useErpReady } from '#data/books';

/** How long the splash shows at least, so that it never just flashes by. */
const MIN_SPLASH_MS = 1000;
/** How long the splash stays after the books are loaded, while the shell beneath it is laid out. */
const SETTLE_MS = 250;

/** Whether the books are loaded, and whether the splash may go. */
export function useSplashGate(): { ready: boolean; done: boolean } {
  const ready = useErpReady();
  const wasSeen = useElapsed(MIN_SPLASH_MS, true);
  const hasSettled = useElapsed(SETTLE_MS, ready);
  return { ready, done: ready && wasSeen && hasSettled };
}

function useElapsed(milliseconds: number, started: boolean): boolean {
  const [elapsed, setElapsed] = useState(false);
  useEffect(() => {
    if (!started) return undefined;
    const timer = setTimeout(() => setElapsed(true), milliseconds);
    return () => clearTimeout(timer);
  }, [milliseconds, started]);
  return elapsed;
}
