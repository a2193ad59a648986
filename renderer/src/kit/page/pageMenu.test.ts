/*
 * Counts what one subscriber hears: two calls for the same list set twice, one for two clearings,
 * as the second finds no entries, and none after `stop`.
 */
import { expect, it } from 'vitest';
import { clearPageMenu, pageMenuSnapshot, setPageMenu, subscribePageMenu } from './pageMenu';

it('notifies of each new page menu, and of clearing one that has entries', () => {
  let calls = 0;
  const stop = subscribePageMenu(() => calls++);
  const list = [{ key: 'print', label: 'Print', icon: null as never, onClick: () => undefined }];
  setPageMenu(list);
  setPageMenu(list);
  expect([calls, pageMenuSnapshot()]).toEqual([2, list]);
  clearPageMenu();
  clearPageMenu();
  stop();
  setPageMenu([]);
  expect(calls).toBe(3);
});
