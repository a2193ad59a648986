/*
 * Checks against noon of 15/06/2024 that only a later day is refused, and that the refusal names
 * that day with padded digits.
 */
import { expect, it } from 'vitest';
import { whyNotToClose } from './closedYear';

it.each([
  ['14/06/2024', undefined],
  ['15/06/2024', undefined],
  ['16/06/2024', /16\/06\/2024/],
  ['1/7/2024', /01\/07\/2024/],
  ['01/01/2062', /01\/01\/2062/],
])('closes the books on 15/06/2024 through %s: %s', (lastDay, reason) => {
  const refusal = whyNotToClose(lastDay, new Date(2024, 5, 15, 12));
  if (reason) expect(refusal).toMatch(reason);
  else expect(refusal).toBeUndefined();
});
