import { useMemo, useRef, useState } from 'react';
import {
  Badge,
  Button,
  Checkbox,
  Field,
  MessageBar,
  MessageBarActions,
  MessageBarBody,
  ProgressBar,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { ArrowDownloadRegular, ArrowImportRegular } from '@fluentui/react-icons';
import { formatNum, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import {
  focusOn,
  OptionDropdown,
  ReasonButton,
  TavoDataGrid,
  notify,
  reasonOf,
  useResponsiveLayout,
  type GridColumn,
  type GridRow,
} from '#kit';
import { Caption, Columns, Panel, Row, Title } from '#kit/page/cards';
import { exportToCsv, type ParsedWorkbook } from '#services/spreadsheets';
import { NOT_MAPPED, mappingOf, matchColumns, rowsOf, tableOf } from '../exchange/columnMatching';
import type { FileTable, ImportColumn, ImportExportDomain, Mapping, ResolvedRow, RowValues } from '../exchange/domain';
import { resolve, runImport, useImportProgress, type ImportResult, type Misfits } from '../exchange/runImport';

const PREVIEWED = 10;
/** The height of the preview for each row: a little more than a row has, to leave room for a scroll bar. */
const ROW_HEIGHT = 36;
/** The height of a table with a head and so many rows. */
const heightOf = (rows: number): number => (rows + 1) * ROW_HEIGHT;

const useStyles = makeStyles({
  field: { alignContent: 'start' },
  preview: {
    display: 'flex',
    flexDirection: 'column',
    // A phone shows cards, which are as high as what is in them. Many of them scroll.
    maxHeight: `${heightOf(PREVIEWED)}px`,
  },
  errors: {
    boxSizing: 'border-box',
    maxHeight: '220px',
    overflowY: 'auto',
    padding: tokens.spacingHorizontalM,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorStatusDangerBackground1,
    whiteSpace: 'pre-wrap',
  },
});

interface ColumnMapperProps {
  domain: ImportExportDomain;
  parsed: ParsedWorkbook;
}

/** Says which column of the file feeds which field, shows what would come of it, and imports the rows. */
export function ColumnMapper({ domain, parsed }: ColumnMapperProps) {
  const styles = useStyles();
  const mayImport = usePermissions().can('utilities', 'edit');
  const progress = useImportProgress();
  const [hasHeader, setHasHeader] = useState(true);
  const [chosen, setChosen] = useState<Mapping>({});
  const [result, setResult] = useState<ImportResult>();
  const read = useMemo(() => tableOf(parsed, hasHeader, domain), [domain, parsed, hasHeader]);
  const [remedied, setRemedied] = useState<{ from: FileTable; table: FileTable }>();
  const table = remedied?.from === read ? remedied.table : read;
  const matched = useMemo(() => matchColumns(domain.dbColumns, table), [domain, table]);
  const mapping = useMemo(() => {
    // A choice for another file, or for its columns by their letters, says nothing about a column that isn't there.
    const isThere = (header: string): boolean => header === NOT_MAPPED || table.headers.includes(header);
    const choices = Object.fromEntries(Object.entries(chosen).filter(([, header]) => isThere(header)));
    return mappingOf(domain.dbColumns, matched.mapping, choices);
  }, [domain, table, matched, chosen]);
  const leftOut = (headers: readonly string[]): string =>
    headers
      .filter((header) => !Object.values(mapping).includes(header))
      .map((header) => `“${header}”`)
      .join(', ');
  const [counters, unclear] = [leftOut(matched.counters), leftOut(matched.unclear)];
  const count = table.rows.length;
  // Without it, every row would be skipped for the same reason.
  const isMissing = ({ key, required }: ImportColumn): boolean =>
    count > 0 && !!required && !table.headers.includes(mapping[key] ?? NOT_MAPPED);
  const missing = domain.dbColumns.find(isMissing);
  /** Whether new records would begin without a price, stock or balance. */
  const isShort = domain.dbColumns.some(
    ({ key, figure, orElse = key }) => figure && mapping[key] === NOT_MAPPED && mapping[orElse] === NOT_MAPPED,
  );

  const importButton = useRef<HTMLButtonElement>(null);
  const remedy = async ({ apply }: Remedy): Promise<void> => {
    try {
      const { table: whole, chosen: found } = await apply(table, mapping);
      setRemedied({ from: read, table: whole });
      setChosen({ ...chosen, ...found });
      // Its own button goes with the warning.
      focusOn(importButton.current);
    } catch (error) {
      notify({ title: reasonOf(error, 'Could not add the units'), intent: 'error' });
    }
  };

  const start = async (): Promise<void> => {
    setResult(undefined);
    setResult(await runImport(domain, table.rows, mapping));
  };

  return (
    <Panel>
      <Title>Map columns — {domain.label}</Title>
      <Checkbox
        label="First row is header"
        checked={hasHeader}
        onChange={(_, { checked }) => setHasHeader(checked === true)}
      />
      <Columns least={180}>
        {domain.dbColumns.map((column) => (
          <Field
            key={column.key}
            className={styles.field}
            label={column.required ? `${column.label} *` : column.label}
            validationState={isMissing(column) ? 'warning' : 'none'}
            validationMessage={isMissing(column) ? 'Choose the column that holds it' : undefined}
          >
            <OptionDropdown
              options={[NOT_MAPPED, ...table.headers]}
              value={mapping[column.key] ?? NOT_MAPPED}
              onChange={(header) => setChosen({ ...chosen, [column.key]: header })}
            />
          </Field>
        ))}
      </Columns>
      {counters && (
        <Caption>
          {counters} only counts 1, 2, 3 …, which may just number the rows. Choose it above if it means more.
        </Caption>
      )}
      {unclear && (
        <MessageBar intent={isShort ? 'warning' : 'info'} layout="multiline">
          <MessageBarBody>
            Not imported: {unclear}. If one holds what a field above needs, choose it there.
          </MessageBarBody>
        </MessageBar>
      )}
      {progress ? (
        <Field label={`Importing row ${formatNum(progress.done + 1)} of ${formatNum(progress.total)}`}>
          <ProgressBar thickness="large" value={progress.done} max={progress.total} />
        </Field>
      ) : (
        <Preview
          domain={domain}
          table={table}
          mapping={mapping}
          isWhole={!missing}
          onRemedy={mayImport ? remedy : undefined}
        />
      )}
      <Row wrap>
        <ReasonButton
          ref={importButton}
          appearance="primary"
          icon={<ArrowImportRegular />}
          disabledFocusable={!!progress || !mayImport}
          whyNot={
            count === 0
              ? 'The file has no rows to import.'
              : missing && `Choose above which column holds the ${missing.label}.`
          }
          // Ignores the second click of a double click. A short list is imported by then, and its sales would be posted
          // twice.
          onClick={({ detail }) => detail < 2 && void start()}
        >
          {progress ? 'Importing…' : `Import ${count} rows`}
        </ReasonButton>
        <Button icon={<ArrowDownloadRegular />} onClick={() => void downloadTemplate(domain)}>
          Download Template
        </Button>
        {result && (
          <Badge appearance="tint" size="large" color={result.skipped > 0 ? 'warning' : 'success'}>
            {result.created} created · {result.updated} updated{result.skipped > 0 && ` · ${result.skipped} skipped`}
          </Badge>
        )}
      </Row>
      {!mayImport && <Caption>Your role may not import data. Ask the owner.</Caption>}
      {/* All reasons in one text element, because a file may hold thousands of rows that can't be imported. */}
      {result && result.errors.length > 0 && (
        <div role="log" aria-label="Skipped rows" tabIndex={0} className={styles.errors}>
          {result.errors.join('\n')}
        </div>
      )}
    </Panel>
  );
}

interface PreviewProps {
  domain: ImportExportDomain;
  table: FileTable;
  mapping: Mapping;
  /** Whether each field that an import needs has its column. */
  isWhole: boolean;
  /** Does what helps against the domain's warning. */
  onRemedy?: (remedy: Remedy) => Promise<void>;
}

type Remedy = NonNullable<ImportExportDomain['remedy']>;

function Preview({ domain, table, mapping, isWhole, onRemedy }: PreviewProps) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const columns = useMemo(
    (): GridColumn[] => [
      // The status comes first, so that it can be seen without scrolling.
      { key: 'status', label: 'Status', sortable: false },
      // The cards of a phone give a place of its own to the last figure, and here none matters more than the others.
      ...domain.dbColumns.map(({ key, label, figure }): GridColumn => ({
        key,
        label,
        sortable: false,
        align: figure && !isPhone ? 'right' : undefined,
      })),
    ],
    [domain, isPhone],
  );
  const { remedy } = domain;
  const [busy, setBusy] = useState(false);
  const run = async (chosen: Remedy): Promise<void> => {
    setBusy(true);
    await onRemedy?.(chosen);
    setBusy(false);
  };
  const { rows, skipped, warning } = useFromBooks(
    () => {
      const listed = rowsOf(domain, table, mapping);
      const misfits = domain.misfitsAmong?.(listed);
      return {
        rows: listed.slice(0, PREVIEWED).map((values, index): GridRow => {
          const cells = domain.dbColumns.map(
            ({ key, shown = String }) => [key, shown(values[key] ?? '', values)] as const,
          );
          const status = statusOf(resolve(domain, values, misfits), index + 1);
          return { id: index, cells: { ...Object.fromEntries(cells), status } };
        }),
        skipped: firstSkipped(domain, listed, misfits),
        warning: domain.warningFor?.(
          listed.filter((values) => !misfits?.has(values)),
          mapping,
        ),
      };
    },
    [domain, table, mapping],
    'items',
    'categories',
    'units',
    'parties',
    'ledger',
  );
  return (
    <>
      <Caption>
        Preview of the first {rows.length} of {table.rows.length} rows:
      </Caption>
      <div
        className={styles.preview}
        style={isPhone || rows.length === 0 ? undefined : { height: heightOf(rows.length) }}
      >
        <TavoDataGrid name="Preview" columns={columns} rows={rows} emptyText="No rows detected" />
      </div>
      {isWhole && skipped && (
        <MessageBar intent="warning" layout="multiline">
          <MessageBarBody>{skipped}</MessageBarBody>
        </MessageBar>
      )}
      {isWhole && warning && (
        <MessageBar intent="warning" layout="multiline">
          <MessageBarBody>{warning}</MessageBarBody>
          {remedy && onRemedy && (
            <MessageBarActions>
              <Button size="small" disabledFocusable={busy} onClick={() => void run(remedy)}>
                {remedy.label}
              </Button>
            </MessageBarActions>
          )}
        </MessageBar>
      )}
    </>
  );
}

/**
 * The reason for the first row that can't be imported, as the preview cuts it off. A row that doesn't fit the others may
 * also stand far below those that it shows.
 */
function firstSkipped(domain: ImportExportDomain, listed: readonly RowValues[], misfits: Misfits): string | undefined {
  for (const [index, values] of listed.entries()) {
    if (index >= PREVIEWED && !misfits?.has(values)) continue;
    const resolved = resolve(domain, values, misfits);
    if ('error' in resolved)
      return `Not all rows can be imported. Row ${index + 1}: ${resolved.error.replace(/\.$/, '')}.`;
  }
  return undefined;
}

const statusOf = (resolved: ResolvedRow, rowNumber: number): string =>
  'error' in resolved ? `error: Row ${rowNumber}: ${resolved.error}` : `will ${resolved.action}`;

/** Saves an empty file whose headings match the import's columns. */
async function downloadTemplate({ key, dbColumns }: ImportExportDomain): Promise<void> {
  try {
    // Of two fields that say the same, nobody should have to fill in both.
    const asked = dbColumns.filter(({ orElse }, place) => !dbColumns.slice(0, place).some(({ key }) => key === orElse));
    const empty = Object.fromEntries(asked.map(({ label }) => [label, '']));
    await exportToCsv([empty], { fileName: `${key}-import-template.csv` });
  } catch (error) {
    notify({ title: reasonOf(error, 'Export failed'), intent: 'error' });
  }
}
