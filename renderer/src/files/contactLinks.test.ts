/*
 * Checks how typed phone numbers become the digits of a chat link.
 */
import { expect, it } from 'vitest';
import { buildWhatsAppUrl, normalizePhone } from './contactLinks';

// A single leading 0 gives way to 92 where no country is given, while `+` and `00` are dropped
// before a full number.
it.each([
  ['0300-111 2233', '923001112233'],
  ['+44 20 7946', '44207946'],
  ['0044 20 7946', '44207946'],
  ['3001112233', '3001112233'],
  [undefined, ''],
])('dials %s as %s', (typed, number) => {
  expect(normalizePhone(typed)).toBe(number);
});

it('opens a chat with the number of another country, or with none', () => {
  expect(buildWhatsAppUrl({ phone: '020 7946', countryCode: '44' })).toBe('https://wa.me/44207946');
  expect(buildWhatsAppUrl({ text: 'a & b' })).toBe('https://wa.me/?text=a%20%26%20b');
});
