/*
 * Reads items and stock adjustment lines from the books and maps the stored rows to records.
 * `hydrateItems` fetches the products first, then their stock, barcodes, materials, batches,
 * serials and days of sale in separate queries, groups each by product id and joins them in memory
 * through `mapItemRow`. `hydrateSaleItems` takes the same path and then blanks what tells the
 * cost. `readPrices` is a short way to the prices alone and shares `pricesOf` with the full read,
 * so both give the same figures. Undefined keys stand for all items.
 */
import type { ErpExecutor } from '../../db/executor';
import type { AdjustmentRow, BatchLine, BomLine, ItemRow } from '../../records/items';
import { groupByFk, num, str } from '../../records/values';
import type { ItemPrices } from '../../rules/itemEdits';
import { stampToDisplay } from '../../rules/dates';
import { countedStock } from '../../rules/stock';
import { OF_OLD_BILL, SALE_STATUS } from '../codes';
import { columnsOf, rowsFor, type BookTable, type Stored } from './columns';
import { reading, type Keys, type Select } from './reading';

/**
 * A product stored with this file name counts as one without a picture, so `mapItemRow` gives null
 * for it.
 */
const NO_PICTURE = 'no_image.png';

/** An item keeps the category and the brand that it had when they were deleted, as another till may bring them back. */
type StoredItem = Stored<'products'> & {
  /**
   * Null when the product's `category_id` has no row in categories. `mapItemRow` uses this and
   * `known_brand` in place of the raw columns, so a deleted category or brand shows as none while
   * the product still stores its id.
   */
  known_category: number | null;
  known_brand: number | null;
  /**
   * SQL gives 1 when the cost equals the billed cost and 0 when it differs. A billed cost of 0 or
   * null makes the comparison null, and `mapItemRow` takes that for false, as it tests for 1.
   */
  is_price_of_bill: number | null;
};
/**
 * The unit belongs to the material's own product row, found by a left join. It is null when the
 * line names no material or that product is gone.
 */
type StoredBomLine = Stored<'product_bom_items'> & { raw_material_unit: number | null };
/**
 * The four fields below come from the adjustment's header by a left join, so they are null
 * together when the header is gone.
 */
interface StoredAdjustmentLine extends Stored<'adjustment_items'> {
  date: string | null;
  reference_no: string | null;
  reason: string | null;
  header_note: string | null;
}

/**
 * What the other queries found for one product. A field is undefined when its map holds nothing
 * for that id, and `mapItemRow` puts a default in its place.
 */
interface ItemExtras {
  stock?: number | undefined;
  altBarcodes?: Stored<'product_barcodes'>[] | undefined;
  bom?: StoredBomLine[] | undefined;
  batches?: Stored<'product_batches'>[] | undefined;
  serials?: Stored<'product_serials'>[] | undefined;
  serialDays?: SerialDay[] | undefined;
}

/** Products and services with their stock, barcodes, materials, batches and serial numbers, oldest first. */
export async function hydrateItems(exec: ErpExecutor, keys?: Keys): Promise<ItemRow[]> {
  const products = await rowsFor<StoredItem>(exec, keys, {
    select: `${columnsOf('products')},
      (SELECT id FROM categories WHERE id = category_id) AS known_category, (SELECT id FROM brands WHERE id = brand) AS known_brand,
      cost = nullif(billed_cost, 0) AS is_price_of_bill
      FROM products`,
    key: 'products.id',
    order: 'ORDER BY products.id',
  });
  // Without products there is nothing to attach the rest to, so the other queries are spared.
  if (products.length === 0) return [];
  // Adds up the warehouses: 3 in one and 4 in another give 7. An item without warehouse rows is
  // missing here, and `mapItemRow` then falls back on the product's own `quantity`.
  const stock = await rowsFor<{ product_id: number; stock: number }>(exec, keys, {
    select: 'product_id, sum(quantity) AS stock FROM warehouses_products',
    key: 'product_id',
    order: 'GROUP BY product_id',
  });
  const stockOf = new Map(stock.map((row) => [row.product_id, row.stock]));
  const barcodes = await byItem<Stored<'product_barcodes'>>(exec, 'product_barcodes', keys, 'ORDER BY id');
  // Both joined tables have an `id`, hence the table name before it in the order. `product_id` and
  // `sort_order` go without one, which works as long as products has no columns of those names.
  const bom = groupByFk(
    await rowsFor<StoredBomLine>(exec, keys, {
      select: `${columnsOf('product_bom_items')}, material.unit AS raw_material_unit
        FROM product_bom_items LEFT JOIN products AS material ON material.id = product_bom_items.raw_material_id`,
      key: 'product_id',
      order: 'ORDER BY product_id, sort_order, product_bom_items.id',
    }),
    'product_id',
  );
  const batches = await byItem<Stored<'product_batches'>>(exec, 'product_batches', keys, SORTED);
  const serials = await byItem<Stored<'product_serials'>>(exec, 'product_serials', keys, SORTED);
  // Asks just for the items that have serial rows, since the days serve to tell whether a listed
  // number is sold. An array is passed even when it is empty, because undefined would mean all
  // items.
  const days = await serialDays(exec, [...serials.keys()]);
  return products.map((product) =>
    mapItemRow(product, {
      stock: stockOf.get(product.id),
      altBarcodes: barcodes.get(product.id),
      bom: bom.get(product.id),
      batches: batches.get(product.id),
      serials: serials.get(product.id),
      serialDays: days.get(product.id),
    }),
  );
}

/**
 * One serial number of one item on one date. A number sold and brought back on the same date adds
 * up to 0 and gets no row, so an earlier date decides.
 */
interface SerialDay {
  product_id: number;
  serial_no: string;
  /** How often it was sold on that day, less how often it came back. */
  sold: number;
}

/**
 * The days on which pieces of these items left the shop or came back, oldest first. The last one tells where a piece is: it may
 * have come back without a look at its number before, or the bill that sold it may be gone.
 */
const serialDays = async (exec: ErpExecutor, itemIds: number[]) =>
  groupByFk(
    await rowsFor<SerialDay>(exec, itemIds, {
      select: `product_id, serial_no, sum(moved) AS sold FROM (
          SELECT product_id, serial_no, sales.date, iif(sale_status = '${SALE_STATUS.return}', -1, 1) AS moved
          FROM sale_items JOIN sales ON sales.id = sale_items.sale_id WHERE sale_status <> '${SALE_STATUS.proforma}'
          UNION ALL SELECT product_id, serial_no, date, -1 FROM purchase_items
        )`,
      key: 'product_id',
      where: "serial_no <> ''",
      order: 'GROUP BY product_id, serial_no, date HAVING sold <> 0 ORDER BY date',
    }),
    'product_id',
  );

/** The items for those who only sell them: nothing in them tells what they cost the shop. */
export const hydrateSaleItems = async (exec: ErpExecutor, keys?: Keys): Promise<ItemRow[]> =>
  (await hydrateItems(exec, keys)).map((item) => ({ ...item, purchasePrice: 0, packCost: null, bom: [] }));

/** The prices of some items, by id. */
export async function readPrices(exec: ErpExecutor, ids: readonly number[]): Promise<Map<number, ItemPrices>> {
  const products = await rowsFor<PriceColumns & { id: number }>(exec, ids, {
    select:
      'id, price, cost, pack_quantity, secondary_unit_id, conversion_rate, pack_sale_price, pack_cost FROM products',
    key: 'id',
  });
  // An id without a product is missing from the map, so a lookup must expect undefined.
  return new Map(products.map((product) => [product.id, pricesOf(product)]));
}

/**
 * Both a whole product row and the short row of `readPrices` fit this type. A column added here
 * must go into the select of `readPrices` too, as the compiler doesn't check the text of a query.
 */
type PriceColumns = Pick<
  Stored<'products'>,
  'price' | 'cost' | 'pack_quantity' | 'secondary_unit_id' | 'conversion_rate' | 'pack_sale_price' | 'pack_cost'
>;

const pricesOf = (product: PriceColumns): ItemPrices => ({
  salePrice: num(product.price),
  purchasePrice: num(product.cost),
  packQty: nullable(product.pack_quantity),
  boxPrice: nullable(product.pack_sale_price),
  packCost: nullable(product.pack_cost),
  secondaryUnitId: nullable(product.secondary_unit_id),
  conversionRate: nullable(product.conversion_rate),
});

/**
 * The id decides between rows with the same `sort_order`, so the order doesn't change from one
 * read to the next. It suits just those tables that have a `sort_order`.
 */
const SORTED = 'ORDER BY product_id, sort_order, id';

/**
 * Reads the rows of a table that belong to items, grouped by product id. The caller names the row
 * type and the table separately, and nothing checks that the two match.
 */
async function byItem<R extends { product_id: number | null }>(
  exec: ErpExecutor,
  table: BookTable,
  keys: Keys | undefined,
  order: string,
) {
  return groupByFk(
    await rowsFor<R>(exec, keys, { select: `${columnsOf(table)} FROM ${table}`, key: 'product_id', order }),
    'product_id',
  );
}

/** A line whose header is gone still shows. */
const ADJUSTMENT_LINES: Select<StoredAdjustmentLine> = (among) =>
  `SELECT ${columnsOf('adjustment_items')}, header.date, header.reference_no, header.reason, header.note AS header_note
  FROM adjustment_items LEFT JOIN adjustments AS header ON header.id = adjustment_items.adjustment_id
  WHERE ${among('adjustment_items.id')} AND header.note IS NOT '${OF_OLD_BILL}' ORDER BY adjustment_items.id`;

/** The lines of the stock adjustments that somebody has made. */
export const ADJUSTMENTS = reading([ADJUSTMENT_LINES], (lines) => ({ adjustments: lines.map(mapAdjustmentRow) }));

function mapItemRow(product: StoredItem, extras: ItemExtras): ItemRow {
  const isService = str(product.type).toLowerCase() === 'service';
  const barcode = str(product.code);
  // A later pair replaces an earlier one with the same number, and the days come sorted by date,
  // so the sum of the last day stays. Days of 1, -1 and 1 leave 1, which means sold; 1 and -1
  // leave -1, which means back in the shop. Without the order in the query this would pick a
  // random day.
  const lastSold = new Map<string | null, number>(extras.serialDays?.map(({ serial_no, sold }) => [serial_no, sold]));
  // A service has null for stock. For a product `??` passes over null and undefined but keeps a
  // warehouse sum of 0. A serial number without any day counts as not sold.
  return {
    id: product.id,
    name: str(product.name),
    kind: isService ? 'service' : 'product',
    categoryId: nullable(product.known_category),
    unitId: nullable(product.unit),
    saleUnitId: nullable(product.sale_unit),
    purchaseUnitId: nullable(product.purchase_unit),
    brandId: nullable(product.known_brand),
    ...pricesOf(product),
    isPriceOfBill: product.is_price_of_bill === 1,
    mrp: nullable(product.mrp),
    mrpDiscPercent: nullable(product.mrp_disc_percent),
    stock: isService ? null : countedStock(num(extras.stock ?? product.quantity)),
    barcode,
    itemCode: barcode,
    pctCode: str(product.pct_code),
    modelNumber: str(product.model_number),
    size: str(product.size),
    altBarcodes: (extras.altBarcodes ?? [])
      .filter((row) => row.product_code !== null)
      .map((row) => str(row.product_code)),
    boxBarcode: str(product.box_barcode),
    barcodeSymbology: str(product.barcode_symbology) || 'code128',
    isWholesaleEnabled: num(product.is_wholesale_enabled) === 1,
    wholesalePrice: nullable(product.wholesale_price),
    minWholesaleQty: nullable(product.min_wholesale_qty),
    expiryDate: nullableText(product.expiry_date),
    mfgDate: nullableText(product.mfg_date),
    description: str(product.product_details),
    custom: { field1: str(product.cf1), field2: str(product.cf2), field3: str(product.cf3) },
    image: product.image === NO_PICTURE ? null : nullableText(product.image),
    bom: (extras.bom ?? []).map(mapBomLineRow),
    batches: (extras.batches ?? []).map(mapBatchLineRow),
    serials: (extras.serials ?? []).map((line) => ({
      id: line.id,
      serialNo: str(line.serial_no),
      isSold: (lastSold.get(line.serial_no) ?? 0) > 0,
    })),
  };
}

/**
 * Keeps "not entered" apart from 0: null stays null, and other values go through `num`.
 */
const nullable = (value: number | null): number | null => (value === null ? null : num(value));
const nullableText = (value: string | null): string | null => (value === null ? null : str(value));

/**
 * Whatever isn't marked as a cost counts as a material. The unit is that of the material's product
 * now, so it changes along with it.
 */
const mapBomLineRow = (line: StoredBomLine): BomLine => ({
  id: line.id,
  lineType: line.line_type === 'cost' ? 'cost' : 'material',
  rawMaterialId: nullable(line.raw_material_id),
  label: str(line.label),
  qty: nullable(line.qty),
  unitId: nullable(line.raw_material_unit),
  isInSecondUnit: num(line.in_second_unit) === 1,
  pricePerUnit: nullable(line.price_per_unit),
  cost: num(line.cost),
});

const mapBatchLineRow = (line: Stored<'product_batches'>): BatchLine => ({
  id: line.id,
  batchNo: str(line.batch_no),
  qty: num(line.qty),
});

/**
 * The adjustment's id is taken from the line itself, so it is still there when the header is gone.
 */
const mapAdjustmentRow = (line: StoredAdjustmentLine): AdjustmentRow => ({
  id: line.id,
  adjustmentId: num(line.adjustment_id),
  itemId: num(line.product_id),
  date: stampToDisplay(line.date),
  qty: num(line.quantity),
  type: str(line.type),
  warehouseId: nullable(line.warehouse_id),
  referenceNo: str(line.reference_no),
  reason: str(line.reason),
  note: str(line.header_note),
});
