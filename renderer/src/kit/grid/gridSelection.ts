import type { RowId } from './gridModel';

/** The ticked rows of a grid, which its caller keeps, and the way to change them. */
export interface GridSelection {
  ids: ReadonlySet<RowId>;
  change: (ids: Set<RowId>) => void;
}

/** The selection with one id added or taken out. */
export function withToggled(ids: ReadonlySet<RowId>, id: RowId): Set<RowId> {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
}
