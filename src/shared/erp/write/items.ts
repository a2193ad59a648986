/*
 * Turns requests to create, change, price, stock or delete items into lists of SQL statements. The
 * writes return these statements for the caller to run, and use the executor beforehand to look up
 * stored rows and check codes. The order inside a list matters, since later statements can rely on
 * rows that earlier ones wrote or have yet to delete. Full edits and single price changes share
 * one path through buildChanges, while category and brand go straight to a column update.
 */
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import type { ItemEdit, ItemInput, ItemRow } from '../../records/items';
import { num, str } from '../../records/values';
import { asScanned, newCodesOf } from '../../rules/itemCodes';
import { fittingChanges, itemEditOf, withBoxSize, withPricesThatFollow } from '../../rules/itemEdits';
import { countedStock, typedStock } from '../../rules/stock';
import { keepFigure } from '../read/gone';
import { hydrateItems, readPrices } from '../read/items';
import { buildAdjustStock, buildCounts, stockRow } from './adjustments';
import { deleteRecord } from './deletions';
import { DEFAULT_WAREHOUSE_ID } from '../codes';
import { assertBaseUnitFits } from './baseUnit';
import { amongIds, priceByBills } from './billedPrices';
import type { SomeWrites } from './handler';
import { assertCodesFit, assertCodesFree } from './itemCodes';
import { ITEM_COLUMNS } from './itemColumns';
import type { Count } from './movements';
import { clearItemLists, listStatements } from './itemLists';
import { Computed, changedColumns, insertRow, newColumns, updateRow } from './rowStatements';

/** Writes of items and of the stock that isn't moved by documents. */
export const itemWrites = {
  // One code is settled first and stands for both item code and barcode, so the checks for fit and
  // for being free see the value that will be stored.
  async createItem({ form }, { exec, createdBy, onlyAdds }) {
    const code = await codeOf(exec, form);
    const codes = { ...form, itemCode: code, barcode: code };
    assertCodesFit(codes);
    await assertCodesFree(exec, { codes: newCodesOf(codes), serials: form.serials });
    const isService = form.kind === 'service';
    const { secondaryUnitId = null, conversionRate = null } = form;
    // A service holds no stock: its quantity is 0 whatever was typed, and it gets no warehouse row
    // below.
    const quantity = isService ? 0 : typedStock(num(form.stock), { secondaryUnitId, conversionRate });
    // The id doesn't exist until the insert has run, so the stock row and the lists look it up by
    // code. The product insert must therefore stay first.
    const id = new Computed('SELECT id FROM products WHERE code = ?', [code]);
    const made = { code, quantity, created_by: createdBy, only_added: onlyAdds, created_at: new Date().toISOString() };
    return [
      insertRow('products', { ...newColumns(ITEM_COLUMNS, withBoxSize(form)), ...made }),
      ...(isService ? [] : [stockRow(id, quantity)]),
      ...listStatements(id, form),
    ];
  },

  // An item that is gone yields no statements, not an error.
  async updateItem(edit, { exec, createdBy }) {
    const [stored] = await hydrateItems(exec, [edit.id]);
    return stored ? buildChanges(exec, edit, stored, createdBy) : [];
  },

  // The note for the push queue selects from the products row, so it must come before the
  // deletion. It takes the remote id, or the item's own id when sync is 1. With neither, the cloud
  // id is null and the note is stored with sync already 1.
  deleteItem: async ({ id }, { exec, createdBy }) => [
    noteForProductPush(id),
    ...keepFigure('products', id),
    { sql: 'DELETE FROM warehouses_products WHERE product_id = ?', params: [id] },
    ...clearItemLists(id),
    // Items that are made of this one keep that line of their costs, without naming the item.
    { sql: 'UPDATE product_bom_items SET raw_material_id = NULL WHERE raw_material_id = ?', params: [id] },
    ...(await deleteRecord(exec, 'product', id, createdBy)),
  ],

  // Takes a difference, whereas setItemFigures takes the total that was counted.
  adjustStock: ({ itemId, delta, reason }, { createdBy }) =>
    buildAdjustStock(new Map([[itemId, delta]]), createdBy, { reason }),

  // A sale may wait for thousands of items, so only what prices and stocks need is read of them.
  async setItemFigures({ items }, { exec, createdBy }) {
    const stored = await readPrices(
      exec,
      items.map(({ id }) => id),
    );
    const statements: SqlStatement[] = [];
    const counts: Count[] = [];
    // What remains in prices after the named fields are taken out decides whether the product row
    // is updated at all.
    for (const { id, stock, countedAt, reason, was = {}, ...prices } of items) {
      const before = stored.get(id);
      if (!before) continue;
      // A price that the caller didn't send in was falls back to the stored one and so can't
      // conflict. With was.salePrice 10 and 12 stored, the whole request throws and no statement
      // of any item is returned.
      const { salePrice = before.salePrice, purchasePrice = before.purchasePrice } = was;
      if (salePrice !== before.salePrice || purchasePrice !== before.purchasePrice) throw new Error(PRICE_CHANGED);
      // A stock of 0 is a real count; only undefined means that none was made. A missing or future
      // countedAt becomes the present moment.
      if (stock !== undefined) counts.push({ id, stock: typedStock(stock, before), at: momentOf(countedAt), reason });
      if (Object.keys(prices).length === 0) continue;
      const columns = changedColumns(ITEM_COLUMNS, withPricesThatFollow(prices, before));
      statements.push(updateRow('products', id, { ...columns, ...edited() }));
    }
    // A purchase price of 0 hands the price over to the bills. This statement follows the updates,
    // which would otherwise write the 0 over its result.
    const unpriced = items.flatMap(({ id, purchasePrice }) => (purchasePrice === 0 ? id : []));
    if (unpriced.length > 0) statements.push(priceByBills(...amongIds(unpriced)));
    return [...statements, ...(await buildCounts(exec, counts, createdBy))];
  },

  setItemCategory: ({ itemId, categoryId }) => editColumn(itemId, { category_id: categoryId ?? null }),
  // Builds an edit from the stored item, so a quick price change passes the same checks as a full
  // one.
  async setItemPrice({ itemId, price, boxPrice }, { exec, createdBy }) {
    const [stored] = await hydrateItems(exec, [itemId]);
    return stored ? buildChanges(exec, itemEditOf(stored, { salePrice: price, boxPrice }), stored, createdBy) : [];
  },
  setItemBrand: ({ itemId, brandId }) => editColumn(itemId, { brand: brandId ?? null }),
} satisfies SomeWrites;

/**
 * Any edit clears only_added, which createItem fills from onlyAdds.
 */
const edited = () => ({ updated_at: new Date().toISOString(), only_added: null });

const editColumn = (itemId: number, values: { category_id: number | null } | { brand: number | null }) => [
  updateRow('products', itemId, { ...values, ...edited() }),
];

const PRICE_CHANGED =
  'Another window has just changed a price that you changed too. Save again: what it changed is then left out and named.';

/** Stores what an edit changes. */
async function buildChanges(
  exec: ErpExecutor,
  edit: ItemEdit,
  stored: ItemRow,
  createdBy: number,
): Promise<SqlStatement[]> {
  const { id } = edit;
  // Undefined means that neither code was touched, and the code column is then left out of the
  // update.
  const code = await changedCode(exec, edit, stored);
  const changes = fittingChanges(edit, stored, code ?? stored.itemCode);
  // Typing the same code again doesn't count as new, so it isn't looked up among the codes in use.
  const isNewCode = code !== undefined && code !== stored.itemCode;
  const { boxBarcode = stored.boxBarcode, altBarcodes = stored.altBarcodes } = changes;
  assertCodesFit({ itemCode: code ?? stored.itemCode, boxBarcode, altBarcodes }, stored);
  // Only codes and serials that the item doesn't have yet are checked. Serials that the edit
  // leaves out stay undefined.
  await assertCodesFree(exec, {
    codes: [...(isNewCode ? [code] : []), ...newCodesOf({ boxBarcode, altBarcodes }, stored)],
    serials: changes.serials?.filter(({ serialNo }) => !stored.serials.some((one) => one.serialNo === serialNo)),
    ownId: id,
  });
  await assertBaseUnitFits(exec, changes, stored);
  const columns = { ...changedColumns(ITEM_COLUMNS, changes), ...(code !== undefined && { code }) };
  const others = [
    ...clearItemLists(id, changes),
    ...listStatements(id, changes, stored),
    ...(await changedStock(exec, edit, stored, createdBy)),
  ];
  // An edit that changes nothing leaves updated_at alone. If only lists or stock change, the
  // product row is still updated, to mark it as edited.
  if (Object.keys(columns).length + others.length === 0) return [];
  return [
    updateRow('products', id, { ...columns, ...edited() }),
    // Whoever takes out a typed price, or makes a service a product again, leaves it to the bills.
    priceByBills(...amongIds([id])),
    ...others,
  ];
}

type Codes = Pick<ItemInput, 'itemCode' | 'barcode'>;

/** The code that an item is stored under: the one typed, or a new one. */
async function codeOf(exec: ErpExecutor, { itemCode, barcode }: Codes): Promise<string> {
  // The item code wins over the barcode, which is used only when the item code is empty.
  const typed = asScanned(str(itemCode) || str(barcode));
  if (typed) return typed;
  // Starts at the current milliseconds and counts up past codes in use: if ITM-1700000000000 is
  // taken, ITM-1700000000001 is tried next.
  let number = Date.now();
  while (await isAny(exec, 'products WHERE code = ?', [`ITM-${number}`])) number += 1;
  return `ITM-${number}`;
}

/** The stored code is both item code and barcode, until one of them is changed. */
async function changedCode(exec: ErpExecutor, { changes }: ItemEdit, stored: ItemRow): Promise<string | undefined> {
  const { itemCode = stored.itemCode, barcode = stored.barcode } = changes;
  if (changes.itemCode === undefined && changes.barcode === undefined) return undefined;
  return codeOf(exec, { itemCode, barcode });
}

/** Nothing is counted after it is saved. */
const momentOf = (countedAt = Infinity): number => Math.min(Math.floor(countedAt), Date.now());

async function changedStock(exec: ErpExecutor, edit: ItemEdit, stored: ItemRow, createdBy: number) {
  const { id, changes, opened, countedAt } = edit;
  // Turning an item into a service sets the quantity to 0 without booking a count.
  if (changes.kind === 'service') return [updateRow('products', id, { quantity: 0 })];
  // A service that becomes a product starts with no stock, unless the edit names one.
  const stock = changes.stock ?? (stored.kind === 'service' && changes.kind ? 0 : undefined);
  if (stock === undefined || (changes.kind ?? stored.kind) === 'service') return [];
  // Units that the edit changes override the stored ones, so the stock is read in the units the
  // item will have.
  const typed = typedStock(stock, { ...stored, ...changes });
  // A stock left as the form showed it is no count. If 12 was shown and 12 comes back, a sale made
  // meanwhile isn't overwritten. When opened.stock is null, the typed stock is counted.
  const isAsShown = opened.stock !== null && countedStock(typed - opened.stock) === 0;
  // Even without a count, the product's quantity is copied again from the default warehouse. That
  // copy must follow the count to pick up its result. The plus sign before warehouse_id keeps
  // SQLite from using an index for that term.
  const counts = isAsShown ? [] : [{ id, stock: typed, at: momentOf(countedAt) }];
  return [
    ...(await buildCounts(exec, counts, createdBy, 'Stock updated via item edit')),
    {
      sql: 'UPDATE products SET quantity = stock.quantity FROM warehouses_products AS stock WHERE stock.product_id = products.id AND products.id = ? AND +warehouse_id = ?',
      params: [id, DEFAULT_WAREHOUSE_ID],
    },
  ];
}

/** Deletions of items have a queue of their own, too. Another item may have taken over the id in the cloud. */
const noteForProductPush = (id: number): SqlStatement => ({
  sql: `INSERT INTO product_deletes (type, product_id, remote_product_id, sync)
    SELECT 'delete', id, cloud_id, cloud_id IS NULL
    FROM (SELECT id, coalesce(remote_id, CASE WHEN sync = 1 THEN id END) AS cloud_id FROM products WHERE id = ?)`,
  params: [id],
});
