import { formatRs } from '#data/books';
import { DATE_COLUMN, balanceColor, moneyColumn, textColumn } from '#forms/lists/columns';
import { TONES, notify, notifyWhenDone, type ListColumn, type ListTable } from '#kit';

/** "+Rs 1,500" for money in, "-Rs 250" for money out. */
const signedRs = (amount: number, isOut: boolean): string => `${isOut ? '-' : '+'}${formatRs(Math.abs(amount))}`;

/** The amount with its sign, green for money in and red for money out. */
export const signedColumn = <T extends { amount: number }>(isOut: (record: T) => boolean): ListColumn<T> => ({
  ...moneyColumn('amount', 'Amount', 130, (record: T) => (isOut(record) ? -record.amount : record.amount)),
  value: (record) => signedRs(record.amount, isOut(record)),
  color: (record) => balanceColor(isOut(record) ? -record.amount : record.amount),
  bold: true,
});

export const goesOut = ({ direction }: { direction: 'in' | 'out' }): boolean => direction === 'out';

/** One line of a bank, cash or loan statement. */
export interface Entry {
  id: number;
  type: string;
  amount: number;
}

/** The columns of one kind of statement, and how one of its entries is deleted. */
export interface StatementKind<T extends Entry> {
  columns: readonly ListColumn<T>[];
  /** The reference or the description. */
  secondText: (entry: T) => string;
  remove: (id: number) => Promise<boolean>;
}

export const accountTable = <T extends { id: number; name: string }>(
  columns: readonly ListColumn<T>[],
): ListTable<T> => ({ columns, id: ({ id }) => id, searchText: ({ name }) => name });

/** That of a bank account or a loan. */
export const accountStatement = <T extends Entry & { date: string; ref: string }>(
  isOut: (entry: T) => boolean,
  remove: (id: number) => Promise<boolean>,
): StatementKind<T> => ({
  columns: [
    DATE_COLUMN,
    textColumn('type', 'Type', 150, ({ type }) => type),
    textColumn('ref', 'Ref No', 120, ({ ref }) => ref),
    signedColumn(isOut),
  ],
  secondText: ({ ref }) => ref,
  remove: (id) => notifyWhenDone(remove(id), 'Transaction deleted'),
});

export function statementTable<T extends Entry>(
  { columns, secondText, remove }: StatementKind<T>,
  mayDelete: boolean,
): ListTable<T> {
  const view = (entry: T): void => {
    const body = [secondText(entry), formatRs(entry.amount)].filter(Boolean).join(' · ');
    notify({ title: entry.type, body, intent: 'info' });
  };
  return {
    columns,
    id: ({ id }) => id,
    searchText: (entry) => `${entry.type} ${secondText(entry)}`,
    menu: (entry) => [
      { label: 'View', onClick: () => view(entry) },
      ...(mayDelete ? [{ label: 'Delete', color: TONES.red, onClick: () => void remove(entry.id) }] : []),
    ],
  };
}
