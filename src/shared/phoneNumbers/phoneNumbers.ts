import {
  getExampleNumber,
  isSupportedCountry,
  isValidPhoneNumber,
  parsePhoneNumberFromString,
  type CountryCode,
} from 'libphonenumber-js/max';
import examples from 'libphonenumber-js/mobile/examples';
import { inLatinDigits } from '#basics/inLatinDigits';

/** "+", the dialling code and the national digits, without blanks or other signs; empty when there are no digits. */
type StoredPhone = string;

/** A phone number as the field with the flag holds it. */
export interface ParsedPhone {
  /** Two letters, lower case. */
  countryIso: string;
  /** Digits only. */
  dialCode: string;
  /** The national number. */
  digits: string;
}

export const DEFAULT_PHONE_COUNTRY_ISO = 'pk';
export const DEFAULT_PHONE_DIAL_CODE = '92';
/** Countries that are shown under another name than their usual one. */
export const PHONE_COUNTRY_LABELS: Readonly<Record<string, string>> = { tw: 'Taiwan, China' };
/** No number in the world has more. */
const PHONE_DIGITS_MAX = 15;

export function formatStoredPhone(dialCode: string, digits: string): StoredPhone {
  return digits === '' ? '' : `+${dialCode}${digits}`;
}

/** The number that is called. Many lists have two for one person, as in "0321-4455667 / 0300-9876543". */
export function calledNumber(text: string | null | undefined): string {
  const typed = text?.trim() ?? '';
  const [first = ''] = typed.split(/[/\\,;|&\n\p{L}]+/u).filter(digitsOf);
  const [called = ''] = digitsOf(first).length > PHONE_DIGITS_MAX ? first.trim().split(/\s+/) : [first.trim()];
  // "042/35761234" is one.
  return digitsOf(called).length >= SHORTEST ? called : typed;
}
const SHORTEST = 7;

/** Splits a stored text into its parts. The digits of any other text become a number of the default country. */
export function parseStoredPhone(text: string | null | undefined): ParsedPhone {
  const typed = calledNumber(text);
  // Without this check, a mobile number that lacks its leading 0 would be read as a Greek or Italian one.
  const isLocalMobile = !typed.startsWith('+') && /^3\d{9}$/.test(digitsOf(typed));
  const parsed = isLocalMobile
    ? undefined
    : parsePhoneNumberFromString(typed.startsWith('+') ? typed : `+${typed}`, { extract: false });
  if (!parsed?.country)
    return { countryIso: DEFAULT_PHONE_COUNTRY_ISO, dialCode: DEFAULT_PHONE_DIAL_CODE, digits: digitsOf(typed) };
  return {
    countryIso: parsed.country.toLowerCase(),
    dialCode: parsed.countryCallingCode,
    digits: parsed.nationalNumber,
  };
}

/** The national digits of a number of that country, to show as an example. */
export function examplePhoneDigits(countryIso: string | null | undefined): string | undefined {
  const country = countryOf(countryIso);
  return country && getExampleNumber(country, examples)?.nationalNumber;
}

/** What is wrong with the national digits of a mobile number or landline; an empty text when nothing is. */
export function validatePhoneLocal(digits: string, countryIso: string): string {
  const country = countryOf(countryIso);
  return digits === '' || (country && isValidPhoneNumber(digits, country))
    ? ''
    : 'Please enter a valid phone number for the selected country';
}

export const sanitizeFlagPhoneInput = (raw: string): string => tidy(inLatinDigits(raw).replace(/[^\d\s]/g, ''));

/** The national digits of what stands in the box beside the flag. */
export function flagPhoneLocalDigits(text: string, dialCode: string): string {
  const digits = digitsOf(text);
  const prefix = [digitsOf(dialCode), '0'].find(
    (start) => start !== '' && digits.startsWith(start) && digits.length > start.length,
  );
  return digits.slice(prefix?.length ?? 0);
}

export const sanitizePosPhoneInput = (raw: string): string =>
  tidy(
    inLatinDigits(raw)
      .replace(/[^\d+\s]/g, '')
      .replace(/(?!^)\+/g, ''),
  );

/** A phone number as documents print it: "+" and digits. */
export function normalizeLocalPhoneForOutput(text: string | null | undefined): string {
  const called = calledNumber(text);
  const digits = digitsOf(called);
  if (digits === '') return '';
  const hasDialCode = called.startsWith('+') || digits.startsWith(DEFAULT_PHONE_DIAL_CODE);
  return hasDialCode ? `+${digits}` : `+${DEFAULT_PHONE_DIAL_CODE}${digits.replace(/^0/, '')}`;
}

/** A phone number as searches compare it: the digits that one dials at home. */
export const phoneToFind = (phone: string): string => digitsOf(phone.replace(`+${DEFAULT_PHONE_DIAL_CODE}`, '0'));

/** Whether a text that was typed to find a party is a phone number, or most of one. */
export const isPhoneNumber = (typed: string): boolean =>
  /^\+?[\d\s()-]+$/.test(inLatinDigits(typed.trim())) && digitsOf(typed).length > 4;

/** The text to search for. A phone number is found however it is spaced, and with or without the country's code. */
export const soughtText = (typed: string): string => (isPhoneNumber(typed) ? phoneToFind(typed.trim()) : typed);

const digitsOf = (text: string): string => inLatinDigits(text).replace(/\D/g, '');

function countryOf(countryIso: string | null | undefined): CountryCode | undefined {
  const code = countryIso?.toUpperCase() ?? '';
  return isSupportedCountry(code) ? code : undefined;
}

/** Drops the digits that no number has, wherever they stand, and surplus blanks. */
function tidy(text: string): string {
  let digits = 0;
  return text
    .replace(/\d/g, (digit) => (++digits <= PHONE_DIGITS_MAX ? digit : ''))
    .replace(/\s{2,}/g, ' ')
    .trimStart();
}
