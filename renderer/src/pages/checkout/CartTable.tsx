/*
 * Draws the sale's rows as a table whose columns follow the shop's settings, and keeps the newest
 * row in view. CartTable works out one grid template and hands it to the head and to each Row, so
 * that they line up. The figures come from the sale's state, and the checkout is passed down to
 * the cells. Moving between quantities works on the page's elements instead, through the data-row
 * and data-qty marks, so those must stay where the selectors look for them.
 */
import { memo, useEffect, useRef, type KeyboardEvent, type ReactNode, type RefObject } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useSettings } from '#data/settings/settingsStore';
import { useItemOptions } from '#forms/bill/itemOptions';
import type { ScreenSettings } from '#shared/settings/settings';
import {
  AmountCell,
  BatchCell,
  DeleteCell,
  DiscountCell,
  ImageCell,
  ItemCell,
  PlaceCell,
  PriceCell,
  QtyCell,
  SerialCell,
  Shown,
  TaxCell,
  UnitCell,
  type CellProps,
} from './cartCells';
import { lastAddedRow, type CartDraft, type CartRow } from './core';
import { ROOMY } from './layout';
import { useCheckout, useSale } from './useSale';

interface CartTableProps extends Pick<CellProps, 'onRowDone' | 'onAddTax'> {
  mayAddItems: boolean;
}

interface Column {
  header: string;
  width?: number;
  align?: 'center' | 'end';
  required?: boolean;
  /** Always, when absent. */
  isShown?: (settings: ScreenSettings) => boolean;
  Cell: (props: CellProps) => ReactNode;
}

/**
 * The styles below count on both heights. A row is 36px of content and a 1px border, 37 in all.
 * Where ROOMY applies, the card keeps at least 28 + 2 * 37 = 102px: the head and two rows.
 */
const HEAD_HEIGHT = 28;
const ROW_HEIGHT = 37;

const useStyles = makeStyles({
  card: {
    flexShrink: 0,
    overflowX: 'auto',
    border: `1px solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusLarge,
    backgroundColor: tokens.colorNeutralBackground1,
    [ROOMY]: {
      flex: '1 1 0',
      minHeight: `${HEAD_HEIGHT + 2 * ROW_HEIGHT}px`,
      overflowY: 'auto',
      scrollPaddingTop: `${HEAD_HEIGHT}px`,
    },
  },
  // A table for who can't see it. Laid out as grids, whose rows cost nothing while they are out of view.
  table: { display: 'block', width: '100%' },
  rows: { display: 'block' },
  head: { display: 'block', position: 'sticky', top: 0, zIndex: 1 },
  headers: { display: 'grid', backgroundColor: tokens.colorNeutralBackground3 },
  header: {
    paddingBlock: 0,
    paddingInline: '6px',
    lineHeight: `${HEAD_HEIGHT}px`,
    color: tokens.colorNeutralForeground2,
    fontSize: '11.5px',
    fontWeight: tokens.fontWeightSemibold,
    textTransform: 'uppercase',
    textAlign: 'start',
    whiteSpace: 'nowrap',
  },
  star: { color: tokens.colorPaletteRedForeground1 },
  row: {
    display: 'grid',
    alignItems: 'center',
    borderBottom: `1px solid ${tokens.colorNeutralStroke3}`,
    // The row beneath comes into view with it, which after a new item is the blank one.
    scrollMarginBottom: `${ROW_HEIGHT}px`,
    contentVisibility: 'auto',
    containIntrinsicSize: `auto none auto ${ROW_HEIGHT - 1}px`,
  },
  lastAdded: { backgroundColor: tokens.colorBrandBackground2 },
  cell: { minWidth: 0, padding: '2px 4px' },
  center: { textAlign: 'center' },
  end: { textAlign: 'end' },
});

/**
 * In the order they have on screen. The header doubles as the React key, so no two columns may
 * share one. A column without a width takes the space the others leave, which here is Item.
 */
const COLUMNS: readonly Column[] = [
  { header: '#', width: 40, align: 'center', Cell: PlaceCell },
  {
    header: 'Img',
    width: 52,
    align: 'center',
    // An unset choice shows the images. The settings of the other optional columns must be exactly
    // true.
    isShown: ({ txnEntry }) => txnEntry.showItemImages !== false,
    Cell: ImageCell,
  },
  { header: 'Item', required: true, Cell: ItemCell },
  {
    header: 'Batch',
    width: 110,
    // Both settings have to be on; either one off or unset hides the column.
    isShown: ({ checks }) => checks.ai_mrp === true && checks.ai_mrpBatchTracking === true,
    Cell: BatchCell,
  },
  { header: 'Serial No', width: 130, isShown: ({ checks }) => checks.ai_serialTracking === true, Cell: SerialCell },
  {
    header: 'Exp',
    width: 110,
    isShown: ({ checks }) => checks.ai_expiryTracking === true,
    Cell: ({ figures: { row } }) => <Shown label="Exp" text={row.exp} />,
  },
  {
    header: 'Mfg',
    width: 110,
    isShown: ({ checks }) => checks.ai_mfgTracking === true,
    Cell: ({ figures: { row } }) => <Shown label="Mfg" text={row.mfg} />,
  },
  { header: 'Size', width: 90, Cell: ({ figures: { row } }) => <Shown label="Size" text={row.size} /> },
  { header: 'Qty', width: 84, required: true, Cell: QtyCell },
  { header: 'Unit', width: 132, required: true, Cell: UnitCell },
  { header: 'Price/Unit', width: 120, required: true, Cell: PriceCell },
  { header: 'Disc %', width: 100, isShown: ({ txnEntry }) => txnEntry.itemWiseDiscount === true, Cell: DiscountCell },
  { header: 'Tax', width: 150, isShown: ({ txnEntry }) => txnEntry.itemWiseTax === true, Cell: TaxCell },
  { header: 'Amount', width: 130, align: 'end', Cell: AmountCell },
  { header: '', width: 44, align: 'center', Cell: DeleteCell },
];

/** The least that a name can be read in. */
const ITEM_WIDTH = 180;

/** The rows of the sale. A change draws only the rows that it changes. */
export function CartTable({ mayAddItems, onRowDone, onAddTax }: CartTableProps) {
  const styles = useStyles();
  const settings = useSettings();
  const checkout = useCheckout();
  const rows = useSale(({ figures }) => figures.rows);
  const itemOptions = useItemOptions(mayAddItems);
  const columns = shownColumns(settings);
  // With the optional columns hidden this is "40px 1fr 90px 84px 132px 120px 130px 44px".
  const gridTemplateColumns = columns.map(({ width }) => (width ? `${width}px` : '1fr')).join(' ');
  // On a narrower screen the card scrolls sideways instead of squeezing the item names. The
  // columns that have no condition alone come to 40 + 180 + 90 + 84 + 132 + 120 + 130 + 44 =
  // 820px.
  const minWidth = Math.max(
    640,
    columns.reduce((sum, { width = ITEM_WIDTH }) => sum + width, 0),
  );
  const body = useRef<HTMLTableSectionElement>(null);
  // Undefined once that row has left the draft, and then no row is marked or scrolled to.
  const lastAdded = useSale(({ draft }) => draft.rows.find(({ key }) => key === draft.lastAddedKey));
  useNewsInView(body, rows.length, lastAdded);

  return (
    <div className={styles.card} data-tour="pos-items-table">
      <table role="table" className={styles.table} style={{ minWidth }}>
        <thead role="rowgroup" className={styles.head}>
          <tr role="row" className={styles.headers} style={{ gridTemplateColumns }}>
            {columns.map(({ header, align, required }) => (
              <th key={header} role="columnheader" className={mergeClasses(styles.header, align && styles[align])}>
                {header}
                {required && (
                  <span className={styles.star} aria-hidden>
                    {' '}
                    *
                  </span>
                )}
              </th>
            ))}
          </tr>
        </thead>
        <tbody role="rowgroup" ref={body} className={styles.rows} onKeyDown={goToOtherRow}>
          {rows.map((figures, place) => (
            <Row
              key={figures.row.key}
              place={place}
              figures={figures}
              isLastAdded={figures.row.key === lastAdded?.key}
              itemOptions={itemOptions}
              checkout={checkout}
              onRowDone={onRowDone}
              onAddTax={onAddTax}
              gridTemplateColumns={gridTemplateColumns}
              settings={settings}
            />
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The head and the rows both filter through this, so cells stay under their headers as long as
 * both are given the same settings.
 */
const shownColumns = (settings: ScreenSettings): Column[] =>
  COLUMNS.filter(({ isShown }) => !isShown || isShown(settings));

interface RowProps extends CellProps {
  gridTemplateColumns: string;
  settings: ScreenSettings;
  isLastAdded: boolean;
}

/**
 * memo skips a row whose props are all the same as before, compared by identity. A callback or a
 * list of options that is made anew each time the page draws would therefore draw all rows again.
 * The template is a string, so equal text is enough there.
 */
const Row = memo(function Row({ gridTemplateColumns, settings, isLastAdded, ...props }: RowProps) {
  const styles = useStyles();
  return (
    <tr
      role="row"
      data-row={props.figures.row.key}
      className={mergeClasses(styles.row, isLastAdded && styles.lastAdded)}
      style={{ gridTemplateColumns }}
    >
      {shownColumns(settings).map(({ header, align, Cell }) => (
        <td key={header} role="cell" className={mergeClasses(styles.cell, align && styles[align])}>
          <Cell {...props} />
        </td>
      ))}
    </tr>
  );
});

/** Brings a new blank row into view, and above all the row that a scan has just changed. */
function useNewsInView(body: RefObject<HTMLElement | null>, rowCount: number, lastAdded: CartRow | undefined): void {
  // Starts at the present count, so opening a sale that already has rows doesn't scroll.
  const countBefore = useRef(rowCount);
  useEffect(() => {
    // Only growth scrolls: going from 3 rows to 4 does, going from 4 to 3 just notes the new
    // count.
    if (rowCount > countBefore.current) body.current?.lastElementChild?.scrollIntoView({ block: 'nearest' });
    countBefore.current = rowCount;
  }, [body, rowCount]);

  const { key, qty, itemId } = lastAdded ?? {};
  // The quantity is watched too, because a change to it leaves the row's key as it was. React runs
  // effects in the order they are declared, so this scroll comes after the one above and the
  // changed row has the last word over the blank one.
  useEffect(() => {
    if (key) body.current?.querySelector(rowOf(key))?.scrollIntoView({ block: 'nearest' });
  }, [body, key, qty, itemId]);
}

/**
 * Matches the data-row that Row puts on its tr.
 */
const rowOf = (key: string): string => `[data-row="${key}"]`;
const QTY = '[data-qty] input';

/** Up and down go from quantity to quantity. */
function goToOtherRow(event: KeyboardEvent<HTMLElement>): void {
  // Any other key gives undefined and is left alone.
  const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  // The handler sits on the whole table body, so keys pressed in other boxes arrive here as well
  // and must keep their own meaning.
  if (!by || !(event.target instanceof Element) || !event.target.matches(QTY)) return;
  event.preventDefault();
  // These are in page order, so the neighbour in the list is the next row above or below. Up from
  // the first box looks at index -1 and down from the last one looks past the end; both find
  // nothing, and the focus stays.
  const boxes = [...event.currentTarget.querySelectorAll<HTMLInputElement>(QTY)];
  boxes[boxes.findIndex((box) => box === event.target) + by]?.focus();
}

/** Goes to the quantity of the item that was scanned last. */
export function focusLastQty(draft: CartDraft): void {
  // When no row counts as added last, the bottom one is taken. A draft without rows moves no
  // focus.
  const row = lastAddedRow(draft) ?? draft.rows.at(-1);
  if (row) document.querySelector<HTMLInputElement>(`${rowOf(row.key)} ${QTY}`)?.focus();
}
