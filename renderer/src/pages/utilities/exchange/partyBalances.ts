// What a row of a list says about a party's balance. The books store the opening one, and add the party's documents.
import { formatRs, normLower, type PartyRow } from '#data/books';
import { balanceOrNothing } from '#shared/rules/balances';
import { counted } from '#shared/rules/counted';
import { plainBalance } from './balances';
import { isFilled, isTotalLine, moneyIn } from './cellTexts';
import type { Mapping, RowValues } from './domain';
import { partyOf } from './partyRecords';
import { isSide, sideIn } from './sides';

/** What a row leaves its party with. An old list has the balance from before the party's bills and payments. */
type ReadOpening = { opening: number; isOld?: true } | { error: string };

/** The opening balance that a row leaves its party with, or why it can't be told. */
export function openingIn(row: RowValues, party: PartyRow | undefined): ReadOpening {
  const { openingBalance = '', balance = '', side } = row;
  const hasBoth = isFilled(openingBalance) && isFilled(balance);
  const first = isFilled(balance) && !hasBoth ? { text: '' } : plainBalance(openingBalance, side);
  if ('error' in first) return first;
  const opening = moneyIn(first.text, party?.openingBalance);
  if (!isFilled(balance)) return { opening };

  const last = plainBalance(balance, side);
  if ('error' in last) return last;
  const today = moneyIn(last.text, party?.balance);
  const moved = party ? balanceOrNothing(party.balance - party.openingBalance) : 0;
  if (formatRs(opening + moved) === formatRs(today)) return { opening };
  // The list that brought the party may come again, with new phones.
  if (party && [opening, today].every((one) => formatRs(one) === formatRs(party.openingBalance)))
    return { opening, isOld: true };
  // Many a list has a 0 where nobody wrote an opening balance.
  if (hasBoth && opening !== 0) return { error: BOTH_DIFFER };
  return party && moved !== 0 ? { error: countedTwice(party, today) } : { opening: today };
}

const BOTH_DIFFER =
  "its opening balance and today's differ by more than its bills and payments in the books. Choose a column for one of the two only";

/** The list may also be older than the last documents, so that nobody but the user knows what is missing. */
const countedTwice = ({ name, balance }: PartyRow, today: number): string =>
  `with its bills and payments, the balance of “${name}” is ${formatRs(balance)}, and not ${formatRs(today)}. ` +
  'Enter the bill or payment that is missing. If the list says what was owed before all of them, choose its column for Opening Balance';

/** In the preview, so that a wrong side is seen before it is stored. */
export function shownBalance(text: string, { side }: RowValues): string {
  const read = plainBalance(text, side);
  if ('error' in read || !read.text) return text;
  const balance = moneyIn(read.text, undefined);
  if (balance === 0) return formatRs(0);
  return `${formatRs(Math.abs(balance))} ${balance > 0 ? 'to receive' : 'to pay'}`;
}

const hasBalance = ({ openingBalance = '', balance = '' }: RowValues): boolean =>
  isFilled(openingBalance) || isFilled(balance);

interface ListedBalance {
  row: RowValues;
  /** Its place in the file, counted from 1. */
  number: number;
  /** Whether it leaves the stored balance as it is. */
  isStored: boolean;
}

/**
 * The rows with a balance of a party that has one in another row too, with the number of that one. In a list of unpaid
 * bills only the last bill would count.
 */
export function balancesOfOneParty(
  rows: readonly RowValues[],
  isOther: (row: RowValues) => boolean,
): (readonly [RowValues, number])[] {
  const byParty = new Map<number | string, ListedBalance[]>();
  for (const [index, row] of rows.entries()) {
    if (!row.name?.trim() || !hasBalance(row) || isOther(row)) continue;
    const party = partyOf(row);
    const listed = { row, number: index + 1, isStored: newOpeningIn(row, party) === undefined };
    const key = party?.id ?? normLower(row.name);
    const ofParty = byParty.get(key);
    if (ofParty) ofParty.push(listed);
    else byParty.set(key, [listed]);
  }
  return [...byParty.values()].flatMap((ofParty) => {
    const [first, second] = ofParty;
    if (!first || !second || ofParty.every(({ isStored }) => isStored)) return [];
    return ofParty.map((listed) => [listed.row, (listed === first ? second : first).number] as const);
  });
}

/** The opening balance that a row would store; nothing when it can't be read or is stored already. */
function newOpeningIn(row: RowValues, party = partyOf(row)): number | undefined {
  const read = openingIn(row, party);
  return 'error' in read || read.opening === (party?.openingBalance ?? 0) ? undefined : read.opening;
}

const SUPPLIERS = /^(?!.*customer).*(supplier|vendor)/i;
const KINDS = /^\s*$|customer|supplier|vendor|both/i;

/** What the user should know about the balances of these rows before they are imported. */
export function balanceWarning(rows: readonly RowValues[], { name = '' }: Mapping): string | undefined {
  const listed = rows.filter((row) => hasBalance(row) && !isTotalLine(row.name ?? ''));
  if (listed.length === 0)
    return rows.some(({ side = '' }) => isSide(side))
      ? 'The list says Dr or Cr, but nothing says how much. Choose above which column holds the balance.'
      : undefined;
  const unread = listed.find(({ type = '', side = '' }) => !KINDS.test(type) && !isFilled(side));
  if (unread)
    return `“${unread.type?.trim()}” beside a balance isn't read. If it says who owes the money, choose its column for Dr/Cr.`;
  const owing = listed.filter((row) => (SUPPLIERS.test(name) || SUPPLIERS.test(row.type ?? '')) && isNewDebt(row));
  if (owing.length === 0) return oldListWarning(listed);
  return `${counted(owing.length, 'supplier')} would owe the shop money, such as “${owing[0]?.name?.trim()}”. If the shop owes it to them, write Cr behind their figures. In a list of suppliers alone, the heading “Balance (Cr)” does the same.`;
}

/** The books may also lack a payment that the list has. */
function oldListWarning(rows: readonly RowValues[]): string | undefined {
  const kept = rows.flatMap((row) => {
    const party = partyOf(row);
    const read = openingIn(row, party);
    return party && 'isOld' in read ? [party] : [];
  });
  const [first] = kept;
  return (
    first &&
    `The list says what ${counted(kept.length, 'party')} owed before the bills and payments in the books. Their balances stay as they are, such as ${formatRs(first.balance)} for “${first.name}”. If a payment is missing, enter it.`
  );
}

/** Whether a row makes its party owe the shop, and doesn't say so itself with "Dr". */
const isNewDebt = (row: RowValues): boolean =>
  sideIn(row.side ?? '') !== 'Dr' && !/dr/i.test(`${row.openingBalance}${row.balance}`) && (newOpeningIn(row) ?? 0) > 0;
