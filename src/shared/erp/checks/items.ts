/*
 * Defines what an item's form, an edit of an item and a quick change of its figures must look
 * like, and works out which stored rows such a form names. The fields that a new item and an edit
 * have in common stand in one shape, which the edit spreads and loosens. An edit also brings the
 * values its form opened with and the time of the count. Conditions on several fields look at the
 * parsed object: a new item has its own refinement, an edit an exported rule. The listing of rows
 * runs no query itself but hands ids and statements to the look-up in `./namedRows`.
 */
import { z } from 'zod';
import type { SqlStatement } from '../../db/executor';
import type {
  BatchLine,
  BomLine,
  CustomItemFields,
  ItemChanges,
  ItemEdit,
  ItemFigures,
  ItemInput,
  OpenedItem,
  SerialLine,
} from '../../records/items';
import { mustExist, type NamedRows } from './namedRows';
import {
  aboveZero,
  amount,
  choice,
  filledName,
  flag,
  id,
  idOrEmptied,
  list,
  LONGEST_NOTE,
  optionalId,
  optionalText,
  percentOff,
  record,
  signed,
  storedText,
  text,
  textOrEmptied,
  unreadable,
  type Fields,
} from './values';

/**
 * The kind of a line is not compared with its other fields here. `optionalId` turns 0 and null
 * into undefined, so a cost may carry either as its material. Quantity and price may be null,
 * while `cost` may only be left out.
 */
const bomLine = record('material or cost', {
  lineType: choice('kind of material or cost', ['material', 'cost']),
  rawMaterialId: optionalId('material'),
  label: optionalText('name of the cost'),
  qty: amount('material’s quantity').nullish(),
  isInSecondUnit: flag('unit of the material').optional(),
  pricePerUnit: amount('material’s price').nullish(),
  cost: amount('cost').optional(),
} satisfies Fields<Partial<Omit<BomLine, 'id' | 'unitId'>>>);

/**
 * A bare shape, not yet a schema, so that `editedBatch` can spread it and add the id.
 */
const batch = {
  batchNo: text('batch number'),
  qty: signed('batch’s quantity').optional(),
} satisfies Fields<Partial<Omit<BatchLine, 'id'>>>;
/**
 * For new items. Zod drops keys that a shape doesn't name, so an id sent along with a batch is
 * lost here.
 */
const batches = list('list of batches', record('batch', batch));
/** An edit tells by their ids which of an item's batches it means. */
const editedBatch = { ...batch, id: optionalId('batch') };

/**
 * Takes the check of the number as a parameter because it differs: what is to be saved has a
 * longest length, what the form opened with has none.
 */
const serialsWith = (serialNo: z.ZodType<string>) =>
  list(
    'list of serial numbers',
    record('serial number', { serialNo } satisfies Fields<Omit<SerialLine, 'id' | 'isSold'>>),
  );

/**
 * Each field keeps three cases apart: left out stays undefined, null becomes an empty text, and a
 * text stays as it is.
 */
const custom = record('custom fields', {
  field1: textOrEmptied('first custom field'),
  field2: textOrEmptied('second custom field'),
  field3: textOrEmptied('third custom field'),
} satisfies Fields<Partial<CustomItemFields>>);

/**
 * Kept as a shape so that `itemEdit` can replace single fields. `stock` lets null through on
 * purpose, since whether null is allowed depends on `kind`, which `hasStock` looks at.
 */
const everyItem = {
  name: filledName('item’s name'),
  kind: choice('kind of item', ['product', 'service']).optional(),
  categoryId: idOrEmptied('category'),
  brandId: idOrEmptied('brand'),
  unitId: idOrEmptied('unit'),
  saleUnitId: idOrEmptied('sale unit'),
  purchaseUnitId: idOrEmptied('purchase unit'),
  secondaryUnitId: idOrEmptied('secondary unit'),
  // A rate of 0 says that there is none.
  conversionRate: z.preprocess((rate) => (rate === 0 ? null : rate), aboveZero('conversion rate').nullish()),
  salePrice: amount('sale price').optional(),
  purchasePrice: amount('purchase price').optional(),
  stock: signed('stock').nullish(),
  barcode: textOrEmptied('barcode'),
  itemCode: textOrEmptied('item code'),
  pctCode: textOrEmptied('PCT code'),
  modelNumber: textOrEmptied('model number'),
  size: textOrEmptied('size'),
  altBarcodes: list('list of barcodes', text('barcode')).optional(),
  boxBarcode: textOrEmptied('box barcode'),
  barcodeSymbology: textOrEmptied('kind of barcode'),
  packQty: amount('quantity in a box').nullish(),
  boxPrice: amount('box price').nullish(),
  packCost: amount('box cost').nullish(),
  mrp: amount('MRP').nullish(),
  mrpDiscPercent: percentOff('discount on the MRP').nullish(),
  isWholesaleEnabled: flag('setting for wholesale'),
  wholesalePrice: amount('wholesale price').nullish(),
  minWholesaleQty: amount('minimum wholesale quantity').nullish(),
  expiryDate: textOrEmptied('expiry date'),
  mfgDate: textOrEmptied('manufacturing date'),
  description: textOrEmptied('description', LONGEST_NOTE),
  custom: custom.optional(),
  image: textOrEmptied('picture'),
  bom: list('list of materials and costs', bomLine).optional(),
  batches: batches.optional(),
  serials: serialsWith(text('serial number')).optional(),
} satisfies Fields<ItemInput>;

/** Only a service has no stock. Of a product, null is what JSON made of a number that couldn't be read. */
const hasStock = ({ kind, stock }: ItemChanges): boolean => kind === 'service' || stock !== null;
const NO_STOCK = 'Enter the stock as a number.';

/**
 * A product with a stock of null is refused, and so is an item without a kind. A service with null
 * passes, as does any item that leaves the stock out.
 */
export const itemInput = record('item', everyItem).refine(hasStock, NO_STOCK);

/** A number that the form opened with. It is only compared, so it may be one that no form lets in any more. */
const shown = (name: string) => {
  const full = `${name} that the form opened with`;
  // The first check gives anything but a number the advice to open the form again, and the pipe
  // stops there. `signed` then only adds the limit on size, so a negative number passes.
  return z.number(unreadable(full)).pipe(signed(full));
};

/**
 * These fields are nullable but not optional: the form has to send each one, with null where it
 * had nothing. `batchNo` must follow the spread, or the stricter check of `editedBatch` would win.
 */
const opened = record('item that the form opened with', {
  stock: shown('stock').nullable(),
  batches: list('list of batches', record('batch', { ...editedBatch, batchNo: storedText('batch number') })),
  serials: serialsWith(storedText('serial number')),
  itemCode: storedText('item code'),
  altBarcodes: list('list of barcodes', storedText('barcode')),
  salePrice: shown('sale price'),
  purchasePrice: shown('purchase price'),
  packQty: shown('quantity in a box').nullable(),
  boxPrice: shown('box price').nullable(),
  packCost: shown('box cost').nullable(),
  mrp: shown('MRP').nullable(),
  mrpDiscPercent: shown('discount on the MRP').nullable(),
  wholesalePrice: shown('wholesale price').nullable(),
  minWholesaleQty: shown('minimum wholesale quantity').nullable(),
} satisfies Fields<OpenedItem>);

const COUNT_ANEW = 'Enter the stock once more.';
/** All that was moved since has to be read. */
const OLDEST_COUNT_MS = 24 * 3_600_000;
/**
 * The clock is read at each check, not once at loading. A count of 23 hours ago passes, one of
 * exactly 24 hours is refused. Left out passes too, but null doesn't.
 */
const countedAt = z
  .number(COUNT_ANEW)
  .refine((at) => at > Date.now() - OLDEST_COUNT_MS, COUNT_ANEW)
  .optional();

/**
 * The replaced fields must come after the spread to take effect. `changes` has no refinement for
 * the stock, because the answer also depends on `opened`, which lies beside it.
 */
export const itemEdit = {
  id: id('item'),
  changes: record('item', {
    ...everyItem,
    name: everyItem.name.optional(),
    batches: list('list of batches', record('batch', editedBatch)).optional(),
  } satisfies Fields<ItemChanges>),
  opened,
  countedAt,
} satisfies Fields<ItemEdit>;

/**
 * New prices can't be negative, but those under `was` may be, as they only tell what stood there
 * before. A stock of null is refused outright, with no exception for services.
 */
export const itemFigures = record('item', {
  id: id('item'),
  salePrice: amount('sale price').optional(),
  purchasePrice: amount('purchase price').optional(),
  was: record('item', {
    salePrice: signed('sale price').optional(),
    purchasePrice: signed('purchase price').optional(),
  }).optional(),
  stock: signed('stock').optional(),
  countedAt,
  reason: optionalText('reason'),
} satisfies Fields<ItemFigures>);

/**
 * An item opened with a stock of 4 and sent back with null is refused. One opened with null may
 * stay at null, even when its kind changes to product.
 */
export const STAYS_COUNTED = {
  // A service that becomes a product starts with no stock, unless the edit names one.
  holds: ({ changes, opened: { stock } }: ItemEdit): boolean => hasStock(changes) || stock === null,
  otherwise: NO_STOCK,
};

/** The rows that an item's form names. An edit of the item `ownId` may keep its category, brand and units, deleted or not. */
export function rowsNamedByItem(form: ItemChanges, ownId = 0): NamedRows[] {
  // A column can't be a bound parameter, so its name goes into the text, and the type admits just
  // these two. The statement runs only if the look-up finds fewer rows than ids.
  const stored = (column: 'category_id' | 'brand'): SqlStatement => ({
    sql: `SELECT ${column} AS id FROM products WHERE id = ?`,
    params: [ownId],
  });
  // A cost gives null, which `mustExist` drops, even if the line carries an id. Materials get no
  // statement of earlier names, so a deleted one is refused even where the item already had it.
  const materials = (form.bom ?? []).map((line) => (line.lineType === 'material' ? line.rawMaterialId : null));
  return [
    mustExist('item', [ownId]),
    mustExist('category', [form.categoryId], stored('category_id')),
    mustExist('brand', [form.brandId], stored('brand')),
    mustExist('unit', [form.unitId, form.saleUnitId, form.purchaseUnitId, form.secondaryUnitId], unitsOfItems([ownId])),
    mustExist('material', materials),
  ];
}

/**
 * Turns the four unit columns of each item into rows: units 1, 1, 2 and NULL give 1, 1, 2 and
 * NULL. The ids travel as one JSON text, such as [7,9], so a single placeholder takes a list of
 * any length.
 */
export const unitsOfItems = (itemIds: readonly number[]): SqlStatement => ({
  sql: `SELECT own.value AS id FROM products, json_each(json_array(unit, sale_unit, purchase_unit, secondary_unit_id)) AS own
    WHERE products.id IN (SELECT value FROM json_each(?))`,
  params: [JSON.stringify(itemIds)],
});
