import { useState } from 'react';
import { formatRs, useFromBooks } from '#data/books';
import { useListRows, type GridSort, type ListTable } from '#kit';

interface MasterListOptions<T> {
  amountOf: (record: T) => number;
  colorOf: (amount: number) => string;
  sort?: GridSort;
  /** Those from which the page's own filter took the records. */
  all?: readonly T[];
  /** Whether the first record counts as selected while none is. */
  alwaysSelects?: boolean;
}

/** Parties, accounts or categories to search and choose from, each with its amount. The first of them starts selected. */
export function useMasterList<T extends { id: number; name: string }>(
  records: readonly T[],
  table: ListTable<T>,
  { amountOf, colorOf, sort, all = records, alwaysSelects = false }: MasterListOptions<T>,
) {
  const [search, setSearch] = useState('');
  const [choice, setChoice] = useState({ id: all[0]?.id, detailOpen: false });
  const [reveal, setReveal] = useState<{ id: number }>();
  // The rows hold formatted amounts, so they are made again when the round-off setting changes.
  const shownNow = useFromBooks(() => ({ ...table }), [table], 'roundOff');
  const rows = useListRows(records, shownNow, { search, sort });
  const chosen = all.find(({ id }) => id === choice.id);
  const selected = chosen ?? (alwaysSelects ? all[0] : undefined);

  return {
    /** Undefined once the record is deleted. */
    selected,
    /** Whether there is no record at all, whatever is searched or filtered. */
    isEmpty: all.length === 0,
    /** Whether a phone shows the selected record over the list. */
    detailOpen: chosen !== undefined && choice.detailOpen,
    closeDetail: () => setChoice({ ...choice, detailOpen: false }),
    /** Clears the search, selects a record and scrolls to it. */
    goTo(id: number | undefined, detailOpen = false): void {
      setSearch('');
      setChoice({ id, detailOpen });
      if (id !== undefined) setReveal({ id });
    },
    rows,
    pane: {
      search,
      onSearchChange: setSearch,
      reveal,
      items: rows.shownAs((record) => ({
        id: record.id,
        name: record.name,
        right: formatRs(amountOf(record)),
        rightColor: colorOf(amountOf(record)),
        selected: record.id === selected?.id,
        onClick: () => setChoice({ id: record.id, detailOpen: true }),
      })),
    },
  };
}
