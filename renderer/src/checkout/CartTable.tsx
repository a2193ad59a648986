/*
 * Draws the rows of the sale as a table that can be edited, with columns that depend on the
 * settings. Headers and rows share one grid template, which keeps them aligned although each row
 * is a grid of its own. A cell shows the figures of its row and sends changes to the checkout
 * under the row's key; the changed figures then come back through `useSale` and redraw the row.
 * The table also moves the focus between quantities and scrolls to a row that changed while nobody
 * was typing in it.
 */
import { memo, useEffect, useRef, type KeyboardEvent, type ReactNode } from 'react';
import { Button, Dropdown, Input, Option, Tooltip, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { BarcodeScannerRegular, DeleteRegular } from '@fluentui/react-icons';
import type { ScreenSettings } from '../../../src/shared/settings/settings';
import { formatNum, formatRs } from '../data';
import { StoredImage } from '../files/StoredImage';
import { useSettings } from '../settings/settingsStore';
import { BOX_UNIT_ID, getItemUnits, hasSerials, isBoxRow, type CartRow, type Checkout, type RowFigures } from './core';
import { DecimalBox } from './DecimalBox';
import { useItemOptions, type ItemOption } from './itemOptions';
import { PickBox } from './PickBox';
import { TaxPicker } from './TaxPicker';
import { useCheckout, useSale } from './useSale';

export interface CartTableProps {
  mayAddItems: boolean;
  /** Enter in a row's number: back to scanning. */
  onRowDone: () => void;
  /**
   * The key tells the caller which row asked, so that a new tax can be given to that row.
   */
  onAddTax: (rowKey: string) => void;
}

/**
 * What a row hands to each of its cells. Cells treat `figures` as read-only and make changes
 * through `checkout`, because the amounts have to be worked out again after each one.
 */
interface CellProps extends CartTableProps {
  /**
   * Counted from 0; the first column shows it plus 1.
   */
  place: number;
  figures: RowFigures<CartRow>;
  itemOptions: () => readonly ItemOption[];
  checkout: Checkout;
}

/**
 * The header also serves as React key in the header line and in the rows, so no two columns may
 * share one. The empty header of the delete column counts as one of them.
 */
interface Column {
  header: string;
  /**
   * In pixels. A column without it takes the room that is left, and counts as `ITEM_WIDTH` towards
   * the least width of the table.
   */
  width?: number;
  /**
   * Also the name of a class in the styles below, so a further value needs a class of the same
   * name.
   */
  align?: 'center' | 'end';
  /**
   * Only draws the star. Nothing is checked by it.
   */
  required?: boolean;
  /** Always, when absent. */
  isShown?: (settings: ScreenSettings) => boolean;
  Cell: (props: CellProps) => ReactNode;
}

/**
 * The browser skips the contents of rows out of view and takes 50px for their height until it has
 * drawn them once; then it remembers the real height. The scroll margin leaves 72px above and 12px
 * below a row that is scrolled to.
 */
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
  place: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200, fontVariantNumeric: 'tabular-nums' },
  picture: { boxSizing: 'border-box', display: 'block', width: '32px', height: '32px', marginInline: 'auto', borderRadius: tokens.borderRadiusMedium },
  image: { objectFit: 'cover', border: `1px solid ${tokens.colorNeutralStroke2}` },
  noImage: { border: `1px dashed ${tokens.colorNeutralStroke1}`, backgroundColor: tokens.colorNeutralBackground3 },
  small: { display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap', fontSize: '10.5px', lineHeight: '14px' },
  model: { color: tokens.colorNeutralForeground3, paddingInlineStart: '12px' },
  amount: {
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    fontWeight: tokens.fontWeightSemibold,
    fontSize: tokens.fontSizeBase400,
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  wholesale: { color: tokens.colorPaletteGreenForeground1 },
  control: { width: '100%', minWidth: 0 },
  // What can't be changed here steps back behind what can.
  shown: { border: '1px solid transparent', backgroundColor: 'transparent' },
  shownText: { paddingInline: 0, color: tokens.colorNeutralForeground2, cursor: 'default' },
  choice: { columnGap: 0, paddingInlineStart: '8px', paddingInlineEnd: '4px' },
  choiceText: { fontSize: tokens.fontSizeBase300, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

/**
 * In the order on the screen. A missing setting counts differently: pictures show unless switched
 * off (`!== false`), while the other optional columns need an explicit true, and Batch needs two.
 * The cells written inline must stay out of the render functions: a new function at each render
 * would be a new component, and React would mount its box again.
 */
const COLUMNS: readonly Column[] = [
  { header: '#', width: 40, align: 'center', Cell: PlaceCell },
  { header: 'Img', width: 52, align: 'center', isShown: ({ txnEntry }) => txnEntry.showItemImages !== false, Cell: ImageCell },
  { header: 'Item', required: true, Cell: ItemCell },
  { header: 'Batch', width: 110, isShown: ({ checks }) => checks.ai_mrp === true && checks.ai_mrpBatchTracking === true, Cell: BatchCell },
  { header: 'Serial No', width: 130, isShown: ({ checks }) => checks.ai_serialTracking === true, Cell: SerialCell },
  { header: 'Exp', width: 110, isShown: ({ checks }) => checks.ai_expiryTracking === true, Cell: ({ figures: { row } }) => <Shown label="Exp" text={row.exp} /> },
  { header: 'Mfg', width: 110, isShown: ({ checks }) => checks.ai_mfgTracking === true, Cell: ({ figures: { row } }) => <Shown label="Mfg" text={row.mfg} /> },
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
export function CartTable(props: CartTableProps) {
  const styles = useStyles();
  const settings = useSettings();
  const checkout = useCheckout();
  const rows = useSale(({ figures }) => figures.rows);
  const itemOptions = useItemOptions(props.mayAddItems);
  const columns = shownColumns(settings);
  // For the columns #, Img and Item this gives "40px 52px 1fr".
  const gridTemplateColumns = columns.map(({ width }) => (width ? `${width}px` : '1fr')).join(' ');
  // The columns that are always there come to 820px, with 180 of them for the item, and to 872px
  // with the picture. In a narrower window the card scrolls sideways instead of squeezing the
  // boxes.
  const minWidth = Math.max(640, columns.reduce((sum, { width = ITEM_WIDTH }) => sum + width, 0));
  const body = useRef<HTMLTableSectionElement>(null);
  useChangedRowInView(body, rows);

  // The roles repeat what the elements mean by themselves, because browsers may stop reporting a
  // table as one when its `display` is changed.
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
              {...props}
              place={place}
              figures={figures}
              itemOptions={itemOptions}
              checkout={checkout}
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
 * Used for the headers and again in each row. Both must get the same settings, or the cells would
 * no longer match the headers and the grid template.
 */
const shownColumns = (settings: ScreenSettings): Column[] => COLUMNS.filter(({ isShown }) => !isShown || isShown(settings));

/**
 * `memo` compares each prop by identity, so a row is skipped only if its figures, the settings,
 * the options and the callbacks are the same objects as before. An `onRowDone` or `onAddTax`
 * created anew by the parent at each render makes all rows draw again. The template is a string
 * and compares by value. Removing a row redraws those below it, because their `place` changes.
 */
const Row = memo(function Row({ gridTemplateColumns, settings, ...props }: CellProps & { gridTemplateColumns: string; settings: ScreenSettings }) {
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
function useChangedRowInView(body: { current: HTMLTableSectionElement | null }, rows: readonly RowFigures<CartRow>[]): void {
  // Starts with the rows of the first render, so nothing counts as changed then and the page does
  // not scroll on opening.
  const before = useRef(rows);
  useEffect(() => {
    const old = new Map(before.current.map(({ row }) => [row.key, row]));
    // Must come after the old rows are read and before the check of the focus. Otherwise changes
    // made while typing would be taken for new ones later, and the table would jump.
    before.current = rows;
    if (body.current?.contains(document.activeElement)) return;
    // Finds the first row whose quantity or item differs. Scanning an item again, which takes its
    // quantity from 1 to 2, counts, and so does a new row, as it has no old one. Rows without an
    // item are passed over, and removing a row changes none of those that remain. Price or
    // discount alone does not scroll.
    const changed = rows.findIndex(({ row }) => row.itemId !== null && (old.get(row.key)?.qty !== row.qty || old.get(row.key)?.itemId !== row.itemId));
    // The index fits because the body holds exactly one table row for each entry, in the same
    // order. "nearest" leaves the page still when the row is already in full view.
    if (changed >= 0) body.current?.rows[changed]?.scrollIntoView({ block: 'nearest' });
  }, [body, rows]);
}

/**
 * Matches the attribute that `QtyCell` puts around its box. The arrow keys and `focusLastQty` both
 * find the boxes by it.
 */
const QTY = '[data-qty] input';

/** Up and down go from quantity to quantity. */
function goToOtherRow(event: KeyboardEvent<HTMLElement>): void {
  const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  // Other keys give no step, and arrows in other boxes keep their usual effect, such as moving
  // through the open list of items.
  if (!by || !(event.target instanceof Element) || !event.target.matches(QTY)) return;
  // Otherwise the arrow would also act on the text in the box and move the caret.
  event.preventDefault();
  const boxes = [...event.currentTarget.querySelectorAll<HTMLInputElement>(QTY)];
  // Above the first and below the last box there is no element, so the focus stays where it is:
  // from index 0, up looks for index -1 and finds nothing.
  boxes[boxes.findIndex((box) => box === event.target) + by]?.focus();
}

/** Goes to the quantity of the item that was added last. */
export function focusLastQty(): void {
  // Looks through the whole document, so callers outside the table need no ref to it.
  const boxes = [...document.querySelectorAll<HTMLInputElement>(QTY)];
  // An empty row at the end is skipped: with the quantities 2, 5 and empty, the box with 5 gets
  // the focus. If all are empty the last box gets it, and without rows nothing happens.
  (boxes.findLast((box) => box.value !== '') ?? boxes.at(-1))?.focus();
}

function PlaceCell({ place }: CellProps) {
  return <span className={useStyles().place}>{place + 1}</span>;
}

function ImageCell({ figures: { row } }: CellProps) {
  const styles = useStyles();
  return row.image ? (
    <StoredImage src={row.image} alt={row.item || 'Item'} className={mergeClasses(styles.picture, styles.image)} />
  ) : (
    <span className={mergeClasses(styles.picture, styles.noImage)} />
  );
}

/**
 * Typing changes only the text in the row; the item itself is set by picking. An option without an
 * item stands for adding a new one: it opens the form and passes the key of this row, so that the
 * new item can be put here.
 */
function ItemCell({ figures: { row }, itemOptions, checkout }: CellProps) {
  const styles = useStyles();
  return (
    <>
      <PickBox
        aria-label="Item"
        placeholder="Enter item name"
        value={row.item}
        options={itemOptions}
        onType={(item) => checkout.setRow(row.key, { item })}
        onPick={({ item }) => (item ? checkout.setRowToItem(row.key, item) : checkout.openNewItem({ pendingItemRowKey: row.key }))}
      />
      {row.model && <span className={mergeClasses(styles.small, styles.model)}>Model: {row.model}</span>}
    </>
  );
}

/**
 * There is something to choose only from two batches on. With one or none, or without an item, the
 * row's own batch is shown as text.
 */
function BatchCell({ figures: { row, item }, checkout }: CellProps) {
  const batches = item?.batches ?? [];
  if (batches.length < 2) return <Shown label="Batch" text={row.batch} />;
  return (
    <Choice
      label="Batch"
      value={row.batch}
      text={row.batch}
      options={batches.map(({ batchNo }) => ({ value: batchNo, text: batchNo }))}
      onChoose={(batch) => checkout.setRow(row.key, { batch })}
    />
  );
}

/**
 * A picked serial number is shown first. Without one, "Not picked" appears only for items that
 * have serial numbers, and others get the dash. The button follows the same condition, so it
 * remains for picking again.
 */
function SerialCell({ figures: { row, item }, checkout }: CellProps) {
  const maySelect = hasSerials(item);
  const pick = (
    <Tooltip content="Pick serial number" relationship="label">
      <Button size="small" appearance="transparent" icon={<BarcodeScannerRegular />} onClick={() => checkout.openSerialPicker(row.key)} />
    </Tooltip>
  );
  return <Shown label="Serial No" text={row.serial || (maySelect ? 'Not picked' : '')} button={maySelect ? pick : undefined} />;
}

/**
 * The attribute on the wrapper is what the arrow keys and `focusLastQty` search for. Without it
 * this box could no longer be reached by either.
 */
function QtyCell({ figures: { row }, checkout, onRowDone }: CellProps) {
  return (
    <span data-qty>
      <DecimalBox aria-label="Qty" value={row.qty} onType={(qty) => checkout.setRow(row.key, { qty })} onEnter={onRowDone} />
    </span>
  );
}

/**
 * Fewer than two units leave nothing to choose, so the unit is shown as text, and blank instead of
 * a dash when there is none.
 */
function UnitCell({ figures: { row }, checkout }: CellProps) {
  const units = getItemUnits(row.itemId);
  if (units.length < 2) return <Shown label="Unit" text={row.unit} whenEmpty="" />;
  // A row counted in boxes is recognised by `isBoxRow` and not by its `unitId`, so this test comes
  // first. With neither a box nor an id the base unit is the current one. If no unit matches, the
  // choice shows an empty text.
  const chosenId = isBoxRow(row) ? BOX_UNIT_ID : row.unitId;
  const current = units.find((unit) => (chosenId === null ? unit.isBase : unit.id === chosenId));
  return (
    <Choice
      label="Unit"
      value={String(current?.id ?? '')}
      text={current?.label ?? ''}
      options={units.map(({ id, label }) => ({ value: String(id), text: label }))}
      onChoose={(id) => {
        // The dropdown deals in strings, so the unit is found again by comparing ids as strings.
        // An id that matches none, such as the empty one `Choice` passes when no value comes,
        // changes nothing.
        const unit = units.find((one) => String(one.id) === id);
        if (unit) checkout.setRowUnit(row.key, unit);
      }}
    />
  );
}

/**
 * Like quantity and discount, the price goes to the checkout while it is typed. Enter only hands
 * over to `onRowDone` and saves nothing itself.
 */
function PriceCell({ figures: { row }, checkout, onRowDone }: CellProps) {
  return <DecimalBox aria-label="Price/Unit" value={row.price} onType={(price) => checkout.setRow(row.key, { price })} onEnter={onRowDone} />;
}

function DiscountCell({ figures: { row }, checkout, onRowDone }: CellProps) {
  return (
    <DecimalBox aria-label="Disc %" value={row.discountPct} onType={(discountPct) => checkout.setRow(row.key, { discountPct })} onEnter={onRowDone} />
  );
}

/**
 * Adds the key of the row to the request for a new tax, which the picker itself knows nothing of.
 */
function TaxCell({ figures: { row }, checkout, onAddTax }: CellProps) {
  return <TaxPicker taxId={row.taxId} onChoose={(taxId) => checkout.setRow(row.key, { taxId })} onAdd={() => onAddTax(row.key)} />;
}

/**
 * Shows the amount as calculated, and a note below it when the wholesale price applies. The
 * tooltip names the price used and the saving, with "/box" added when the row is counted in boxes,
 * since the price is then for a whole box.
 */
function AmountCell({ figures: { row, amount, isWholesale, unitPrice, wholesaleSavings } }: CellProps) {
  const styles = useStyles();
  const perBox = isBoxRow(row) ? '/box' : '';
  return (
    <>
      <div className={styles.amount}>
        <bdi>{formatRs(amount)}</bdi>
      </div>
      {isWholesale && (
        <Tooltip content={`Wholesale Price applied — Rs ${formatNum(unitPrice)}${perBox} · saved ${formatRs(wholesaleSavings)}`} relationship="description">
          <span className={mergeClasses(styles.small, styles.wholesale)}>Wholesale price applied</span>
        </Tooltip>
      )}
    </>
  );
}

/**
 * Asks for the removal and passes the whole row. The table changes only when the sale comes back
 * without it.
 */
function DeleteCell({ figures: { row }, checkout }: CellProps) {
  return <Button appearance="subtle" icon={<DeleteRegular />} aria-label="Remove row" onClick={() => checkout.requestRemoveRow(row)} />;
}

/** A box that only shows. */
function Shown({ label, text, whenEmpty = '—', button }: { label: string; text: string; whenEmpty?: string; button?: React.JSX.Element }) {
  // An empty text becomes `whenEmpty`, a dash unless the caller passes another. The text is for
  // display only and never goes back to the row. A button after it is an element of its own and
  // can be pressed although the box is disabled.
  const styles = useStyles();
  return (
    <Input
      disabled
      aria-label={label}
      className={mergeClasses(styles.control, styles.shown)}
      input={{ className: styles.shownText }}
      value={text || whenEmpty}
      contentAfter={button}
    />
  );
}

/**
 * `value` identifies the choice and `text` is what people read. For units these differ, an id and
 * a label; for batches both are the batch number. Values must be unique, as they are also the
 * React keys.
 */
interface ChoiceProps {
  label: string;
  value: string;
  text: string;
  options: readonly { value: string; text: string }[];
  onChoose: (value: string) => void;
}

/**
 * The dropdown keeps no choice of its own: text and selection come from the row, so a new choice
 * shows only once the checkout has taken it. The text has a span of its own so that a long one is
 * cut with an ellipsis in the narrow column.
 */
function Choice({ label, value, text, options, onChoose }: ChoiceProps) {
  const styles = useStyles();
  return (
    <Dropdown
      aria-label={label}
      size="large"
      className={styles.control}
      button={{ className: styles.choice, children: <span className={styles.choiceText}>{text}</span> }}
      value={text}
      selectedOptions={[value]}
      onOptionSelect={(_, { optionValue = '' }) => onChoose(optionValue)}
    >
      {options.map((option) => (
        <Option key={option.value} value={option.value}>
          {option.text}
        </Option>
      ))}
    </Dropdown>
  );
}
