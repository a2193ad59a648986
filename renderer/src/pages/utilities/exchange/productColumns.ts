/*
 * Lays out the columns of a product list and finds the stored item that a row is about. `COLUMNS`
 * also goes to `recordOf`, beside `CODES`, so a change to a column reaches that search as well as
 * the exported list.
 */
import { formatNum, formatRs, getCategoryName, getUnitShort, type ItemRow } from '#data/books';
import type { ListColumn } from '#kit';
import type { RowValues } from './domain';
import { recordOf } from './namesakes';
import { CODES } from './productCodes';

/** The columns of an exported list of products. */
export const COLUMNS: readonly ListColumn<ItemRow>[] = [
  { key: 'name', label: 'Name', width: 220, value: ({ name }) => name },
  { key: 'category', label: 'Category', value: ({ categoryId }) => getCategoryName(categoryId) },
  { key: 'unit', label: 'Unit', width: 90, value: ({ unitId }) => getUnitShort(unitId) },
  price('salePrice', 'Sale Price'),
  price('purchasePrice', 'Purchase Price'),
  {
    key: 'stock',
    label: 'Stock',
    align: 'right',
    sortType: 'num',
    width: 90,
    value: ({ stock }) => (stock === null ? '—' : formatNum(stock)),
    // Sorts by the stored number, since the cell's text may be a dash.
    sortBy: ({ stock }) => stock,
  },
  { key: 'barcode', label: 'Barcode', sortType: 'text', value: ({ barcode }) => barcode },
  { key: 'itemCode', label: 'Item Code', sortType: 'text', value: ({ itemCode }) => itemCode },
];

/**
 * Must stay a function declaration: `COLUMNS` calls it further up while the module loads, when a
 * const would not be initialized yet.
 */
function price(key: 'salePrice' | 'purchasePrice', label: string): ListColumn<ItemRow> {
  return {
    key,
    label,
    align: 'right',
    sortType: 'num',
    value: (item) => formatRs(item[key]),
    sortBy: (item) => item[key],
  };
}

/** The stored item that a row is about, if there is one. */
export const itemOf = (row: RowValues): ItemRow | undefined => recordOf(row, CODES, COLUMNS);
