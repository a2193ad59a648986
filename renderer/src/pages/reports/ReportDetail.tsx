/*
 * Shows one report with its period, figures, search and grid, either beside the report list or as
 * an overlay on a phone. The report's `def` turns the period and the item query into rows, and
 * those rows into figures; `table` says how a row is drawn, searched and opened. useListRows then
 * narrows the rows for the grid, the print and the export. The period belongs to the parent, while
 * both search texts live here.
 */
import { useEffect, useState } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { lookUpGoneItems, useFromBooks } from '#data/books';
import type { ReportCatalogEntry } from '#data/navigation/reportGroups';
import { ListToolbar } from '#forms/lists/ListToolbar';
import { useStoredDocuments } from '#forms/storedDocuments';
import {
  DateField,
  MobileDetailOverlay,
  Dropdown,
  Page,
  SummaryCard,
  TavoDataGrid,
  useListRows,
  SearchBox,
  type ListTable,
} from '#kit';
import { columnsFor } from '#kit/page/cards';
import { FIGURES_IN_PAIRS, figuresAlike } from '#kit/page/Figure';
import { ALL_TIME, DATE_RANGE_OPTIONS, periodName, spanOf, type Period } from './periods';
import type { ReportDef } from './reportDef';

/**
 * `Row` is whatever the report's `def` yields; this component never looks inside a row but passes
 * it back to functions of `def`.
 */
interface ReportDetailProps<Row> {
  entry: ReportCatalogEntry;
  def: ReportDef<Row>;
  period: Period;
  /**
   * Gets a whole period with one part replaced. A change of kind therefore keeps `from` and `to`,
   * and the days chosen earlier are still there when the user returns to 'custom'.
   */
  onPeriodChange: (period: Period) => void;
  /** Given on a phone, where the report covers the list. */
  onBack?: () => void;
}

/**
 * `minHeight: 0` lets the detail become smaller than its content, as a flex item otherwise would
 * not.
 */
const useStyles = makeStyles({
  detail: { flex: '1 1 0', minHeight: 0, boxSizing: 'border-box' },
  inset: { padding: tokens.spacingHorizontalM },
  whole: { height: '100%' },
  header: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: tokens.spacingHorizontalS, flexShrink: 0 },
  names: { flex: '1 1 200px', minWidth: 0 },
  title: {
    margin: 0,
    ...typographyStyles.subtitle1,
    overflowWrap: 'anywhere',
  },
  description: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  days: {
    display: 'flex',
    alignItems: 'flex-start',
    gap: tokens.spacingHorizontalS,
    '> *': { width: '140px', flexGrow: 1 },
  },
  wide: { flex: '1 1 100%', width: '100%' },
  tiles: {
    display: 'grid',
    gap: tokens.spacingHorizontalM,
    flexShrink: 0,
  },
  inPairs: FIGURES_IN_PAIRS,
});

export function ReportDetail<Row>({ entry, def, period, onPeriodChange, onBack }: ReportDetailProps<Row>) {
  const styles = useStyles();
  // `actions` fills the row menus, and `dialog` has to be rendered for them, which happens at the
  // very end.
  const { actions, dialog } = useStoredDocuments();
  // Goes into `def.rows` and so changes the figures as well. `search` below only picks among the
  // rows already found.
  const [itemQuery, setItemQuery] = useState('');
  const [search, setSearch] = useState('');

  // Rows and figures come out of the same pass, so the figures can't belong to an older period or
  // query than the rows. The subject is asked for after the rows.
  const { rows, tiles, subject } = useFromBooks(
    () => {
      const found = def.rows({ span: spanOf(period), itemQuery });
      return { rows: found, tiles: def.tiles(found), subject: def.subject?.() };
    },
    [def, period, itemQuery],
    'everything',
    'today',
    'roundOff',
  );
  // Not awaited, so the rows show at once. Only reports whose `def` has `itemOf` take part, and a
  // new set of rows starts a new lookup.
  useEffect(() => {
    if (def.itemOf) void lookUpGoneItems(rows.map(def.itemOf));
  }, [def, rows]);
  // Kept apart from the rows, so a change of period or query alone does not build the columns and
  // menus again.
  const table = useFromBooks(
    (): ListTable<Row> => {
      const { columns, id, documentOf } = def;
      return {
        columns,
        id,
        // The line break keeps a search from matching text across two cells, as nobody can type one.
        searchText: (row) => columns.map(({ value }) => value(row)).join('\n'),
        // A row without a document, or a report without `documentOf`, gets an empty menu.
        menu: (row) => {
          const txn = documentOf?.(row);
          return txn ? actions.viewMenuOf(txn) : [];
        },
      };
    },
    [def, actions],
    'partyNames',
    'itemNames',
    'goneItemNames',
    'roundOff',
  );
  // Trimmed, so a search of spaces alone leaves all the rows in.
  const listed = useListRows(rows, table, { search: search.trim() });

  // With the label 'Stock' and the subject 'Rice' this is "Stock — Rice". The list title adds the
  // period and the item query to it, and its filter drops empty parts so that no dash is left
  // hanging.
  const title = subject ? `${entry.label} — ${subject}` : entry.label;
  // A printed or exported list has to say by itself what days it covers.
  const listTitle = [title, def.isAllTime ? '' : periodName(period), itemQuery.trim()].filter(Boolean).join(' — ');
  // The phone layout follows from `onBack`, not from the screen, so the parent has to pass it on a
  // phone and leave it out elsewhere.
  const isPhone = onBack !== undefined;
  // Built once and placed in one of two frames below. On a phone it leaves out the name and
  // description, because the overlay shows them in its own head.
  const content = (
    <div className={mergeClasses(styles.detail, isPhone ? styles.whole : styles.inset)} data-tour="reports-detail">
      <Page>
        <div className={styles.header}>
          {!isPhone && (
            <div className={styles.names}>
              <h2 className={styles.title}>{title}</h2>
              <div className={styles.description}>{entry.description}</div>
            </div>
          )}
          <div className={mergeClasses(isPhone && styles.wide)} data-tour="reports-range">
            {def.isAllTime ? (
              ALL_TIME
            ) : (
              <Dropdown
                aria-label="Period"
                className={mergeClasses(isPhone && styles.wide)}
                options={DATE_RANGE_OPTIONS}
                value={period.kind}
                onChange={(kind) => onPeriodChange({ ...period, kind })}
              />
            )}
          </div>
          {period.kind === 'custom' && !def.isAllTime && (
            <div className={mergeClasses(styles.days, isPhone && styles.wide)}>
              <DateField label="From" value={period.from} onType={(from) => onPeriodChange({ ...period, from })} />
              <DateField label="To" value={period.to} onType={(to) => onPeriodChange({ ...period, to })} />
            </div>
          )}
          {def.asksForItem && (
            <SearchBox
              className={mergeClasses(isPhone && styles.wide)}
              label="Search by item name"
              placeholder="Search by item name…"
              value={itemQuery}
              onType={setItemQuery}
            />
          )}
        </div>
        <div
          className={mergeClasses(styles.tiles, isPhone && styles.inPairs)}
          style={{
            ...figuresAlike(tiles.map(({ value }) => value)),
            ...(!isPhone && { gridTemplateColumns: columnsFor(tiles.length, 180) }),
          }}
        >
          {tiles.map((tile) => (
            <SummaryCard key={tile.label} {...tile} />
          ))}
        </div>
        <ListToolbar
          title={title}
          search={search}
          onSearchChange={setSearch}
          searchPlaceholder="Search rows…"
          // The figures count rows that a search has left out, too.
          list={{
            title: listTitle,
            columns: table.columns,
            rows: listed.all,
            figures: search.trim() ? undefined : tiles,
          }}
        />
        <TavoDataGrid name={title} columns={table.columns} rows={listed} emptyText="No records for this report" />
      </Page>
    </div>
  );
  // The dialog stands beside the content in both layouts, so a row menu can open it with or
  // without the overlay.
  return (
    <>
      {onBack ? (
        <MobileDetailOverlay title={title} subtitle={entry.description} onBack={onBack}>
          {content}
        </MobileDetailOverlay>
      ) : (
        content
      )}
      {dialog}
    </>
  );
}
