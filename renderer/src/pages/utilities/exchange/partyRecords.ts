import { formatRs, getPartiesByName, type PartyRow } from '#data/books';
import type { ListColumn } from '#kit';
import { withoutNumberFormat } from './cellTexts';
import type { RowValues } from './domain';
import { recordOf, type Marks } from './namesakes';

export const COLUMNS: ListColumn<PartyRow>[] = [
  { key: 'name', label: 'Name', width: 200, value: ({ name }) => name },
  { key: 'phone', label: 'Phone', sortType: 'text', value: ({ phone }) => phone },
  { key: 'type', label: 'Type', width: 100, value: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer') },
  {
    key: 'openingBalance',
    label: 'Opening Balance',
    align: 'right',
    sortType: 'num',
    value: ({ openingBalance }) => formatRs(openingBalance),
    sortBy: ({ openingBalance }) => openingBalance,
  },
  { key: 'email', label: 'Email', value: ({ email }) => email },
  { key: 'gstin', label: 'GSTIN', sortType: 'text', value: ({ gstin }) => gstin },
  { key: 'address', label: 'Address', width: 200, value: ({ address }) => address },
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
