/*
 * Keeps what is typed over the items' figures apart from the stored ones, and works out the shown
 * rows, the faults and the search result from both. Typing and the percentage change only touch
 * these edits. Saving stops at a fault, then drops figures that the books have changed meanwhile,
 * stores the rest, and takes out of the edits just what was stored.
 */
import { useCallback, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { setItemFiguresAction, useFromBooks } from '#data/books';
import { notify, showFaults } from '#kit';
import { savingPage, useUnsavedPage } from '#services/updates/unsavedPage';
import { counted } from '#shared/rules/counted';
import {
  NO_EDITS,
  adjustedPrice,
  buildRows,
  changedFigures,
  editedRows,
  faultsIn,
  findRows,
  hasChanges,
  typedSince,
  withoutOvertaken,
  withTyped,
  type BulkField,
  type BulkRow,
  type Fault,
} from './bulkRows';

export const DIRECTIONS = ['Increase', 'Decrease'] as const;

type SaveState = 'open' | 'saving' | 'saved';

export type BulkUpdating = ReturnType<typeof useBulkUpdate>;

/** The state of the grid. What nobody typed over follows the books. Nothing is stored until the user saves it. */
export function useBulkUpdate() {
  const items = useFromBooks(buildRows, [], 'items', 'units');
  const [edits, setEdits] = useState(NO_EDITS);
  const isUnsaved = useMemo(() => hasChanges(edits), [edits]);
  useUnsavedPage(isUnsaved);
  const rows = useMemo(() => editedRows(items, edits), [items, edits]);
  const [search, setSearch] = useState('');
  const [direction, setDirection] = useState<(typeof DIRECTIONS)[number]>('Increase');
  const [percent, setPercent] = useState('10');
  const [wasRefused, setWasRefused] = useState(false);
  const [state, setState] = useState<SaveState>('open');
  const [hasFaults, setHasFaults] = useState(false);
  // Looked for only after a save was refused, so nobody is told off while still typing. From then
  // on the list shrinks with each correction.
  const faults = useMemo(() => (hasFaults ? faultsIn(rows, edits) : []), [hasFaults, rows, edits]);
  const [overtaken, setOvertaken] = useState<readonly Fault[]>([]);
  const visible = useMemo(() => findRows(rows, search), [rows, search]);

  const type = useCallback(
    (row: BulkRow, field: BulkField, text: string): void =>
      setEdits((last) => withTyped(last, [row], field, () => text)),
    [],
  );

  // An empty box gives 0 and a text without a number NaN; neither is above 0, so both are refused.
  const by = Number(percent);
  const isPercent = by > 0;
  const applyBulkAdjust = (): void => {
    if (!isPercent) return showFaults(() => setWasRefused(true));
    // Without this, the box emptied below would show the message of an earlier refusal.
    setWasRefused(false);
    const signed = direction === 'Increase' ? by : -by;
    setEdits((last) => withTyped(last, visible, 'salePrice', ({ salePrice }) => adjustedPrice(salePrice, signed)));
    // Pressing Enter once more would raise the prices twice.
    setPercent('');
    notify(`${direction}d sale price by ${by}% for ${counted(visible.length, 'item')}`);
  };

  const saveBulkChanges = async (): Promise<void> => {
    if (faultsIn(rows, edits).length > 0) return showFaults(() => setHasFaults(true));
    setHasFaults(false);
    const { left, overtaken } = withoutOvertaken(items, edits);
    setOvertaken(overtaken);
    // Overtaken figures leave the edits even if storing fails below, so their boxes show the books
    // again.
    setEdits(left);
    const figures = changedFigures(left);
    // Edits can be left that change nothing, such as a price typed back to what it was. They are
    // dropped as well.
    if (figures.length === 0) {
      setEdits(NO_EDITS);
      if (overtaken.length === 0) notify('No changes to save');
      return;
    }
    setState('saving');
    await savingPage(async () => {
      const isStored = await setItemFiguresAction(figures);
      // At once, since whoever waits to leave the page is asked about what is unsaved then.
      flushSync(() => {
        // Compares with `left`, which was sent, as typing may go on meanwhile: if 120 was sent and
        // 125 stands there now, 125 stays unsaved, typed over 120.
        if (isStored) setEdits((last) => typedSince(last, left));
        setState(isStored ? 'saved' : 'open');
      });
      if (isStored) notify(`${counted(figures.length, 'item')} updated`);
    });
  };

  return {
    ...{ search, setSearch, direction, setDirection, percent, setPercent },
    percentProblem: wasRefused && !isPercent ? 'Enter a percentage greater than 0' : undefined,
    ...{
      visible,
      total: rows.length,
      faults,
      overtaken,
      isSaving: state === 'saving',
      isSaved: state === 'saved' && !isUnsaved && overtaken.length === 0,
    },
    ...{ type, applyBulkAdjust, saveBulkChanges },
  };
}
