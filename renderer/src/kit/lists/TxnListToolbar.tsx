import { focusOn } from '../fields/figureBoxes';
import { SearchBox } from '../fields/SearchBox';
import { useRef, useState } from 'react';
import { Button, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { DismissRegular, PrintRegular, SearchRegular } from '@fluentui/react-icons';
import { Tip } from '../controls/Tip';
import type { GridColumn, RowSource } from '../grid/gridModel';
import { goToFound } from '../grid/rowFocus';
import { GridVisualizeButton } from '../visualiser/GridVisualizeButton';
import { ONE_LINE } from '../theme/oneLine';

/** A list as it is printed, exported or drawn as a chart. */
export interface GridContent {
  title: string;
  columns: readonly GridColumn[];
  rows: RowSource;
  /** The figures over all rows, which stand above them on paper. */
  figures?: readonly { label: string; value: string }[];
}

interface TxnListToolbarProps {
  title?: string;
  search?: string;
  onSearchChange?: (text: string) => void;
  searchPlaceholder?: string;
  onPrint?: () => void;
  onExport?: () => void;
  /** The list that the chart button draws; without it there is no such button. */
  visualize?: GridContent;
}

const useStyles = makeStyles({
  bar: {
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: tokens.spacingHorizontalM,
    minHeight: '32px',
    flexShrink: 0,
  },
  title: {
    minWidth: 0,
    ...ONE_LINE,
    // Smaller than the title of the page, or of the record, that the list belongs to.
    ...typographyStyles.body1Strong,
  },
  search: { flex: '1 1 0', minWidth: 0 },
  tools: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalXS, flexShrink: 0 },
  sheet: {
    minWidth: '30px',
    width: '30px',
    height: '24px',
    padding: 0,
    border: 'none',
    fontSize: tokens.fontSizeBase100,
    fontWeight: tokens.fontWeightSemibold,
    color: '#fff',
    backgroundColor: '#107c41',
    ':hover': { color: '#fff', backgroundColor: '#0e6b38' },
    ':hover:active': { color: '#fff', backgroundColor: '#0b5a2f' },
  },
});

/** The bar above a list: its title or a search box, and the buttons to draw, print and export the list. */
export function TxnListToolbar({
  title = 'Transactions',
  search = '',
  onSearchChange,
  searchPlaceholder = 'Search transactions…',
  onPrint,
  onExport,
  visualize,
}: TxnListToolbarProps) {
  const styles = useStyles();
  const [searching, setSearching] = useState(false);
  // A search that the page kept from its last visit, or that another page asked for, hides rows, so its box has to show.
  if (search !== '' && !searching) setSearching(true);
  const searchButton = useRef<HTMLButtonElement>(null);
  const closeSearch = (): void => {
    setSearching(false);
    onSearchChange?.('');
    requestAnimationFrame(() => focusOn(searchButton.current));
  };
  return (
    <div className={styles.bar} data-tour="txn-toolbar">
      {searching ? (
        <SearchBox
          autoFocus
          size="small"
          className={styles.search}
          label={searchPlaceholder}
          value={search}
          contentAfter={
            <Button
              appearance="transparent"
              size="small"
              icon={<DismissRegular />}
              aria-label="Close search"
              onClick={closeSearch}
            />
          }
          onType={(text) => onSearchChange?.(text)}
          onKeyDown={(event) => (event.key === 'Escape' ? closeSearch() : goToFound(event))}
        />
      ) : (
        <span className={styles.title}>{title}</span>
      )}
      <div className={styles.tools}>
        {!searching && (
          <Button
            ref={searchButton}
            appearance="subtle"
            size="small"
            icon={<SearchRegular />}
            aria-label="Search"
            onClick={() => setSearching(true)}
          />
        )}
        {visualize && <GridVisualizeButton {...visualize} />}
        {onPrint && (
          <Button appearance="subtle" size="small" icon={<PrintRegular />} aria-label="Print" onClick={onPrint} />
        )}
        <Tip content="Export to Excel" relationship="label">
          <Button size="small" className={styles.sheet} onClick={onExport}>
            XLS
          </Button>
        </Tip>
      </div>
    </div>
  );
}
