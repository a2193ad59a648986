import { useEffect, useState } from 'react';
import { todayStr } from '#shared/rules/dates';

const LOOK_AGAIN_MS = 60_000;

/** Today as "DD/MM/YYYY". It draws a view again when a new day begins, as a page may stay open overnight. */
export function useToday(): string {
  const [today, setToday] = useState(() => todayStr());
  useEffect(() => {
    const timer = setInterval(() => setToday(todayStr()), LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, []);
  return today;
}
