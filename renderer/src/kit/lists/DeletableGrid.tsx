import { useState, type ComponentProps } from 'react';
import { TavoDataGrid } from '../grid/DataGrid';
import type { RowId } from '../grid/gridModel';
import { BulkDeleteBar } from './BulkDeleteBar';

type BarProps = ComponentProps<typeof BulkDeleteBar>;

interface DeletableGridProps
  extends
    Omit<ComponentProps<typeof TavoDataGrid>, 'selectable' | 'selectedIds' | 'onSelectedIdsChange'>,
    Pick<BarProps, 'entityLabel'> {
  /** Deletes one record, as the `onConfirm` of a `BulkDeleteBar`. Without it no row can be ticked. */
  remove: BarProps['onConfirm'] | undefined;
  /** The state of the ticked rows, where they are kept for longer than the grid shows. */
  ticks?: Ticks;
}

export type Ticks = readonly [ids: ReadonlySet<RowId>, change: (ids: ReadonlySet<RowId>) => void];
export const useTicks = (): Ticks => useState<ReadonlySet<RowId>>(new Set());

/** A grid whose rows can be ticked, and the ticked ones deleted together. */
export function DeletableGrid({ remove, entityLabel, ticks, ...grid }: DeletableGridProps) {
  const own = useTicks();
  const [ticked, setTicked] = ticks ?? own;
  return (
    <>
      {remove && (
        <BulkDeleteBar
          selectedIds={[...ticked]}
          rows={grid.rows}
          entityLabel={entityLabel}
          onConfirm={remove}
          onClear={() => setTicked(new Set())}
        />
      )}
      <TavoDataGrid {...grid} selectable={!!remove} selectedIds={ticked} onSelectedIdsChange={setTicked} />
    </>
  );
}
