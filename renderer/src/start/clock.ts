/*
 * Formats a moment in local time with English names, and keeps a component's clock running until
 * it unmounts.
 */
import { useEffect, useState } from 'react';

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

export interface ClockText {
  time: string;
  date: string;
}

const twoDigits = (number: number): string => String(number).padStart(2, '0');

export function formatClock(moment: Date): ClockText {
  // Hours 0 and 12 both leave 0, which is shown as 12: 00:05:09 becomes 12:05:09 AM, and 13:05:09
  // becomes 01:05:09 PM.
  const hours = moment.getHours();
  return {
    time: `${twoDigits(hours % 12 || 12)}:${twoDigits(moment.getMinutes())}:${twoDigits(moment.getSeconds())} ${hours < 12 ? 'AM' : 'PM'}`,
    date: `${WEEKDAYS[moment.getDay()]}, ${moment.getDate()} ${MONTHS[moment.getMonth()]} ${moment.getFullYear()}`,
  };
}

/** The time now, every second. */
export function useLiveClock(): ClockText {
  const [clock, setClock] = useState(() => formatClock(new Date()));
  useEffect(() => {
    // Reads the time afresh, so late ticks don't add up.
    const timer = setInterval(() => setClock(formatClock(new Date())), 1000);
    return () => clearInterval(timer);
  }, []);
  return clock;
}
