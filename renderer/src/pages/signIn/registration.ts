import { ApiError } from '#shared/apiError';
import { validatePhoneLocal } from '#shared/phoneNumbers/phoneNumbers';
import { isEmail } from '#shared/rules/emailAddress';
import { isPlainObject } from '#shared/settings/merge';

/** The fields of a registration beside the phone number. */
export interface RegistrationFields {
  name: string;
  company: string;
  email: string;
  password: string;
  confirmPassword: string;
}
/** A sentence for each box that needs another look. */
export type FieldErrors = Partial<Record<keyof RegistrationFields | 'phone', string>>;

/** The user name that comes with an e-mail address: the letters and digits before its "@". */
export const usernameFor = (email: string): string => (email.split('@')[0] ?? '').replace(/[^a-z\d]/gi, '');

/** The errors in a registration, by box. It can be sent when there are none. */
export function validate(fields: RegistrationFields, phoneLocalDigits: string, phoneCountryCode: string): FieldErrors {
  const { name, company, email, password, confirmPassword } = fields;
  const phone = validatePhoneLocal(phoneLocalDigits, phoneCountryCode);
  return {
    ...(!name.trim() && { name: 'Owner / business name is required' }),
    ...(!company.trim() && { company: 'Company name is required' }),
    ...(phone && { phone }),
    ...(!usernameFor(email) && { email: 'This email can’t be turned into a valid username — try a different one' }),
    ...(!isEmail(email) && { email: 'Enter a valid email address' }),
    ...(password.length < 8 && { password: 'Minimum 8 characters' }),
    ...(password !== confirmPassword && { confirmPassword: 'Passwords do not match' }),
  };
}

const BOXES: readonly string[] = ['name', 'company', 'phone', 'email', 'password'] satisfies (keyof FieldErrors)[];

/** The service's errors for single boxes. Undefined when its refusal is about something else. */
export function fieldErrorsOf(error: unknown): FieldErrors | undefined {
  const payload = error instanceof ApiError ? error.payload : undefined;
  const errors = isPlainObject(payload) && isPlainObject(payload.errors) ? payload.errors : {};
  // The user name comes from the e-mail address, so that is where it can be mended.
  const found = Object.entries({ email: errors.username, ...errors }).filter(
    ([box, message]) => BOXES.includes(box) && typeof message === 'string' && message !== '',
  );
  return found.length > 0 ? Object.fromEntries(found) : undefined;
}
