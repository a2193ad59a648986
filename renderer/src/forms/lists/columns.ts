// The columns that most lists have.
import { formatNum, formatRs } from '#data/books';
import { TONES, type ListColumn } from '#kit';
import { PARTY_FIELDS, type PartyRow, type PartyText } from '#shared/records/parties';

/** The day of a document or entry. */
export const DATE_COLUMN = {
  key: 'date',
  label: 'Date',
  sortType: 'date',
  width: 110,
  value: ({ date }) => date,
} satisfies ListColumn<{ date: string }>;

export const textColumn = <T>(
  key: string,
  label: string,
  width: number | undefined,
  value: (record: T) => string,
): ListColumn<T> => ({
  key,
  label,
  width,
  sortType: 'text',
  value,
});

/** One of a party's texts. */
export const partyColumn = (field: PartyText): ListColumn<PartyRow> => {
  const { label, heading = label } = PARTY_FIELDS[field];
  return textColumn(field, heading, 150, (party) => party[field]);
};

/** An amount, which some records may lack. */
export const moneyColumn = <T>(
  key: string,
  label: string,
  width: number | undefined,
  amountOf: (record: T) => number | undefined,
): ListColumn<T> => ({
  key,
  label,
  width,
  align: 'right',
  sortType: 'num',
  value: (record) => {
    const amount = amountOf(record);
    return amount === undefined ? '' : formatRs(amount);
  },
  sortBy: amountOf,
});

/** A count or a quantity. */
export const countColumn = <T>(
  key: string,
  label: string,
  width: number,
  countOf: (record: T) => number,
): ListColumn<T> => ({ ...moneyColumn(key, label, width, countOf), value: (record) => formatNum(countOf(record)) });

/** The colour of a balance: green for what the shop has or is owed, red for what it owes. */
export const balanceColor = (balance: number): string =>
  balance > 0 ? TONES.green : balance < 0 ? TONES.red : TONES.neutral;

/** The colour of what is left open of a document or a loan. */
export const openColor = (open: number): string => balanceColor(-open);
