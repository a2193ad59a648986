// Items and their stock adjustments.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { PURCHASE_STATUS, SALE_STATUS } from '../../erp/codes';
import { storedStock } from '../../erp/write/adjustments';
import { rateForAnyNames } from '../../erp/write/renamedUnits';
import { STORED_COUNT, resolveBaseUnitQtys, type CountedLine } from '../../erp/write/stock';
import { countedStock } from '../../rules/stock';
import type { UnitsOfItem } from '../../rules/units';
import { isPlainObject } from '../../settings/merge';
import type { SentExtensions } from '../protocolExtensions';
import type { SyncRun } from '../run';
import { cloudTime, partsOf, stripLocalCols } from './fields';
import { takeDifferences } from './joined';
import { bulk, creates, notBuilt, nth, updates, type Answer, type Building } from './task';

type Item = Row<'products'>;

export const PRODUCTS = creates({
  name: 'Products',
  logAs: 'syncproducts',
  table: 'products',
  route: bulk('products'),
  record: async (item, building) => {
    const { quantity, ...count } = await countOf(building.exec, item);
    return {
      ...(await buildProductPushRec(item, building)),
      quantity,
      ...(building.knowsExtensions && count),
    };
  },
  slowFields: pictureOf,
  writeBack: (item, answer, run) => [
    ...keepPicture(item, answer, run),
    ...takeDifferences('products')(item, answer),
    ...(nth(answer.stock_held, 0) === true ? [takeBackAdjustments(item)] : []),
  ],
});

/** Without `quantity`, which is what tells an update. */
export const PRODUCT_UPDATES = updates({
  name: 'Product Updates',
  logAs: 'syncProductUpdates',
  table: 'products',
  route: bulk('products'),
  record: async (item, building) => ({
    ...(await buildProductPushRec(item, building)),
    ...(building.knowsExtensions && { id: item.remote_id }),
  }),
  slowFields: async (item, run) => (item.image === item.synced_image ? {} : pictureOf(item, run)),
  writeBack: keepPicture,
});

/**
 * Every column of an item is sent, also a new one. If the plain protocol doesn't have it, leave it out here, send it under
 * `knowsExtensions`, and name it in `ONLY_WITH_EXTENSIONS` of `onlyHere.ts`.
 */
async function buildProductPushRec(item: Item, { exec, refs, knowsExtensions }: Building) {
  const unit = await refs.of('units', item, 'unit');
  const secondaryUnit = await refs.of('units', item, 'secondary_unit_id');
  return {
    ...stripLocalCols(item, 'image', 'synced_image', 'quantity', 'billed_cost'),
    unit,
    sale_unit: unit,
    purchase_unit: secondaryUnit || unit,
    secondary_unit_id: secondaryUnit,
    conversion_rate: await rateForAnyNames(exec, unitsOf(item)),
    category_id: await refs.of('categories', item, 'category_id'),
    brand: await refs.of('brands', item, 'brand'),
    pack_quantity: item.pack_quantity ?? 1,
    image_base64: null,
    image_path: item.image,
    updated_at: cloudTime(item.updated_at),
    ...(knowsExtensions && {
      sale_unit: await refs.of('units', item, 'sale_unit'),
      purchase_unit: await refs.of('units', item, 'purchase_unit'),
      pack_quantity: item.pack_quantity,
      barcodes: await barcodesOf(exec, item),
      billed_cost: item.billed_cost,
    }),
  };
}

const unitsOf = (item: Pick<Item, 'unit' | 'secondary_unit_id' | 'conversion_rate'>): UnitsOfItem => ({
  unitId: item.unit,
  secondaryUnitId: item.secondary_unit_id,
  conversionRate: item.conversion_rate,
});

/** Those besides its code, one to a line. */
export async function barcodesOf(exec: ErpExecutor, { id }: Pick<Item, 'id'>): Promise<string> {
  const barcodes = await partsOf(exec, 'product_barcodes', 'product_id', id);
  return barcodes.map((one) => one.product_code).join('\n');
}

async function pictureOf({ image }: Item, run: SyncRun) {
  return { image_base64: image ? await run.readImage(image) : null };
}

/** From now on the item shows the cloud's copy of its picture, unless another one was chosen meanwhile. */
function keepPicture(item: Item, answer: Answer, { baseUrl }: SyncRun): SqlStatement[] {
  const id = nth(answer.inserted_ids, 0) ?? item.remote_id;
  const paths = isPlainObject(answer.image_paths) ? answer.image_paths : {};
  const path = answer.image || paths[String(Number(id))];
  const url = typeof path === 'string' && path !== '' && (/^https?:\/\//i.test(path) ? path : baseUrl + path);
  const image = url || item.image;
  return [
    { sql: 'UPDATE products SET synced_image = ? WHERE id = ?', params: [image, item.id] },
    ...(url
      ? [{ sql: 'UPDATE products SET image = ? WHERE id = ? AND image IS ?', params: [url, item.id, item.image] }]
      : []),
  ];
}

/** What unsent documents and adjustments add to an item's stock, by the unit that they count in. */
const UNSENT_MOVEMENTS = `SELECT kind, unitId, total(qty) AS qty FROM (
  SELECT 'sale' AS kind, ${STORED_COUNT.unitId} AS unitId, iif(lower(sale_status) = '${SALE_STATUS.return}', 1, -1) * ${STORED_COUNT.qty} AS qty
    FROM sale_items CROSS JOIN sales ON sales.id = sale_items.sale_id
    WHERE product_id = ? AND remote_id IS NULL AND lower(sale_status) IS NOT '${SALE_STATUS.proforma}'
  UNION ALL SELECT 'bill', ${STORED_COUNT.unitId}, iif(lower(purchases.status) = '${PURCHASE_STATUS.return}', -1, 1) * ${STORED_COUNT.qty}
    FROM purchase_items CROSS JOIN purchases ON purchases.id = purchase_items.purchase_id
    WHERE product_id = ? AND remote_id IS NULL
  UNION ALL SELECT 'adjustment', NULL, iif(type = 'subtraction', -abs(quantity), quantity)
    FROM adjustment_items CROSS JOIN adjustments ON adjustments.id = adjustment_id
    WHERE product_id = ? AND remote_id IS NULL
) GROUP BY kind, unitId`;

interface Movement extends Omit<CountedLine, 'itemId'> {
  kind: 'sale' | 'bill' | 'adjustment';
}

/** How a new item comes by its stock. */
type Count = { quantity: number | null } & Partial<SentExtensions['products']>;

/** `quantity` is the stock before the movements that follow the item to the cloud, and would count twice there. */
async function countOf(exec: ErpExecutor, { id, type, quantity }: Item): Promise<Count> {
  if (type === 'service') return { quantity };
  const movements = await exec.query<Movement>(UNSENT_MOVEMENTS, [id, id, id]);
  const moved = await resolveBaseUnitQtys(
    exec,
    movements.map((movement) => ({ ...movement, itemId: id })),
  );
  const sumOf = (isMeant: (movement: Movement) => boolean): number =>
    movements.reduce((sum, movement, place) => sum + (isMeant(movement) ? (moved[place] ?? 0) : 0), 0);
  const { shown } = await storedStock(exec, id);
  return {
    quantity: countedStock(shown - sumOf(() => true)),
    adjusted: countedStock(sumOf(({ kind }) => kind === 'adjustment')),
    stock: countedStock(shown),
    uncounted: !quantity && movements.every(({ kind }) => kind === 'sale') ? 1 : 0,
  };
}

/**
 * Another till had this item first, and its stock holds. So what led to this till's own count moves nothing in the
 * shared books. Both lines stay in the history, and no other till ever sees one without the other.
 */
const takeBackAdjustments = ({ id }: Item): SqlStatement => ({
  sql: `INSERT INTO adjustment_items (adjustment_id, product_id, quantity, warehouse_id, type, created_at)
    SELECT adjustment_id, product_id, abs(quantity), line.warehouse_id,
      iif(type = 'subtraction' OR quantity < 0, 'addition', 'subtraction'), created_at
    FROM adjustment_items AS line CROSS JOIN adjustments ON adjustments.id = adjustment_id
    WHERE product_id = ? AND remote_id IS NULL`,
  params: [id],
});

export const ADJUSTMENTS = creates({
  name: 'Adjustments',
  logAs: 'syncadjustments',
  notBuilt: notBuilt('/api/sync/adjustments-bulk', 'this entity'),
  table: 'adjustments',
  route: bulk('adjustments'),
  async record(adjustment, { exec, refs }) {
    const lines = await partsOf(exec, 'adjustment_items', 'adjustment_id', adjustment.id);
    const lineRecord = async (line: Row<'adjustment_items'>) => ({
      ...stripLocalCols(line, 'adjustment_id'),
      product_id: await refs.of('products', line, 'product_id'),
      type: line.type || (line.quantity >= 0 ? 'addition' : 'subtraction'),
    });
    return {
      ...stripLocalCols(adjustment),
      updated_at: cloudTime(adjustment.updated_at),
      adjustment_items: await Promise.all(lines.map(lineRecord)),
    };
  },
});
