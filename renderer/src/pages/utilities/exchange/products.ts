import {
  ITEMS,
  formatNum,
  formatRs,
  getCategoriesByName,
  getCategoryById,
  getCategoryName,
  getItemsByName,
  getUnitById,
  getUnitShort,
  getUnitsByName,
  normLower,
  takenCode,
  type ItemInput,
  type ItemRow,
} from '#data/books';
import type { ListColumn } from '#kit';
import { changesOf } from '#shared/records/changes';
import { counted } from '#shared/rules/counted';
import { newCodesOf } from '#shared/rules/itemCodes';
import { itemEditOf } from '#shared/rules/itemEdits';
import { TOTAL_LINE, codeIn, countIn, isTotalLine, moneyIn, numberIn, whyNoNumber } from './cellTexts';
import { exported, matchOf, type ImportExportDomain, type RowValues } from './domain';

const COLUMNS: ListColumn<ItemRow>[] = [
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
    sortBy: ({ stock }) => stock,
  },
  { key: 'barcode', label: 'Barcode', sortType: 'text', value: ({ barcode }) => barcode },
  { key: 'itemCode', label: 'Item Code', sortType: 'text', value: ({ itemCode }) => itemCode },
];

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

export const PRODUCTS: ImportExportDomain = {
  key: 'products',
  label: 'Products',
  matching: 'updates',
  dbColumns: [
    { key: 'name', label: 'Item Name', required: true, alsoCalled: ['Item', 'Product', 'Product Name'] },
    { key: 'category', label: 'Category' },
    { key: 'unit', label: 'Unit' },
    { key: 'salePrice', label: 'Sale Price', isFigure: true },
    { key: 'purchasePrice', label: 'Purchase Price', isFigure: true },
    { key: 'stock', label: 'Stock', isFigure: true },
    { key: 'barcode', label: 'Barcode' },
    { key: 'itemCode', label: 'Item Code', alsoCalled: ['Item No', 'Product No', 'Product Code'] },
  ],
  resolveRow(values) {
    const { name = '' } = values;
    if (!name.trim()) return { error: 'item name is required' };
    if (isTotalLine(name)) return { error: TOTAL_LINE };
    const error = whyNoNumber(values, PRODUCTS.dbColumns);
    if (error) return { error };
    const item = matchOf(getItemsByName(name), COLUMNS, values);
    const form = formOf(values, item);
    const shortened = newCodesOf(form, item).find((code) => SHORTENED.test(code));
    if (shortened)
      return {
        error: `the spreadsheet program shortened a code to ${shortened}. Format its column as text, type the code again, and save the file anew`,
      };
    const taken = takenCode(form, item);
    if (taken) return { error: taken.message };
    if (!item) return { action: 'create', op: { kind: 'createItem', form } };
    return { action: 'update', op: { kind: 'updateItem', ...itemEditOf(item, changesOf(item, form)) } };
  },
  warningFor(rows) {
    const unsaleable = rows.filter(({ name = '', unit = '' }) => {
      const [item] = getItemsByName(name);
      return name.trim() !== '' && item?.kind !== 'service' && unitIdOf(unit, item) === null;
    });
    return unsaleable.length > 0
      ? `Without a unit that the shop knows, ${counted(unsaleable.length, 'product')} can't be sold. Import the units on their tab first, and name one for each product in the column Unit.`
      : undefined;
  },
  ...exported({
    columns: COLUMNS,
    id: ({ id }) => id,
    records: () => ITEMS,
    domain: 'items',
    beside: ['categories', 'units'],
  }),
};

/** How a CSV file holds a long barcode that its program took for a number: "8.96E+12". */
const SHORTENED = /^\d([.,]\d+)?E\+\d+$/i;

/** The item of a row. Fields that the row leaves out stay as they are stored. */
function formOf(values: RowValues, item: ItemRow | undefined): ItemInput {
  const { name = '', category = '', unit = '', salePrice = '', purchasePrice = '', stock = '' } = values;
  const isService = item?.kind === 'service' && Number.isNaN(numberIn(stock, NaN));
  return {
    name: name.trim(),
    kind: isService ? 'service' : 'product',
    categoryId: categoryIdOf(category, item),
    unitId: unitIdOf(unit, item),
    salePrice: moneyIn(salePrice, item?.salePrice),
    purchasePrice: moneyIn(purchasePrice, item?.purchasePrice),
    stock: isService ? null : countIn(stock, item?.stock ?? undefined),
    ...codesOf(values, item),
  };
}

/**
 * The unit that a name stands for. Several units may have the same short name, so the item's stored unit is kept if its
 * name fits.
 */
function unitIdOf(name: string, item: ItemRow | undefined): number | null {
  const stored = getUnitById(item?.unitId);
  const isSame = stored && [stored.full, stored.short].some((one) => normLower(one) === normLower(name));
  const named = name && !isSame ? getUnitsByName(name)[0] : undefined;
  return named?.id ?? item?.unitId ?? null;
}

function categoryIdOf(name: string, item: ItemRow | undefined): number | null {
  const stored = getCategoryById(item?.categoryId);
  const isSame = stored && normLower(stored.name) === normLower(name);
  const named = name && !isSame ? getCategoriesByName(name)[0] : undefined;
  return named?.id ?? item?.categoryId ?? null;
}

/**
 * The codes of a row. An item is stored under one code. The row's other one, and the one that the item had before, stay
 * codes that find it, so that the labels on the shelf still scan.
 */
function codesOf(values: RowValues, item: ItemRow | undefined) {
  const [itemCode, barcode] = [codeIn(values.itemCode ?? ''), codeIn(values.barcode ?? '')];
  const { itemCode: own = '', boxBarcode, altBarcodes = [] } = item ?? {};
  const isNew = newCodesOf({ barcode }, item).length > 0;
  const code = itemCode || (isNew ? barcode : own);
  const codes = { itemCode: code, barcode: code };
  const others = newCodesOf({ altBarcodes: [barcode, own] }, { ...codes, boxBarcode, altBarcodes });
  return others.length > 0 ? { ...codes, altBarcodes: [...altBarcodes, ...others] } : codes;
}
