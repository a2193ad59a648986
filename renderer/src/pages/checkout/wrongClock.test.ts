/*
 * Runs the clock check with `Date` faked, and collects the bodies of toasts whose title mentions
 * the clock. It first expects silence, before any sale and right after one, then sets the clock
 * back to 2015 and expects the question unless dates may be chosen.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { setSettings } from '#data/settings/settingsStore';
import { overhearToasts } from '#kit/toasts/notify';
import { openTill } from './core/testTill';
import { tellOfWrongClock } from './wrongClock';

afterEach(() => void vi.useRealTimers());

it.each([
  ['asks about a clock that stands before the last sale', false],
  ['asks about no clock where the cashier may have chosen the date of that sale', true],
])('%s', async (_, txn_backdate) => {
  setSettings({ toggles: { txn_backdate } });
  const asked: (string | undefined)[] = [];
  overhearToasts(({ title, body }) => title.includes('clock') && asked.push(body));
  // Timers stay real, so that awaited work can still finish. Month 11 is December.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 29, 21, 50) });
  const { checkout } = await openTill();
  await tellOfWrongClock();
  checkout.applyBarcode('soap');
  await checkout.completeSale();
  await tellOfWrongClock();
  expect(asked).toEqual([]);

  vi.setSystemTime(new Date(2015, 0, 1, 6));
  await tellOfWrongClock();
  const body = 'It says 01/01/2015, but the last sale here was on 29/12/2026. Set the clock before you sell.';
  expect(asked).toEqual(txn_backdate ? [] : [body]);
});
