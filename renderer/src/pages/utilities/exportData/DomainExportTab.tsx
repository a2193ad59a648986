/*
 * Exports one domain's records in the ticked columns, as a spreadsheet, as CSV or through the
 * print dialog. The ticks and the format are local state. From the ticks come the columns, which
 * both start and print use, together with all from the domain's hook. The preview and the row
 * count use rows instead, and the preview shows unticked columns too, only muted.
 */
import { useState } from 'react';
import { Checkbox, Field, makeStyles, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular } from '@fluentui/react-icons';
import { GridVisualizeButton, Dropdown, ReasonButton, TavoDataGrid, labelText, useAction, windowUpTo } from '#kit';
import { Caption, CardHead, Panel, Row, Title } from '#kit/page/cards';
import { orientationOf, printGridReport } from '#services/printing';
import { exportGrid } from '#services/spreadsheets';
import { counted } from '#shared/rules/counted';
import type { ImportExportDomain } from '../exchange/domain';
import { FORMATS, type Format } from './formats';

const TICKED_AT_FIRST = 4;

/**
 * The preview takes the container's height less 360px, but at least 240px: 800px leaves 440px, and
 * from 600px downwards it stays at 240px. The zero minimum in minmax lets a wide grid shrink
 * instead of stretching the page.
 */
const useStyles = makeStyles({
  cards: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 380px) minmax(0, 1fr)',
    gap: tokens.spacingHorizontalM,
    [windowUpTo(900)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  ticks: { display: 'grid', gridTemplateColumns: 'repeat(2, auto)' },
  grid: { display: 'flex', flexDirection: 'column', height: 'max(240px, 100cqb - 360px)', minHeight: 0 },
  settings: { alignSelf: 'start' },
});

/** One kind of record, with a choice of columns. */
export function DomainExportTab({ domain }: { domain: ImportExportDomain }) {
  const styles = useStyles();
  const { label, exportColumns, useExportRows } = domain;
  // This hook belongs to the domain, so another domain may call other hooks inside it. React needs
  // the same hooks on each render, which is why ExportDataPage gives this component a key per tab
  // and so mounts it anew.
  const { rows, all } = useExportRows();
  // Read only on mount, so the ticks fit the domain they started with. Of six columns the first
  // four are ticked and the box for all columns shows as mixed; a domain with four or fewer starts
  // with all of them.
  const [ticked, setTicked] = useState<readonly string[]>(
    exportColumns.slice(0, TICKED_AT_FIRST).map(({ key }) => key),
  );
  const [format, setFormat] = useState<Format>('Excel (.xlsx)');
  const { busy, run } = useAction();
  // Follows the order of exportColumns, not of the ticks. These are also the same objects, which
  // the preview relies on when it looks up a column with includes.
  const columns = exportColumns.filter(({ key }) => ticked.includes(key));

  const print = (): Promise<void> => {
    const orientation = orientationOf({ title: label, columns, rows: all }, 'A4');
    return printGridReport(label, columns, all, { orientation, pageSize: 'A4', deviceName: null });
  };
  const start = (): Promise<unknown> =>
    format === 'PDF (.pdf)'
      ? print()
      : exportGrid({ title: label, columns, rows: all, format: format === 'CSV (.csv)' ? 'csv' : 'xlsx' });

  return (
    <div className={styles.cards}>
      <Panel className={styles.settings}>
        <Title>Columns to include</Title>
        <Checkbox
          label="All columns, so that the list can be imported again"
          checked={columns.length === exportColumns.length || (columns.length > 0 && 'mixed')}
          onChange={(_, { checked }) => setTicked(checked ? exportColumns.map(({ key }) => key) : [])}
        />
        <div className={styles.ticks}>
          {exportColumns.map((column) => (
            <Checkbox
              key={column.key}
              label={labelText(column)}
              checked={ticked.includes(column.key)}
              onChange={(_, { checked }) =>
                setTicked(checked ? [...ticked, column.key] : ticked.filter((key) => key !== column.key))
              }
            />
          ))}
        </div>
        <Field label="File format">
          <Dropdown options={FORMATS} value={format} onChange={setFormat} />
        </Field>
        <Row wrap>
          <ReasonButton
            appearance="primary"
            icon={<ArrowDownloadRegular />}
            disabledFocusable={busy}
            whyNot={columns.length === 0 && 'Tick at least one column.'}
            onClick={() => void run(start)}
          >
            Export
          </ReasonButton>
          <Caption>
            {counted(columns.length, 'column')} · {rows.length} rows
          </Caption>
        </Row>
      </Panel>
      <Panel>
        <CardHead title="Preview">
          <GridVisualizeButton title={label} columns={exportColumns} rows={all} />
        </CardHead>
        <div className={styles.grid}>
          <TavoDataGrid
            name={`${label} — Preview`}
            columns={exportColumns.map((column) => ({ ...column, muted: !columns.includes(column) }))}
            rows={rows}
            emptyText="Nothing to export"
          />
        </div>
      </Panel>
    </div>
  );
}
