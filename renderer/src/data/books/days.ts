import { groupBy } from '#basics/parts';
import type { LedgerDocKey, LedgerTxnRow } from '#shared/records/documents';
import type { ExpenseRow } from '#shared/records/money';
import { parseDmy } from '#shared/rules/dates';
import { ExactSum, sumBy } from '#shared/rules/exactSum';
import { byDateThenNumber } from '#shared/rules/openAmounts';
import { takeOut, type Follower } from './lists';
import { EXPENSE_TXNS, followExpenses, followLedger } from './mirror';

/** The days whose local midnight lies from `from` to `to`, both included. An end that is left out is open. */
export interface DaySpan {
  from?: number;
  to?: number;
}

/** The ledger documents of some kinds that are dated within a span, by their dates and numbers. */
export const txnsBetween = (kinds: readonly LedgerDocKey[], span: DaySpan): LedgerTxnRow[] =>
  rowsOf(kinds.flatMap((kind) => ledgerDays().of(kind).within(span))).sort(byDateThenNumber);

/** The same with the newest day first. Those of one day keep the order of the ledger. */
export const txnsNewestFirst = (kinds: readonly LedgerDocKey[], span: DaySpan): LedgerTxnRow[] =>
  rowsOf(
    [...byMidnight(kinds.flatMap((kind) => ledgerDays().of(kind).within(span)))]
      .reverse()
      .map(([, same]) => ({ rows: rowsOf(same).sort((a, b) => a.id - b.id) })),
  );

/** The sum of one kind's documents within a span. Its time grows with the days, not with the documents. */
export const totalBetween = (kind: LedgerDocKey, span: DaySpan): number => totalOf(ledgerDays().of(kind).within(span));

/** The same for each day that has such documents, by the day's midnight, oldest first. */
export function totalsByDay(kind: LedgerDocKey, span: DaySpan): Map<number, number> {
  const days = byMidnight(ledgerDays().of(kind).within(span));
  return new Map([...days].map(([midnight, same]) => [midnight, totalOf(same)]));
}

/** The expenses of a category within a span, newest first as in the mirror. */
export const expensesBetween = (categoryId: number, span: DaySpan): ExpenseRow[] =>
  rowsOf(expenseDays(categoryId).within(span)).sort((a, b) => b.id - a.id);

/** The sum of the expenses within a span: those of one category, or all. */
export function expenseTotalBetween(span: DaySpan, categoryId?: number): number {
  const categories = categoryId === undefined ? Object.keys(EXPENSE_TXNS).map(Number) : [categoryId];
  return totalOf(categories.flatMap((id) => expenseDays(id).within(span)));
}

interface Day<Row> {
  midnight: number;
  rows: Row[];
  total: ExactSum;
}

interface DayIndex<Row> extends Follower<Row> {
  within(span: DaySpan): Day<Row>[];
}

/** Days are kept by their text, so that each date is parsed once and not for each of its rows. */
function dayIndex<Row extends { date: string; total: number }>(): DayIndex<Row> {
  const days = new Map<string, Day<Row>>();
  return {
    add(row) {
      let day = days.get(row.date);
      if (!day) days.set(row.date, (day = { midnight: parseDmy(row.date), rows: [], total: new ExactSum() }));
      day.rows.push(row);
      day.total.add(row.total);
    },
    remove(row) {
      const day = days.get(row.date);
      if (!day) return;
      takeOut(day.rows, row);
      day.total.add(row.total, -1);
      if (day.rows.length === 0) days.delete(row.date);
    },
    within: ({ from = -Infinity, to = Infinity }) =>
      [...days.values()].filter(({ midnight }) => midnight >= from && midnight <= to),
  };
}

/** Oldest first. A day has several entries for several kinds, and as old rows may write it in two ways. */
const byMidnight = <Row>(days: readonly Day<Row>[]): Map<number, Day<Row>[]> =>
  groupBy(
    days.toSorted((a, b) => a.midnight - b.midnight),
    ({ midnight }) => midnight,
  );

const expenseDays = followExpenses(dayIndex<ExpenseRow>);

const ledgerDays = followLedger(() => {
  const kinds: Partial<Record<LedgerDocKey, DayIndex<LedgerTxnRow>>> = {};
  const of = (kind: LedgerDocKey) => (kinds[kind] ??= dayIndex());
  return {
    of,
    add: (txn: LedgerTxnRow) => of(txn.docKey).add(txn),
    remove: (txn: LedgerTxnRow) => of(txn.docKey).remove(txn),
  };
});

const totalOf = (days: readonly Day<unknown>[]): number => sumBy(days, ({ total }) => total.value);

/** `flatMap` takes several times as long for a year of sales. */
function rowsOf<Row>(days: readonly Pick<Day<Row>, 'rows'>[]): Row[] {
  const all: Row[] = [];
  for (const { rows } of days) for (const row of rows) all.push(row);
  return all;
}
