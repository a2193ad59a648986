import { partyEmailExists } from '#data/books';
import {
  formatStoredPhone,
  normalizeLocalPhoneForOutput,
  parseStoredPhone,
  validatePhoneLocal,
  type ParsedPhone,
} from '#shared/phoneNumbers/phoneNumbers';
import { changesOf } from '#shared/records/changes';
import type { PartyChanges, PartyForm, PartyRow } from '#shared/records/parties';
import { toNumber } from '#shared/rules/amounts';

/** The texts in the boxes of a party's form. */
export interface PartyFields extends ParsedPhone {
  name: string;
  email: string;
  /** Without its sign, which `balanceDirection` carries. */
  openingBalance: string;
  balanceDirection: 'receivable' | 'payable';
  gstin: string;
  address: string;
}

export type CheckedField = 'name' | 'phone' | 'email' | 'openingBalance' | 'gstin' | 'address';
export type PartyMessages = Partial<Record<CheckedField, string>>;

/** The checks of a form's fields. Each answers the sentence that says what is wrong, or an empty text. */
export type PartyChecks = Partial<Record<CheckedField, (fields: PartyFields, stored?: PartyRow) => string>>;

/** The boxes for a stored party, or empty ones. */
export const partyFieldsOf = (party?: PartyRow): PartyFields => ({
  ...parseStoredPhone(party?.phone),
  name: party?.name ?? '',
  email: party?.email ?? '',
  openingBalance: party ? plainDecimal(Math.abs(party.openingBalance)) : '',
  balanceDirection: party && party.openingBalance < 0 ? 'payable' : 'receivable',
  gstin: party?.gstin ?? '',
  address: party?.address ?? '',
});

/** What somebody has typed of a party before the form for it opened. */
export type NewPartyStart = Pick<PartyForm, 'name' | 'phone'>;

export const fieldsForNewParty = ({ name, phone }: NewPartyStart = { name: '', phone: '' }): PartyFields => ({
  ...partyFieldsOf(),
  ...(phone && parseStoredPhone(normalizeLocalPhoneForOutput(phone))),
  name,
});

export function partyFormOf(fields: PartyFields, stored?: PartyRow): Required<PartyForm> {
  const amount = toNumber(fields.openingBalance);
  return {
    name: fields.name.trim(),
    phone: stored && hasStoredPhone(fields, stored) ? stored.phone : formatStoredPhone(fields.dialCode, fields.digits),
    email: fields.email.trim(),
    openingBalance: fields.balanceDirection === 'payable' ? 0 - amount : amount,
    gstin: fields.gstin,
    address: fields.address,
  };
}

/** The user's changes to a party since its form opened. A value that the form would store untouched is no change. */
export const partyChangesOf = (opened: PartyRow, form: PartyForm): PartyChanges =>
  changesOf(partyFormOf(partyFieldsOf(opened), opened), form);

/** The messages of all fields that fail their check. */
export function checkParty(checks: PartyChecks, fields: PartyFields, stored?: PartyRow): PartyMessages {
  const found = Object.entries(checks).map(([field, check]) => [field, check(fields, stored)]);
  return Object.fromEntries(found.filter(([, message]) => message));
}

/** The back office's form. What is stored passes as it is, because the till and imports ask less of it. */
export const OFFICE_CHECKS: PartyChecks = {
  name(fields, stored) {
    const name = fields.name.trim();
    if (!name) return NAME_MISSING;
    const passes = name === stored?.name.trim() || /^[A-Za-z\s]+$/.test(name);
    return passes ? '' : 'Party name should only contain alphabets';
  },
  phone: checkPhone,
  email(fields, stored) {
    const email = fields.email.trim();
    return email === '' || email === stored?.email.trim() ? '' : checkEmail(fields, stored);
  },
  openingBalance: ({ openingBalance }) => (toNumber(openingBalance) < 0 ? 'Opening balance cannot be negative' : ''),
  gstin(fields, stored) {
    const gstin = fields.gstin.trim();
    return gstin === stored?.gstin.trim() || /^\d*$/.test(gstin) ? '' : 'GSTIN/Tax No. should only contain numbers';
  },
};

/** The form that adds a customer in the middle of a sale. */
export const TILL_CHECKS: PartyChecks = {
  name: ({ name }) => (name.trim() ? '' : NAME_MISSING),
  phone: checkPhone,
  email: (fields) => (fields.email.trim() ? checkEmail(fields) : 'Email is required'),
  openingBalance: ({ openingBalance }) => (openingBalance.trim() ? '' : 'Opening balance is required'),
  address: ({ address }) => (address.trim() ? '' : 'Billing address is required'),
};

const NAME_MISSING = 'Party name is required';

function hasStoredPhone({ countryIso, digits }: PartyFields, stored: PartyRow): boolean {
  const opened = parseStoredPhone(stored.phone);
  return countryIso === opened.countryIso && digits === opened.digits;
}

function checkPhone(fields: PartyFields, stored?: PartyRow): string {
  if (stored && hasStoredPhone(fields, stored)) return '';
  const { digits, countryIso } = fields;
  return digits.trim() ? validatePhoneLocal(digits, countryIso) : 'Phone number is required';
}

function checkEmail({ email }: PartyFields, stored?: PartyRow): string {
  if (!isValidEmail(email.trim())) return 'Enter a valid email address';
  return partyEmailExists(email, stored?.id) ? 'This email is already used by another party' : '';
}

const isValidEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** Never with an exponent, which the box could not read back. */
const plainDecimal = (amount: number): string =>
  amount.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 });
