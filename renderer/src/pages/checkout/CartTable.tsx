import { memo, useEffect, useRef, type KeyboardEvent, type ReactNode } from 'react';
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
import type { CartRow, RowFigures } from './core';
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

const useStyles = makeStyles({
  card: {
    overflowX: 'auto',
    border: `1px solid ${tokens.colorNeutralStroke2}`,
    borderRadius: tokens.borderRadiusLarge,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  // A table for who can't see it. Laid out as grids, whose rows cost nothing while they are out of view.
  table: { display: 'block', width: '100%' },
  rows: { display: 'block' },
  headers: { display: 'grid', backgroundColor: tokens.colorNeutralBackground3 },
  header: {
    padding: '8px 6px',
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
    borderTop: `1px solid ${tokens.colorNeutralStroke2}`,
    scrollMarginBlock: '72px 12px',
    contentVisibility: 'auto',
    containIntrinsicSize: 'auto none auto 50px',
  },
  cell: { minWidth: 0, padding: '5px 4px' },
  center: { textAlign: 'center' },
  end: { textAlign: 'end' },
});

const COLUMNS: readonly Column[] = [
  { header: '#', width: 40, align: 'center', Cell: PlaceCell },
  {
    header: 'Img',
    width: 52,
    align: 'center',
    isShown: ({ txnEntry }) => txnEntry.showItemImages !== false,
    Cell: ImageCell,
  },
  { header: 'Item', required: true, Cell: ItemCell },
  {
    header: 'Batch',
    width: 110,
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
  const gridTemplateColumns = columns.map(({ width }) => (width ? `${width}px` : '1fr')).join(' ');
  const minWidth = Math.max(
    640,
    columns.reduce((sum, { width = ITEM_WIDTH }) => sum + width, 0),
  );
  const body = useRef<HTMLTableSectionElement>(null);
  useChangedRowInView(body, rows);

  return (
    <div className={styles.card} data-tour="pos-items-table">
      <table role="table" className={styles.table} style={{ minWidth }}>
        <thead role="rowgroup" className={styles.rows}>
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

const shownColumns = (settings: ScreenSettings): Column[] =>
  COLUMNS.filter(({ isShown }) => !isShown || isShown(settings));

const Row = memo(function Row({
  gridTemplateColumns,
  settings,
  ...props
}: CellProps & { gridTemplateColumns: string; settings: ScreenSettings }) {
  const styles = useStyles();
  return (
    <tr role="row" className={styles.row} style={{ gridTemplateColumns }}>
      {shownColumns(settings).map(({ header, align, Cell }) => (
        <td key={header} role="cell" className={mergeClasses(styles.cell, align && styles[align])}>
          <Cell {...props} />
        </td>
      ))}
    </tr>
  );
});

/** Keeps the row in view that a scan has just changed. A row that somebody types in stays where it is. */
function useChangedRowInView(
  body: { current: HTMLTableSectionElement | null },
  rows: readonly RowFigures<CartRow>[],
): void {
  const before = useRef(rows);
  useEffect(() => {
    const old = new Map(before.current.map(({ row }) => [row.key, row]));
    before.current = rows;
    if (body.current?.contains(document.activeElement)) return;
    const changed = rows.findIndex(
      ({ row }) =>
        row.itemId !== null && (old.get(row.key)?.qty !== row.qty || old.get(row.key)?.itemId !== row.itemId),
    );
    if (changed >= 0) body.current?.rows[changed]?.scrollIntoView({ block: 'nearest' });
  }, [body, rows]);
}

const QTY = '[data-qty] input';

/** Up and down go from quantity to quantity. */
function goToOtherRow(event: KeyboardEvent<HTMLElement>): void {
  const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  if (!by || !(event.target instanceof Element) || !event.target.matches(QTY)) return;
  event.preventDefault();
  const boxes = [...event.currentTarget.querySelectorAll<HTMLInputElement>(QTY)];
  boxes[boxes.findIndex((box) => box === event.target) + by]?.focus();
}

/** Goes to the quantity of the item that was added last. */
export function focusLastQty(): void {
  const boxes = [...document.querySelectorAll<HTMLInputElement>(QTY)];
  (boxes.findLast((box) => box.value !== '') ?? boxes.at(-1))?.focus();
}
