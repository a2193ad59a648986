import { inLatinDigits } from '#basics/inLatinDigits';
import { PARTIES, formatRs, getPartiesByName, normLower, type PartyForm, type PartyRow } from '#data/books';
import { moneyColumn, partyColumn } from '#forms/lists/columns';
import type { ListColumn } from '#kit';
import { changesOf } from '#shared/records/changes';
import { PARTY_FIELDS, PARTY_TEXTS, eachPartyText, type PartyField, type PartyText } from '#shared/records/parties';
import { rupees, withoutDust } from '#shared/rules/amounts';
import { codeIn, figureIn, isFilled, whatIsLost } from './cells';
import {
  Refusal,
  exactColumn,
  exported,
  type Cells,
  type ImportColumn,
  type ImportExportDomain,
  type ListRow,
} from './domain';
import { clearRecordOf, gatherBy, nameFor, recordOf, renamed, saidBy, tell, type Facts, type Finder } from './records';

/** The texts that follow the balance in an imported or exported list. */
const OTHER_TEXTS = PARTY_TEXTS.filter((field) => field !== 'name' && field !== 'phone');

/** What an export says of a party whose name and nothing else tells it from others: "2 of 3". */
export const NAMESAKE = { key: 'namesake', label: 'Which of That Name', isExtra: true } as const;

const COLUMNS: ListColumn<PartyRow>[] = [
  { ...partyColumn('name'), label: 'Name', width: 200 },
  partyColumn('phone'),
  { key: 'type', label: 'Type', width: 100, value: ({ type }) => (type === 'supplier' ? 'Supplier' : 'Customer') },
  { ...moneyColumn('balance', 'Balance', undefined, ({ balance }) => balance), value: ({ balance }) => sided(balance) },
  exactColumn('openingBalance', PARTY_FIELDS.openingBalance.label, ({ openingBalance }) => openingBalance),
  ...OTHER_TEXTS.map(partyColumn),
  { ...NAMESAKE, value: namesakeOf },
];

export const PARTY_LIST: ImportExportDomain = {
  key: 'parties',
  label: 'Parties',
  noun: 'party',
  dbColumns: [
    { ...typed('name'), required: true },
    typed('phone'),
    { key: 'type', label: 'Type (Customer/Supplier)', alsoCalled: 'Party Type, Customer/Supplier' },
    { ...typed('openingBalance'), askedBy: /./, orElse: ['debit', 'credit'] },
    {
      key: 'debit',
      label: 'Owes the Shop (Dr)',
      isExtra: true,
      alsoCalled:
        "Closing Balance Debit, Closing Debit, Balance Debit, Receivable, Receivable Balance, Debit, To Receive, You'll Get, You Will Get, You Gave, Udhar, Udhaar, ادھار, بنام",
    },
    {
      key: 'credit',
      label: 'The Shop Owes (Cr)',
      isExtra: true,
      alsoCalled:
        "Closing Balance Credit, Closing Credit, Balance Credit, Payable, Payable Balance, Credit, To Pay, You'll Give, You Will Give, You Got, Jama, Advance, جمع",
    },
    {
      key: 'side',
      label: 'Dr/Cr',
      isExtra: true,
      alsoCalled: 'D/C, Debit/Credit, Balance Type',
      words: /^\s*(dr|cr|debit|credit|بنام|جمع)\.?\s*$/i,
    },
    ...OTHER_TEXTS.map(typed),
    NAMESAKE,
  ],
  gather: (rows) => gatherBy(rows, PARTY_FINDER),
  plan(rows) {
    const party = rows[0] && recordOf(rows[0], PARTY_FINDER);
    if (new Set(balancesIn(rows)).size > 1) throw new Refusal('its rows have several balances. Write a single one');
    const { said, leftOut } = saidBy(rows, (row) => fieldsIn(row, party));
    const { name } = said;
    // Every party can be a customer and a supplier, so the column "type" isn't stored.
    const changes = changesOf(party ?? {}, said);
    const before = party?.balance ?? 0;
    const balance = before + Number(said.openingBalance ?? party?.openingBalance ?? 0) - (party?.openingBalance ?? 0);
    const text = () =>
      renamed(name, party) + tell(factsOf({ ...party, ...said }, balance), party && factsOf(party, before));
    if (party && Object.keys(changes).length === 0) return { action: 'keep', name, text, leftOut };
    return {
      action: party ? 'update' : 'create',
      name,
      text,
      odd: whatIsLost(rows.flatMap(({ cells }) => PARTY_TEXTS.map((field) => cells[field]))),
      write: party ? { kind: 'updateParty', id: party.id, changes } : { kind: 'createParty', form: said },
      moves: {
        toReceive: Math.max(0, balance) - Math.max(0, before),
        toPay: Math.max(0, -balance) - Math.max(0, -before),
      },
      leftOut,
    };
  },
  ...exported({ columns: COLUMNS, records: () => PARTIES, domain: 'parties' }),
};

/** The column of a field that a party's form has too. */
export function typed(field: PartyField): ImportColumn {
  const { label, heading = label, alsoCalled } = PARTY_FIELDS[field];
  return { key: field, label: heading, alsoCalled };
}

/** What tells parties of one name apart: their numbers, and the e-mail. */
export const PARTY_MARKS = PARTY_TEXTS.filter((field) => PARTY_FIELDS[field].tellsApart || field === 'email');

/** A number is written with its country, with a zero in front or, by a spreadsheet program, without either. */
const markIn = (text = ''): string =>
  text.includes('@') ? normLower(text) : codeIn(inLatinDigits(text)).replace(/\D/g, '').slice(-9);

const numbersOf = (texts: Partial<Record<PartyText, string>>): string[] =>
  PARTY_MARKS.map((field) => markIn(texts[field])).filter(Boolean);

export const marksIn = ({ namesake = '', ...texts }: Cells): string[] =>
  [...numbersOf(texts), namesake].filter(Boolean);

const marksOf = (party: PartyRow): string[] => [...numbersOf(party), namesakeOf(party)].filter(Boolean);

export function namesakeOf(party?: PartyRow): string {
  const named = party ? getPartiesByName(party.name) : [];
  if (!party || named.length < 2 || numbersOf(party).length > 0) return '';
  const alike = named.filter((one) => numbersOf(one).length === 0);
  return `${alike.findIndex(({ id }) => id === party.id) + 1} of ${alike.length}`;
}

export const PARTY_FINDER: Finder<PartyRow> = {
  toldBy: 'phone number',
  named: getPartiesByName,
  marksIn,
  marksOf,
  placeOf: ({ address }) => normLower(address ?? ''),
};

export const partyOf = (row: ListRow): PartyRow | undefined => clearRecordOf(row, PARTY_FINDER);

/** Whether a list gives a party one of its numbers, or none if it has none. */
export function isSameParty(party: PartyRow, listed: readonly string[]): boolean {
  return listed.length === 0 ? numbersOf(party).length === 0 : marksOf(party).some((mark) => listed.includes(mark));
}

/** Whether a list gives a party other numbers than it has. */
export function isOtherParty(party: PartyRow, cells: Cells): boolean {
  const listed = marksIn(cells);
  return listed.length > 0 && marksOf(party).length > 0 && !isSameParty(party, listed);
}

/** The numbers in the digits that a party's form writes. */
const textOf = (field: PartyText, text = ''): string =>
  codeIn(PARTY_FIELDS[field].tellsApart ? inLatinDigits(text) : text);

function fieldsIn({ cells, leftOut }: ListRow, party: PartyRow | undefined): PartyForm {
  const { name = '', openingBalance = '', side = '' } = cells;
  if (leftOut) throw new Refusal(leftOut);
  if (!name) throw new Refusal('party name is required');
  const texts = Object.entries(eachPartyText((field) => textOf(field, cells[field]))).filter(([, text]) => text);
  const said = { ...Object.fromEntries(texts), name: nameFor(cells, party) };
  if (!isFilled(openingBalance)) return said;
  const balance = balanceIn(cells);
  if (balance === undefined)
    throw new Refusal(
      `balance '${`${openingBalance} ${side}`.trim()}' is not clear. Write 1500 Dr for what the party owes, and 1500 Cr for what the shop owes`,
    );
  return { ...said, openingBalance: balance };
}

const SIDED = /^(?<figure>.*?)\s*(?<!\p{Letter})(?:(?<owes>dr|d|receivable|بنام)|cr|c|payable|جمع)\.?$/iu;

/** What a row says that its party owes the shop, below zero for what the shop owes; nothing if it doesn't say whose debt it is. */
export function balanceIn({ openingBalance = '', side = '' }: Cells): number | undefined {
  if (figureIn(openingBalance) === 0) return 0;
  const text = `${openingBalance} ${side}`.trim();
  const behind = text.replace(/^(\p{Letter}+)\.?(.+)$/u, '$2 $1');
  const { figure, owes } = (SIDED.exec(text) ?? SIDED.exec(behind))?.groups ?? {};
  const amount = figureIn(figure);
  // "-500 Cr" can mean either.
  return amount === undefined || amount < 0 ? undefined : owes ? amount : withoutDust(-amount);
}

export const balancesIn = (rows: readonly ListRow[]): number[] =>
  rows.flatMap(({ cells }) => (isFilled(cells.openingBalance) ? (balanceIn(cells) ?? []) : []));

/** The cells that say it. */
export const balanceOf = (balance: number): Cells => ({ openingBalance: sided(balance), side: '' });

/** A balance as a list has to write it. */
const sided = (balance: number): string =>
  rupees(Math.abs(balance), false) + (balance === 0 ? '' : balance < 0 ? ' Cr' : ' Dr');

const factsOf = (party: Partial<PartyForm>, balance: number): Facts => ({
  '{}': balance === 0 ? 'owes nothing' : `${balance > 0 ? 'owes' : 'is owed'} ${formatRs(Math.abs(balance))}`,
  ...Object.fromEntries(
    PARTY_TEXTS.filter((field) => field !== 'name').map((field) => [`${typed(field).label}: {}`, party[field] ?? '']),
  ),
});
