import { useCallback, useMemo, useState } from 'react';
import { notify } from '#kit';
import { counted } from '#shared/rules/counted';
import { adjustedPrice, buildRows, findRows, saveRows, type BulkField, type SaveOutcome } from './bulkRows';

export const DIRECTIONS = ['Increase', 'Decrease'] as const;

type SaveState = { kind: 'edited' } | { kind: 'saving'; done: number; of: number } | { kind: 'saved' };
const EDITED: SaveState = { kind: 'edited' };

export type BulkUpdating = ReturnType<typeof useBulkUpdate>;

/** The state of the grid. Nothing is stored until the user saves it. */
export function useBulkUpdate() {
  const [started, setStarted] = useState(buildRows);
  const [rows, setRows] = useState(started);
  const [search, setSearch] = useState('');
  const [direction, setDirection] = useState<(typeof DIRECTIONS)[number]>('Increase');
  const [percent, setPercent] = useState('10');
  const [state, setState] = useState<SaveState>(EDITED);
  const [refused, setRefused] = useState<SaveOutcome['refused']>([]);
  const visible = useMemo(() => findRows(rows, search), [rows, search]);

  const noteEdit = useCallback(() => setState((last) => (last.kind === 'saved' ? EDITED : last)), []);
  const type = useCallback(
    (id: number, field: BulkField, text: string): void => {
      setRows((last) => last.map((row) => (row.id === id ? { ...row, [field]: text } : row)));
      noteEdit();
    },
    [noteEdit],
  );

  const applyBulkAdjust = (): void => {
    const by = Number(percent);
    if (!(by > 0)) return notify({ title: 'Enter a percentage greater than 0', intent: 'warning' });
    const adjusted = new Set(visible);
    const signed = direction === 'Increase' ? by : -by;
    setRows(rows.map((row) => (adjusted.has(row) ? { ...row, salePrice: adjustedPrice(row.salePrice, signed) } : row)));
    noteEdit();
    notify(`${direction}d sale price by ${by}% for ${counted(visible.length, 'item')}`);
  };

  const saveBulkChanges = async (): Promise<void> => {
    setState({ kind: 'saving', done: 0, of: rows.length });
    const outcome = await saveRows(rows, started, (done, of) => setState({ kind: 'saving', done, of }));
    const fresh = buildRows();
    setStarted(fresh);
    setRows(fresh);
    setRefused(outcome.refused);
    setState(outcome.updated > 0 ? { kind: 'saved' } : EDITED);
    tellOutcome(outcome);
  };

  return {
    ...{ search, setSearch, direction, setDirection, percent, setPercent },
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
