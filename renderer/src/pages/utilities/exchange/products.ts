import {
  ITEMS,
  formatNum,
  getCategoriesByName,
  getCategoryName,
  getItemPack,
  getItemsByName,
  getUnitShort,
  priceRs,
  takenCode,
  type ItemInput,
  type ItemRow,
} from '#data/books';
import type { ListColumn } from '#kit';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { changesOf } from '#shared/records/changes';
import { nameWithSize } from '#shared/records/items';
import { roundToCents, withoutDust } from '#shared/rules/amounts';
import { codeKey, codesOfItem, newCodesOf } from '#shared/rules/itemCodes';
import { itemEditOf, withPricesThatFollow } from '#shared/rules/itemEdits';
import { pricedSize } from '#shared/rules/packs';
import { areSpellings, isOfSeveral, isSameUnit } from '#shared/rules/unitNames';
import { inverseOf } from '#shared/rules/units';
import { codeIn, codesIn, figureIn, isFilled, numberIn, whatIsLost } from './cells';
import {
  Refusal,
  exactColumn,
  exported,
  type Cells,
  type ImportColumn,
  type ImportExportDomain,
  type ListRow,
} from './domain';
import { clearRecordOf, gatherBy, nameFor, recordOf, renamed, saidBy, tell, type Facts, type Finder } from './records';
import { isPack, ownUnitOf, secondUnitOf, sizeIn, unitCalled } from './units';

/** What an export says of the stock of a service. */
const NO_STOCK = '—';

export const isService = (row: ListRow, item = itemOf(row)): boolean =>
  item ? item.kind === 'service' : row.cells.stock === NO_STOCK;

const BETWEEN_CODES = ' | ';

const COLUMNS: readonly ListColumn<ItemRow>[] = [
  { key: 'name', label: 'Name', width: 220, value: nameWithSize },
  { key: 'category', label: 'Category', value: ({ categoryId }) => getCategoryName(categoryId) },
  { key: 'unit', label: 'Unit', width: 90, value: ({ unitId }) => getUnitShort(unitId) },
  exactColumn('salePrice', 'Sale Price', ({ salePrice }) => salePrice),
  exactColumn('purchasePrice', 'Purchase Price', ({ purchasePrice }) => purchasePrice),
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
  { key: 'secondUnit', label: 'Second Unit', value: (item) => getUnitShort(secondUnitOf(item)?.unitId) },
  { key: 'secondSize', label: 'Second Unit Holds', sortType: 'num', value: (item) => secondUnitOf(item)?.size },
  exactColumn('boxPrice', 'Second Unit Price', ({ boxPrice }) => boxPrice ?? undefined),
  exactColumn('packCost', 'Second Unit Cost', ({ packCost }) => packCost ?? undefined),
  { key: 'boxBarcode', label: 'Second Unit Barcode', sortType: 'text', value: ({ boxBarcode }) => boxBarcode },
  { key: 'packQty', label: 'Units per Scan', sortType: 'num', value: ({ packQty }) => packQty ?? undefined },
  {
    key: 'altBarcodes',
    label: 'Other Barcodes',
    sortType: 'text',
    value: ({ altBarcodes }) => altBarcodes.join(BETWEEN_CODES),
  },
  exactColumn('mrp', 'MRP', ({ mrp }) => mrp ?? undefined),
  exactColumn(
    'wholesalePrice',
    'Wholesale Price',
    (item) => (item.isWholesaleEnabled && item.wholesalePrice) || undefined,
  ),
  {
    key: 'minWholesaleQty',
    label: 'Wholesale From',
    sortType: 'num',
    value: ({ isWholesaleEnabled, minWholesaleQty }) => (isWholesaleEnabled ? minWholesaleQty : undefined),
  },
];

type FigureKey = 'salePrice' | 'purchasePrice' | 'stock';

/** The purchase price comes first: a TP beside another price is what the shop pays. */
export const FIGURES: readonly (ImportColumn & { key: FigureKey })[] = [
  {
    key: 'purchasePrice',
    label: 'Purchase Price',
    askedBy: /purchase|cost|buy|trade|price|rate|khar[ei]+d|خرید|ریٹ/i,
    namesUnit: 'price',
    alsoCalled:
      'Buying Price, Cost Price, P.Price, Trade Price, TP, Trade, Dealer Price, Purchase Cost, Unit Cost, Cost, قیمت خرید, خرید',
  },
  {
    key: 'salePrice',
    label: 'Sale Price',
    askedBy: /./,
    namesUnit: 'price',
    alsoCalled:
      'Retail Price, Retail, S.Price, Price, Unit Price, MRP, Trade Price, TP, Trade, Dealer Price, قیمت فروخت, فروخت, قیمت, ریٹ, Qeemat',
  },
  {
    key: 'stock',
    label: 'Stock',
    askedBy: /(stock|qty|quantity|opening|closing|balance|pcs|ctn|loose|اسٹاک|تعداد)(?! value)/i,
    namesUnit: 'quantity',
    alsoCalled:
      'Closing Stock, Total Stock, Total Qty, Stock in Hand, Qty in Hand, In Hand, Stock Qty, Closing Qty, Closing Balance Qty, Balance Stock, Qty, Balance, Closing, Opening Stock, Opening Qty, اسٹاک, سٹاک, تعداد, مقدار, Maal',
  },
];

const OTHER_PRICES = [
  { key: 'mrp', label: 'MRP' },
  {
    key: 'wholesalePrice',
    label: 'Wholesale Price',
    alsoCalled: 'Wholesale, Whole Sale, Whole Sale Price, تھوک قیمت, تھوک',
  },
] as const;

const BARCODE = { key: 'barcode', label: 'Barcode', alsoCalled: 'Bar Code, EAN, UPC, ISBN, بارکوڈ' } as const;

/** Everything that a list may say of a pack or of a piece: "240" a dozen for shops, beside "25" a piece. */
export const IN_UNITS = [...FIGURES, ...OTHER_PRICES, BARCODE];

const OF_PACKS = [
  // The box with a price and a code of its own needn't be the second unit.
  { key: 'packQty', label: 'Units per Scan' },
  { key: 'boxPrice', label: 'Second Unit Price' },
  { key: 'packCost', label: 'Second Unit Cost' },
  { key: 'minWholesaleQty', label: 'Wholesale From' },
] as const;

export const PRODUCTS: ImportExportDomain = {
  key: 'products',
  label: 'Products',
  noun: 'product',
  dbColumns: [
    {
      key: 'name',
      label: 'Item Name',
      required: true,
      alsoCalled:
        'Product Name, Service Name, Name, Item, Product, Item Description, Product Description, Description, Particulars, Article, Title, Book, Medicine Name, Medicine, Goods, Naam, نام, آئٹم, آئٹم کا نام, نام آئٹم, چیز, چیز کا نام, نام اشیاء, اشیاء, پروڈکٹ, تفصیل',
    },
    { key: 'category', label: 'Category', alsoCalled: 'Group, Item Group, Product Group, کیٹیگری, قسم' },
    {
      key: 'unit',
      label: 'Unit',
      // A list may have them below a heading such as "Sold By". "No" is an answer, too, and M a size of shirts.
      words: { test: (text) => areSpellings(text, text) && !/^(no|.)$/i.test(text) },
      alsoCalled: 'UOM, U/M, Base Unit, Unit Name, Unit of Measure, Packing, Pack, Pack Size, یونٹ, اکائی, پیکنگ',
    },
    ...FIGURES,
    { key: 'looseStock', label: 'Loose Pieces in Stock', isExtra: true, alsoCalled: 'Loose Pieces, Loose Pcs, Loose' },
    BARCODE,
    {
      key: 'itemCode',
      label: 'Item Code',
      alsoCalled: 'Product Code, Stock Code, SKU, Code, Item No, Product No, Part No, کوڈ',
    },
    { key: 'secondUnit', label: 'Second Unit', alsoCalled: 'Secondary Unit' },
    { key: 'secondSize', label: 'Second Unit Holds', alsoCalled: 'Conversion Rate' },
    ...OTHER_PRICES,
    ...OF_PACKS,
    { key: 'boxBarcode', label: 'Second Unit Barcode' },
    { key: 'altBarcodes', label: 'Other Barcodes' },
  ],
  gather: (rows) => gatherBy(rows, ITEM_FINDER),
  plan(rows) {
    const item = rows[0] && recordOf(rows[0], ITEM_FINDER);
    const { own: unit, sizeOf } = unitsOfItem(rows, item);
    // What a list says of a piece counts before what follows from its dozen.
    const isOfPack = ({ cells }: ListRow): number => Number(sizeOf(cells.unit ?? '') !== 1);
    const byUnit = rows.toSorted((one, other) => isOfPack(one) - isOfPack(other));
    const { said: figures, leftOut, odd } = saidBy(byUnit, (row) => fieldsIn(row, item, unit));
    const known = ownUnitOf(item) ?? unitCalled(unit);
    const taking = byUnit.filter(({ number }) => !leftOut.some(({ row }) => row === number));
    const [second] = taking.flatMap(({ cells }) => secondUnitIn(cells, unit, item) ?? []);
    const size = figures.packQty ?? second?.size ?? sizeOfPack(item);
    const said = { ...figures, ...codesOf(taking, item, unit, size) };
    const taken = takenCode(said, item);
    if (taken) throw new Refusal(taken.message);
    const changes = changesIn({ ...said, unitId: known?.id ?? null }, item, size);
    const after = { ...item, ...(item ? withPricesThatFollow(changes, item) : changes) };
    // One without a price of its own any more costs what is in it.
    const boxPrice = after.boxPrice ?? (item?.boxPrice ? withoutDust((after.salePrice ?? 0) * size) : null);
    const listed = taking.flatMap(({ cells }) => [...codesIn(cells.barcode ?? ''), codeIn(cells.itemCode ?? '')]);
    const [unused] = newCodesOf({ altBarcodes: listed }, after);
    const needs = missingIn(taking, unit, second?.name);
    const category = needs.find((op) => op.kind === 'createCategory')?.name;
    const text = () => {
      const [own, inBooks] = [known?.short ?? unit, second && secondUnitOf(item)];
      // It may have to be stored first.
      const pack = getUnitShort(after.secondaryUnitId) || second?.name;
      const facts = {
        ...factsOf({ ...after, boxPrice, itemCode: said.itemCode }, own, category, pack),
        ...(second && sizeFact(second, own)),
      };
      const before = item && {
        ...factsOf({ ...item, itemCode: said.itemCode && item.itemCode }, getUnitShort(item.unitId)),
        ...(inBooks && sizeFact({ name: getUnitShort(inBooks.unitId), size: inBooks.size }, unit)),
      };
      return renamed(said.name, item) + tell(facts, before);
    };
    const name = item ? nameWithSize({ ...item, name: said.name }) : said.name;
    const { salePrice = 0, purchasePrice = 0 } = after;
    const ofSecond = boxPrice === null ? salePrice : withoutDust(boxPrice / size);
    const [ofPack, ofPiece] = size > 1 ? [ofSecond, salePrice] : [salePrice, ofSecond];
    const rise = salePrice / (item?.salePrice || salePrice);
    if (item && Object.keys(changes).length === 0 && needs.length === 0) return { action: 'keep', name, text, leftOut };
    return {
      action: item ? 'update' : 'create',
      name,
      text,
      needs,
      write: item
        ? { kind: 'updateItem', ...itemEditOf(item, changes) }
        : { kind: 'createItem', form: { ...changes, name } },
      odd: [
        whatIsLost(rows.flatMap(({ cells }) => [cells.barcode, cells.itemCode, cells.boxBarcode])),
        unused && `its code ${unused} isn't taken over`,
        !salePrice && 'it has no sale price',
        Math.min(ofPack, ofPiece) < purchasePrice && 'it sells for less than it costs',
        ofPack > ofPiece && 'its pack costs more than what is in it',
        (after.wholesalePrice ?? 0) > salePrice && 'its wholesale price is above its sale price',
        // Few prices change by half between two lists.
        Math.max(rise, 1 / rise) > 1.5 && 'its price is far from the one before',
        (after.stock ?? 0) < 0 && 'its stock is below zero',
        odd,
      ].find(Boolean),
      moves: { stock: (after.stock ?? 0) - (item?.stock ?? 0) },
      leftOut,
      codes: newCodesOf(said, item).map(codeKey),
    };
  },
  ...exported({
    columns: COLUMNS,
    records: () => ITEMS,
    domain: 'items',
    beside: ['categories', 'units'],
  }),
};

export const ITEM_FINDER: Finder<ItemRow> = {
  toldBy: 'item code',
  named: getItemsByName,
  // A carton has another barcode than a piece of the same item.
  marksIn: ({ unit = '', barcode = '', itemCode = '' }) =>
    isOfSeveral(unit) ? [] : [...codesIn(barcode), ...codesIn(itemCode)].map(codeKey),
  marksOf: (item) => codesOfItem(item).map(codeKey),
};

/** The same for the lines of bills, whose unit says how much was bought and not what the code stands on. */
export const BILL_ITEM_FINDER: Finder<ItemRow> = {
  ...ITEM_FINDER,
  marksIn: ({ itemCode }) => ITEM_FINDER.marksIn({ itemCode }),
};

export const itemOf = (row: ListRow): ItemRow | undefined => clearRecordOf(row, ITEM_FINDER);

/** Whether a cell is what an export says of its item. That has all figures for the item's own unit. */
export const isAsExported = ({ cells }: ListRow, key: string, item: ItemRow | undefined): boolean =>
  !!item &&
  String(COLUMNS.find((column) => column.key === key)?.value(item) ?? '') === (cells[key] ?? '') &&
  sizeIn(cells[inUnitKey(key)] ?? cells.unit ?? '', item, '') === 1;

/** The name of the unit that an item is counted in: its own one, or the single one that a list prices or counts it in. */
export function ownUnitIn(rows: readonly ListRow[], item: ItemRow | undefined): string {
  const ofRows = rows.map(({ cells }) => cells.unit ?? '').filter(isFilled);
  const ofFigures = rows.flatMap(({ cells }) => IN_UNITS.map(({ key }) => cells[inUnitKey(key)] ?? ''));
  const units = [...ofRows, ...ofFigures.filter(isFilled)];
  const piece = ownUnitOf(item)?.short ?? units.find((unit) => isSameUnit(unit, 'piece'));
  return piece ?? (ofRows[0] ? (units.find((unit) => !isPack(unit)) ?? ofRows[0]) : '');
}

/** What the rows about one item say of its units: its own one, and how many of that another one holds. */
export function unitsOfItem(rows: readonly ListRow[], item = rows[0] && itemOf(rows[0])) {
  const own = ownUnitIn(rows, item);
  const listed = rows.find(({ cells }) => isFilled(cells.secondSize))?.cells;
  return { item, own, sizeOf: (unit: string) => sizeIn(unit, item, own, listed) };
}

/** What one row says about its item, or about a pack of it alone. */
function fieldsIn(row: ListRow, item: ItemRow | undefined, unit: string): ItemInput {
  const { cells } = row;
  const name = cells.name ?? '';
  if (row.leftOut) throw new Refusal(row.leftOut);
  if (!name) throw new Refusal('item name is required');
  const second = secondUnitIn(cells, unit, item);
  const packSize = second?.size ?? sizeOfPack(item);
  const said: ItemInput = { name: nameFor(cells, item) };
  for (const { key, label } of [...FIGURES, ...OTHER_PRICES]) {
    const text = cells[key] ?? '';
    if (!isFilled(text)) continue;
    const figure = numberIn(label, text);
    // Lists have a 0 where there is no price.
    if (figure === 0 && key !== 'stock' && item?.[key]) continue;
    const listed = unitOfFigure(row, key);
    const size = sizeIn(listed, item, unit, cells);
    if (!size)
      throw new Refusal(
        `“${item?.name ?? name}” is counted in ${unit}, and nothing says how many ${unit} one ${listed} is. Write the row for ${unit}, or choose a column with that number, a new one if need be, for “Second Unit Holds”`,
      );
    // What a list says as the books do changes nothing. An export has three decimals, and they may have more.
    if (isAsExported(row, key, item)) said[key] = item?.[key] ?? 0;
    else if (key in PACK_PRICE && size > 1 && size === packSize) said[PACK_PRICE[key as PriceKey]] = figure;
    else said[key] = withoutDust(key === 'stock' ? figure * size : figure / size);
  }
  if (cells[STOCK_CHANGE]) said.stock = withoutDust((item?.stock ?? 0) + Number(cells[STOCK_CHANGE]));
  for (const { key, label } of OF_PACKS)
    if (isFilled(cells[key])) said[key] = isAsExported(row, key, item) ? item?.[key] : numberIn(label, cells[key]);
  if ((said.boxPrice || said.packCost) && !said.packQty && !second && !secondUnitOf(item))
    throw new Refusal(NO_SECOND_UNIT);
  if (said.wholesalePrice && said.minWholesaleQty) said.isWholesaleEnabled = true;
  const before = secondUnitOf(item);
  const unitId = unitCalled(second?.name ?? '')?.id;
  if (second && unitId && (before?.unitId !== unitId || before.size !== second.size))
    Object.assign(said, { secondaryUnitId: unitId, conversionRate: inverseOf(second.size) });
  const [category] = getCategoriesByName(cells.category ?? '');
  if (category && !isAsExported(row, 'category', item)) said.categoryId = category.id;
  if (isService(row, item)) said.kind = said.stock === undefined ? 'service' : 'product';
  return said;
}

/** The cell that says by how much the stock of an item changes. */
export const STOCK_CHANGE = 'stock change';

/** The cell that says which unit a figure is for, where that is another one than the row's. */
export const inUnitKey = (figure: string): string => `unit of ${figure}`;

export const unitOfFigure = ({ cells }: ListRow, key: string): string => cells[inUnitKey(key)] || cells.unit || '';

/** The units that the figures of a row are for; its own one where it has no figures. */
export function unitsOfFigures(row: ListRow): string[] {
  const filled = IN_UNITS.filter(({ key }) => isFilled(row.cells[key]));
  return filled.length > 0 ? filled.map(({ key }) => unitOfFigure(row, key)) : [unitOfFigure(row, '')];
}

const NO_SECOND_UNIT = 'a second unit needs its name and how many it holds';

/** The second unit that a row names, or the pack by which it calls something new that is counted by the piece. */
function secondUnitIn(
  { unit = '', secondUnit = '', secondSize = '' }: Cells,
  own: string,
  item: ItemRow | undefined,
): { name: string; size: number } | undefined {
  const isNamed = isFilled(secondUnit);
  const name = isNamed || item ? secondUnit : unit;
  const size = figureIn(secondSize) ?? sizeIn(name, item, own) ?? 0;
  const short = unitCalled(name)?.short ?? name;
  if (short === (unitCalled(own)?.short ?? own) || (!isNamed && (item || size <= 1))) return undefined;
  if (size <= 0) throw new Refusal(NO_SECOND_UNIT);
  return { name: short, size };
}

const sizeOfPack = (item: ItemRow | undefined): number => (item && pricedSize(item)) || 1;

const PACK_PRICE = { salePrice: 'boxPrice', purchasePrice: 'packCost' } as const;
type PriceKey = keyof typeof PACK_PRICE;

/** What rows make of an item, or a new one. Its pack may have a price of its own beside that of a piece. */
function changesIn(said: Partial<ItemInput>, item: ItemRow | undefined, size: number): Partial<ItemInput> {
  const form = { ...said };
  // What a piece costs the shop follows from its pack. Its sale price is the shop's own choice.
  if (form.packCost && form.packCost !== item?.packCost) form.purchasePrice ??= roundToCents(form.packCost / size);
  if (form.boxPrice && !(form.salePrice ?? item?.salePrice))
    Object.assign(form, { salePrice: withoutDust(form.boxPrice / size), boxPrice: null });
  if (item && !item.boxPrice && form.boxPrice === withoutDust(item.salePrice * size)) form.boxPrice = null;
  const changes = item ? changesOf(item, form) : { kind: 'product' as const, stock: 0, ...form };
  // Left out, the price of a whole carton would follow that of a piece.
  if (changes.salePrice !== undefined && form.boxPrice !== undefined) changes.boxPrice = form.boxPrice;
  if (changes.purchasePrice !== undefined && form.packCost !== undefined) changes.packCost = form.packCost;
  return changes;
}

/**
 * The codes in the rows of an item. It is stored under one code, the shop's own if there is one. The others, and the one that
 * it had before, stay codes that find it, so that the labels on the shelf still scan. A scan of a carton must sell no piece.
 */
function codesOf(
  rows: readonly ListRow[],
  item: ItemRow | undefined,
  unit: string,
  packSize: number,
): Partial<ItemInput> {
  const { itemCode: own = '', altBarcodes = [] } = item ?? {};
  const coded = rows.flatMap((row) => {
    const size = isFilled(row.cells.barcode) && sizeIn(unitOfFigure(row, 'barcode'), item, unit, row.cells);
    return codesIn(row.cells.barcode ?? '').map((code) => ({ code, size }));
  });
  const codesFor = (size: number): string[] => coded.filter((one) => one.size === size).map(({ code }) => code);
  const textsIn = (key: string): string[] =>
    rows.flatMap(({ cells }) => (cells[key] ?? '').split(BETWEEN_CODES).map(codeIn)).filter(Boolean);
  const [itemCode] = textsIn('itemCode');
  const ofPiece = [...codesFor(1), ...textsIn('altBarcodes')];
  const ofPack = [...textsIn('boxBarcode'), ...(packSize > 1 ? codesFor(packSize) : [])];
  const [barcode = ''] = ofPiece;
  const code = itemCode ?? (newCodesOf({ barcode }, item).length > 0 ? barcode : own);
  // Often the row's barcode is the code that the item had.
  const given = [...new Map([...ofPiece, own].map((one) => [codeKey(one), one])).values()];
  const added = newCodesOf({ altBarcodes: given }, { itemCode: code, boxBarcode: item?.boxBarcode, altBarcodes });
  const newOfPack = newCodesOf({ altBarcodes: ofPack }, { ...item, altBarcodes: [...altBarcodes, code, ...ofPiece] });
  return {
    ...((itemCode ?? barcode) && { itemCode: code, barcode: code }),
    ...(added.length > 0 && { altBarcodes: [...altBarcodes, ...added] }),
    ...(ofPack[0] && newOfPack.length === ofPack.length && { boxBarcode: ofPack[0] }),
  };
}

export const newBarcodesIn = ({ cells }: ListRow, item: ItemRow | undefined): string[] =>
  newCodesOf({ altBarcodes: codesIn(cells.barcode ?? '') }, item);

/** The units and the category that rows name and the shop doesn't have yet. */
function missingIn(rows: readonly ListRow[], unit: string, second = ''): ErpWriteOp<'createUnit' | 'createCategory'>[] {
  const category = rows.map(({ cells }) => cells.category ?? '').find(isFilled);
  const isNew = category && getCategoriesByName(category).length === 0;
  const units = [unit, second].filter((name) => name && !unitCalled(name));
  return [
    ...units.map((name) => ({ kind: 'createUnit' as const, full: name, short: name })),
    ...(isNew ? [{ kind: 'createCategory' as const, name: category }] : []),
  ];
}

/** A dozen as second unit of what is counted in pieces holds 12 of them; a piece of what is counted in dozens none. */
const sizeFact = ({ name, size }: { name: string; size: number }, unit: string): Facts =>
  size < 1
    ? { [`1 ${unit} = {}`]: `${formatNum(1 / size)} ${name}` }
    : { [`1 ${name} = {}`]: `${formatNum(size)} ${unit}` };

function factsOf(
  item: Partial<ItemInput>,
  unit: string,
  category = getCategoryName(item.categoryId),
  second = getUnitShort(item.secondaryUnitId),
): Facts {
  const {
    salePrice = 0,
    boxPrice,
    purchasePrice,
    packQty = null,
    secondaryUnitId = null,
    conversionRate = null,
  } = item;
  const isOther = getItemPack({ packQty, secondaryUnitId, conversionRate })?.kind === 'box';
  const pack = (!isOther && second) || 'Box';
  const stock = item.kind === 'service' ? null : item.stock;
  return {
    'sells at {}': `${priceRs(salePrice)}${unit && ` a ${unit}`}`,
    [`{} a ${pack}`]: boxPrice ? priceRs(boxPrice) : '',
    'MRP {}': item.mrp ? priceRs(item.mrp) : '',
    [`{} from ${formatNum(item.minWholesaleQty)}`]:
      item.isWholesaleEnabled && item.wholesalePrice ? priceRs(item.wholesalePrice) : '',
    'costs {}': purchasePrice ? priceRs(purchasePrice) : '',
    // 60 bananas aren't 60 dozens.
    '{} in stock': stock === null || stock === undefined ? '' : `${formatNum(stock)}${unit && ` ${unit}`}`,
    '{}': category,
    'code {}': item.itemCode ? [item.itemCode, ...(item.altBarcodes ?? [])].join(', ') : '',
    [`${pack} code {}`]: item.boxBarcode ?? '',
    '{} per scan of it': packQty ? formatNum(packQty) : '',
  };
}
