import { afterEach, expect, it, vi } from 'vitest';
import { overhearToasts } from '#kit/toasts/notify';
import { openTill } from './core/testTill';
import { tellOfWrongClock } from './wrongClock';

afterEach(() => void vi.useRealTimers());

it('asks about a clock that stands before the last sale', async () => {
  const told = vi.fn();
  overhearToasts(told);
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 29, 21, 50) });
  const { checkout } = await openTill();
  await tellOfWrongClock();
  checkout.applyBarcode('soap');
  await checkout.completeSale();
  await tellOfWrongClock();
  expect(told).not.toHaveBeenCalled();

  vi.setSystemTime(new Date(2015, 0, 1, 6));
  await tellOfWrongClock();
  const body = expect.stringContaining('It says 01/01/2015, but the last sale here was on 29/12/2026');
  expect(told).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ body }));
});
