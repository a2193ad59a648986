import { useSyncExternalStore } from 'react';
import { todayStr } from '#shared/rules/dates';

const LOOK_AGAIN_MS = 60_000;

/** Has a view look at each full minute whether a new day has begun, as a page may stay open overnight. */
export function followClock(look: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const wait = (): void => {
    timer = setTimeout(
      () => {
        wait();
        look();
      },
      LOOK_AGAIN_MS - (Date.now() % LOOK_AGAIN_MS),
    );
  };
  wait();
  return () => clearTimeout(timer);
}

/** Today as "DD/MM/YYYY". It draws a view again when a new day begins. */
export const useToday = (): string => useSyncExternalStore(followClock, todayStr, todayStr);
