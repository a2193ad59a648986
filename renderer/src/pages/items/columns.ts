/*
 * Defines the columns of the page's lists and of the grids in its details. In a column, `value`
 * gives what a cell shows, and `sortBy` gives the number to sort by where the cell holds formatted
 * text. The item columns are declared once and spread into several lists, which change only
 * labels, widths or weight. Names of categories, brands and units are looked up from ids when a
 * cell is worked out, so rows hold no copies of them.
 */
import { formatNum, getBrandName, getCategoryName, getUnitShort, listedName, priceRs } from '#data/books';
import type { ListColumn } from '#kit';
import { PURCHASE_PRICES } from '#shared/erp/read/reading';
import { closedTo } from '#shared/erp/readNeeds';
import type { PermissionGrid } from '#shared/permissions/permissions';
import type { ItemRow, UnitConversionRow, UnitRow } from '#shared/records/items';

/** A category or brand, with the number of its items. */
export interface CountedGroup {
  id: number;
  name: string;
  count: number;
}

/**
 * `as const` keeps 'right' and 'num' as literal types; widened to string, they wouldn't fit a
 * `ListColumn` after spreading.
 */
const FIGURE = { align: 'right', sortType: 'num' } as const;
/** For names, so that a chart doesn't add up those that look like numbers. */
const TEXT = { sortType: 'text' } as const;

const name: ListColumn<ItemRow> = { ...TEXT, key: 'name', label: 'Item Name', width: 200, value: listedName };
const category: ListColumn<ItemRow> = {
  ...TEXT,
  key: 'category',
  label: 'Category',
  width: 140,
  value: (item) => getCategoryName(item.categoryId),
};
const sale: ListColumn<ItemRow> = {
  ...FIGURE,
  key: 'sale',
  label: 'Sale Price',
  width: 120,
  value: (item) => priceRs(item.salePrice),
  // Sorts by the stored number, since the cell is a text such as "Rs 312.5", in which "Rs 90"
  // would come after "Rs 312.5".
  sortBy: (item) => item.salePrice,
};
const stock: ListColumn<ItemRow> = {
  ...FIGURE,
  key: 'stock',
  label: 'Stock',
  width: 100,
  // Null means that no stock is given, which the dash tells apart from a stock of 0. For sorting
  // both count as 0, so they stand together, above negative stock in ascending order.
  value: (item) => (item.stock === null ? '—' : formatNum(item.stock)),
  sortBy: (item) => item.stock ?? 0,
};

/**
 * `productColumnsFor` finds the purchase price by the key 'purchase'. Under another key, the
 * column would stay visible to roles that are closed to purchase prices.
 */
const PRODUCT_COLUMNS: readonly ListColumn<ItemRow>[] = [
  name,
  category,
  { ...TEXT, key: 'brand', label: 'Brand', width: 120, value: (item) => getBrandName(item.brandId) },
  { ...TEXT, key: 'unit', label: 'Unit', width: 100, value: (item) => getUnitShort(item.unitId) },
  sale,
  {
    ...FIGURE,
    key: 'purchase',
    label: 'Purchase Price',
    width: 130,
    value: (item) => priceRs(item.purchasePrice),
    sortBy: (item) => item.purchasePrice,
  },
  stock,
];

/** Not everybody who sees the items also sees what they cost. */
export const productColumnsFor = (role: PermissionGrid): readonly ListColumn<ItemRow>[] =>
  closedTo(role).has(PURCHASE_PRICES) ? PRODUCT_COLUMNS.filter(({ key }) => key !== 'purchase') : PRODUCT_COLUMNS;

/**
 * The spread keeps the keys 'name' and 'sale', which the page's two sort buttons use for products
 * and services alike.
 */
export const SERVICE_COLUMNS: readonly ListColumn<ItemRow>[] = [
  { ...name, label: 'Service Name', width: 220 },
  { ...category, width: 160 },
  { ...sale, width: 130 },
];

/** The items of a category or a brand. */
export const GROUP_ITEM_COLUMNS: readonly ListColumn<ItemRow>[] = [{ ...name, bold: true }, sale, stock];

const groupColumns = (label: string): readonly ListColumn<CountedGroup>[] => [
  { ...TEXT, key: 'name', label, width: 240, value: (group) => group.name },
  { ...FIGURE, key: 'count', label: 'Items', width: 120, value: (group) => group.count },
];
export const CATEGORY_COLUMNS = groupColumns('Category Name');
export const BRAND_COLUMNS = groupColumns('Brand Name');

export const UNIT_COLUMNS: readonly ListColumn<UnitRow>[] = [
  { ...TEXT, key: 'full', label: 'Unit Name', width: 220, value: (unit) => unit.full },
  { ...TEXT, key: 'short', label: 'Short Name', width: 140, value: (unit) => unit.short },
];

/**
 * A row reads from left to right as one statement: with a factor of 12 from dozen to piece, the
 * cells are "1 Dz", "12" and "Pc".
 */
export const UNIT_CONV_COLUMNS: readonly ListColumn<UnitConversionRow>[] = [
  { ...TEXT, key: 'from', label: 'Base Unit', width: 140, value: ({ bigUnitId }) => `1 ${getUnitShort(bigUnitId)}` },
  {
    key: 'factor',
    label: 'Conversion',
    align: 'center',
    sortType: 'num',
    width: 120,
    value: ({ factor }) => String(factor),
  },
  { ...TEXT, key: 'to', label: 'Secondary Unit', width: 140, value: ({ smallUnitId }) => getUnitShort(smallUnitId) },
];
