import { PARTIES, formatRs, getPartiesByName, type PartyRow } from '#data/books';
import type { ListColumn } from '#kit';
import { changesOf } from '#shared/records/changes';
import { plainBalance, sideIn } from './balances';
import { TOTAL_LINE, codeIn, isFilled, isTotalLine, moneyIn, whyShortened, withoutNumberFormat } from './cellTexts';
import { exported, type ImportExportDomain, type RowValues } from './domain';
import { namesakesAmong, recordOf, type Marks } from './namesakes';
import { withSides } from './sidedColumns';

const COLUMNS: ListColumn<PartyRow>[] = [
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
const PHONES: Marks<PartyRow> = {
  named: getPartiesByName,
  ofRow: ({ phone }) => phoneKeys(phone),
  ofRecord: ({ phone }) => phoneKeys(phone),
};

/** In the preview, so that a wrong side is seen before it is stored. */
function shownBalance(text: string, { side }: RowValues): string {
  const balance = plainBalance(text, side);
  return 'error' in balance || !balance.text ? text : formatRs(moneyIn(balance.text, undefined));
}

const hasNamesake = (row: number): string =>
  `row ${row} has the same name with another phone. Give each party a name of its own, such as one with the street`;

export const PARTY_LIST: ImportExportDomain = {
  key: 'parties',
  label: 'Parties',
  matching: 'updates',
  prepared: withSides,
  dbColumns: [
    {
      key: 'name',
      label: 'Party Name',
      required: true,
      alsoCalled: ['Customer Name', 'Supplier Name', 'Company Name', 'Customer', 'Supplier'],
    },
    { key: 'phone', label: 'Phone', alsoCalled: ['Mobile', 'Cell', 'Contact No', 'Telephone', 'WhatsApp'] },
    { key: 'type', label: 'Type (Customer/Supplier)' },
    {
      key: 'openingBalance',
      label: 'Opening Balance',
      figure: 'money',
      alsoCalled: ['Balance', 'Closing Balance', 'Current Balance', 'Receivable', 'Payable'],
      shown: shownBalance,
    },
    {
      key: 'side',
      label: 'Dr/Cr',
      alsoCalled: ['Cr/Dr', 'Debit/Credit', 'Balance Type'],
      isKnownBy: (text) => sideIn(text) !== undefined,
    },
    { key: 'email', label: 'Email', alsoCalled: ['Email Address'] },
    { key: 'gstin', label: 'GSTIN' },
    { key: 'address', label: 'Address' },
  ],
  resolveRow(values) {
    const { name = '', phone = '', openingBalance, side, email, gstin = '', address } = values;
    if (!name.trim()) return { error: 'party name is required' };
    if (isTotalLine(name)) return { error: TOTAL_LINE };
    const balance = plainBalance(openingBalance ?? '', side);
    if ('error' in balance) return balance;
    const party = recordOf(values, PHONES, COLUMNS);
    const shortened = whyShortened([phone, gstin]);
    if (shortened) return { error: shortened };
    // The column "type" isn't imported, because every party can be a customer and a supplier.
    const form = {
      name: name.trim(),
      phone: codeIn(phone) || undefined,
      openingBalance: moneyIn(balance.text, party?.openingBalance),
      email: email || undefined,
      gstin: codeIn(gstin) || undefined,
      address: address || undefined,
    };
    return party
      ? { action: 'update', op: { kind: 'updateParty', id: party.id, changes: changesOf(party, form) } }
      : { action: 'create', op: { kind: 'createParty', form } };
  },
  misfitsAmong: (rows) =>
    new Map(namesakesAmong(rows, PHONES).map(([row, first]) => [row, hasNamesake(first)] as const)),
  warningFor: (rows) =>
    rows.some(({ side = '' }) => sideIn(side)) && !rows.some(({ openingBalance = '' }) => isFilled(openingBalance))
      ? 'The list says Dr or Cr, but nothing says how much. Choose above which column holds the Opening Balance.'
      : undefined,
  ...exported({ columns: COLUMNS, id: ({ id }) => id, records: () => PARTIES, domain: 'parties' }),
};
