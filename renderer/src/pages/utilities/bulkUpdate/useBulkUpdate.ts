import { useCallback, useMemo, useState } from 'react';
import { useFromBooks } from '#data/books';
import { notify, showFaults } from '#kit';
import { useUnsavedPage } from '#services/updates/unsavedPage';
import { counted } from '#shared/rules/counted';
import {
  NO_EDITS,
  adjustedPrice,
  buildRows,
  editedRows,
  findRows,
  hasChanges,
  saveEdits,
  withTyped,
  type BulkField,
  type BulkRow,
  type SaveOutcome,
} from './bulkRows';

export const DIRECTIONS = ['Increase', 'Decrease'] as const;

type SaveState = { kind: 'edited' } | { kind: 'saving'; done: number; of: number } | { kind: 'saved' };
const EDITED: SaveState = { kind: 'edited' };

export type BulkUpdating = ReturnType<typeof useBulkUpdate>;

/** The state of the grid. What nobody typed over follows the books. Nothing is stored until the user saves it. */
export function useBulkUpdate() {
  const items = useFromBooks(buildRows, [], 'items');
  const [edits, setEdits] = useState(NO_EDITS);
  useUnsavedPage(useMemo(() => hasChanges(edits), [edits]));
  const rows = useMemo(() => editedRows(items, edits), [items, edits]);
  const [search, setSearch] = useState('');
  const [direction, setDirection] = useState<(typeof DIRECTIONS)[number]>('Increase');
  const [percent, setPercent] = useState('10');
  const [wasRefused, setWasRefused] = useState(false);
  const [state, setState] = useState<SaveState>(EDITED);
  const [refused, setRefused] = useState<SaveOutcome['refused']>([]);
  const visible = useMemo(() => findRows(rows, search), [rows, search]);

  const noteEdit = useCallback(() => setState((last) => (last.kind === 'saved' ? EDITED : last)), []);
  const type = useCallback(
    (row: BulkRow, field: BulkField, text: string): void => {
      setEdits((last) => withTyped(last, [row], field, () => text));
      noteEdit();
    },
    [noteEdit],
  );

  const by = Number(percent);
  const isPercent = by > 0;
  const applyBulkAdjust = (): void => {
    if (!isPercent) return showFaults(() => setWasRefused(true));
    setWasRefused(false);
    const signed = direction === 'Increase' ? by : -by;
    setEdits(withTyped(edits, visible, 'salePrice', ({ salePrice }) => adjustedPrice(salePrice, signed)));
    noteEdit();
    notify(`${direction}d sale price by ${by}% for ${counted(visible.length, 'item')}`);
  };

  const saveBulkChanges = async (): Promise<void> => {
    setState({ kind: 'saving', done: 0, of: rows.length });
    const outcome = await saveEdits(edits, (done, of) => setState({ kind: 'saving', done, of }));
    setEdits(NO_EDITS);
    setRefused(outcome.refused);
    setState(outcome.updated > 0 ? { kind: 'saved' } : EDITED);
    tellOutcome(outcome);
  };

  return {
    ...{ search, setSearch, direction, setDirection, percent, setPercent },
    percentProblem: wasRefused && !isPercent ? 'Enter a percentage greater than 0' : undefined,
    ...{ visible, total: rows.length, state, refused, dismissRefused: () => setRefused([]) },
    ...{ type, applyBulkAdjust, saveBulkChanges },
  };
}

function tellOutcome({ updated, refused }: SaveOutcome): void {
  const done = `${counted(updated, 'item')} updated`;
  if (refused.length > 0)
    notify({ title: `${done}, ${refused.length} failed`, body: 'The page lists the reasons.', intent: 'warning' });
  else notify(updated > 0 ? done : 'No changes to save');
}
