import type { Row } from '../../db/rows';
import { str } from '../../records/values';
import { inClosedYear, whyNotToClose } from '../../rules/closedYear';
import { displayDateToDb, stampToDisplay, todayStr } from '../../rules/dates';
import type { SomeWrites } from './handler';
import { insertRow } from './rowStatements';

/** The last closed day (YYYY-MM-DD), empty when no year is closed. */
export const lockEndOf = (close: Pick<Row<'fiscal_year_closes'>, 'period_end'> | null): string =>
  str(close?.period_end).slice(0, 10);

/** Refuses a date on or before the last closed day. Either text may be empty, which locks nothing. */
export function assertNotClosed(lockEnd: string, dateIso: string | null | undefined, what = 'This date'): void {
  if (lockEnd && dateIso && dateIso <= lockEnd) throw new Error(inClosedYear(what));
}

/** Today as YYYY-MM-DD. */
export const todayIso = (): string => displayDateToDb(todayStr());

/** Refuses any other day. An empty text passes. */
export function assertOfToday(dateIso: string | null | undefined): void {
  if (dateIso && dateIso !== todayIso())
    throw new Error(
      "This computer doesn't have all of the shop's books yet, so staff can enter and change only what is of today. Ask the owner to sign in here.",
    );
}

/** The day (YYYY-MM-DD) under which the screens show an entry, though it is stamped in UTC. */
export const dayOfEntry = ({ timestamp }: Pick<Row<'bank_go'>, 'timestamp'>): string =>
  displayDateToDb(stampToDisplay(timestamp));

export const closedYearWrites = {
  closeFiscalYear({ periodStart, periodEnd }) {
    const refusal = whyNotToClose(periodEnd);
    if (refusal) throw new Error(refusal);
    const closed = {
      period_start: displayDateToDb(periodStart),
      period_end: displayDateToDb(periodEnd),
      closed_at: new Date().toISOString(),
    };
    return [insertRow('fiscal_year_closes', closed)];
  },
} satisfies SomeWrites;
