import {
  ITEMS,
  formatNum,
  formatRs,
  getCategoriesByName,
  getCategoryById,
  getCategoryName,
  getItemsByName,
  getUnitShort,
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
import {
  TOTAL_LINE,
  codesIn,
  countIn,
  isFilled,
  isTotalLine,
  moneyIn,
  numberIn,
  whyNoNumber,
  whyShortened,
} from './cellTexts';
import { exported, type ImportExportDomain, type RowValues } from './domain';
import { recordOf } from './namesakes';
import { CODES, codesOf } from './productCodes';
import { misfitsAmong } from './productMisfits';
import { countedIn, unitsCalled, type CountedIn } from './productUnits';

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
    {
      key: 'name',
      label: 'Item Name',
      required: true,
      alsoCalled: ['Item', 'Product', 'Product Name', 'Item Description', 'Product Description'],
    },
    { key: 'category', label: 'Category', alsoCalled: ['Group', 'Item Group', 'Product Group'] },
    { key: 'unit', label: 'Unit', alsoCalled: ['UOM', 'Unit of Measure'] },
    {
      key: 'salePrice',
      label: 'Sale Price',
      figure: 'money',
      alsoCalled: [
        'Sales Price',
        'Selling Price',
        'Sale Rate',
        'Sales Rate',
        'Retail Price',
        'Retail Rate',
        'Retail',
        'Price',
      ],
    },
    {
      key: 'purchasePrice',
      label: 'Purchase Price',
      figure: 'money',
      alsoCalled: [
        'Purchase Rate',
        'Purchase Cost',
        'Buying Price',
        'Cost Price',
        'Cost Rate',
        'Cost',
        'Pur Rate',
        'Pur Price',
      ],
    },
    { key: 'stock', label: 'Stock', figure: 'count', alsoCalled: ['On Hand'] },
    { key: 'barcode', label: 'Barcode', shown: (text) => codesIn(text).join(', ') },
    { key: 'itemCode', label: 'Item Code', alsoCalled: ['Item No', 'Product No', 'Product Code', 'SKU'] },
  ],
  resolveRow(values) {
    const { name = '' } = values;
    if (!name.trim()) return { error: 'item name is required' };
    if (isTotalLine(name)) return { error: TOTAL_LINE };
    const error = whyNoNumber(values, PRODUCTS.dbColumns);
    if (error) return { error };
    const item = recordOf(values, CODES, COLUMNS);
    const unit = countedIn(values.unit ?? '', item);
    if ('error' in unit) return unit;
    const form = formOf(values, item, unit);
    const shortened = whyShortened(newCodesOf(form, item));
    if (shortened) return { error: shortened };
    const taken = takenCode(form, item);
    if (taken) return { error: taken.message };
    if (!item) return { action: 'create', op: { kind: 'createItem', form } };
    return { action: 'update', op: { kind: 'updateItem', ...itemEditOf(item, changesOf(item, form)) } };
  },
  misfitsAmong,
  warningFor(rows) {
    const unsaleable = rows.filter(({ name = '', unit = '' }) => {
      const [item] = getItemsByName(name);
      if (!name.trim() || isTotalLine(name) || item?.kind === 'service') return false;
      return !item?.unitId && unitsCalled(unit).length === 0;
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

/** The fields of a row's item. Those that the row leaves out stay as they are stored. */
function formOf(values: RowValues, item: ItemRow | undefined, { unitId, size }: CountedIn): ItemInput {
  const { name = '', category = '', salePrice = '', purchasePrice = '', stock = '' } = values;
  const isService = item?.kind === 'service' && !/\p{Number}/u.test(stock);
  return {
    name: name.trim(),
    kind: isService ? 'service' : 'product',
    categoryId: categoryIdOf(category, item),
    unitId,
    salePrice: moneyIn(salePrice, item?.salePrice, size),
    purchasePrice: moneyIn(purchasePrice, item?.purchasePrice, size),
    stock: isService ? null : countIn(stock, item?.stock ?? undefined, size),
    ...(item && size === item.packQty && boxFiguresOf(values, item)),
    ...codesOf(values, item),
  };
}

/** A row for a whole box says what that costs, where the item has a price of its own for it. */
const boxFiguresOf = ({ salePrice = '', purchasePrice = '' }: RowValues, { boxPrice, packCost }: ItemRow) => ({
  ...(boxPrice !== null && isFilled(salePrice) && { boxPrice: numberIn(salePrice) }),
  ...(packCost !== null && isFilled(purchasePrice) && { packCost: numberIn(purchasePrice) }),
});

function categoryIdOf(name: string, item: ItemRow | undefined): number | null {
  const stored = getCategoryById(item?.categoryId);
  const isSame = stored && normLower(stored.name) === normLower(name);
  const named = name && !isSame ? getCategoriesByName(name)[0] : undefined;
  return named?.id ?? item?.categoryId ?? null;
}
