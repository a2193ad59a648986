import { useState, type ReactNode } from 'react';
import { toggleSort, type GridSort } from '../grid/gridModel';
import type { SortConfig } from './SortButton';

/** The order of a master list, at first ascending by the column `firstKey`, and the buttons that change it. */
export function useListSort(firstKey: string): {
  sort: GridSort;
  sortButton: (key: string, label: ReactNode) => SortConfig;
} {
  const [sort, setSort] = useState<GridSort>({ key: firstKey, direction: 'ascending' });
  return {
    sort,
    sortButton: (key, label) => ({
      label,
      active: sort.key === key,
      dir: sort.direction === 'ascending' ? 'asc' : 'desc',
      onClick: () => setSort(toggleSort(sort, key)),
    }),
  };
}
