/*
 * Checks which texts pass as a day, down to a trailing space, and that a valid one comes back
 * unchanged from parsing and formatting.
 */
import { describe, expect, it } from 'vitest';
import { formatDateValue, isValidDate, parseDateStr } from './dates';

describe('dates', () => {
  it.each([
    ['29/02/2024', true],
    ['29/02/2023', false],
    ['31/04/2024', false],
    ['1/2/2024', false],
    ['00/01/2024', false],
    ['01/01/0099', false],
    ['01/01/2024 ', false],
  ])('%s is a day: %s', (text, valid) => {
    expect(isValidDate(text)).toBe(valid);
    if (valid) expect(formatDateValue(parseDateStr(text))).toBe(text);
  });
});
