import { useMemo, type ReactNode } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { withText } from '#kit';
import { dbDateToDisplay } from '#shared/rules/dates';
import type { ScreenSettings } from '#shared/settings/settings';
import type { RowField } from '../faults';
import type { BillEntry } from '../operations';
import { hasTaxInRows } from '../figures';
import { hasBatchChoice, hasSerials, showsBatches, showsSerials } from '../itemLabels';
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
import { useBill, useBillEntry } from './useBill';

export interface CartColumn {
  header: string;
  /** In pixels at the usual text size. */
  width: number;
  /** How much it keeps on a small screen, so that there is room for the names. */
  narrow?: number;
  /** Its width while `isEmpty` holds for all rows. */
  emptyWidth?: number;
  /** Whether a row has nothing to choose here, and at most a short text to show. */
  isEmpty?: (figures: CellProps['figures'], entry: BillEntry) => boolean;
  /** Whether it gets the room that the others leave. */
  grows?: boolean;
  align?: 'center' | 'figure';
  /** The figures stand in boxes, and the heading over them. */
  isTyped?: boolean;
  required?: boolean;
  /** How faults name what is entered here. */
  field?: RowField;
  /** For a column that stays in sight while the others scroll: its distance from that edge. */
  stays?: { insetInlineStart: number } | { insetInlineEnd: string | number };
  /** Absent for a column that always shows. */
  isShown?: (switches: Switches) => boolean;
  Cell: (props: CellProps) => ReactNode;
}

interface Switches extends Pick<ScreenSettings, 'checks' | 'txnEntry'> {
  isInvoice: boolean;
  itemWiseDiscount: boolean;
  itemWiseTax: boolean;
  hasSizes: boolean;
}

/** The narrowest column in which an item's name can still be read. */
export const ITEM_WIDTH = 140;
const AMOUNT_WIDTH = 130;
const DELETE_WIDTH = 40;
/** The width of the columns that stay in sight at the end. */
export const END_WIDTH = AMOUNT_WIDTH + DELETE_WIDTH;

const COLUMNS: readonly CartColumn[] = [
  { header: '#', width: 32, align: 'center', Cell: PlaceCell },
  {
    header: 'Img',
    width: 40,
    align: 'center',
    isShown: ({ txnEntry }) => txnEntry.showItemImages,
    Cell: ImageCell,
  },
  {
    header: 'Item',
    field: 'item',
    width: ITEM_WIDTH,
    grows: true,
    required: true,
    stays: { insetInlineStart: 0 },
    Cell: ItemCell,
  },
  {
    header: 'Batch',
    width: 110,
    narrow: 96,
    emptyWidth: 54,
    isEmpty: ({ row, item }) => !row.batch && !hasBatchChoice(item),
    isShown: showsBatches,
    Cell: BatchCell,
  },
  {
    header: 'Serial No',
    // Phones have numbers of 15 digits, of which the last ones differ.
    width: 180,
    narrow: 130,
    emptyWidth: 76,
    isEmpty: ({ row, item }) => !row.serial && !hasSerials(item),
    isShown: showsSerials,
    Cell: SerialCell,
  },
  {
    header: 'Exp',
    width: 90,
    narrow: 84,
    emptyWidth: 40,
    isEmpty: ({ row }) => !row.exp,
    isShown: ({ isInvoice, checks }) => isInvoice && checks.ai_expiryTracking,
    Cell: ({ figures: { row } }) => <Shown label="Exp" text={dbDateToDisplay(row.exp)} />,
  },
  {
    header: 'Mfg',
    width: 90,
    emptyWidth: 40,
    isEmpty: ({ row }) => !row.mfg,
    isShown: ({ isInvoice, checks }) => isInvoice && checks.ai_mfgTracking,
    Cell: ({ figures: { row } }) => <Shown label="Mfg" text={dbDateToDisplay(row.mfg)} />,
  },
  {
    header: 'Size',
    width: 90,
    // Most shops have none, and the names need the room.
    isShown: ({ hasSizes }) => hasSizes,
    Cell: ({ figures: { item } }) => <Shown label="Size" text={item?.size ?? ''} />,
  },
  { header: 'Qty', field: 'qty', width: 96, align: 'figure', isTyped: true, required: true, Cell: QtyCell },
  {
    header: 'Unit',
    width: 132,
    narrow: 90,
    emptyWidth: 66,
    isEmpty: ({ row }, entry) => entry.getRowUnitOptions(row).length === 0,
    required: true,
    Cell: UnitCell,
  },
  { header: 'Price/Unit', field: 'price', width: 120, align: 'figure', isTyped: true, required: true, Cell: PriceCell },
  {
    header: 'Disc %',
    field: 'discount',
    width: 100,
    align: 'figure',
    isTyped: true,
    isShown: ({ itemWiseDiscount }) => itemWiseDiscount,
    Cell: DiscountCell,
  },
  { header: 'Tax', width: 150, isShown: ({ itemWiseTax }) => itemWiseTax, Cell: TaxCell },
  {
    header: 'Amount',
    width: AMOUNT_WIDTH,
    align: 'figure',
    stays: { insetInlineEnd: withText(DELETE_WIDTH) },
    Cell: AmountCell,
  },
  { header: '', width: DELETE_WIDTH, align: 'center', stays: { insetInlineEnd: 0 }, Cell: DeleteCell },
];

/** The columns that the bill shows. The list stays the same object until a switch changes. */
export function useCartColumns(): readonly CartColumn[] {
  const { isInvoice } = useBillEntry().kind;
  const { checks, txnEntry } = useSettings();
  const itemWiseDiscount = useBill(({ figures }) => figures.rules.itemWiseDiscount);
  const itemWiseTax = useBill(hasTaxInRows);
  const hasSizes = useBill(({ figures }) => figures.rows.some(({ item }) => item?.size));
  return useMemo(() => {
    const switches = { isInvoice, checks, txnEntry, itemWiseDiscount, itemWiseTax, hasSizes };
    return COLUMNS.filter(({ isShown }) => !isShown || isShown(switches));
  }, [isInvoice, checks, txnEntry, itemWiseDiscount, itemWiseTax, hasSizes]);
}
