import { useMemo } from 'react';
import { MessageBar, MessageBarBody, makeStyles } from '@fluentui/react-components';
import { formatNum, formatRs } from '#data/books';
import { TavoDataGrid, useResponsiveLayout, type GridColumn } from '#kit';
import { Caption } from '#kit/page/cards';
import { counted } from '#shared/rules/counted';
import type { ImportExportDomain, Moves, Planned } from '../exchange/domain';
import type { ImportPlan } from '../exchange/planImport';

const PREVIEWED = 10;
/** The height of the preview for each row: a little more than a row has, to leave room for a scroll bar. */
const ROW_HEIGHT = 36;
/** The height of a table with a head and so many rows. */
const heightOf = (rows: number): number => (rows + 1) * ROW_HEIGHT;

const useStyles = makeStyles({
  preview: {
    display: 'flex',
    flexDirection: 'column',
    // A phone shows cards, which are as high as what is in them. Many of them scroll.
    maxHeight: `${heightOf(PREVIEWED)}px`,
  },
});

const COLUMNS: GridColumn[] = [
  { key: 'action', label: 'Status', width: 120, sortable: false },
  { key: 'name', label: 'Name', width: 200, sortable: false },
  { key: 'text', label: 'As it will be stored', width: 640, sortable: false },
];

const ACTIONS: Readonly<Record<Planned['action'], string>> = {
  create: 'will create',
  update: 'will update',
  keep: 'stays as it is',
};

/** The first records as they will be stored, and what the whole import changes. */
export function ImportPreview({ domain, plan }: { domain: ImportExportDomain; plan: ImportPlan }) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const { records } = plan;
  const rows = useMemo(
    () =>
      records.slice(0, PREVIEWED).map(({ action, name, text }, id) => ({
        id,
        cells: { action: ACTIONS[action], name, text: text() },
      })),
    [records],
  );
  return (
    <>
      <Caption>
        Preview of the first {rows.length} of {counted(records.length, domain.noun)}:
      </Caption>
      <div
        className={styles.preview}
        style={isPhone || rows.length === 0 ? undefined : { height: heightOf(rows.length) }}
      >
        <TavoDataGrid name="Preview" columns={COLUMNS} rows={rows} emptyText="No rows detected" />
      </div>
      <MessageBar layout="multiline">
        <MessageBarBody>{outcomeOf(domain, plan)}</MessageBarBody>
      </MessageBar>
    </>
  );
}

const MOVED: readonly (readonly [keyof Moves, string, (amount: number) => string])[] = [
  ['stock', 'Stock', formatNum],
  ['cash', 'Cash in hand', formatRs],
  ['toReceive', 'Owed to the shop', formatRs],
  ['toPay', 'Owed by the shop', formatRs],
];

function outcomeOf({ noun }: ImportExportDomain, { counts, moves }: ImportPlan): string {
  const { create, update, keep } = counts;
  const records = [
    create > 0 && counted(create, `new ${noun}`),
    update > 0 && `${formatNum(update)} changed`,
    keep > 0 && `${formatNum(keep)} as before`,
  ];
  const moved = MOVED.filter(([what]) => moves[what] !== 0).map(
    ([what, label, shown]) => `${label}: ${moves[what] > 0 ? '+' : ''}${shown(moves[what])}.`,
  );
  return [`${records.filter(Boolean).join(', ') || 'Nothing to import'}.`, ...moved].join(' ');
}
