import {
  ITEMS,
  getCategoriesByName,
  getCategoryById,
  normLower,
  takenCode,
  type ItemInput,
  type ItemRow,
} from '#data/books';
import { changesOf } from '#shared/records/changes';
import { newCodesOf } from '#shared/rules/itemCodes';
import { itemEditOf } from '#shared/rules/itemEdits';
import { TOTAL_LINE, codesIn, countIn, isTotalLine, whyShortened } from './cellTexts';
import { exported, type ImportExportDomain, type RowValues } from './domain';
import { warningOfUnits, withUnits } from './missingUnits';
import { codesOf, codesOfUnit } from './productCodes';
import { COLUMNS, itemOf } from './productColumns';
import { FIGURES, figuresOf, pricesOf, saidByOthers, withPricesOfPacks, type RowFigures } from './productFigures';
import { misfitsAmong } from './productMisfits';
import { withContext } from './productRows';
import { isUnitName } from './productUnits';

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
    {
      key: 'unit',
      label: 'Unit',
      alsoCalled: ['UOM', 'Unit of Measure'],
      isKnownBy: (cells) => cells.every(isUnitName),
    },
    ...FIGURES,
    { key: 'barcode', label: 'Barcode', shown: (text) => codesIn(text).join(', ') },
    { key: 'itemCode', label: 'Item Code', alsoCalled: ['Item No', 'Product No', 'Product Code', 'SKU'] },
  ],
  resolveRow(values) {
    const { name = '' } = values;
    if (!name.trim()) return { error: 'item name is required' };
    if (isTotalLine(name)) return { error: TOTAL_LINE };
    const item = itemOf(values);
    const read = figuresOf(values, item);
    if ('error' in read) return read;
    const codes = item && read.row.size !== 1 ? codesOfUnit(values, item, read.row) : codesOf(values, item);
    if ('error' in codes) return codes;
    const form = { ...formOf(values, item, read), ...codes };
    const shortened = whyShortened(newCodesOf(form, item));
    if (shortened) return { error: shortened };
    const taken = takenCode(form, item);
    if (taken) return { error: taken.message };
    if (!item) return { action: 'create', op: { kind: 'createItem', form } };
    const changes = withPricesOfPacks(changesOf(item, form), form);
    return { action: 'update', op: { kind: 'updateItem', ...itemEditOf(item, changes) } };
  },
  withContext,
  misfitsAmong,
  warningFor: warningOfUnits,
  remedy: { label: 'Add units', apply: withUnits },
  ...exported({
    columns: COLUMNS,
    id: ({ id }) => id,
    records: () => ITEMS,
    domain: 'items',
    beside: ['categories', 'units'],
  }),
};

/** The fields of a row's item. Those that the row leaves out stay as they are stored. */
function formOf(values: RowValues, item: ItemRow | undefined, read: RowFigures): ItemInput {
  const { name = '', category = '' } = values;
  const { amount = '', per } = read.figures.stock ?? {};
  const isService = item?.kind === 'service' && !/\p{Number}/u.test(amount);
  return {
    name: name.trim(),
    kind: isService ? 'service' : 'product',
    categoryId: categoryIdOf(category, item),
    unitId: read.row.unitId,
    ...pricesOf(read, item, saidByOthers(values)),
    stock: isService ? null : countIn(amount, item?.stock ?? undefined, per?.size),
  };
}

function categoryIdOf(name: string, item: ItemRow | undefined): number | null {
  const stored = getCategoryById(item?.categoryId);
  const isSame = stored && normLower(stored.name) === normLower(name);
  const named = name && !isSame ? getCategoriesByName(name)[0] : undefined;
  return named?.id ?? item?.categoryId ?? null;
}
