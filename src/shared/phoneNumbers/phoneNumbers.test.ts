/*
 * Checks the phone helpers with tables of inputs and expected results, from stored text through
 * typing to printing and searching. The cases pass through the real libphonenumber-js data, so
 * validity and country follow that library's rules. Most expectations rest on Pakistan being the
 * default country, which supplies the code 92 when a text names no other.
 */
import { describe, expect, it } from 'vitest';
import { findPhoneCountry, phoneCountries } from './countries';
import {
  examplePhoneDigits,
  flagPhoneLocalDigits,
  formatStoredPhone,
  normalizeLocalPhoneForOutput,
  parseStoredPhone,
  sanitizeFlagPhoneInput,
  sanitizePosPhoneInput,
  validatePhoneLocal,
  phoneToFind,
  soughtText,
} from './phoneNumbers';

describe('a stored phone', () => {
  // A text without "+" is first tried as an international number, so "923001234567" loses its 92.
  // Where no country results, the digits are kept under the default one, including a leading 0.
  // Ten digits that begin with 3 skip the attempt. Of two numbers only the first counts.
  it.each([
    ['+923001234567', 'pk', '92', '3001234567'],
    ['923001234567', 'pk', '92', '3001234567'],
    [' +971 50 123 4567 ', 'ae', '971', '501234567'],
    ['+12042345678', 'ca', '1', '2042345678'],
    ['0300-1234567', 'pk', '92', '03001234567'],
    ['3001234567', 'pk', '92', '3001234567'],
    ['333-1234567', 'pk', '92', '3331234567'],
    ['+3221234567', 'be', '32', '21234567'],
    // An international number that belongs to no country.
    ['+80012345678', 'pk', '92', '80012345678'],
    ['0321-4455667 or 0300-9876543', 'pk', '92', '03214455667'],
    ['ring the back door', 'pk', '92', ''],
    ['', 'pk', '92', ''],
    [undefined, 'pk', '92', ''],
  ])('%s opens as %s +%s %s', (stored, countryIso, dialCode, digits) => {
    expect(parseStoredPhone(stored)).toEqual({ countryIso, dialCode, digits });
  });

  it('is written as it is read, and not at all without digits', () => {
    const { dialCode, digits } = parseStoredPhone('+971501234567');
    // Without digits the dialling code alone must not be stored, as it would look like a number.
    expect([formatStoredPhone(dialCode, digits), formatStoredPhone('92', '')]).toEqual(['+971501234567', '']);
  });
});

// An empty field passes because a phone number is optional here, while an unsupported country
// fails whatever the digits are.
it.each([
  ['an example', examplePhoneDigits('pk') ?? '', 'pk', true],
  ['nothing', '', 'pk', true],
  ['a landline in Lahore', '4235761234', 'pk', true],
  ['a landline in Abbottabad', '992381234', 'pk', true],
  ["a company's number", '42111123456', 'pk', true],
  ['a mobile number that lacks a digit', '300123456', 'pk', false],
  ['a mobile number with one too many', '30012345678', 'pk', false],
  ['noughts', '0000000000', 'pk', false],
  ['a number of no country', '1234567', 'zz', false],
])('checks %s, %s for %s', (_, digits, country, isRight) => {
  expect(validatePhoneLocal(digits, country) === '').toBe(isRight);
});

// Only one prefix is dropped, the dialling code before the 0, and only if digits follow it. So
// "92" stays while it is being typed, and "9201234" keeps its 0.
it.each([
  ['300 1234567', '300 1234567', '3001234567'],
  ['03001234567', '03001234567', '3001234567'],
  ['042-111 123 456', '042111 123 456', '42111123456'],
  ['+92 300-1234567', '92 3001234567', '3001234567'],
  ['  300   12x34', '300 1234', '3001234'],
  ['1234 5678 9012 3456 7', '1234 5678 9012 345 ', '123456789012345'],
  ['92', '92', '92'],
  ['0', '0', '0'],
  ['9201234', '9201234', '01234'],
])('takes "%s" beside a flag as "%s" and reports %s', (typed, shown, digits) => {
  expect(sanitizeFlagPhoneInput(typed)).toBe(shown);
  // Reads the cleaned text, not the typed one, so the two steps are checked in sequence.
  expect(flagPhoneLocalDigits(shown, '92')).toBe(digits);
});

// A "+" survives only as the very first character: the blank before "+92+300" costs it both signs.
// Digits stop at 15, the dialling code included.
it.each([
  ['+971 50 123 4567', '+971 50 123 4567'],
  ['+92 300 1234567 89012', '+92 300 1234567 890'],
  ['0300-1234567', '03001234567'],
  ['۰۳۰۰ ۱۲۳۴۵۶۷', '0300 1234567'],
  [' +92+300', '92300'],
  ['call  300  12', '300 12'],
])('takes "%s" in a free box as "%s"', (typed, shown) => {
  expect(sanitizePosPhoneInput(typed)).toBe(shown);
});

it.each([
  ['0300 1234567', '+923001234567'],
  ['92 300 1234567', '+923001234567'],
  ['3001234567', '+923001234567'],
  [' +971 50 1234567', '+971501234567'],
  ['+', ''],
  ['none', ''],
  [undefined, ''],
])('prints "%s" as "%s"', (typed, printed) => {
  expect(normalizeLocalPhoneForOutput(typed)).toBe(printed);
});

it('finds a country by the start of the name that is shown', () => {
  expect(phoneCountries().length).toBeGreaterThan(200);
  expect(['pak', 'Taiwan, c', 'united a', 'qq', ''].map((start) => findPhoneCountry(start)?.iso)).toEqual([
    'pk',
    'tw',
    'ae',
    undefined,
    undefined,
  ]);
  expect(findPhoneCountry('pak')).toEqual({ iso: 'pk', name: 'Pakistan', dialCode: '92' });
});

// The stored number becomes "03001234567", and a typed part such as "3001234" need only occur
// within it.
it.each(['0300 1234567', '۰۳۰۰ ۱۲۳۴۵۶۷', '0300-1234567', '03001234567', '+92 300 1234567', '300 1234'])(
  'finds a party by the phone number %s',
  (typed) => expect(phoneToFind('+923001234567')).toContain(soughtText(typed)),
);

// Letters, or fewer than five digits as in "7-11", keep a text from being treated as a phone
// number.
it.each(['Ali 12345', '7-11', 'A1-2345'])('searches for %s as it is typed', (typed) =>
  expect(soughtText(typed)).toBe(typed),
);
