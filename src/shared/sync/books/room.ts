// No two records of a kind share a number, code or name. Tills that share their books give each other no reason to, but each
// may have been used alone before. The record that the service has had first keeps it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { str } from '../../records/values';
import { codesOfItem } from '../../rules/itemCodes';
import { codesInRecord } from '../itemCodes';
import { noteDifference } from './differences';
import { keyOf, type RecordTable } from './forms';
import type { Body } from './pack';

const UNIQUE: Partial<Record<RecordTable, string>> = {
  sales: 'reference_no',
  purchases: 'reference_no',
  quotes: 'reference_no',
  products: 'code',
  brands: 'name',
};

/**
 * In `told` of a record that had to make room. Its own new version may be about to come: two items can have swapped their
 * codes. If none does, `settleRoom` has the others hear of it.
 */
const MADE_ROOM = -1;

export async function makeRoom(exec: ErpExecutor, table: RecordTable, key: number, body: Body): Promise<SqlStatement[]> {
  const column = UNIQUE[table];
  if (!column) return [];
  const id = keyOf(table);
  const holders = await exec.query<{ id: number }>(
    `SELECT ${id} AS id FROM ${table} WHERE ${column} = ? COLLATE NOCASE AND ${id} <> ?`,
    [str(body[column]), key],
  );
  const moved = holders.map(({ id: holder }) => ({
    sql: `UPDATE ${table} SET ${column} = ${column} || '-R' || ${id} WHERE ${id} = ?`,
    params: [holder],
  }));
  const lost = table === 'products' ? await freeCodes(exec, key, body) : [];
  const all = [...holders.map((holder) => holder.id), ...lost.map((one) => one.item)];
  return [
    ...moved,
    ...lost.map(({ sql, item, code }) => ({ sql, params: [item, code] })),
    ...(all.length > 0
      ? [
          {
            sql: 'UPDATE records SET told = ? WHERE record_table = ? AND key IN (SELECT value FROM json_each(?))',
            params: [MADE_ROOM, table, JSON.stringify(all)],
          },
        ]
      : []),
  ];
}

/** A scan finds one item. The others lose the codes that this one has. */
async function freeCodes(exec: ErpExecutor, key: number, body: Body) {
  const codes = codesOfItem(codesInBody(body));
  const found: { sql: string; item: number; code: string }[] = [];
  for (const code of codes) {
    for (const [sql, holders] of CODES)
      for (const { item } of await exec.query<{ item: number }>(holders, [code, key])) found.push({ sql, item, code });
  }
  return found;
}

const CODES: [free: string, holders: string][] = [
  [
    'UPDATE products SET box_barcode = NULL WHERE id = ? AND box_barcode = ? COLLATE NOCASE',
    'SELECT id AS item FROM products WHERE box_barcode = ? COLLATE NOCASE AND id <> ?',
  ],
  [
    'DELETE FROM product_barcodes WHERE product_id = ? AND product_code = ? COLLATE NOCASE',
    'SELECT product_id AS item FROM product_barcodes WHERE product_code = ? COLLATE NOCASE AND product_id <> ?',
  ],
];

export const codesInBody = ({ code, box_barcode, product_barcodes }: Body) =>
  codesInRecord({
    code,
    box_barcode,
    barcodes: Array.isArray(product_barcodes)
      ? (product_barcodes as Body[]).map((one) => str(one.product_code)).join('\n')
      : '',
  });

/** Runs when all has been taken in. What still stands without its number or code is changed for good. */
export async function settleRoom(exec: ErpExecutor): Promise<void> {
  const moved = await exec.query<{ uid: string; name: string | null }>(
    `SELECT uid, name FROM records LEFT JOIN products ON record_table = 'products' AND id = key
      WHERE (version <> told) = 1 AND told = ${MADE_ROOM}`,
  );
  if (moved.length === 0) return;
  await exec.writeTx([
    { sql: `UPDATE records SET version = version + 1, told = 0 WHERE (version <> told) = 1 AND told = ${MADE_ROOM}` },
    ...moved.flatMap(({ name }) =>
      name === null ? [] : [noteDifference(`${name}: another item of the shop had one of its codes first, and keeps it`)],
    ),
  ]);
}
