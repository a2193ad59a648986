import { useState, type ReactNode } from 'react';
import { toggleSort, type GridSort } from '../grid/gridModel';
import type { SortConfig } from './SortButton';

/** The order of a master list, at first ascending by its column "name", and the buttons that change it. */
export function useListSort() {
  const [sort, setSort] = useState<GridSort>({ key: 'name', direction: 'ascending' });
  return {
    sort,
    sortButton: (key: string, label: ReactNode): SortConfig => ({
      label,
      active: sort.key === key,
      dir: sort.direction === 'ascending' ? 'asc' : 'desc',
      onClick: () => setSort(toggleSort(sort, key)),
    }),
  };
}
