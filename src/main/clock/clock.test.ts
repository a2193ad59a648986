/*
 * Tests the system clock's alarms and the notice of a changed clock with fake timers. Moving the
 * system time without advancing the timers plays a sleeping machine or a clock set by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { onClockSet, systemClock } from './clock';

let runningFor = 0;
// Reads the variable at each call, so a test can move the uptime by changing it.
vi.mock('node:os', () => ({ uptime: () => runningFor }));

const DAY = 86_400_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// A single setTimeout holds at most 2^31 - 1 ms, about 24.8 days, so 26 days need several steps.
test('an alarm further ahead than a timer can wait rings on time, unless it is cancelled on the way', () => {
  const [kept, cancelled] = [vi.fn(), vi.fn()];
  systemClock.at(Date.now() + 26 * DAY, kept);
  const cancel = systemClock.at(Date.now() + 26 * DAY, cancelled);
  vi.advanceTimersByTime(DAY);
  cancel();
  vi.advanceTimersByTime(25 * DAY - 1);
  expect(kept).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect([kept.mock.calls.length, cancelled.mock.calls.length]).toEqual([1, 0]);
});

test('an alarm that the machine slept over rings soon after it wakes', () => {
  const ring = vi.fn();
  systemClock.at(Date.now() + DAY, ring);
  // The clock on the wall goes on while the timers stand still.
  vi.setSystemTime(Date.now() + 2 * DAY);
  // Longer than the 20 seconds after which the time is checked again.
  vi.advanceTimersByTime(30_000);
  expect(ring).toHaveBeenCalledOnce();
});

test('a pause lasts as long as it should, also when the clock is set back or the machine sleeps', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  systemClock.after(DAY, first);
  // By the time of day alone, 3001 days would now be left.
  vi.setSystemTime(Date.now() - 3000 * DAY);
  vi.advanceTimersByTime(DAY - 1);
  expect(first).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(first).toHaveBeenCalledOnce();
  systemClock.after(DAY, second);
  vi.setSystemTime(Date.now() + 2 * DAY);
  vi.advanceTimersByTime(30_000);
  expect(second).toHaveBeenCalledOnce();
});

test('notices by how much the clock was set, and takes a night for no change', async () => {
  const told: number[] = [];
  const pass = async (seconds: number, setBy = 0) => {
    runningFor += seconds;
    // Takes off the second that advancing the timers adds again.
    vi.setSystemTime(Date.now() + seconds * 1000 + setBy * 1000 - 1000);
    await vi.advanceTimersByTimeAsync(1000);
  };
  const stop = onClockSet(systemClock, (minutes) => void told.push(minutes));
  await pass(1);
  await pass(9 * 3600);
  await pass(1, -3600);
  // Five seconds round to 0 minutes and aren't told; the 600 seconds below make the 10.
  await pass(1, 5);
  await pass(8 * 3600, 600);
  stop();
  await pass(1, 3600);
  expect(told).toEqual([-60, 10]);
});
