import type { LedgerSource, LedgerTxnRow } from '../records/documents';
import type { FiscalYearClose } from '../records/money';
import type { HistoryChange, HistoryDomain } from './history';
import type { BusinessData, ErpDomain } from './snapshot';

/**
 * The changes in the books from one revision to the next. A page that holds exactly the revision `follows` can apply
 * it. With `follows` null it holds all master data: any page can apply it, and then loads the history anew.
 */
export interface ErpDelta {
  revision: number;
  follows: number | null;
  changes: MasterChanges;
  history?: HistoryChange;
}

export type BookChanges = { [D in ErpDomain]?: DomainDelta<D> };

export type MasterDomain = Exclude<ErpDomain, HistoryDomain>;
/** Master data but for the closed year: each domain is one list, oldest first. */
export type MasterList = Exclude<MasterDomain, 'fiscalYearClose'>;
export type MasterChanges = { [D in MasterList]?: ListDelta<BusinessData[D][number]> } & {
  fiscalYearClose?: FiscalYearClose | null;
};

/** The changes in one list: the rows that were written, and the ids of those that are not in it any more. */
export interface ListDelta<Row> {
  put?: Row[];
  gone?: number[];
}

/** The change of a list: `put` are the rows that the touched keys have now. A touched key without a row is gone. */
export function listDeltaOf<Row>(
  put: Row[],
  touched: readonly number[] = [],
  keyOf: (row: Row) => number,
): ListDelta<Row> {
  const found = new Set(put.map(keyOf));
  return { put, gone: touched.filter((key) => !found.has(key)) };
}

/** A posted document as a change brings it. Its `id` is its place in the ledger, which the page counts. */
export type UnnumberedTxn = Omit<LedgerTxnRow, 'id'>;
export type LedgerTable = Exclude<LedgerSource['table'], 'quotes'>;

/** The change of a domain: one for each table of the ledger or each of several lists, null for one that is gone. */
export type DomainDelta<D extends ErpDomain> = D extends 'ledger'
  ? Partial<Record<LedgerTable, ListDelta<UnnumberedTxn>>>
  : BusinessData[D] extends (infer Row)[]
    ? ListDelta<Row>
    : BusinessData[D] extends Record<infer Group extends string | number, (infer Row)[]>
      ? GroupsDelta<Group, Row>
      : BusinessData[D];

export type GroupsDelta<Group extends string | number, Row> = Partial<Record<Group, ListDelta<Row> | null>>;
