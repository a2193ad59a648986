import { PARTIES, formatRs, getPartiesByName, type PartyForm, type PartyRow } from '#data/books';
import type { ListColumn } from '#kit';
import { changesOf } from '#shared/records/changes';
import { codeIn, figureIn, isFilled, isTotal, whyShortened, withoutNumberFormat } from './cells';
import { Refusal, exported, moneyColumn, type ImportExportDomain, type ListRow } from './domain';
import { gatherBy, recordOf, saidBy, tell, type Facts, type Finder } from './records';

const COLUMNS: ListColumn<PartyRow>[] = [
  { key: 'name', label: 'Name', width: 200, value: ({ name }) => name },
  { key: 'phone', label: 'Phone', sortType: 'text', value: ({ phone }) => phone },
  { key: 'type', label: 'Type', width: 100, value: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer') },
  moneyColumn('openingBalance', 'Opening Balance', ({ openingBalance }) => openingBalance),
  { key: 'email', label: 'Email', value: ({ email }) => email },
  { key: 'gstin', label: 'GSTIN', sortType: 'text', value: ({ gstin }) => gstin },
  { key: 'address', label: 'Address', width: 200, value: ({ address }) => address },
];

export const PARTY_LIST: ImportExportDomain = {
  key: 'parties',
  label: 'Parties',
  noun: 'party',
  matching: 'updates',
  dbColumns: [
    {
      key: 'name',
      label: 'Party Name',
      required: true,
      alsoCalled:
        'Name, Customer Name, Supplier Name, Company Name, Customer, Supplier, Party, Vendor, Particulars, Account Name, Account Title, Naam, نام, گاہک, گاہک کا نام, کسٹمر, سپلائر, پارٹی',
    },
    {
      key: 'phone',
      label: 'Phone',
      alsoCalled:
        'Phone No, Mobile, Mobile No, Mob, Mob No, Cell, Cell No, Contact No, Contact, Telephone, Ph, Ph No, WhatsApp, فون, فون نمبر, موبائل, موبائل نمبر',
    },
    { key: 'type', label: 'Type (Customer/Supplier)' },
    {
      key: 'openingBalance',
      label: 'Opening Balance',
      alsoCalled:
        "Today's Balance, Closing Balance, Balance, Net Balance, Balance Due, Amount Due, Outstanding, Closing, Opening Balance, Udhar, Baqaya, بقایا, بیلنس, ادھار",
    },
    {
      key: 'debit',
      label: 'Owes the Shop (Dr)',
      isExtra: true,
      alsoCalled:
        "Closing Balance Debit, Closing Debit, Balance Debit, Receivable, Debit, To Receive, You'll Get, بنام",
      onlyWithout: 'openingBalance',
    },
    {
      key: 'credit',
      label: 'The Shop Owes (Cr)',
      isExtra: true,
      alsoCalled: "Closing Balance Credit, Closing Credit, Balance Credit, Payable, Credit, To Pay, You'll Give, جمع",
      onlyWithout: 'openingBalance',
    },
    { key: 'side', label: 'Dr/Cr', isExtra: true, alsoCalled: 'D/C, Debit/Credit, Balance Type' },
    { key: 'email', label: 'Email', alsoCalled: 'Email Address, ای میل' },
    { key: 'gstin', label: 'GSTIN', alsoCalled: 'NTN, STRN, Tax No' },
    { key: 'address', label: 'Address', alsoCalled: 'City, پتہ' },
  ],
  gather: (rows) => gatherBy(rows, PARTY_FINDER),
  plan(rows) {
    const party = rows[0] && partyOf(rows[0]);
    const { said, leftOut } = saidBy(rows, fieldsIn);
    const { name } = said;
    // Every party can be a customer and a supplier, so the column "type" isn't stored.
    const changes = changesOf(party ?? {}, said);
    const before = party?.balance ?? 0;
    const balance = before + Number(said.openingBalance ?? party?.openingBalance ?? 0) - (party?.openingBalance ?? 0);
    const text = () => tell(factsOf({ ...party, ...said }, balance), party && factsOf(party, before));
    if (party && Object.keys(changes).length === 0) return { action: 'keep', name, text, writes: [], leftOut };
    return {
      action: party ? 'update' : 'create',
      name,
      text,
      writes: [party ? { kind: 'updateParty', id: party.id, changes } : { kind: 'createParty', form: said }],
      moves: {
        toReceive: Math.max(0, balance) - Math.max(0, before),
        toPay: Math.max(0, -balance) - Math.max(0, -before),
      },
      leftOut,
    };
  },
  ...exported({ columns: COLUMNS, id: ({ id }) => id, records: () => PARTIES, domain: 'parties' }),
};

/** A number is written with its country, with a zero in front or, by a spreadsheet program, without either. */
const phoneKey = (phone = ''): string => withoutNumberFormat(phone).replace(/\D/g, '').slice(-10);

export const PARTY_FINDER: Finder<PartyRow> = {
  named: getPartiesByName,
  columns: COLUMNS,
  markOf: ({ cells }) => phoneKey(cells.phone),
  hasMark: ({ phone }, mark) => mark !== '' && mark === phoneKey(phone),
};

/** The stored party that a row is about. */
export const partyOf = (row: ListRow): PartyRow | undefined => recordOf(row, PARTY_FINDER);

/** What one row says about its party. */
function fieldsIn(row: ListRow): PartyForm {
  const { name = '', phone = '', email = '', gstin = '', address = '', openingBalance = '', side = '' } = row.cells;
  const shortened = whyShortened([phone, gstin]);
  if (row.leftOut ?? shortened) throw new Refusal(row.leftOut ?? shortened);
  if (!name.trim()) throw new Refusal('party name is required');
  if (isTotal(name)) throw new Refusal('it is a total of other rows');
  const texts = { phone: codeIn(phone), email, gstin: codeIn(gstin), address };
  const said = { name: name.trim(), ...Object.fromEntries(Object.entries(texts).filter(([, text]) => isFilled(text))) };
  if (!isFilled(openingBalance)) return said;
  const figure = figureIn(openingBalance);
  if (!figure || figure.word || (isFilled(side) && figure.amount !== 0))
    throw new Refusal(
      `balance '${`${openingBalance} ${side}`.trim()}' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes`,
    );
  return { ...said, openingBalance: figure.amount };
}

const factsOf = ({ phone = '', email = '', gstin = '', address = '' }: Partial<PartyForm>, balance: number): Facts => ({
  '{}': balance === 0 ? 'owes nothing' : `${balance > 0 ? 'owes' : 'is owed'} ${formatRs(Math.abs(balance))}`,
  'phone {}': phone,
  'e-mail {}': email,
  'GSTIN {}': gstin,
  'lives at {}': address,
});
