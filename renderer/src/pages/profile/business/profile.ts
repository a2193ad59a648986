import type { SessionBiller } from '#services/account';
import { changesOf } from '#shared/records/changes';
import { dbDateToDisplay, displayDateToDb, readTypedDate } from '#shared/rules/dates';
import type { SettingsVals } from '#shared/settings/settings';

export const DEFAULT_NAME = 'My Business';

export const BOOKS_BEGIN = 'Account Books Beginning Date';

export const THEME_COLORS = {
  blue: '#0F6CBD',
  teal: '#0E8A6A',
  purple: '#7A46C7',
  red: '#C0392B',
  gold: '#B5691A',
  green: '#107C41',
} as const;

export const BUSINESS_TYPES = ['Proprietorship', 'Partnership', 'LLP', 'Private Limited', 'Public Limited', 'Other'];
export const BUSINESS_CATEGORIES = [
  'Retailer',
  'Wholesaler',
  'Distributor',
  'Manufacturer',
  'Service Provider',
  'Other',
];

const CONTACT_FIELDS = ['name', 'address', 'phone', 'email'] as const;

/** The details that the shop's account has too. A sign-in or another window may change them meanwhile. */
export type Contact = Record<(typeof CONTACT_FIELDS)[number], string>;

/** The profile as it stands on the screen. */
export interface ProfileDraft extends Contact {
  themeColor: string;
  businessType: string;
  businessCategory: string;
  pincode: string;
  /** As typed. It is stored as YYYY-MM-DD. */
  booksBeginningDate: string;
}

type Stored = Partial<SettingsVals>;

/** The stored details. Where one is empty, the account's is used. */
export function contactOf(vals: Stored, biller: SessionBiller | null | undefined): Contact {
  const told = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
  return {
    name: vals.companyName || told(biller?.name) || DEFAULT_NAME,
    address: vals.companyAddress || told(biller?.address),
    phone: vals.companyPhone || told(biller?.phone),
    email: vals.companyEmail || told(biller?.email),
  };
}

export const draftOf = (vals: Stored, contact: Contact): ProfileDraft => ({
  ...contact,
  themeColor: vals.themeColor || THEME_COLORS.blue,
  businessType: vals.businessType ?? '',
  businessCategory: vals.businessCategory ?? '',
  pincode: vals.pincode ?? '',
  booksBeginningDate: dbDateToDisplay(vals.booksBeginningDate),
});

/** Takes over new values for fields that the user hasn't edited since they were filled in. */
export const updateUntouched = (draft: ProfileDraft, seed: ProfileDraft, next: ProfileDraft): ProfileDraft => ({
  ...next,
  ...changesOf(seed, draft),
});

export const valsOf = ({ name, address, phone, email, booksBeginningDate, ...rest }: ProfileDraft): Stored => ({
  companyName: name,
  companyAddress: address,
  companyPhone: phone,
  companyEmail: email,
  booksBeginningDate: displayDateToDb(readTypedDate(booksBeginningDate)),
  ...rest,
});

/** Whether something was typed that is neither stored nor what the form was filled in with. */
export function isUnsaved(draft: ProfileDraft, vals: Stored, seed: Contact): boolean {
  const typed = valsOf(draft);
  // A date that can't be read is typed all the same.
  const booksBeginningDate = typed.booksBeginningDate || draft.booksBeginningDate.trim();
  const changes = changesOf(valsOf(draftOf(vals, seed)), { ...typed, booksBeginningDate });
  return Object.keys(changesOf(vals, changes)).length > 0;
}

export const initialsOf = (name: string): string =>
  (name || DEFAULT_NAME)
    .split(' ', 2)
    .map(([first = '']) => first)
    .join('')
    .toUpperCase();

export const cardText = (contact: Contact): string =>
  CONTACT_FIELDS.map((field) => contact[field])
    .filter(Boolean)
    .join('\n');

export const cardFileName = (name: string): string => `${(name || 'business').replace(/[^A-Za-z0-9]+/g, '-')}-card.png`;
