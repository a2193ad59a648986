import { PARTIES } from '#data/books';
import { changesOf } from '#shared/records/changes';
import { PARTY_FIELDS, PARTY_TEXTS, eachPartyText, type PartyField } from '#shared/records/parties';
import { TOTAL_LINE, codeIn, isTotalLine, whyShortened } from './cellTexts';
import { exported, type ImportColumn, type ImportExportDomain } from './domain';
import { namesakesAmong } from './namesakes';
import { balanceWarning, balancesOfOneParty, openingIn, shownBalance } from './partyBalances';
import { COLUMNS, OTHER_TEXTS, PHONES, partyOf } from './partyRecords';
import { withSides } from './sidedColumns';
import { areSides } from './sides';

export const PARTY_LIST: ImportExportDomain = {
  key: 'parties',
  label: 'Parties',
  matching: 'updates',
  prepared: withSides,
  dbColumns: [
    { ...typed('name'), required: true },
    typed('phone'),
    { key: 'type', label: 'Type (Customer/Supplier)' },
    { ...typed('openingBalance'), figure: 'money', orElse: 'balance', shown: shownBalance },
    {
      key: 'balance',
      label: "Today's Balance",
      figure: 'money',
      orElse: 'openingBalance',
      alsoCalled: [
        'Closing Balance',
        'Current Balance',
        'Net Balance',
        'Balance Due',
        'Amount Due',
        'Outstanding',
        'Outstanding Balance',
        'Closing',
        'Receivable',
        'Payable',
      ],
      shown: shownBalance,
    },
    {
      key: 'side',
      label: 'Dr/Cr',
      alsoCalled: ['Cr/Dr', 'D/C', 'C/D', 'Debit/Credit', 'Balance Type'],
      isKnownBy: areSides,
      isOneOfTwo: true,
    },
    ...OTHER_TEXTS.map(typed),
  ],
  resolveRow(values) {
    const { name = '' } = values;
    if (!name.trim()) return { error: 'party name is required' };
    if (isTotalLine(name)) return { error: TOTAL_LINE };
    const party = partyOf(values);
    const balance = openingIn(values, party);
    if ('error' in balance) return balance;
    const shortened = whyShortened(PARTY_TEXTS.map((field) => values[field] ?? ''));
    if (shortened) return { error: shortened };
    // The column "type" isn't imported, because every party can be a customer and a supplier.
    const form = {
      ...eachPartyText((field) => codeIn(values[field] ?? '') || undefined),
      name: name.trim(),
      openingBalance: balance.opening,
    };
    return party
      ? { action: 'update', op: { kind: 'updateParty', id: party.id, changes: changesOf(party, form) } }
      : { action: 'create', op: { kind: 'createParty', form } };
  },
  misfitsAmong(rows) {
    const namesakes = new Map(namesakesAmong(rows, PHONES));
    return new Map([
      ...[...namesakes].map(([row, first]) => [row, hasNamesake(first)] as const),
      ...balancesOfOneParty(rows, (row) => namesakes.has(row)).map(
        ([row, other]) => [row, hasOtherBalance(other)] as const,
      ),
    ]);
  },
  warningFor: balanceWarning,
  ...exported({ columns: COLUMNS, id: ({ id }) => id, records: () => PARTIES, domain: 'parties' }),
};

/** The column of a field that a party's form has too. */
function typed(field: PartyField): ImportColumn {
  const { label, heading = label, alsoCalled } = PARTY_FIELDS[field];
  return { key: field, label: heading, alsoCalled };
}

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another phone. Give each party a name of its own, such as one with the street`;

const hasOtherBalance = (row: number): string =>
  `row ${row} has a balance of the same party. Give the party one row with all that is owed`;
