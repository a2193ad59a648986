import { partyEmailExists } from '#data/books';
import {
  formatStoredPhone,
  normalizeLocalPhoneForOutput,
  parseStoredPhone,
  validatePhoneLocal,
  type ParsedPhone,
} from '#shared/phoneNumbers/phoneNumbers';
import { changesOf } from '#shared/records/changes';
import {
  PARTY_FIELD_NAMES,
  eachPartyText,
  type PartyChanges,
  type PartyField,
  type PartyForm,
  type PartyRow,
} from '#shared/records/parties';
import { toNumber } from '#shared/rules/amounts';
import { isEmail } from '#shared/rules/emailAddress';
import { tidyName } from '#shared/rules/sameName';

/** The texts in the boxes of a party's form. The phone number is its national digits, with their country beside them. */
export interface PartyFields extends Record<PartyField, string>, Omit<ParsedPhone, 'digits'> {
  /** The sign of the opening balance, which its box leaves out. */
  balanceDirection: 'receivable' | 'payable';
}

export type PartyMessages = Partial<Record<PartyField, string>>;

/** The boxes for a stored party, or empty ones. */
export const partyFieldsOf = (party?: PartyRow): PartyFields => ({
  ...eachPartyText((field) => party?.[field] ?? ''),
  ...phoneFieldsOf(party?.phone),
  openingBalance: party ? plainDecimal(Math.abs(party.openingBalance)) : '',
  balanceDirection: party && party.openingBalance < 0 ? 'payable' : 'receivable',
});

function phoneFieldsOf(stored: string | undefined) {
  const { digits, ...country } = parseStoredPhone(stored);
  return { ...country, phone: digits };
}

/** What somebody has typed of a party before the form for it opened. */
export type NewPartyStart = Pick<PartyForm, 'name' | 'phone'>;

export const fieldsForNewParty = ({ name, phone }: NewPartyStart = { name: '', phone: '' }): PartyFields => ({
  ...partyFieldsOf(),
  ...(phone && phoneFieldsOf(normalizeLocalPhoneForOutput(phone))),
  name,
});

export function partyFormOf(fields: PartyFields, stored?: PartyRow): Required<PartyForm> {
  const amount = toNumber(fields.openingBalance);
  return {
    ...eachPartyText((field) => fields[field]),
    name: tidyName(fields.name),
    phone:
      stored && isAsStored('phone', fields, stored) ? stored.phone : formatStoredPhone(fields.dialCode, fields.phone),
    email: fields.email.trim(),
    openingBalance: fields.balanceDirection === 'payable' ? 0 - amount : amount,
  };
}

/** The user's changes to a party since its form opened. A value that the form would store untouched is no change. */
export const partyChangesOf = (opened: PartyRow, form: PartyForm): PartyChanges =>
  changesOf(partyFormOf(partyFieldsOf(opened), opened), form);

/** What is wrong with a field, or an empty text. What is stored passes as it is: imports ask less of it. */
export function faultOf(field: PartyField, fields: PartyFields, stored?: PartyRow): string {
  const text = fields[field].trim();
  if (stored && isAsStored(field, fields, stored)) return '';
  if (!text) return field === 'name' ? 'Party name is required' : '';
  if (field === 'phone') return validatePhoneLocal(text, fields.countryIso);
  if (field !== 'email') return '';
  if (!isEmail(text)) return 'Enter a valid email address';
  return partyEmailExists(text, stored?.id) ? 'This email is already used by another party' : '';
}

/** The messages of all fields with a fault. */
export function faultsOf(fields: PartyFields, stored?: PartyRow): PartyMessages {
  const found = PARTY_FIELD_NAMES.map((field) => [field, faultOf(field, fields, stored)]);
  return Object.fromEntries(found.filter(([, message]) => message));
}

function isAsStored(field: PartyField, fields: PartyFields, stored: PartyRow): boolean {
  const opened = partyFieldsOf(stored);
  const isSameCountry = field !== 'phone' || fields.countryIso === opened.countryIso;
  return isSameCountry && fields[field].trim() === opened[field].trim();
}

/** Never with an exponent, which the box could not read back. */
const plainDecimal = (amount: number): string =>
  amount.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 });
