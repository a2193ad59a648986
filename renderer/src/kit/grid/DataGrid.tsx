import { useMemo, useRef } from 'react';
import { EmptyState, type FirstRecord } from '../controls/EmptyState';
import { useResponsiveLayout } from '../window/layout';
import { CardList } from './CardList';
import { GridTable } from './GridTable';
import { useFocusAfterDeletion } from './rowFocus';
import { rowListOf, type GridColumn, type GridRow, type GridRows, type RowId } from './gridModel';

interface DataGridProps {
  /** Tells a screen reader which list this is: its heading. */
  name: string;
  columns: readonly GridColumn[];
  /** In the order to show before any sorting. Keep an array of them the same while nothing changed. */
  rows: GridRows;
  emptyText?: string;
  /** Says where to add the first record, where this page can't. */
  emptyHint?: string;
  /** Adds the first record. It shows while there is none, and the list isn't searched. */
  first?: FirstRecord | undefined;
  onRowClick?: (row: GridRow) => void;
  /** Shows tick boxes, once the two below are given too. The caller keeps the selection. */
  selectable?: boolean;
  selectedIds?: ReadonlySet<RowId>;
  onSelectedIdsChange?: (ids: Set<RowId>) => void;
  /** Space under a phone's last card, so that a floating button never covers it. */
  listBottomSpace?: number;
}

/**
 * The list grid of every screen and report: a sortable table with fitted, resizable columns, or cards on a phone. It
 * draws only the rows in view and scrolls by itself: in a `Page` or another column of fixed height it fills what is
 * left.
 */
export function TavoDataGrid({
  name,
  columns,
  rows,
  emptyText = 'No records found',
  emptyHint,
  first,
  onRowClick,
  selectable = false,
  selectedIds,
  onSelectedIdsChange,
  listBottomSpace = 0,
}: DataGridProps) {
  const { layout } = useResponsiveLayout();
  const list = useMemo(() => rowListOf(rows, columns), [rows, columns]);
  const empty = useRef<HTMLDivElement>(null);
  useFocusAfterDeletion(empty, rows.length);
  if (rows.length === 0) {
    return (
      <EmptyState
        ref={empty}
        text={emptyText}
        hint={emptyHint}
        search={list.search}
        first={first}
        data-tour="data-grid"
      />
    );
  }
  const selection =
    selectable && selectedIds && onSelectedIdsChange ? { ids: selectedIds, change: onSelectedIdsChange } : undefined;
  const view = { name, columns, rows: list, onRowClick, selection };
  return layout === 'phone' && columns.length > 2 ? (
    <CardList {...view} bottomSpace={listBottomSpace} />
  ) : (
    <GridTable {...view} />
  );
}
