// Items and their stock adjustments.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { storedStocks } from '../../erp/write/stock';
import { num } from '../../records/values';
import { countedStock } from '../../rules/stock';
import { packOfItem } from '../../rules/packs';
import { isPlainObject } from '../../settings/merge';
import { unsentMovements } from '../books/figures';
import type { SyncRun } from '../run';
import { cloudTime, partsOf, stripLocalCols } from './fields';
import { creates, notBuilt, nth, updates, type Answer, type Building } from './task';

type Item = Row<'products'>;

export const ITEMS = [
  // Without `quantity`, which is what tells an update.
  updates({
    name: 'Product Updates',
    logAs: 'syncProductUpdates',
    table: 'products',
    record: buildProductPushRec,
    slowFields: async (item, run) => (item.image === item.synced_image ? {} : pictureOf(item, run)),
    writeBack: keepPicture,
  }),
  creates({
    name: 'Products',
    table: 'products',
    record: async (item, building) => ({
      ...(await buildProductPushRec(item, building)),
      quantity: await openingStock(building.exec, item),
    }),
    slowFields: pictureOf,
    writeBack: keepPicture,
  }),
];

/** Every column of an item is sent. One that the protocol lacks is left out here, and named in `onlyHere.ts`. */
async function buildProductPushRec(item: Item, { refs }: Building) {
  const unit = await refs.of('units', item, 'unit');
  const secondaryUnit = await refs.of('units', item, 'secondary_unit_id');
  return {
    ...stripLocalCols(item, 'image', 'synced_image', 'quantity', 'billed_cost'),
    unit,
    sale_unit: unit,
    purchase_unit: secondaryUnit || unit,
    secondary_unit_id: secondaryUnit,
    category_id: await refs.of('categories', item, 'category_id'),
    brand: await refs.of('brands', item, 'brand'),
    pack_quantity: pushedPack(item),
    image_base64: null,
    image_path: item.image,
    updated_at: cloudTime(item.updated_at),
  };
}

/** How many base units an item's pack holds, which other services ask of each item. */
export const pushedPack = (item: Partial<Record<'pack_quantity' | 'secondary_unit_id' | 'conversion_rate', unknown>>) =>
  packOfItem({
    packQty: num(item.pack_quantity) || null,
    secondaryUnitId: num(item.secondary_unit_id) || null,
    conversionRate: num(item.conversion_rate) || null,
  })?.size ?? 1;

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

/** The stock before the movements that follow the item to the cloud, and would count twice there. */
async function openingStock(exec: ErpExecutor, { id, type, quantity }: Item): Promise<number | null> {
  if (type === 'service') return quantity;
  const moved = await unsentMovements(exec, id, 'lines');
  const now = num((await storedStocks(exec, [id])).get(id));
  return countedStock(moved.reduce((stock, qty) => stock - qty, now));
}

export const ADJUSTMENTS = creates({
  name: 'Adjustments',
  notBuilt: notBuilt('/api/sync/adjustments-bulk', 'this entity'),
  table: 'adjustments',
  async record(adjustment, { exec, refs }) {
    const lines = await partsOf(exec, 'adjustment_items', 'adjustment_id', adjustment.id);
    const lineRecord = async (line: Row<'adjustment_items'>) => ({
      ...stripLocalCols(line, 'adjustment_id'),
      product_id: await refs.of('products', line, 'product_id'),
      type: line.type || (line.quantity >= 0 ? 'addition' : 'subtraction'),
    });
    return {
      ...stripLocalCols(adjustment, 'is_count'),
      updated_at: cloudTime(adjustment.updated_at),
      adjustment_items: await Promise.all(lines.map(lineRecord)),
    };
  },
});
