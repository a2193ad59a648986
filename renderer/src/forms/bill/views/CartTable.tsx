import { memo, useEffect, useRef, type CSSProperties, type KeyboardEvent, type RefObject } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { CARD, focusOn, FIGURE_COLUMN, MARKED, withText } from '#kit';
import type { ItemRow } from '#shared/records/items';
import { faultIn, type RowFault } from '../faults';
import { findRow, lastAddedRow, type CartRow, type Rows } from '../rows';
import { RequiredMark } from './billParts';
import type { CellProps } from './cartCells';
import { END_WIDTH, ITEM_WIDTH, useCartColumns, type CartColumn } from './cartColumns';
import { FaultLine } from './FaultLine';
import { useItemOptions } from './itemOptions';
import { ROOMY } from './layout';
import { useBillEntry, useBill } from './useBill';

const HEAD_HEIGHT = 28;
const ROW_HEIGHT = 37;
/** The width on which all columns have their full one. */
const USUAL_SCREEN = 1366;

const CELL_PADDING = tokens.spacingHorizontalXS;

const useStyles = makeStyles({
  card: {
    flexShrink: 0,
    overflowX: 'auto',
    ...CARD,
    [ROOMY]: {
      flex: '1 1 0',
      minHeight: `${HEAD_HEIGHT + 2 * ROW_HEIGHT}px`,
      overflowY: 'auto',
      scrollPaddingTop: `${HEAD_HEIGHT}px`,
      scrollPaddingInline: `${withText(ITEM_WIDTH)} ${withText(END_WIDTH)}`,
    },
  },
  // It stays a table for screen readers, but is laid out as grids: a browser can skip the rows that are out of view
  // (`contentVisibility`) in a grid, not in a table.
  table: { display: 'block', width: '100%', minWidth: 'min-content' },
  rows: { display: 'block' },
  head: { display: 'block', position: 'sticky', top: 0, zIndex: 1 },
  headers: { display: 'grid', backgroundColor: tokens.colorNeutralBackground3 },
  header: {
    paddingBlock: 0,
    paddingInline: CELL_PADDING,
    lineHeight: `${HEAD_HEIGHT}px`,
    color: tokens.colorNeutralForeground2,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    textTransform: 'uppercase',
    textAlign: 'start',
    whiteSpace: 'nowrap',
  },
  row: {
    display: 'grid',
    alignItems: 'center',
    backgroundColor: tokens.colorNeutralBackground1,
    borderBottom: `1px solid ${tokens.colorNeutralStroke3}`,
    // Scrolling to a row also shows the one beneath it, which after a new item is the blank one.
    scrollMarginBottom: `${ROW_HEIGHT}px`,
    contentVisibility: 'auto',
    containIntrinsicSize: `auto none auto ${ROW_HEIGHT - 1}px`,
    ':focus-within': MARKED,
  },
  // One row is marked: the one that Ctrl+Delete removes.
  lastAdded: { ':not(tbody:focus-within > *)': MARKED },
  cell: { minWidth: 0, padding: `${tokens.spacingVerticalXXS} ${CELL_PADDING}` },
  // If there are so many columns that they scroll, the item and its amount stay in sight.
  stays: { [ROOMY]: { position: 'sticky', zIndex: 1, backgroundColor: 'inherit' } },
  // Fills the whole height of the row, to hide what scrolls beneath it.
  covering: {
    [ROOMY]: {
      alignSelf: 'stretch',
      display: 'grid',
      // Or a box would be as wide as it likes, and cover the next column.
      gridTemplateColumns: 'minmax(0, 1fr)',
      alignContent: 'center',
    },
  },
  // No wider than the bill, so that the whole sentence is in sight where the rows scroll sideways.
  fault: {
    boxSizing: 'border-box',
    minWidth: 0,
    maxWidth: '100cqi',
    padding: `0 ${CELL_PADDING} ${tokens.spacingVerticalXS}`,
  },
  center: { textAlign: 'center', justifyItems: 'center' },
  // As far from the edge as the figures in the boxes beneath it.
  overBoxes: { paddingRight: `calc(${CELL_PADDING} + ${tokens.spacingHorizontalM}) /* @noflip */` },
});

/** The rows of the bill. A change draws only the rows that it changes. */
export function CartTable() {
  const styles = useStyles();
  const entry = useBillEntry();
  const rows = useBill(({ figures }) => figures.rows);
  const fault = useBill((state) => state.fault);
  const itemOptions = useItemOptions(entry.kind.isSale);
  const columns = useCartColumns();
  const gridTemplateColumns = useBill(({ figures }) =>
    columns
      .map(({ width, narrow = width, emptyWidth = width, grows, isEmpty }) => {
        if (isEmpty && figures.rows.every((row) => isEmpty(row, entry))) return withText(emptyWidth);
        if (grows) return `minmax(${withText(width)}, 1fr)`;
        return `clamp(${withText(narrow)}, ${(width / USUAL_SCREEN) * 100}cqi, ${withText(width)})`;
      })
      .join(' '),
  );
  /** The arrow key up moves through the quantities of all items, or their prices, and the one down from the last to the search box. */
  const goToOtherFigure = (event: KeyboardEvent<HTMLElement>): void => {
    const { key, target } = event;
    const isUp = key === 'ArrowUp';
    if (!(isUp || key === 'ArrowDown') || !(target instanceof HTMLInputElement) || target.inputMode !== 'decimal')
      return;
    const sameBox = `input[aria-label="${target.getAttribute('aria-label')}"]`;
    const items = entry.getState().draft.rows.flatMap((row) => (row.itemId === null ? [] : [row.key]));
    const place = items.indexOf(focusedRow() ?? '');
    if (isUp) return focusIn(items.at(Math.max(place, 0) - 1), sameBox);
    const below = place < 0 ? undefined : items[place + 1];
    if (below) focusIn(below, sameBox);
    else entry.focusSearch();
  };
  const body = useRef<HTMLTableSectionElement>(null);
  const lastAdded = useBill(({ draft }) => findRow(draft, draft.lastAddedKey));
  useNewsInView(body, rows.length, lastAdded);

  return (
    <div className={styles.card} data-tour={`${entry.tour}-items-table`}>
      <table role="table" className={styles.table}>
        <thead role="rowgroup" className={styles.head}>
          <tr role="row" className={styles.headers} style={{ gridTemplateColumns }}>
            {columns.map(({ header, align, isTyped, required, stays }) => (
              <th
                key={header}
                role="columnheader"
                className={mergeClasses(
                  styles.header,
                  align === 'center' && styles.center,
                  isTyped && styles.overBoxes,
                  stays && styles.stays,
                )}
                style={{ ...stays, ...(align === 'figure' && FIGURE_COLUMN) }}
              >
                {header}
                {required && <RequiredMark />}
              </th>
            ))}
          </tr>
        </thead>
        <tbody role="rowgroup" ref={body} className={styles.rows} onKeyDown={goToOtherFigure} onKeyUp={uncover}>
          {rows.map((figures, place) => (
            <Row
              key={figures.row.key}
              place={place}
              figures={figures}
              isLastAdded={figures.row.key === lastAdded?.key}
              itemOptions={itemOptions}
              entry={entry}
              onItemPicked={focusQtyOfPicked}
              fault={faultIn(figures.row.key, fault)}
              gridTemplateColumns={gridTemplateColumns}
              columns={columns}
            />
          ))}
        </tbody>
      </table>
    </div>
  );
}

interface RowProps extends CellProps {
  gridTemplateColumns: string;
  columns: readonly CartColumn[];
  isLastAdded: boolean;
}

const Row = memo(function Row({ gridTemplateColumns, columns, isLastAdded, ...props }: RowProps) {
  const styles = useStyles();
  return (
    <tr
      role="row"
      data-row={props.figures.row.key}
      className={mergeClasses(styles.row, isLastAdded && styles.lastAdded)}
      style={{ gridTemplateColumns }}
    >
      {columns.map(({ header, align, stays, Cell }) => (
        <td
          key={header}
          role="cell"
          className={mergeClasses(
            styles.cell,
            align === 'center' && styles.center,
            stays && styles.stays,
            stays && styles.covering,
          )}
          style={{ ...stays, ...(align === 'figure' && FIGURE_COLUMN) }}
        >
          <Cell {...props} />
        </td>
      ))}
      {props.fault && (
        <td role="cell" className={styles.fault} style={placeBeneath(props.fault, columns)}>
          <FaultLine fault={props.fault} />
        </td>
      )}
    </tr>
  );
});

/** Beneath the item the sentence begins, beneath a figure it ends, so that it has room either way. */
function placeBeneath({ field }: RowFault, columns: readonly CartColumn[]): CSSProperties {
  const place = columns.findIndex((column) => column.field === field) + 1;
  return field === 'item'
    ? { gridColumn: `${place} / -1`, justifySelf: 'start' }
    : { gridColumn: `1 / ${place + 1}`, justifySelf: 'end' };
}

/** Scrolls to a new blank row, and then to the row that a scan has just changed, which matters more. */
function useNewsInView(body: RefObject<HTMLElement | null>, rowCount: number, lastAdded: CartRow | undefined): void {
  const countBefore = useRef(rowCount);
  useEffect(() => {
    if (rowCount > countBefore.current) body.current?.lastElementChild?.scrollIntoView({ block: 'nearest' });
    countBefore.current = rowCount;
  }, [body, rowCount]);

  const { key, qty, itemId } = lastAdded ?? {};
  useEffect(() => {
    // A user who types in the table stays at that column. After a scan the row shows from its start.
    const inline = body.current?.contains(document.activeElement) ? 'nearest' : 'start';
    if (key) body.current?.querySelector(rowOf(key))?.scrollIntoView({ block: 'nearest', inline });
  }, [body, key, qty, itemId]);
}

const rowOf = (key: string): string => `[data-row="${key}"]`;
const QTY = '[data-qty] input';
const DISCOUNT = 'input[aria-label="Disc %"]';

/** The browser doesn't scroll to a box that Tab leads to if the columns that stay in sight cover it. This does. */
function uncover({ key, target }: KeyboardEvent<HTMLElement>): void {
  if (key === 'Tab' && target instanceof Element)
    target.closest('td')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

/** The key of the row in which the cursor is. */
export const focusedRow = (): string | undefined =>
  document.activeElement?.closest<HTMLElement>('[data-row]')?.dataset.row;

/** Goes to the quantity of the item that was touched last. */
export const focusLastQty = (draft: Rows): void => focusIn(lastRow(draft), QTY);

/** Goes to the discount of the row in which the cursor is, or else of the item that was scanned last. */
export const focusRowDiscount = (draft: Rows): void => focusIn(focusedRow() ?? lastRow(draft), DISCOUNT);

const lastRow = (draft: Rows): string | undefined => (lastAddedRow(draft) ?? draft.rows.at(-1))?.key;

/** Goes to the quantity of an item that was picked in a row, or in the row that took it. It may still be held back. */
function focusQtyOfPicked(draft: Rows, key: string, item: ItemRow): void {
  const own = findRow(draft, key);
  focusIn([own, lastAddedRow(draft)].find((row) => row?.itemId === item.id)?.key, QTY);
}

function focusIn(row: string | undefined, box: string): void {
  if (row) focusOn(document.querySelector<HTMLInputElement>(`${rowOf(row)} ${box}`));
}
