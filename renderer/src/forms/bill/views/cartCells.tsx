/*
 * The cells of a bill's item table, one component for each column, all taking the same CellProps
 * so that the table can treat them alike. A cell shows the figures worked out for its row and
 * sends what is typed or chosen to the entry under the row's key. Enter, or a choice from a list,
 * mostly leads back to the search box, ready for the next item. The wrappers marked data-price,
 * and data-row around the cells, are how goToPrice finds its way within a row, so they must stay.
 */
import type { KeyboardEvent } from 'react';
import { Input, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { BarcodeScannerRegular } from '@fluentui/react-icons';
import { chargedRs, formatNum, getUnitById, useFromBooks } from '#data/books';
import { DecimalBox, Dropdown, IconButton, LINE, PickBox, RemoveRowButton, Tip, focusOn } from '#kit';
import { Figure } from '#kit/page/Figure';
import { StoredImage } from '#services/files/StoredImage';
import { TAKES_NAME } from '#services/scanning';
import { useHandledShortcut } from '#services/shortcuts/useShortcuts';
import type { ItemRow } from '#shared/records/items';
import { wholesaleSavingsOf, type RowFigures } from '#shared/rules/bill';
import { hasBatchChoice, hasSerials } from '../itemLabels';
import { BOX_UNIT_ID } from '../itemUnits';
import type { BillEntry } from '../operations';
import { typedQty } from '../lookups';
import { isBoxRow, priceShownFor, unitNameOf, type CartRow, type Rows } from '../rows';
import type { RowFault, RowField } from '../faults';
import type { ItemOption } from './itemOptions';
import { TaxPicker } from './TaxPicker';

export interface CellProps {
  /**
   * Counts from zero. PlaceCell shows 1 for the first row.
   */
  place: number;
  figures: RowFigures<CartRow>;
  itemOptions: (typed: string) => readonly ItemOption[];
  entry: BillEntry;
  /** Called when an item was picked in the row of that key, to go on from there. */
  onItemPicked?: (draft: Rows, key: string, item: ItemRow) => void;
  /** What is wrong in this row, if that keeps the bill from being saved. */
  fault?: RowFault;
}

/**
 * Marks the one field that the fault names. It gives undefined instead of false, so that the
 * attribute is left out of the other boxes.
 */
const markOf = ({ fault }: CellProps, field: RowField) => ({ 'aria-invalid': fault?.field === field || undefined });

const useStyles = makeStyles({
  place: {
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontVariantNumeric: 'tabular-nums',
  },
  picture: {
    boxSizing: 'border-box',
    display: 'block',
    width: '32px',
    height: '32px',
    marginInline: 'auto',
    borderRadius: tokens.borderRadiusMedium,
  },
  image: { objectFit: 'cover', border: LINE },
  noImage: { border: `1px dashed ${tokens.colorNeutralStroke1}`, backgroundColor: tokens.colorNeutralBackground3 },
  small: {
    display: 'block',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: tokens.fontSizeBase100,
    lineHeight: '14px',
  },
  model: { color: tokens.colorNeutralForeground3, paddingInlineStart: tokens.spacingHorizontalM },
  wholesale: { color: tokens.colorPaletteGreenForeground1 },
  control: { width: '100%', minWidth: 0 },
  // Boxes that can't be changed have no frame, so that they don't look like those that can.
  shown: { border: '1px solid transparent', backgroundColor: 'transparent' },
  shownText: { paddingInline: 0, color: tokens.colorNeutralForeground2, cursor: 'default' },
});

export function PlaceCell({ place }: CellProps) {
  return <span className={useStyles().place}>{place + 1}</span>;
}

/**
 * A row may have no item yet, or one without a picture. An empty frame of the same size then keeps
 * the column even.
 */
export function ImageCell({ figures: { row, item } }: CellProps) {
  const styles = useStyles();
  return item?.image ? (
    <StoredImage src={item.image} alt={row.item || 'Item'} className={mergeClasses(styles.picture, styles.image)} />
  ) : (
    <span className={mergeClasses(styles.picture, styles.noImage)} />
  );
}

/**
 * The name is free text, and the item behind it is set by a pick or when the box is left. Enter
 * that bubbles out of the box leads to the search. The first option isn't marked while the text
 * reads as a quantity.
 */
export function ItemCell(cell: CellProps) {
  const { figures, itemOptions, entry, onItemPicked } = cell;
  const { row, item: sold } = figures;
  const styles = useStyles();
  return (
    <>
      <span onKeyDown={({ key }) => key === 'Enter' && entry.focusSearch()}>
        <PickBox
          {...markOf(cell, 'item')}
          {...TAKES_NAME}
          size="medium"
          aria-label="Item"
          placeholder="Enter item name"
          value={row.item}
          pickedKey={row.itemId ?? undefined}
          options={itemOptions}
          onType={(text) => entry.typeItem(row.key, text)}
          marksFirst={!typedQty(row.item)}
          onPick={({ item }) => {
            // An option without an item is the one that adds a new item. The row's key goes along,
            // to tell which row the item is for.
            if (!item) return entry.openNewItem({ pendingItemRowKey: row.key });
            // The item that stands there keeps its price.
            if (item.id !== row.itemId) entry.setRowToItem(row.key, item);
            // The draft is read again here because setRowToItem may just have changed it. The
            // figures of this drawing still hold the old row.
            onItemPicked?.(entry.getState().draft, row.key, item);
          }}
          onLeave={() => entry.leaveItem(row.key)}
        />
      </span>
      {sold?.modelNumber && <span className={mergeClasses(styles.small, styles.model)}>Model: {sold.modelNumber}</span>}
    </>
  );
}

export function BatchCell({ figures: { row, item }, entry }: CellProps) {
  const styles = useStyles();
  // Without a choice the batch is just shown. Past this line the item is known to have batches.
  if (!hasBatchChoice(item)) return <Shown label="Batch" text={row.batch} />;
  return (
    <Dropdown
      aria-label="Batch"
      isTight
      className={styles.control}
      options={item.batches.map(({ batchNo }) => batchNo)}
      value={row.batch}
      onChange={(batch) => entry.setRow(row.key, { batch })}
      onTaken={entry.focusSearch}
    />
  );
}

/**
 * A serial number can't be typed here. The button opens the picker for this row.
 */
export function SerialCell({ figures: { row, item }, entry }: CellProps) {
  const maySelect = hasSerials(item);
  const pick = (
    <IconButton
      label="Pick serial number"
      size="small"
      appearance="transparent"
      icon={<BarcodeScannerRegular />}
      onClick={() => entry.openSerialPicker(row.key)}
    />
  );
  // Three cases: the serial number if there is one, "Not picked" if the item has some to choose
  // from, and else an empty text, which Shown turns into a dash.
  return (
    <Shown
      label="Serial No"
      text={row.serial || (maySelect ? 'Not picked' : '')}
      button={maySelect ? pick : undefined}
    />
  );
}

/**
 * React lets blur bubble, so the span notices when the box inside it is left. Enter goes to the
 * search in a sale, and in other bills to the price of the same row, found from the box that has
 * the focus.
 */
export function QtyCell(cell: CellProps) {
  const { figures, entry } = cell;
  const { row } = figures;
  return (
    <span data-qty onBlur={entry.leaveQty}>
      <DecimalBox
        {...markOf(cell, 'qty')}
        aria-label="Qty"
        value={row.qty}
        onType={(qty) => entry.setRow(row.key, { qty })}
        // What a supplier charges is on the bill, and typed after the quantity.
        onEnter={() => (entry.kind.isSale ? entry.focusSearch() : goToPrice(document.activeElement))}
      />
    </span>
  );
}

export function UnitCell({ figures: { row, item }, entry }: CellProps) {
  const styles = useStyles();
  const units = entry.getRowUnitOptions(row);
  // The full name of a unit, such as the list needs beside the short one. An unknown id gives
  // undefined, which is filtered out of the label below.
  const fullNameOf = useFromBooks(() => (id: number | null) => getUnitById(id)?.full, [], 'units');
  // With no unit to choose from, the row's own unit name is shown, and a blank instead of the dash
  // if it has none.
  if (units.length === 0) return <Shown label="Unit" text={unitNameOf(row)} whenEmpty="" />;
  // A row sold by the box has the box's own id. Any other has the unit chosen for it, or the
  // item's unit if none was.
  const chosenId = isBoxRow(row) ? BOX_UNIT_ID : (row.unitId ?? item?.unitId);
  // Undefined if the row's unit is no longer among the choices. The list then has nothing
  // selected, but the row's unit name is still shown.
  const current = units.find(({ id }) => id === chosenId);
  /** A figure that is typed here is the price, unless a unit is called like it. */
  const takeFigure = (event: KeyboardEvent): void => {
    const { key, currentTarget } = event;
    // Lets through a single digit or a point. With the units Pcs and Box, a 5 goes to the price;
    // with a unit called 5kg it stays here and searches the list. Keys with longer names, such as
    // Enter, don't match.
    if (!/^[\d.]$/.test(key) || units.some(({ label }) => label.startsWith(key))) return;
    // Caught before the list sees it, or the figure would be searched for there. The browser's own
    // action isn't prevented, so that the figure can still be typed into the box that gets the
    // focus.
    event.stopPropagation();
    goToPrice(currentTarget);
  };
  return (
    <span onKeyDownCapture={takeFigure}>
      <Dropdown
        aria-label="Unit"
        isTight
        className={styles.control}
        // People type either name.
        options={units.map(({ id, label }) => ({
          value: String(id),
          label: [label, fullNameOf(id)].filter(Boolean).join(' · '),
        }))}
        text={(!isBoxRow(row) && current?.label) || unitNameOf(row)}
        value={String(current?.id ?? '')}
        onChange={(id) => {
          // The list gives ids back as text, so they are compared as text. An id that isn't among
          // the units changes nothing.
          const unit = units.find((one) => String(one.id) === id);
          if (unit) entry.setRowUnit(row.key, unit);
        }}
        onTaken={entry.focusSearch}
      />
    </span>
  );
}

/** Goes on to the price in the same row. */
const goToPrice = (from: Element | null): void =>
  focusOn(from?.closest('[data-row]')?.querySelector<HTMLElement>('[data-price] input'));

/**
 * The price shown is worked out by priceShownFor, while typing sets the row's own price. The two
 * can differ as long as nothing was typed.
 */
export function PriceCell(cell: CellProps) {
  const { figures, entry } = cell;
  const { row } = figures;
  return (
    <span data-price>
      <DecimalBox
        {...markOf(cell, 'price')}
        aria-label="Price/Unit"
        value={priceShownFor(figures)}
        onType={(price) => entry.setRow(row.key, { price })}
        onEnter={entry.focusSearch}
      />
    </span>
  );
}

export function DiscountCell(cell: CellProps) {
  const { figures, entry } = cell;
  const { row } = figures;
  return (
    <DecimalBox
      {...markOf(cell, 'discount')}
      aria-label="Disc %"
      sign="%"
      value={row.discountPct}
      onType={(discountPct) => entry.setRow(row.key, { discountPct })}
      onEnter={entry.focusSearch}
    />
  );
}

/**
 * The rate in the row counts as well as the id. If a row was charged at 5 and the shop has changed
 * that tax to 8 since, the picker shows "Tax 5%" and not the tax's present name.
 */
export function TaxCell({ figures: { row }, entry }: CellProps) {
  return (
    <TaxPicker
      taxId={row.taxId}
      storedRate={row.taxRate}
      onChoose={(taxId) => entry.setRow(row.key, { taxId })}
      rowKey={row.key}
      onTaken={entry.focusSearch}
    />
  );
}

/**
 * Shows what the row comes to, and beneath it a note if the wholesale price applies, with the
 * price and the saving in its tip.
 */
export function AmountCell({ figures }: CellProps) {
  const styles = useStyles();
  const { row, amount, isWholesale, rowUnitPrice } = figures;
  // For a row sold by the box the price is that of a box: a unit called Box and a price of 450
  // read "Rs 450/box". Other rows name no unit.
  const perBox = isBoxRow(row) ? `/${row.unit.toLowerCase()}` : '';
  return (
    <>
      <Figure on="row" text={chargedRs(amount)} />
      {isWholesale && (
        <Tip
          content={`Wholesale Price applied — Rs ${formatNum(rowUnitPrice)}${perBox} · saved ${chargedRs(wholesaleSavingsOf(figures))}`}
          relationship="description"
        >
          <span className={mergeClasses(styles.small, styles.wholesale)}>Wholesale price applied</span>
        </Tip>
      )}
    </>
  );
}

export function DeleteCell({ figures: { row }, entry }: CellProps) {
  return (
    <RemoveRowButton
      // Where a shortcut removes rows, Tab leads past this button: Enter would take a new price's item off the bill.
      tabIndex={useHandledShortcut('sale.deleteLastRow') && -1}
      onRemove={() => entry.requestRemoveRow(row)}
    />
  );
}

/** A text in the place of a box, which can't be changed here. */
export function Shown({
  label,
  text,
  whenEmpty = '—',
  button,
}: {
  label: string;
  text: string;
  /**
   * The dash stands in when this is left out. An empty text passed on purpose, as UnitCell does,
   * leaves the box blank.
   */
  whenEmpty?: string;
  button?: React.JSX.Element;
}) {
  // A disabled input keeps the row's look and is skipped by Tab. The button stands beside the
  // input and not in it, so it still works.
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
