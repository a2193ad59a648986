import { getPartiesByName, type PartyRow } from '#data/books';
import { moneyColumn, partyColumn } from '#forms/lists/columns';
import type { ListColumn } from '#kit';
import { PARTY_FIELDS, PARTY_TEXTS } from '#shared/records/parties';
import { withoutNumberFormat } from './cellTexts';
import type { RowValues } from './domain';
import { recordOf, type Marks } from './namesakes';

/** The texts that follow the balance in an imported or exported list. */
export const OTHER_TEXTS = PARTY_TEXTS.filter((field) => field !== 'name' && field !== 'phone');

export const COLUMNS: ListColumn<PartyRow>[] = [
  { ...partyColumn('name'), label: 'Name', width: 200 },
  partyColumn('phone'),
  { key: 'type', label: 'Type', width: 100, value: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer') },
  moneyColumn('openingBalance', PARTY_FIELDS.openingBalance.label, undefined, ({ openingBalance }) => openingBalance),
  ...OTHER_TEXTS.map(partyColumn),
];

/** A number is written with its country, with a zero in front or, by a spreadsheet program, without either. */
const phoneKeys = (phone = ''): string[] => [withoutNumberFormat(phone).replace(/\D/g, '').slice(-10)].filter(Boolean);

/** Parties of one name are told apart by their phones. */
export const PHONES: Marks<PartyRow> = {
  named: getPartiesByName,
  ofRow: ({ phone }) => phoneKeys(phone),
  ofRecord: ({ phone }) => phoneKeys(phone),
};

/** The stored party that a row is about. */
export const partyOf = (row: RowValues): PartyRow | undefined => recordOf(row, PHONES, COLUMNS);
