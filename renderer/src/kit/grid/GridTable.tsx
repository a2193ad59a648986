/*
 * Draws rows as an ARIA grid under a header that stays in view, with only the body rows near the
 * visible part in the page. The rows go through the sort to the virtualizer, and those it picks
 * also feed the column widths and the decision whether there is an actions column. Positions count
 * in the sorted list; `data-index` carries them into the page, where key presses and measuring
 * find them again. The sort is kept here, while the ticked ids belong to the caller.
 */
import { focusOn } from '../fields/figureBoxes';
import { memo, useMemo, useState, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react';
import {
  Checkbox,
  Table,
  TableBody,
  TableCell,
  TableHeader,
  TableHeaderCell,
  TableResizeHandle,
  TableRow,
  makeStyles,
  mergeClasses,
  tokens,
  useFluent,
} from '@fluentui/react-components';
import { ACTIONS_WIDTH, SELECTION_WIDTH, holdsNames } from './columnWidths';
import { toggleSort, type GridColumn, type GridRow, type GridSort, type RowList } from './gridModel';
import { SCROLLS_CLEAR, useGridScroll, useScrollToTop } from './gridScroll';
import { withToggled, type GridSelection } from './gridSelection';
import { placeOf, useRows } from './rowFocus';
import { RowMenu } from './RowMenu';
import { showWhole } from '../fields/showWhole';
import { useColumnWidths } from './useColumnWidths';
import { WarningSign } from './WarningSign';
import { ONE_LINE, WHOLE_NAME } from '../theme/oneLine';

/** A row with a long name is higher. */
export const ROW_HEIGHT = 36;

export interface GridTableProps {
  name: string;
  columns: readonly GridColumn[];
  /**
   * In the caller's order. Sorting makes another list and leaves this one as it is.
   */
  rows: RowList;
  onRowClick: ((row: GridRow) => void) | undefined;
  /**
   * Undefined means no tick boxes: their column, the header's box and the space key's action go
   * together.
   */
  selection: GridSelection | undefined;
}

/**
 * Header and body rows take their columns from `--grid-columns`, set once on the table. So they
 * can't drift apart, and a new width need not be a prop of `Row`.
 */
const useStyles = makeStyles({
  // The last column's resize handle juts out, and would bring a scroll bar with it.
  table: { minWidth: '100%', width: 'max-content', overflowX: 'clip' },
  header: { position: 'sticky', top: 0, zIndex: 1, backgroundColor: tokens.colorNeutralBackground3 },
  headerRow: { backgroundColor: 'inherit' },
  body: SCROLLS_CLEAR,
  row: {
    display: 'grid',
    gridTemplateColumns: 'var(--grid-columns)',
    alignItems: 'stretch',
    minHeight: `${ROW_HEIGHT}px`,
    fontSize: tokens.fontSizeBase300,
  },
  bodyRow: {
    position: 'absolute',
    insetInline: 0,
    top: 0,
    backgroundColor: tokens.colorNeutralBackground1,
    borderBottomColor: tokens.colorNeutralStroke3,
    ':focus-visible': { outlineStyle: 'none' },
    // An outline would lie under the actions, which stay in view.
    ':focus-visible::after': {
      content: '""',
      position: 'absolute',
      inset: 0,
      zIndex: 1,
      border: `2px solid ${tokens.colorStrokeFocus2}`,
      pointerEvents: 'none',
    },
  },
  pressable: { cursor: 'pointer' },
  selected: { backgroundColor: tokens.colorSubtleBackgroundSelected },
  cell: { minHeight: 0, minWidth: 0 },
  text: {
    ...ONE_LINE,
    lineHeight: WHOLE_NAME.lineHeight,
    fontVariantNumeric: 'tabular-nums',
  },
  name: { ...WHOLE_NAME, marginBlock: tokens.spacingVerticalXS },
  heading: { color: tokens.colorNeutralForeground3, fontWeight: tokens.fontWeightSemibold, outlineOffset: '-2px' },
  // The bar with what can be done to the ticked rows covers the other headings, in this colour.
  besideBar: { backgroundColor: tokens.colorBrandBackground2 },
  tool: { minHeight: 0, minWidth: 0, padding: 0, justifyContent: 'center' },
  // The actions stay in view at the end of the row, however long its cells are.
  actions: {
    position: 'sticky',
    insetInlineEnd: 0,
    backgroundColor: 'inherit',
    boxShadow: 'var(--grid-actions-shadow)',
    clipPath: 'inset(0 -8px)',
  },
  left: { justifyContent: 'flex-start', textAlign: 'left' },
  center: { justifyContent: 'center', textAlign: 'center' },
  // Figures are read from left to right in every language, so their units stand below each other only on the right.
  right: { justifyContent: 'right /* @noflip */' },
  muted: { color: tokens.colorNeutralForeground4 },
  bold: { fontWeight: tokens.fontWeightSemibold },
  strike: { textDecorationLine: 'line-through' },
});

/**
 * Finds the button of `RowMenu` by its `aria-haspopup`, so that attribute has to stay on it. In a
 * row without a menu nothing happens.
 */
const pressMenu = (row: HTMLElement): void => row.querySelector<HTMLElement>('[aria-haspopup=menu]')?.click();

export function GridTable({ name, columns, rows, onRowClick, selection }: GridTableProps) {
  const styles = useStyles();
  // Height of up to six rows, one more for the header, and 2 pixels: 2 rows give 3 * 36 + 2 = 110,
  // and 6 or more give 254.
  const { scroller, scrollerProps, width, textScale, covered } = useGridScroll(
    (Math.min(rows.length, 6) + 1) * ROW_HEIGHT + 2,
    true,
  );
  useScrollToTop(scroller, rows.search);

  // Undefined means the caller's order. The state goes with the table, so a list that becomes
  // empty, for which the grid draws its empty state instead, comes back unsorted.
  const [sort, setSort] = useState<GridSort>();
  // Kept between drawings, as scrolling and moving the focus draw the table again and would
  // otherwise sort a long list anew.
  const sorted = useMemo(() => (sort ? rows.sortedBy(sort) : rows), [rows, sort]);
  // Goes back to the top as well, since the old scroll position would show unrelated rows from the
  // middle of the new order.
  const press = (key: string): void => {
    setSort(toggleSort(sort, key));
    scroller.current?.scrollTo({ top: 0 });
  };

  // The header takes the first `ROW_HEIGHT` pixels of the scroller. `scrollMargin` tells the
  // virtualizer that the rows begin below it, and `scrollPaddingStart` keeps a row that is
  // scrolled to from ending up under it. The starts therefore include the header: the first row
  // has 36, and `top` takes that off again to get 0 within the body.
  const { virtualizer, active, setActive, step } = useRows(scroller, sorted.length, ROW_HEIGHT, {
    scrollPaddingStart: ROW_HEIGHT,
    scrollPaddingEnd: covered,
    scrollMargin: ROW_HEIGHT,
  });

  // An index for which the sorted list has no row is dropped here, so the code below can count on
  // a row.
  const drawn = virtualizer.getVirtualItems().flatMap(({ index, start }) => {
    const row = sorted.at(index);
    return row ? [{ row, index, start }] : [];
  });
  const inView = drawn.map(({ row }) => row);
  const sample = rows.sample();
  // The sample may miss the few rows that have a menu, so the rows in view are asked too. One of
  // them is enough to give the whole table the column.
  const hasActions = useMemo(() => sample.some(hasMenu), [sample]) || inView.some(hasMenu);
  // The tick boxes and the menus have fixed widths, which come off before the columns share the
  // rest. Before the scroller is measured its width is 0 and `available` is no real figure;
  // `measured` tells the hook so.
  const { template, overflow, resize } = useColumnWidths(columns, rows, inView, {
    available: width - (hasActions ? ACTIONS_WIDTH : 0) - (selection ? SELECTION_WIDTH : 0),
    measured: width > 0,
    textScale,
  });

  const { dir } = useFluent();
  // Handles the keys for all body rows in one place. `step` is asked first, and only a key it
  // doesn't take is looked up among the actions within a row. Keys with Alt, Ctrl or Meta are left
  // to the browser.
  const keyDown = (event: KeyboardEvent<HTMLElement>): void => {
    const { target, currentTarget, key } = event;
    // React also passes on the keys that are pressed in a row's open menu, though it is drawn elsewhere in the page.
    if (
      !(target instanceof HTMLElement) ||
      !currentTarget.contains(target) ||
      event.altKey ||
      event.ctrlKey ||
      event.metaKey
    )
      return;
    // The focus may be on a box or button inside the row, so the row is looked for upwards from
    // there.
    const row = target.closest<HTMLElement>('[data-index]');
    const record = row && sorted.at(placeOf(row));
    if (!row || !record) return;
    if (step(key, placeOf(row))) return event.preventDefault();
    // The arrows follow what is seen: from right to left, the next stop lies to the left, so
    // ArrowRight has to step back.
    const forwards = dir === 'ltr' ? 1 : -1;
    const isOnRow = target === row;
    // Space and Enter act only while the row itself has the focus. On a tick box or a menu button
    // they stay undefined here, so that the control gets its own key press. Without `onRowClick`,
    // Enter opens the row's menu instead.
    const act = {
      ArrowRight: () => moveFocusInRow(row, target, forwards),
      ArrowLeft: () => moveFocusInRow(row, target, -forwards),
      ' ': isOnRow && selection ? () => selection.change(withToggled(selection.ids, record.id)) : undefined,
      Enter: isOnRow ? () => (onRowClick ? onRowClick(record) : pressMenu(row)) : undefined,
    }[key];
    // Has to come before `preventDefault`, or keys without an action here, such as Tab, would stop
    // working in the grid.
    if (!act) return;
    event.preventDefault();
    act();
  };

  const tickedIds = selection?.ids;
  // Counts only ticked ids that are in this list, as the caller's set may hold others. With 1, 2
  // and 9 ticked and the rows 1, 2 and 3, the result is 2, and the header's box shows as mixed.
  const ticked = useMemo(
    () => (tickedIds?.size ? rows.ids().filter((id) => tickedIds.has(id)).length : 0),
    [rows, tickedIds],
  );
  // Used only when something is ticked; for 0 the header's box is unticked without asking this.
  const allOrSomeTicked = ticked === rows.length ? true : 'mixed';
  // The shadow shows that an amount goes on under the menus. Without it, the visible half would read as a smaller
  // amount.
  const shadow = overflow ? `0 0 8px ${tokens.colorNeutralShadowKeyDarker}` : 'none';
  // The order has to match the cells in the header and in `Row`: tick box, columns, actions. The
  // cells fill the tracks one after the other, so a cell left out in one row would shift those
  // after it. That is why a row without a menu still gets an empty actions cell.
  const tracks = `${selection ? `${SELECTION_WIDTH}px ` : ''}${template}${hasActions ? ` ${ACTIONS_WIDTH}px` : ''}`;

  // Only some rows are in the page, so the ARIA numbers describe the whole grid. The header is row
  // 1 and the row with index 0 is row 2, which makes 101 for 100 records. The header's box
  // replaces the selection with the ids of this list, or with nothing, and keeps no ticked id from
  // outside it.
  return (
    <div {...scrollerProps}>
      <Table
        noNativeElements
        size="small"
        role="grid"
        aria-label={name}
        aria-rowcount={rows.length + 1}
        aria-multiselectable={selection ? true : undefined}
        className={styles.table}
        style={{ '--grid-columns': tracks, '--grid-actions-shadow': shadow } as CSSProperties}
      >
        <TableHeader className={styles.header}>
          <TableRow className={mergeClasses(styles.row, styles.headerRow)} aria-rowindex={1}>
            {selection && (
              <TableHeaderCell
                className={mergeClasses(styles.tool, ticked > 0 && styles.besideBar)}
                button={{ className: styles.tool }}
              >
                <Checkbox
                  aria-label="Select all rows"
                  checked={ticked === 0 ? false : allOrSomeTicked}
                  onChange={(_, { checked }) => selection.change(new Set(checked ? rows.ids() : []))}
                />
              </TableHeaderCell>
            )}
            {columns.map((column) => {
              // Only an explicit `false` turns sorting off; a column that says nothing can be
              // sorted.
              const { key, label, align = 'left', sortable } = column;
              return (
                <TableHeaderCell
                  key={key}
                  sortable={sortable !== false}
                  sortDirection={sort?.key === key ? sort.direction : undefined}
                  className={mergeClasses(styles.cell, styles.heading)}
                  button={{ className: styles[align], onClick: sortable === false ? undefined : () => press(key) }}
                  aside={
                    <TableResizeHandle onPointerDown={(event: PointerEvent<HTMLElement>) => resize(event, key, dir)} />
                  }
                >
                  <span className={styles.text}>{label}</span>
                </TableHeaderCell>
              );
            })}
            {hasActions && <TableHeaderCell className={mergeClasses(styles.tool, styles.actions)} />}
          </TableRow>
        </TableHeader>
        <TableBody className={styles.body} style={{ height: virtualizer.getTotalSize() }} onKeyDown={keyDown}>
          {drawn.map(({ row, index, start }) => (
            <Row
              key={row.id}
              row={row}
              index={index}
              measure={virtualizer.measureElement}
              top={start - ROW_HEIGHT}
              columns={columns}
              hasActions={hasActions}
              tabbable={index === active}
              selection={selection}
              selected={selection?.ids.has(row.id) ?? false}
              onRowClick={onRowClick}
              onFocused={setActive}
            />
          ))}
        </TableBody>
      </Table>
    </div>
  );
}

const hasMenu = ({ menuItems }: GridRow): boolean => menuItems !== undefined && menuItems.length > 0;

/** Moves the focus between a row and what can be pressed in it. */
function moveFocusInRow(row: HTMLElement, from: HTMLElement, steps: number): void {
  // The row comes first, then its controls in page order. With a tick box and a menu these are
  // row, box and button, so one step forwards from the box, at 1, reaches the button, at 2.
  const stops = [row, ...row.querySelectorAll<HTMLElement>('input, button')];
  // A step past either end gives undefined, also at -1, so the focus doesn't wrap round to the
  // other side.
  focusOn(stops[stops.indexOf(from) + steps]);
}

interface RowProps {
  row: GridRow;
  /**
   * Place in the sorted list, from 0. It becomes `data-index`, which the virtualizer reads when it
   * measures the row.
   */
  index: number;
  measure: (row: HTMLElement | null) => void;
  /**
   * Pixels from the top of the body, with the header's height already taken off.
   */
  top: number;
  columns: readonly GridColumn[];
  /**
   * True for the whole table as soon as one row needs the column, even if this row has no menu.
   */
  hasActions: boolean;
  /**
   * True for the active row only. The other rows and the controls inside rows have a `tabIndex` of
   * -1, so Tab stops once in the body and the arrow keys do the rest.
   */
  tabbable: boolean;
  selection: GridSelection | undefined;
  selected: boolean;
  onRowClick: ((row: GridRow) => void) | undefined;
  /**
   * Focus events bubble in React, so this also runs when a box or button in the row gets the
   * focus, and the row becomes the active one.
   */
  onFocused: (index: number) => void;
}

/**
 * `memo` spares a row whose props are all the same as before. When the active row changes,
 * `tabbable` differs only for the old and the new one. A new `selection` or `onRowClick` object
 * draws all rows in the page again.
 */
const Row = memo(function Row({
  row,
  index,
  measure,
  top,
  columns,
  hasActions,
  tabbable,
  selection,
  selected,
  onRowClick,
  onFocused,
}: RowProps) {
  const styles = useStyles();
  const { id, cells, colors, warnings, boldKeys, strike, opacity, menuItems } = row;
  // A click anywhere in the row opens the record, except in the tick box's cell and on the menu
  // button, which stop the event before it gets here.
  return (
    <TableRow
      // Anew at each drawing, as the row may have another place.
      ref={(element: HTMLElement | null) => measure(element)}
      className={mergeClasses(styles.row, styles.bodyRow, onRowClick && styles.pressable, selected && styles.selected)}
      style={{ transform: `translateY(${top}px)`, opacity }}
      aria-rowindex={index + 2}
      aria-selected={selection ? selected : undefined}
      data-index={index}
      tabIndex={tabbable ? 0 : -1}
      onClick={onRowClick && (() => onRowClick(row))}
      onFocus={() => onFocused(index)}
    >
      {selection && (
        <TableCell role="gridcell" className={styles.tool} onClick={(event) => event.stopPropagation()}>
          <Checkbox
            aria-label="Select row"
            tabIndex={-1}
            checked={selected}
            onChange={() => selection.change(withToggled(selection.ids, id))}
          />
        </TableCell>
      )}
      {columns.map(({ key, align = 'left', sortType, muted }) => (
        <TableCell
          key={key}
          role="gridcell"
          className={mergeClasses(
            styles.cell,
            styles[align],
            muted && styles.muted,
            boldKeys?.includes(key) && styles.bold,
            strike && styles.strike,
          )}
          style={colors?.[key] ? { color: colors[key] } : undefined}
        >
          {warnings?.[key] && <WarningSign text={warnings[key]} />}
          <span className={holdsNames({ align, sortType }) ? styles.name : styles.text} onPointerEnter={showWhole}>
            {cells[key]}
          </span>
        </TableCell>
      ))}
      {hasActions && (
        <TableCell role="gridcell" className={mergeClasses(styles.tool, styles.actions)}>
          {menuItems && menuItems.length > 0 && <RowMenu items={menuItems} tabIndex={-1} />}
        </TableCell>
      )}
    </TableRow>
  );
});
