/*
 * Draws items as a grid of boxes for two prices and the stock, and reports what is typed to its
 * parent, which owns the rows and the search. A virtualizer decides which rows exist, and each is
 * placed by its offset. Keys and scanned labels move the cursor by looking boxes up in the DOM
 * through the data attributes of rows and cells. So these attributes, the row heights and the
 * rendering of rows near the view have to fit together.
 */
import { memo, useEffect, useRef, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useVirtualizer } from '@tanstack/react-virtual';
import { BoxMultipleRegular, SearchRegular } from '@fluentui/react-icons';
import { getItemsByCode } from '#data/books';
import {
  CARD,
  focusOn,
  DecimalBox,
  FIGURE_COLUMN,
  EmptyState,
  afterSign,
  useResponsiveLayout,
  WHOLE_NAME,
  type FirstRecord,
} from '#kit';
import { useScans } from '#services/scanning';
import { reasonAgainst, textIn, type BulkField, type BulkRow } from './bulkRows';

/**
 * In pixels. The styles and the virtualizer use the same figures, so that a row's computed place
 * is where it is drawn.
 */
const HEADER_HEIGHT = 36;
const ROW_HEIGHT = 42;
/** On a phone the boxes stand under the name. */
const PHONE_ROW_HEIGHT = 72;

/**
 * The order here is the order on screen, in the heading as in the rows. The grid templates below
 * are laid out for three figures, so another column needs a change in both of them.
 */
const COLUMNS: readonly { field: BulkField; label: string; isMoney: boolean }[] = [
  { field: 'salePrice', label: 'Sale Price', isMoney: true },
  { field: 'purchasePrice', label: 'Purchase Price', isMoney: true },
  { field: 'stock', label: 'Stock Qty', isMoney: false },
];

const useStyles = makeStyles({
  grid: {
    flex: '1 1 0',
    minHeight: '160px',
    overflow: 'auto',
    // Scrolls a row that is reached by keyboard to below the heading, which covers the top of the grid.
    scrollPaddingTop: `${HEADER_HEIGHT}px`,
    ...CARD,
  },
  body: { position: 'relative' },
  row: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 3fr) repeat(3, minmax(0, 1fr))',
    alignItems: 'center',
    columnGap: tokens.spacingHorizontalM,
    boxSizing: 'border-box',
    paddingInline: tokens.spacingHorizontalM,
  },
  header: {
    position: 'sticky',
    top: 0,
    zIndex: 1,
    height: `${HEADER_HEIGHT}px`,
    backgroundColor: tokens.colorNeutralBackground3,
    color: tokens.colorNeutralForeground3,
    fontWeight: tokens.fontWeightSemibold,
  },
  item: {
    position: 'absolute',
    insetInline: 0,
    top: 0,
    borderBottom: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke3}`,
  },
  // A price needs more room than a stock.
  phone: {
    gridTemplateColumns: 'minmax(0, 5fr) minmax(0, 5fr) minmax(0, 4fr)',
    columnGap: tokens.spacingHorizontalSNudge,
  },
  phoneName: { gridColumn: '1 / -1', WebkitLineClamp: 1 },
  name: { ...WHOLE_NAME, WebkitLineClamp: 2, fontWeight: tokens.fontWeightSemibold },
  // As far from the cell's edge as the figures in the boxes.
  figure: { paddingRight: `calc(${tokens.spacingHorizontalM} + ${tokens.strokeWidthThin}) /* @noflip */` },
  muted: { color: tokens.colorNeutralForeground3 },
  // As wide for all, so that the figures stay beneath each other.
  unit: { width: '36px', overflow: 'hidden', textOverflow: 'ellipsis', color: tokens.colorNeutralForeground3 },
  unsaved: { backgroundColor: tokens.colorPaletteYellowBackground1 },
});

interface BulkGridProps {
  rows: readonly BulkRow[];
  search: string;
  /** Adds the shop's first item. */
  first: FirstRecord | undefined;
  onSearch: (text: string) => void;
  onType: (row: BulkRow, field: BulkField, text: string) => void;
}

/** Only the rows in view exist, so a shop's twenty thousand items scroll as easily as ten. */
export function BulkGrid({ rows, search, first, onSearch, onType }: BulkGridProps) {
  const styles = useStyles();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const height = isPhone ? PHONE_ROW_HEIGHT : ROW_HEIGHT;
  const scroller = useRef<HTMLDivElement>(null);
  // The heading lies in the scroller above the rows, so its height is given as a margin. The
  // starts of the rows then count from the top of the scroller, not of the body.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => height,
    overscan: 8,
    scrollMargin: HEADER_HEIGHT,
    useFlushSync: false,
  });
  // The virtualizer keeps the sizes it has worked out. When the layout changes between 42 and 72
  // pixels a row, they have to be dropped, or the rows would stand at their old places.
  useEffect(() => virtualizer.measure(), [virtualizer, height]);
  // Whoever counts the stock scans the next label with the cursor still in the box of the last one.
  useScans(true, {
    // Takes a scan only when the cursor is in a cell with a figure and the code belongs to an
    // item, and answers false otherwise. Of several items with the code, the first counts.
    take(code) {
      const field = document.activeElement?.closest<HTMLElement>('[data-field]')?.dataset.field;
      const [item] = getItemsByCode(code);
      if (!field || !item) return false;
      // Makes React render the new search at once. Without it the next line would look through the
      // rows of the old search, where the item may not exist. A service has no box under stock, so
      // nothing is found for it there.
      flushSync(() => onSearch(code));
      focusOn(scroller.current?.querySelector<HTMLElement>(`[data-item="${item.id}"] [data-field="${field}"] input`));
    },
  });

  return (
    <div
      ref={scroller}
      role="grid"
      aria-label="Bulk update items"
      aria-rowcount={rows.length + 1}
      className={styles.grid}
      onKeyDown={goToNeighbour}
    >
      <div role="row" aria-rowindex={1} className={mergeClasses(styles.row, styles.header, isPhone && styles.phone)}>
        {!isPhone && <span role="columnheader">Item</span>}
        {COLUMNS.map(({ field, label }) => (
          <span key={field} role="columnheader" className={styles.figure} style={FIGURE_COLUMN}>
            {label}
          </span>
        ))}
      </div>
      {rows.length === 0 && (
        <div role="row">
          <div role="gridcell">
            {search.trim() ? (
              <EmptyState text={`No items match "${search}"`} icon={<SearchRegular />} />
            ) : (
              <EmptyState text="No items yet" icon={<BoxMultipleRegular />} first={first} />
            )}
          </div>
        </div>
      )}
      <div role="presentation" className={styles.body} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          // The start includes the heading, but the body begins below it, so the heading is taken
          // off again: the row with index 2 starts at 36 + 2 × 42 = 120 and is moved down by 84 in
          // the body. An index without a row draws nothing.
          const row = rows[index];
          return (
            row && (
              <ItemRow
                key={row.id}
                row={row}
                index={index}
                top={start - HEADER_HEIGHT}
                height={height}
                isPhone={isPhone}
                onType={onType}
              />
            )
          );
        })}
      </div>
    </div>
  );
}

interface ItemRowProps {
  row: BulkRow;
  index: number;
  top: number;
  height: number;
  isPhone: boolean;
  onType: BulkGridProps['onType'];
}

/**
 * Typing in one box renders the other rows again only if their props have changed. That works as
 * long as the parent hands over the same `onType` and the same row objects for what is untouched.
 */
const ItemRow = memo(function ItemRow({ row, index, top, height, isPhone, onType }: ItemRowProps) {
  const styles = useStyles();
  // Row numbers for screen readers start at 1 and the heading has that one, so index 0 is row 2.
  // `data-index` serves the keys and `data-item` the scans, and both find the box through
  // `data-field`.
  return (
    <div
      role="row"
      aria-rowindex={index + 2}
      data-index={index}
      data-item={row.id}
      className={mergeClasses(styles.row, styles.item, isPhone && styles.phone)}
      style={{ height, transform: `translateY(${top}px)` }}
    >
      <bdi role="gridcell" title={row.name} className={mergeClasses(styles.name, isPhone && styles.phoneName)}>
        {row.name}
      </bdi>
      {COLUMNS.map(({ field, label, isMoney }) => (
        <div key={field} role="gridcell" data-field={field}>
          {field === 'stock' && row.isService ? (
            <div className={mergeClasses(styles.figure, styles.muted)} style={FIGURE_COLUMN}>
              N/A
            </div>
          ) : (
            <DecimalBox
              aria-label={`${label} of ${row.name}`}
              aria-invalid={reasonAgainst(field, row[field]) !== undefined || undefined}
              {...afterSign(isMoney && !isPhone ? 'Rs' : undefined)}
              contentAfter={isMoney || isPhone ? undefined : <span className={styles.unit}>{row.unit}</span>}
              value={textIn(row, field)}
              className={row.unsaved?.includes(field) ? styles.unsaved : undefined}
              // Stock may be below zero.
              isSigned={!isMoney}
              onType={(text) => onType(row, field, text)}
            />
          )}
        </div>
      ))}
    </div>
  );
});

/**
 * A key that isn't listed gives undefined, by which the handler leaves it alone.
 */
const STEPS: Record<string, number> = { Enter: 1, ArrowDown: 1, ArrowUp: -1 };

/** Enter and the arrows go along a column, past services, which have no stock. */
function goToNeighbour(event: KeyboardEvent<HTMLElement>): void {
  // One handler on the grid serves the boxes of all rows, as their key events bubble up to it. The
  // cell tells the column and the row tells the index.
  const step = STEPS[event.key];
  const from = event.target instanceof HTMLElement && event.target.closest<HTMLElement>('[data-field]');
  const row = from && from.closest<HTMLElement>('[data-index]');
  if (!step || !row) return;
  // Keeps the browser from also acting on the key, such as by moving the cursor within the text or
  // scrolling the grid.
  event.preventDefault();
  // Finds only rows that are rendered. The virtualizer's overscan of 8 keeps neighbours beyond the
  // edge of the view in the DOM.
  const boxAt = (index: number) =>
    event.currentTarget.querySelector<HTMLElement>(`[data-index="${index}"] [data-field="${from.dataset.field}"]`);
  let index = Number(row.dataset.index) + step;
  // Null means a cell without a box, so the search goes on; undefined means no such row, which
  // ends it. From the stock in row 4, with services in 5 and 6, it stops at 7. The strict
  // comparison matters: with a loose one the loop would never end past the last row.
  while (boxAt(index)?.querySelector('input') === null) index += step;
  focusOn(boxAt(index)?.querySelector('input'));
}
