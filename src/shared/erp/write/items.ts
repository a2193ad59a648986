import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { BatchLine, ItemEdit, ItemInput } from '../../records/items';
import { num, str } from '../../records/values';
import { buildAdjustStock, setStock, stockRow, storedStock, type StoredStock } from './adjustments';
import { deleteRecord } from './deletions';
import type { WriteHandlers } from './handler';
import { Computed, insertRow, updateRow } from './rowStatements';

/** Writes of items and of the stock that isn't moved by documents. */
export const itemWrites: WriteHandlers<
  'createItem' | 'updateItem' | 'deleteItem' | 'adjustStock' | 'setItemCategory' | 'setItemPrice' | 'setItemBrand'
> = {
  async createItem({ form }, { exec, createdBy }) {
    const code = await itemCode(exec, form);
    return buildItemInsert(form, code, createdBy);
  },

  async updateItem({ id, form }, { exec, createdBy }) {
    const stored = await storedStock(exec, id);
    const code = await itemCode(exec, form, id);
    return buildItemUpdate(id, form, code, stored, createdBy);
  },

  deleteItem: ({ id }, { exec, createdBy }) => buildItemDelete(exec, id, createdBy),

  adjustStock: ({ itemId, delta, reason }, { createdBy }) => buildAdjustStock(itemId, delta, createdBy, reason),

  setItemCategory: ({ itemId, categoryId }) => editColumn(itemId, { category_id: categoryId ?? null }),
  setItemPrice: ({ itemId, price }) => editColumn(itemId, { price }),
  setItemBrand: ({ itemId, brandId }) => editColumn(itemId, { brand: brandId ?? null }),
};

const editColumn = (
  itemId: number,
  values: { category_id: number | null } | { price: number } | { brand: number | null },
) => [updateRow('products', itemId, { ...values, updated_at: new Date().toISOString() })];

/** Stores a new item with its stock and lists. */
function buildItemInsert(form: ItemInput, code: string, createdBy: number): SqlStatement[] {
  const quantity = isService(form) ? 0 : num(form.stock);
  const id = new Computed('SELECT id FROM products WHERE code = ?', [code]);
  return [
    insertRow('products', { ...itemColumns(form), code, quantity, created_by: createdBy }),
    ...(isService(form) ? [] : [stockRow(id, quantity)]),
    ...itemLists(id, form),
  ];
}

/** Rewrites an item from its form: what the form leaves out is cleared. */
function buildItemUpdate(
  id: number,
  form: ItemEdit,
  code: string,
  stored: StoredStock,
  createdBy: number,
): SqlStatement[] {
  const quantity = isService(form) ? 0 : stockAfterEdit(form, stored.shown);
  return [
    updateRow('products', id, { ...itemColumns(form), code, quantity, updated_at: new Date().toISOString() }),
    ...clearItemLists(id),
    ...itemLists(id, form),
    ...(isService(form) ? [] : setStock(id, stored.inWarehouse, quantity, createdBy)),
  ];
}

const buildItemDelete = async (exec: ErpExecutor, id: number, createdBy: number): Promise<SqlStatement[]> => [
  noteForProductPush(id),
  ...clearItem(id),
  ...(await deleteRecord(exec, 'product', id, createdBy)),
];

/** Removes all of an item but its own row and the lines of documents. */
export const clearItem = (id: number): SqlStatement[] => [
  { sql: 'DELETE FROM warehouses_products WHERE product_id = ?', params: [id] },
  ...clearItemLists(id),
  // What other items are made of keeps its cost.
  { sql: 'UPDATE product_bom_items SET raw_material_id = NULL WHERE raw_material_id = ?', params: [id] },
];

const isService = (form: ItemInput): boolean => form.kind === 'service';

/** The code that the item is stored under: the one typed, or a new one. No two items share one. */
async function itemCode(exec: ErpExecutor, form: ItemInput, ownId = 0): Promise<string> {
  const holder = async (code: string) =>
    (await exec.query<{ name: string }>('SELECT name FROM products WHERE code = ? AND id <> ?', [code, ownId]))[0];
  const typed = (str(form.itemCode) || str(form.barcode)).trim();
  if (typed) {
    const other = await holder(typed);
    if (other) throw new Error(`“${other.name}” already has the code ${typed}. Give this item another code.`);
    return typed;
  }
  let number = Date.now();
  while (await holder(`ITM-${number}`)) number += 1;
  return `ITM-${number}`;
}

const itemColumns = (form: ItemInput) => ({
  type: isService(form) ? 'service' : 'standard',
  name: form.name,
  category_id: form.categoryId,
  unit: form.unitId,
  sale_unit: form.saleUnitId,
  purchase_unit: form.purchaseUnitId,
  secondary_unit_id: form.secondaryUnitId,
  conversion_rate: form.conversionRate,
  price: num(form.salePrice),
  cost: num(form.purchasePrice),
  box_barcode: form.boxBarcode || null,
  barcode_symbology: form.barcodeSymbology || 'code128',
  pack_quantity: form.packQty,
  pack_sale_price: form.boxPrice,
  pack_cost: form.packCost,
  mrp: form.mrp,
  mrp_disc_percent: form.mrpDiscPercent,
  is_wholesale_enabled: form.isWholesaleEnabled ? 1 : 0,
  wholesale_price: form.wholesalePrice,
  min_wholesale_qty: form.minWholesaleQty,
  expiry_date: form.expiryDate || null,
  mfg_date: form.mfgDate || null,
  product_details: form.description || null,
  cf1: form.custom?.field1 || null,
  cf2: form.custom?.field2 || null,
  cf3: form.custom?.field3 || null,
  image: form.image,
  brand: form.brandId,
  pct_code: form.pctCode || null,
  model_number: form.modelNumber || null,
  size: form.size || null,
});

/**
 * An item's further barcodes, materials and costs, batches and serial numbers. Those without a code or number are left
 * out.
 */
function itemLists(id: number | Computed, { altBarcodes, bom, batches, serials }: ItemInput): SqlStatement[] {
  const product_id = id;
  return [
    ...filled(altBarcodes, str).map(({ text }) => insertRow('product_barcodes', { product_id, product_code: text })),
    ...(bom ?? []).map((line, sort_order) =>
      insertRow('product_bom_items', {
        product_id,
        line_type: line.lineType,
        cost: num(line.cost),
        sort_order,
        ...(line.lineType === 'material' && {
          raw_material_id: line.rawMaterialId,
          qty: line.qty,
          price_per_unit: line.pricePerUnit,
        }),
        ...(line.lineType === 'cost' && { label: line.label || null }),
      }),
    ),
    ...filled(batches, (batch) => batch.batchNo).map(({ text, line }, sort_order) =>
      insertRow('product_batches', { product_id, batch_no: text, qty: num(line.qty), sort_order }),
    ),
    ...filled(serials, (serial) => serial.serialNo).map(({ text }, sort_order) =>
      insertRow('product_serials', { product_id, serial_no: text, sort_order }),
    ),
  ];
}

const filled = <Line>(lines: readonly Line[] | undefined, textOf: (line: Line) => string) =>
  (lines ?? []).map((line) => ({ line, text: str(textOf(line)).trim() })).filter(({ text }) => text !== '');

const clearItemLists = (id: number): SqlStatement[] =>
  ['product_barcodes', 'product_bom_items', 'product_batches', 'product_serials'].map((table) => ({
    sql: `DELETE FROM ${table} WHERE product_id = ?`,
    params: [id],
  }));

/**
 * The stock that an edit leaves. Sales may have moved it since the form opened, so what the user changed there counts
 * from the stock as it is now. A form that showed no stock sets it.
 */
function stockAfterEdit({ stock, stockWas, batches, batchesWas }: ItemEdit, now: number): number {
  if (stockWas === null) return num(stock);
  // Sales don't touch the quantities of batches, so their total tells nothing about the stock; only its change does.
  if (batches?.length && batchesWas.length) return now + (totalOf(batches) - totalOf(batchesWas));
  return now + (num(stock) - stockWas);
}

const totalOf = (batches: readonly Partial<BatchLine>[]): number =>
  batches.reduce((total, batch) => total + num(batch.qty), 0);

/**
 * Deletions of items reach the cloud in a queue of their own, too. An item that the cloud accepted may have taken over
 * its id there.
 */
const noteForProductPush = (id: number): SqlStatement => ({
  sql: `INSERT INTO product_deletes (type, product_id, remote_product_id, sync)
    SELECT 'delete', id, cloud_id, cloud_id IS NULL
    FROM (SELECT id, coalesce(remote_id, CASE WHEN sync = 1 THEN id END) AS cloud_id FROM products WHERE id = ?)`,
  params: [id],
});
