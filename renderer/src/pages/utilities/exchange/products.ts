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
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { changesOf } from '#shared/records/changes';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import { codeKey, codesOfItem, newCodesOf } from '#shared/rules/itemCodes';
import { itemEditOf, withPricesThatFollow } from '#shared/rules/itemEdits';
import { isOfSeveral, isSameUnit } from '#shared/rules/unitNames';
import { codeIn, codesIn, figureIn, isFilled, isTotal, whyShortened } from './cells';
import { exported, leftOut, type ImportColumn, type ImportExportDomain, type LeftOut, type ListRow } from './domain';
import { contradicts, gatherBy, recordOf, tell, type Facts, type Finder } from './records';
import { isPackOf, ownUnitOf, unitCalled, unitOfItem, unknownSize, type UnitOfItem } from './units';

/** What an export says of the stock of a service. */
const NO_STOCK = '—';

export const isService = (row: ListRow, item = itemOf(row)): boolean =>
  item ? item.kind === 'service' : row.cells.stock === NO_STOCK;

const COLUMNS: readonly ListColumn<ItemRow>[] = [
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
    value: ({ stock }) => (stock === null ? NO_STOCK : formatNum(stock)),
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

export const FIGURES: readonly (ImportColumn & { key: 'salePrice' | 'purchasePrice' | 'stock' })[] = [
  {
    key: 'salePrice',
    label: 'Sale Price',
    alsoCalled: [
      'Retail Price',
      'Retail',
      'Price',
      'Unit Price',
      'MRP',
      'قیمت فروخت',
      'فروخت',
      'قیمت',
      'ریٹ',
      'Qeemat',
    ],
  },
  {
    key: 'purchasePrice',
    label: 'Purchase Price',
    alsoCalled: ['Buying Price', 'Cost Price', 'Purchase Cost', 'Unit Cost', 'Cost', 'قیمت خرید', 'خرید'],
  },
  {
    key: 'stock',
    label: 'Stock',
    alsoCalled: [
      ...['Closing Stock', 'Stock in Hand', 'In Stock', 'Qty in Hand', 'On Hand', 'Stock Qty', 'Closing Qty'],
      ...[
        'Balance Stock',
        'Qty',
        'Balance',
        'Closing',
        'Opening Stock',
        'Opening Qty',
        'اسٹاک',
        'سٹاک',
        'تعداد',
        'مقدار',
        'Maal',
      ],
    ],
  },
];

export const PRODUCTS: ImportExportDomain = {
  key: 'products',
  label: 'Products',
  noun: 'product',
  matching: 'updates',
  dbColumns: [
    {
      key: 'name',
      label: 'Item Name',
      required: true,
      alsoCalled: [
        ...['Product Name', 'Name', 'Item', 'Product', 'Item Description', 'Product Description', 'Description'],
        ...['Particulars', 'Naam', 'نام', 'آئٹم', 'چیز', 'چیز کا نام', 'اشیاء', 'پروڈکٹ', 'تفصیل'],
      ],
    },
    { key: 'category', label: 'Category', alsoCalled: ['Group', 'Item Group', 'Product Group', 'کیٹیگری', 'قسم'] },
    {
      key: 'unit',
      label: 'Unit',
      alsoCalled: ['UOM', 'Unit Name', 'Unit of Measure', 'Packing', 'یونٹ', 'اکائی', 'پیکنگ'],
    },
    ...FIGURES,
    { key: 'barcode', label: 'Barcode', alsoCalled: ['Bar Code', 'EAN', 'UPC', 'بارکوڈ'] },
    {
      key: 'itemCode',
      label: 'Item Code',
      alsoCalled: ['Product Code', 'Stock Code', 'SKU', 'Code', 'Item No', 'Product No', 'کوڈ'],
    },
  ],
  gather: (rows) => gatherBy(rows, ITEM_FINDER),
  plan(rows) {
    const item = rows[0] && itemOf(rows[0]);
    const unit = ownUnitIn(rows, item);
    const said: Said = {};
    const others: LeftOut[] = [];
    for (const row of rows) {
      const read = fieldsIn(row, item, unit);
      const why = typeof read === 'string' ? read : whyNotBoth(said, read);
      if (why) others.push({ row: row.number, why });
      else Object.assign(said, read);
    }
    const { name } = said;
    if (!name) return { ...leftOut([], ''), leftOut: others };

    const unitId = ownUnitOf(item)?.id ?? unitCalled(unit)?.id ?? null;
    const form = { ...formOf(said, item), name, unitId };
    const why = whyShortened(newCodesOf(form, item)) ?? takenCode(form, item)?.message;
    if (why) return leftOut(rows, why);
    const changes = item ? changesIn(form, item) : form;
    const after = { ...item, ...(item ? withPricesThatFollow(changes, item) : form) };
    const needs = missingIn(rows, unitId ? '' : unit);
    const added = needs.find((op) => op.kind === 'createCategory')?.name;
    const isKept = item && Object.keys(changes).length === 0 && needs.length === 0;
    return {
      action: isKept ? 'keep' : item ? 'update' : 'create',
      name,
      text: tell(
        factsOf({ ...after, itemCode: said.itemCode }, unit, added),
        item && factsOf({ ...item, itemCode: said.itemCode && item.itemCode }, unit),
      ),
      needs,
      writes: isKept
        ? []
        : [item ? { kind: 'updateItem', ...itemEditOf(item, changes) } : { kind: 'createItem', form }],
      moves: { stock: (after.stock ?? 0) - (item?.stock ?? 0) },
      leftOut: others,
      codes: newCodesOf(form, item).map(codeKey),
    };
  },
  ...exported({
    columns: COLUMNS,
    id: ({ id }) => id,
    records: () => ITEMS,
    domain: 'items',
    beside: ['categories', 'units'],
  }),
};

export const ITEM_FINDER: Finder<ItemRow> = {
  named: getItemsByName,
  columns: COLUMNS,
  // A carton has another barcode than a piece of the same item.
  markOf: ({ cells: { unit = '', barcode = '', itemCode = '' } }) =>
    isOfSeveral(unit) ? '' : codeKey([...codesIn(barcode), ...codesIn(itemCode)][0] ?? ''),
  hasMark: (item, mark) => codesOfItem(item).some((code) => codeKey(code) === mark),
};

/** The stored item that a row is about, if there is one. */
export const itemOf = (row: ListRow): ItemRow | undefined => recordOf(row, ITEM_FINDER);

/** Whether a figure of a row is what an export says of its item. */
export const isAsExported = ({ cells }: ListRow, key: string, item: ItemRow): boolean =>
  COLUMNS.find((column) => column.key === key)?.value(item) === cells[key];

/** The name of the unit that an item is counted in: its own one, or the first that the list gives it. */
export const ownUnitIn = (rows: readonly ListRow[], item: ItemRow | undefined): string =>
  ownUnitOf(item)?.short ||
  (rows
    .flatMap(({ cells }) => [cells.unit, ...FIGURES.map(({ key }) => figureIn(cells[key] ?? '')?.word)])
    .find((name) => name && isFilled(name))
    ?.trim() ??
    '');

/** What rows say about an item. */
type Said = Partial<ItemInput>;

/** What one row says about its item, or why it can't be imported. */
function fieldsIn({ cells, leftOut: whyNot }: ListRow, item: ItemRow | undefined, unit: string): Said | string {
  if (whyNot) return whyNot;
  const name = cells.name?.trim() ?? '';
  if (!name) return 'item name is required';
  if (isTotal(name)) return 'it is a total of other rows';
  const inUnit = (named = ''): UnitOfItem | undefined =>
    item && ownUnitOf(item) ? unitOfItem(named, item) : isOneUnit(named, unit) ? { unitId: 0, size: 1 } : undefined;
  const otherUnit = (named: string): string =>
    item && ownUnitOf(item)
      ? unknownSize(item, named)
      : `it is counted in ${unit}, and ${named} is another unit. Write the row for ${unit}`;

  const ofRow = inUnit(cells.unit);
  if (!ofRow) return otherUnit(cells.unit ?? '');
  const kind = !item && cells.stock === NO_STOCK ? { kind: 'service' as const } : {};
  const said: Said = {
    name,
    ...kind,
    ...(item && isPackOf(item, ofRow) ? packCodeIn(cells, item) : codesOf(cells, item)),
  };
  for (const { key, label } of FIGURES) {
    const text = cells[key] ?? '';
    if (!isFilled(text) || (item && isAsExported({ number: 0, cells }, key, item))) continue;
    const figure = figureIn(text);
    if (!figure) return `${label.toLowerCase()} '${text.trim()}' is not a number`;
    const per = figure.word ? inUnit(figure.word) : ofRow;
    if (!per) return otherUnit(figure.word);
    Object.assign(said, storedAs(key, figure.amount, per, item));
  }
  const category = getCategoriesByName(cells.category ?? '')[0];
  const own = getCategoryById(item?.categoryId);
  if (category && normLower(own?.name ?? '') !== normLower(category.name)) said.categoryId = category.id;
  return said;
}

const isOneUnit = (name: string, other: string): boolean =>
  !isFilled(name) ||
  normLower(name) === normLower(other) ||
  isSameUnit(name, other) ||
  (!!unitCalled(name) && unitCalled(name) === unitCalled(other));

/** A carton's price is the carton's, and leaves that of a piece alone. Any other unit is counted as what is in it. */
function storedAs(key: (typeof FIGURES)[number]['key'], amount: number, per: UnitOfItem, item?: ItemRow): Said {
  if (key === 'stock') return { stock: withoutDust(amount * per.size) };
  if (!item || !isPackOf(item, per)) return { [key]: withoutDust(amount / per.size) };
  const pack = PACK_PRICES[key];
  // One without a price of its own costs what is in it.
  const isOfPieces = item[pack] === null && withoutDust(item[key] * per.size) === amount;
  return isOfPieces ? {} : { [pack]: amount };
}

const PACK_PRICES = { salePrice: 'boxPrice', purchasePrice: 'packCost' } as const;

const SAID_ONCE = {
  salePrice: 'price',
  boxPrice: 'price',
  purchasePrice: 'purchase price',
  packCost: 'purchase price',
  stock: 'stock',
  itemCode: 'code',
} as const;

function whyNotBoth(said: Said, read: Said): string | undefined {
  for (const [field, what] of Object.entries(SAID_ONCE) as [keyof typeof SAID_ONCE, string][])
    if (said[field] !== undefined && read[field] !== undefined && said[field] !== read[field])
      return contradicts(read.name ?? '', what);
  return undefined;
}

/** The form of an item with what rows say about it, and with what follows from that. */
function formOf(said: Said, item: ItemRow | undefined): Said {
  if (!item) return said.kind === 'service' ? said : { kind: 'product', stock: 0, ...said };
  const form = { ...said };
  if (item.kind === 'service' && said.stock !== undefined) form.kind = 'product';
  for (const [single, pack] of [
    ['salePrice', 'boxPrice'],
    ['purchasePrice', 'packCost'],
  ] as const) {
    const ofPack = said[pack];
    // What a piece costs the shop follows from its carton. Its sale price is the shop's own choice, once it has one.
    const follows = single === 'purchasePrice' || item[single] === 0;
    if (ofPack && ofPack !== item[pack] && said[single] === undefined && follows && item.packQty)
      form[single] = roundToCents(ofPack / item.packQty);
  }
  return form;
}

function changesIn(form: Said, item: ItemRow): Said {
  const changes = changesOf(item, form);
  // Left out, the price of a whole box would follow that of a piece.
  if (changes.salePrice !== undefined && form.boxPrice !== undefined) changes.boxPrice = form.boxPrice;
  if (changes.purchasePrice !== undefined && form.packCost !== undefined) changes.packCost = form.packCost;
  return changes;
}

/**
 * The codes of a row. An item is stored under one code. The row's other one, and the one that the item had before, stay
 * codes that find it, so that the labels on the shelf still scan.
 */
function codesOf(cells: ListRow['cells'], item: ItemRow | undefined): Said {
  const itemCode = codeIn(cells.itemCode ?? '');
  const [barcode = '', ...more] = codesIn(cells.barcode ?? '');
  if (!itemCode && !barcode) return {};
  const { itemCode: own = '', boxBarcode, altBarcodes = [] } = item ?? {};
  const isNew = newCodesOf({ barcode }, item).length > 0;
  const code = itemCode || (isNew ? barcode : own);
  const codes = { itemCode: code, barcode: code };
  // Often the row's barcode is the code that the item had.
  const given = [...new Map([barcode, ...more, own].map((one) => [codeKey(one), one])).values()];
  const others = newCodesOf({ altBarcodes: given }, { ...codes, boxBarcode, altBarcodes });
  return others.length > 0 ? { ...codes, altBarcodes: [...altBarcodes, ...others] } : codes;
}

/** A scan of a carton's barcode must not sell a single piece. */
function packCodeIn({ barcode = '', itemCode = '' }: ListRow['cells'], item: ItemRow): Said {
  const [code] = newCodesOf({ altBarcodes: [...codesIn(barcode), ...codesIn(itemCode)] }, item);
  return code === undefined || item.boxBarcode ? {} : { boxBarcode: code };
}

/** The units and categories that rows name and the shop doesn't have yet. */
function missingIn(rows: readonly ListRow[], unit: string): ErpWriteOp<'createUnit' | 'createCategory'>[] {
  const category = rows.map(({ cells }) => cells.category?.trim() ?? '').find(isFilled);
  return [
    ...(unit && !unitCalled(unit)
      ? [
          {
            kind: 'createUnit' as const,
            full: isSameUnit(unit, 'piece') && unit === 'Pcs' ? 'Piece' : unit,
            short: unit,
          },
        ]
      : []),
    ...(category && getCategoriesByName(category).length === 0
      ? [{ kind: 'createCategory' as const, name: category }]
      : []),
  ];
}

function factsOf(item: Said, unit: string, category = getCategoryName(item.categoryId)): Facts {
  const { salePrice = 0, boxPrice, purchasePrice, stock, secondaryUnitId } = item;
  return {
    'sells at {}': `${formatRs(salePrice)}${unit && ` a ${unit}`}`,
    [`{} a ${getUnitShort(secondaryUnitId) || 'Box'}`]: boxPrice ? formatRs(boxPrice) : '',
    'costs {}': purchasePrice ? formatRs(purchasePrice) : '',
    '{} in stock': stock === null || stock === undefined ? '' : formatNum(stock),
    '{}': category,
    'code {}': item.itemCode ?? '',
  };
}
