import { useEffect, useMemo } from 'react';
import type { GridSort } from './gridModel';
import { emptyListing, type Listing, type ListRows, type ListTable } from './recordRows';

interface ListView {
  search?: string;
  /**
   * The list's own order, in which it is also printed; that of the records when absent. Equal ones keep the records'
   * order either way, so reverse the records to have the latest of a day on top.
   */
  sort?: GridSort;
}

/**
 * The rows of a list page, for `TavoDataGrid`, `BulkDeleteBar` and `MasterListPane`.
 *
 * `records` may be an array that is changed in place, or a new one at each call: the records in it are compared.
 *
 * With a new `table` all rows are made anew. So keep it the same object, until something changes that it reads beside
 * the record: a setting, or another record's name.
 */
export function useListRows<T>(
  records: readonly T[],
  table: ListTable<T>,
  { search = '', sort }: ListView = {},
): ListRows<T> {
  const follow = useMemo(() => follower(table), [table]);
  const listing = follow(records);
  useEffect(() => prepareSearchSoon(listing), [listing]);
  const { key, direction } = sort ?? {};
  return useMemo(
    () => listing.rows(search, key !== undefined && direction ? { key, direction } : undefined),
    [listing, search, key, direction],
  );
}

function follower<T>(table: ListTable<T>): (records: readonly T[]) => Listing<T> {
  let listing = emptyListing(table);
  return (records) => (listing = listing.following(records));
}

/** Prepares the search texts a few at a time, so that neither the first paint nor the first key waits for them. */
function prepareSearchSoon<T>(listing: Listing<T>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const nextTurn = (): void => {
    timer = setTimeout(() => listing.prepareSearch() && nextTurn());
  };
  const frame = requestAnimationFrame(nextTurn);
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
