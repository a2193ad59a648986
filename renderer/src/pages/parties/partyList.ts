/*
 * Describes the party list as data: its columns, how a row is identified and searched, and the
 * filters of each layout. Screens pair PARTY_TABLE with rows that filterParties has narrowed down.
 */
import { finderFor } from '#basics/textSearch';
import { moneyColumn, partyColumn } from '#forms/lists/columns';
import type { ListColumn, ListTable } from '#kit';
import { soughtText } from '#shared/phoneNumbers/phoneNumbers';
import { PARTY_FIELDS, PARTY_TEXTS, type PartyRow } from '#shared/records/parties';
import { partyNumbers } from '#shared/rules/partyNumbers';

/**
 * Of the text fields, only those marked tellsApart in PARTY_FIELDS get a column, so a new field
 * joins the list through that mark.
 */
const PARTY_COLUMNS: readonly ListColumn<PartyRow>[] = [
  { ...partyColumn('name'), width: 200 },
  { key: 'type', label: 'Type', width: 120, value: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer') },
  ...PARTY_TEXTS.filter((field) => PARTY_FIELDS[field].tellsApart).map(partyColumn),
  moneyColumn('balance', 'Balance', 120, ({ balance }) => balance),
];

/** The party list, also as it is printed, exported and charted. */
export const PARTY_TABLE: ListTable<PartyRow> = {
  columns: PARTY_COLUMNS,
  id: ({ id }) => id,
  // The line break keeps the end of the name from running into the first number.
  searchText: (party) => `${party.name}\n${partyNumbers(party)}`,
  // The typed text goes through soughtText first, so that it can be compared with the numbers in
  // searchText.
  finder: (typed) => finderFor(soughtText(typed)),
};

interface PartyFilter {
  value: string;
  label: string;
  keeps: (party: PartyRow) => boolean;
}

/**
 * Both filter sets have the value 'all', so this selection works with either.
 */
export const ALL_PARTIES = ['all'] as const;

/**
 * A positive balance is owed by the party, a negative one to it. A balance of zero is in neither
 * To Receive nor To Pay.
 */
export const DESKTOP_FILTERS: readonly PartyFilter[] = [
  { value: 'all', label: 'All', keeps: () => true },
  // Parties can't be made inactive, so all of them are active.
  { value: 'active', label: 'Active', keeps: () => true },
  { value: 'inactive', label: 'Inactive', keeps: () => false },
  { value: 'to_receive', label: 'To Receive', keeps: ({ balance }) => balance > 0 },
  { value: 'to_pay', label: 'To Pay', keeps: ({ balance }) => balance < 0 },
];

export const PHONE_FILTERS: readonly PartyFilter[] = [
  { value: 'all', label: 'All Parties', keeps: () => true },
  { value: 'customer', label: 'Customers', keeps: ({ type }) => type === 'customer' },
  { value: 'supplier', label: 'Suppliers', keeps: ({ type }) => type === 'supplier' },
];

/** The parties that at least one of the applied filters keeps. */
export function filterParties(
  parties: readonly PartyRow[],
  filters: readonly PartyFilter[],
  applied: readonly string[],
): PartyRow[] {
  // Unknown values are ignored. If nothing is applied, no party is kept, so showing all takes
  // 'all'.
  const chosen = filters.filter(({ value }) => applied.includes(value));
  // Filters add up: To Receive with To Pay keeps balances of 1500 and -200 but not 0. Each party
  // appears once, in its original order.
  return parties.filter((party) => chosen.some(({ keeps }) => keeps(party)));
}
