import { getCountries, getCountryCallingCode } from 'libphonenumber-js/max';
import { PHONE_COUNTRY_LABELS } from './phoneNumbers';

export interface PhoneCountry {
  /** Two letters, lower case. */
  iso: string;
  name: string;
  dialCode: string;
}

let countries: readonly PhoneCountry[] | undefined;

/** Every country with phone numbers of its own, by the name that is shown. */
export function phoneCountries(): readonly PhoneCountry[] {
  return (countries ??= listCountries());
}

/** The first country whose name starts like that. */
export function findPhoneCountry(start: string): PhoneCountry | undefined {
  return start === ''
    ? undefined
    : phoneCountries().find(({ name }) => name.toLowerCase().startsWith(start.toLowerCase()));
}

function listCountries(): PhoneCountry[] {
  const names = new Intl.DisplayNames(['en'], { type: 'region' });
  return getCountries()
    .map((code) => {
      const iso = code.toLowerCase();
      return { iso, name: PHONE_COUNTRY_LABELS[iso] ?? names.of(code) ?? code, dialCode: getCountryCallingCode(code) };
    })
    .sort((a, b) => a.name.localeCompare(b.name, 'en'));
}
