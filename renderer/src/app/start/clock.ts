/*
 * Turns a moment into the time and date texts of a clock, in local time and fixed English names,
 * and keeps a component supplied with fresh ones.
 */
import { useEffect, useState } from 'react';
import { pad2 } from '#shared/rules/dates';

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

interface ClockText {
  time: string;
  date: string;
}

/**
 * Hours 0 and 12 both leave 0 when divided by 12, and that becomes 12: 00:05:00 reads 12:05:00 AM,
 * 13:15:00 reads 01:15:00 PM.
 */
export function formatClock(moment: Date): ClockText {
  const hours = moment.getHours();
  return {
    time: `${pad2(hours % 12 || 12)}:${pad2(moment.getMinutes())}:${pad2(moment.getSeconds())} ${hours < 12 ? 'AM' : 'PM'}`,
    date: `${WEEKDAYS[moment.getDay()]}, ${moment.getDate()} ${MONTHS[moment.getMonth()]} ${moment.getFullYear()}`,
  };
}

/** The current time, updated every second. */
export function useLiveClock(): ClockText {
  const [clock, setClock] = useState(() => formatClock(new Date()));
  useEffect(() => {
    // Reads the time anew instead of adding a second, so a late tick does not leave the clock
    // behind.
    const timer = setInterval(() => setClock(formatClock(new Date())), 1000);
    return () => clearInterval(timer);
  }, []);
  return clock;
}
