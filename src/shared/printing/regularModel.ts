/*
 * Translates a printout into the plain texts, colours and flags from which the invoice on a sheet
 * of paper is drawn. It reads the theme first, then chooses one list of columns, and asks that
 * list for the headings, the widths, the cells and the sums. These arrays therefore agree in order
 * and length, which the table relies on. The totals below the items are collected separately, from
 * the document's figures. Nothing is kept between calls.
 */
import { lookUp } from '#basics/lookUp';
import { shownPercent } from '../rules/amounts';
import type { LineFigures } from './figures';
import type { CellAlign, Entry, RegCell, RegularModel, TotalLine } from './modelFields';
import {
  descriptionOf,
  extraFieldsFor,
  isGiven,
  paymentTotals,
  shownTotals,
  titleOf,
  wholesaleTotals,
  type Printout,
} from './printout';
import { REG_PAGES, regularTheme } from './themes';

/** The fields of the print model that only invoices on sheets of paper use. */
export function regularOf(printout: Printout): RegularModel {
  const { settings, doc, shownLines, on } = printout;
  const { vals, print: look } = settings;
  const { band, accent, border, grid = false, serif = false, double = false } = regularTheme(look.regTheme, look.color);
  const heading = accent ? look.color : '#242424';
  // Two more hex digits after a colour set its opacity: 22 is 34 of 255, or about 13%. '#1a73e8'
  // becomes '#1a73e822', so this works only with colours written in six digits.
  const columnHeadBg = accent ? `${look.color}22` : '#F1F1F1';
  // A single item with an entry makes the whole document a statement, with its own columns in
  // place of those for goods.
  const isStatement = doc.items.some(({ entry }) => entry);
  // Only a column without the function falls back to true. An answer of false stays false, as "??"
  // replaces nothing but null and undefined.
  const columns = isStatement ? STATEMENT_COLUMNS : COLUMNS.filter((column) => column.shown?.(printout) ?? true);
  // The condition may be any value, so a text can decide for itself: empty notes or terms drop out
  // together with their heading.
  const entries = (list: [shown: unknown, h: string, v: string][]): Entry[] =>
    list.filter(([isShown]) => isShown).map(([, h, v]) => ({ h, v }));
  const description = descriptionOf(printout);
  return {
    regTitle: titleOf(printout),
    regUseBands: band,
    regTitleBg: band ? look.color : '#fff',
    regTitleColor: band ? '#fff' : heading,
    regColHeadBg: band ? look.color : columnHeadBg,
    regColHeadColor: band ? '#fff' : heading,
    regBorder: border,
    regGrid: grid,
    regSerif: serif,
    regDouble: double,
    regGridCols: columns.map(({ width }) => `${width}fr`).join(' '),
    regHeaderCells: columns.map(({ label, align, least }) => ({ label, align, least })),
    regBodyRows: shownLines.map((line, place) => ({
      cells: columns.map(({ align, cell }) => ({
        v: '',
        sub: '',
        descr: '',
        extraLines: [],
        align,
        ...cell(line, printout, place),
      })),
    })),
    regItemsTotal: columns.map(({ align, total }) => ({ v: total?.(printout) ?? '', align })),
    regSummary: regularSummary(printout),
    regPayModeDescr: entries([
      [on('pr_fPayMode'), 'Payment Mode', doc.payMode || 'Cash'],
      [description, 'Description', description],
    ]),
    regFooterText: entries([
      [on('pr_fTerms') && vals.terms, 'Terms & Conditions', vals.terms],
      [doc.notes, 'Notes', doc.notes ?? ''],
      [on('pr_fReceived'), 'Received by', '________________'],
      [on('pr_fDelivered'), 'Delivered by', '________________'],
    ]),
    regPageMax: `${(lookUp(REG_PAGES, look.regPageSize) ?? REG_PAGES.A4).w}px`,
  };
}

function regularSummary(printout: Printout): TotalLine[] {
  const { figures, on, money, grp, hasLines } = printout;
  // The order here is the order on paper. The grand total is shown under all settings, so the list
  // is never empty. What was paid and what is still open follow it.
  const totals = shownTotals([
    ['Total Qty', grp(figures.qty), hasLines && on('pr_totalQty')],
    ['Sub Total', money(figures.subTotal), hasLines],
    ...wholesaleTotals(printout),
    ['Discount', money(figures.discount), figures.discount > 0],
    ['Tax', money(figures.tax), hasLines && on('pr_taxDetails')],
    ['Total', money(figures.grandTotal), true],
    ...paymentTotals(printout),
  ]);
  // The label decides what is bold, and it has to match exactly: 'Sub Total' and 'Wholesale Total'
  // stay normal. Whoever renames the grand total above must do so here too.
  return totals.map(([label, value]) =>
    label === 'Total' ? { label, value, strong: true, wt: '700' } : { label, value, wt: '400' },
  );
}

/** A column of the items. */
interface RegColumn {
  label: string;
  /** Its share of the page's width. */
  width: number;
  /** As narrow as it may get beside long amounts, in CSS. */
  least?: string;
  align: CellAlign;
  /** Whether the document shows this column. Without this function it always does. */
  shown?(printout: Printout): boolean;
  /**
   * It returns only the fields that differ from a blank cell; the model fills in the others and
   * the alignment. The place counts from 0 within the lines shown.
   */
  cell(line: LineFigures, printout: Printout, place: number): Partial<RegCell>;
  /**
   * The sum below the column. Columns without it get an empty cell, so that the row of sums still
   * has one cell for each column.
   */
  total?(printout: Printout): string;
}

/**
 * A rate of 0 gives an empty text, and the cell then has no small second line below its amount.
 */
const percent = (rate: number): string => (rate > 0 ? `${shownPercent(rate)}%` : '');

/**
 * They print from left to right in this order. The widths are shares of whatever is shown: with
 * all the optional columns off they add up to 8.85, so the item name gets 4 / 8.85, or about 45%.
 */
const COLUMNS: readonly RegColumn[] = [
  {
    label: '#',
    width: 0.4,
    align: 'center',
    shown: ({ on }) => on('pr_sNo'),
    cell: (_line, _printout, place) => ({ v: String(place + 1) }),
  },
  {
    label: 'Item name',
    width: 4,
    align: 'left',
    cell: (line, printout) => ({
      v: line.item.name,
      descr: printout.on('pr_descr') ? line.item.descr : '',
      extraLines: extraFieldsFor(printout, line),
    }),
    total: () => 'Total',
  },
  { label: 'HSN', width: 0.85, align: 'left', cell: ({ item }) => ({ v: item.hsn }) },
  {
    label: 'Qty',
    width: 0.65,
    align: 'right',
    cell: ({ item }, { grp }) => ({ v: grp(item.qty) }),
    // The sums come from the figures of the whole document. They stay the same when a preview
    // shows only the first lines.
    total: ({ figures, grp }) => grp(figures.qty),
  },
  {
    label: 'Serial No',
    // The 15 digits of a phone's IMEI have to stay on one line.
    width: 2.7,
    least: '17ch',
    align: 'left',
    shown: ({ serialOn }) => serialOn,
    // The column can be switched on while some items, or all of them, have no serial number. Those
    // get a dash.
    cell: ({ item }) => ({ v: isGiven(item.serial) ? item.serial : '—' }),
  },
  {
    label: 'Unit',
    width: 0.65,
    align: 'left',
    shown: ({ on }) => on('pr_units'),
    cell: ({ item }) => ({ v: item.unit }),
  },
  {
    label: 'MRP',
    width: 0.85,
    align: 'right',
    // The switch alone isn't enough: at least one item must have an MRP, or the column would be
    // blank from top to bottom. In a mixed list the items without one stay empty.
    shown: ({ on, doc }) => on('pr_mrp') && doc.items.some(({ mrp }) => mrp !== undefined),
    cell: ({ item }, { price }) => ({ v: item.mrp === undefined ? '' : price(item.mrp) }),
  },
  { label: 'Price/unit', width: 1.1, align: 'right', cell: ({ item }, { price }) => ({ v: price(item.price) }) },
  {
    label: 'Discount',
    width: 1.1,
    align: 'right',
    cell: ({ item, disc }, { money }) => ({ v: money(disc), sub: percent(item.discP) }),
    total: ({ figures, money }) => money(figures.discount),
  },
  {
    label: 'GST',
    width: 1,
    align: 'right',
    shown: ({ on }) => on('pr_taxDetails'),
    cell: ({ item, tax }, { money }) => ({ v: money(tax), sub: percent(item.taxP) }),
    total: ({ figures, money }) => money(figures.tax),
  },
  {
    label: 'Amount',
    width: 1.15,
    align: 'right',
    cell: ({ amount }, { money }) => ({ v: money(amount) }),
    total: ({ figures, money }) => money(figures.amount),
  },
];

/**
 * None of these has a condition or a sum, so a statement prints all four and its row of sums is
 * blank. The shares add up to 8, half of which goes to the text of the entry.
 */
const STATEMENT_COLUMNS: readonly RegColumn[] = [
  { label: 'Date', width: 1.2, align: 'left', cell: ({ item }) => ({ v: item.entry?.date ?? '' }) },
  { label: 'Entry', width: 4, align: 'left', cell: ({ item }) => ({ v: item.name }) },
  { label: 'Amount', width: 1.4, align: 'right', cell: ({ amount }, { money }) => ({ v: money(amount) }) },
  {
    label: 'Balance',
    width: 1.4,
    align: 'right',
    // An item without an entry leaves the balance empty, as a zero would read like a settled
    // account.
    cell: ({ item }, { money }) => ({ v: item.entry ? money(item.entry.balance) : '' }),
  },
];
