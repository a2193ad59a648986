import { str } from './values';

/** All that follows from a field of a party. */
interface PartyFieldRules<Column extends string> {
  /** The column of `companies` that stores it. */
  column: Column;
  /** As its box in a form is labelled. */
  label: string;
  /** As lists and spreadsheets head its column, where they have less room. */
  heading?: string;
  /** Other headings that mean it in an imported list, the clearest first, with commas between them. */
  alsoCalled?: string;
  /** What its empty box shows, if not that it is optional. */
  placeholder?: string;
  /** Whether its box shares a line with another short one. */
  isShort?: true;
  /** Whether this number tells parties of one name apart: searches find them by it, and their printed list shows it. */
  tellsApart?: true;
}

/**
 * What is typed of a party, in the order of its form. A new field needs a row here and a column in `db/tables/parties.ts`.
 * The compiler then asks whether other cloud services know it: `push/masterData.ts` of the sync names those that they get,
 * `onlyHere.ts` there the others.
 */
export const PARTY_FIELDS = table({
  name: {
    column: 'name',
    label: 'Party Name',
    placeholder: 'e.g. Acme Traders',
    alsoCalled:
      'Name, Customer Name, Supplier Name, Company Name, Customer, Supplier, Party, Vendor, Particulars, Account, Account Name, Account Title, First Name, Naam, نام, گاہک, گاہک کا نام, کسٹمر, سپلائر, پارٹی',
  },
  phone: {
    column: 'phone',
    label: 'Phone Number',
    heading: 'Phone',
    tellsApart: true,
    alsoCalled:
      'Phone No, Mobile, Mobile No, Mobile Phone, Phone 1 - Value, Mob, Mob No, Cell, Cell No, Contact No, Contact, Telephone, Ph, Ph No, WhatsApp, فون, فون نمبر, موبائل, موبائل نمبر',
  },
  email: {
    column: 'email',
    label: 'Email',
    placeholder: 'name@example.com',
    alsoCalled: 'Email Address, ای میل',
  },
  openingBalance: {
    column: 'opening_balance',
    label: 'Opening Balance',
    placeholder: '0',
    isShort: true,
    alsoCalled:
      "Today's Balance, Closing Balance, Balance, Net Balance, Balance Due, Amount Due, Outstanding, Closing, Opening Balance, Baqaya, بقایا, بیلنس",
  },
  gstin: {
    column: 'gst_no',
    label: 'GSTIN / Tax No.',
    heading: 'GSTIN',
    isShort: true,
    alsoCalled: 'NTN, STRN, Tax No',
  },
  address: {
    column: 'address',
    label: 'Billing Address',
    heading: 'Address',
    placeholder: 'Enter billing address',
    alsoCalled: 'City, پتہ',
  },
});

/** Keeps the names of the fields and of their columns as types. */
function table<Field extends string, Column extends string>(fields: Record<Field, PartyFieldRules<Column>>) {
  return fields;
}

export type PartyField = keyof typeof PARTY_FIELDS;

export const PARTY_FIELD_NAMES = namesIn(PARTY_FIELDS);

/** The columns that hold what is typed of a party. */
export const STORED_PARTY_COLUMNS = PARTY_FIELD_NAMES.map((field) => PARTY_FIELDS[field].column);

/** The fields that are texts. */
export type PartyText = Exclude<PartyField, 'openingBalance'>;

export const PARTY_TEXTS = PARTY_FIELD_NAMES.filter((field) => field !== 'openingBalance');

function namesIn<Name extends string>(record: Record<Name, unknown>): Name[] {
  const names: Name[] = [];
  for (const name in record) names.push(name);
  return names;
}

/** A record with a value for each text of a party. */
export function eachPartyText<T>(valueOf: (field: PartyText) => T): Record<PartyText, T>;
export function eachPartyText(valueOf: (field: PartyText) => unknown): Record<string, unknown> {
  const record: Record<string, unknown> = {};
  for (const field of PARTY_TEXTS) record[field] = valueOf(field);
  return record;
}

/** A customer or supplier: one kind of party serves as both. */
export interface PartyRow extends Record<PartyText, string> {
  id: number;
  openingBalance: number;
  /** What the party owes the shop; negative when the shop owes the party. */
  balance: number;
  type: 'customer' | 'supplier';
}

/** What is left of a deleted party that had an opening balance. */
export type GoneParty = Pick<PartyRow, 'id' | 'openingBalance'>;

/** A party as the forms hand it over to be stored. What is left out is stored empty. */
export interface PartyForm extends Partial<Record<PartyText, string>> {
  name: string;
  openingBalance?: number | string;
}

/** The fields of a party that an edit changes. All others stay as they are stored. */
export type PartyChanges = Partial<PartyForm>;

/** The stored parts of an address as the one text that people see. */
export const joinAddress = (parts: readonly (string | null)[]): string =>
  parts
    .map((part) => str(part).trim())
    .filter(Boolean)
    .join(', ');
