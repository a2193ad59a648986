// Stock, balances and what is paid of a bill follow from the records. Only where they begin travels with those.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { A_TYPE_LOAN, DEFAULT_WAREHOUSE_ID, STOCK_SIGN } from '../../erp/codes';
import { SHARES } from '../../erp/notes';
import { priceByBills } from '../../erp/write/billedPrices';
import { reckonBalance } from '../../erp/write/loans';
import { MOVEMENTS, movementsOf, type Movement } from '../../erp/write/movements';
import { STORED_COUNT, resolveBaseUnitQtys, type CountedLine } from '../../erp/write/stock';
import { num } from '../../records/values';
import type { SyncedTable } from '../sharing';
import { LEG_OF, LOAN_SETTLEMENT_PENDING as LEG_OF_LOAN, isNew } from '../unsent';
import type { RecordTable } from './forms';

/** SQL for what all documents have added to the stock of one item. */
const addedToItem = (item: string): string => `(SELECT total(added) FROM ${movementsOf(item)})`;

/** What an item's unsent documents have moved, in parts. `walk` tells which of two tables is walked through. */
export async function unsentMovements(exec: ErpExecutor, item: number, walk: 'lines' | 'documents'): Promise<number[]> {
  const selects = (Object.entries(MOVEMENTS) as [SyncedTable, Movement][]).map(([table, { lines, of, added }]) => {
    const [from, to] = walk === 'lines' ? [`${lines} AS line`, table] : [table, `${lines} AS line`];
    const ofItem = `${walk === 'lines' ? '' : '+'}line.product_id = ?`;
    return `SELECT ${table === 'adjustments' ? 'NULL' : STORED_COUNT.unitId} AS unitId, ${added} AS qty
      FROM ${from} CROSS JOIN ${to} ON ${table}.id = line.${of} WHERE ${ofItem} AND ${isNew(table)}`;
  });
  const sql = `SELECT ? AS itemId, unitId, total(qty) AS qty FROM (${selects.join(' UNION ALL ')}) GROUP BY unitId`;
  return resolveBaseUnitQtys(exec, await exec.query<CountedLine>(sql, [item, ...selects.map(() => item)]));
}

/** The entries that moved the money of a record. */
const MONEY: Partial<Record<RecordTable, string>> = {
  sales: `${LEG_OF.payments} AND item_id IN (SELECT id FROM payments WHERE sale_id = ?)`,
  purchases: `${LEG_OF.payments} AND item_id IN (SELECT id FROM payments WHERE purchase_id = ?)`,
  expenses: `${LEG_OF.expenses} AND item_id = ?`,
  deposits: `${LEG_OF.deposits} AND item_id = ?`,
  payments: `${LEG_OF.payments} AND item_id = ?`,
  bank_go: `(id = ? OR ${LEG_OF_LOAN} AND item_id = ?)`,
};

/** Adds what a stored record moves to stock, balances and bills (1), or takes it back (-1). */
export function book(table: RecordTable, key: number, sign: 1 | -1): SqlStatement[] {
  const [document, money] = [MOVEMENTS[table], MONEY[table]];
  return [
    ...(document
      ? [
          {
            sql: `UPDATE warehouses_products SET quantity = quantity + ${sign} * moved.added
              FROM (SELECT line.product_id AS item, total(${document.added}) AS added
                FROM ${document.lines} AS line CROSS JOIN ${table} ON ${table}.id = line.${document.of}
                WHERE line.${document.of} = ? GROUP BY line.product_id) AS moved
              WHERE product_id = moved.item AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID}`,
            params: [key],
          },
        ]
      : []),
    ...(table === 'purchases'
      ? [priceByBills('SELECT product_id FROM purchase_items WHERE purchase_id = ?', [key], sign < 0 ? key : 0)]
      : []),
    ...(money
      ? [
          {
            sql: `UPDATE accounts SET a_balance = a_balance + ${sign} * moved.price
              FROM (SELECT a_id, total(price) AS price FROM bank_go WHERE ${money} GROUP BY a_id) AS moved
              WHERE accounts.a_id = moved.a_id AND a_type IS NOT '${A_TYPE_LOAN}'`,
            params: table === 'bank_go' ? [key, key] : [key],
          },
        ]
      : []),
    ...(table === 'deposits'
      ? [
          {
            sql: `UPDATE purchases SET paid = paid + ${sign} * share.value ->> 'amt' FROM deposits, ${SHARES}
              WHERE deposits.id = ? AND purchases.id = share.value ->> 'id' AND purchases.supplier_id = deposits.company_id`,
            params: [key],
          },
        ]
      : []),
  ];
}

/** SQL for how much payments to the supplier have set against a bill. */
export const SHARED_IN_BILL = `(SELECT total(share.value ->> 'amt') FROM deposits, ${SHARES}
  WHERE deposits.company_id = purchases.supplier_id AND share.value ->> 'id' = purchases.id)`;

/** SQL for where the figure of a record begins, before all that other records move. */
export const BEGINNING: Partial<Record<RecordTable, string>> = {
  products: `round(coalesce((SELECT quantity FROM warehouses_products
      WHERE product_id = products.id AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID}), products.quantity, 0) - ${addedToItem('products.id')}, 6)`,
  accounts: 'round(a_balance - (SELECT total(price) FROM bank_go WHERE bank_go.a_id = accounts.a_id), 6)',
  purchases: `round(paid - ${SHARED_IN_BILL}, 6)`,
};

/** SQL for whether somebody has counted an item, or a bill has brought some of it. */
export const IS_COUNTED = `(coalesce(products.quantity, 0) <> 0 OR EXISTS (SELECT 1 FROM adjustment_items WHERE product_id = products.id)
  OR EXISTS (SELECT 1 FROM purchase_items AS line JOIN purchases ON purchases.id = line.purchase_id
    WHERE line.product_id = products.id AND ${STOCK_SIGN.purchases} > 0))`;

/** Works out the figure of a record that has just been stored. */
export function reckon(table: RecordTable, key: number, beginning: number): SqlStatement[] {
  if (table === 'products')
    return [
      {
        sql: `INSERT INTO warehouses_products (product_id, warehouse_id, quantity) SELECT id, ${DEFAULT_WAREHOUSE_ID}, 0 FROM products
          WHERE id = ? AND lower(type) <> 'service'
            AND NOT EXISTS (SELECT 1 FROM warehouses_products WHERE product_id = products.id AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID})`,
        params: [key],
      },
      {
        sql: `UPDATE warehouses_products SET quantity = ? + ${addedToItem('warehouses_products.product_id')}
          WHERE product_id = ? AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID}`,
        params: [beginning, key],
      },
      priceByBills('SELECT ?', [key]),
    ];
  if (table === 'accounts')
    return [
      {
        sql: 'UPDATE accounts SET a_balance = ? + (SELECT total(price) FROM bank_go WHERE bank_go.a_id = accounts.a_id) WHERE a_id = ?',
        params: [beginning, key],
      },
      reckonLoan(key),
    ];
  if (table === 'purchases')
    return [{ sql: `UPDATE purchases SET paid = ? + ${SHARED_IN_BILL} WHERE id = ?`, params: [beginning, key] }];
  return [];
}

/** What is owed of a loan follows from its entries alone. */
export function reckonLoan(account: number): SqlStatement {
  const { sql, params = [] } = reckonBalance(account, '');
  return { sql: `${sql} AND a_type = '${A_TYPE_LOAN}'`, params };
}

/** Notes on lines of earlier versions what they moved, before a till reads them that counts in other units. */
export async function settleCounts(exec: ErpExecutor): Promise<void> {
  for (const table of ['sale_items', 'purchase_items'] as const) {
    const lines = await exec.query<CountedLine & { id: number }>(
      `SELECT line.id, product_id AS itemId, line.quantity AS qty, product_unit_id AS unitId FROM ${table} AS line
        JOIN products ON products.id = product_id WHERE base_quantity IS NULL AND product_unit_id > 0 AND product_unit_id <> products.unit`,
    );
    const moved = await resolveBaseUnitQtys(exec, lines);
    const sql = `UPDATE ${table} SET base_quantity = value ->> 1 FROM json_each(?) WHERE id = value ->> 0`;
    if (lines.length > 0)
      await exec.writeTx([{ sql, params: [JSON.stringify(lines.map(({ id }, at) => [id, num(moved[at])]))] }]);
  }
}
