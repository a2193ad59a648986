// Another till may delete a customer to whom this one has just sold on credit, or a bank account into which it has just
// been paid. What this till hasn't sent yet would then arrive without them, and nobody would know who owes the money. So
// such a record goes from all that the cloud knows, as on the other till, and unsent work keeps it as a new one.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { A_TYPE_LOAN } from '../../erp/codes';
import { reckonBalance } from '../../erp/write/loans';
import { num } from '../../records/values';
import { LINES, NAMED } from '../naming';
import { planPendingCreate } from '../push/pendingCreates';
import type { SyncRun } from '../run';
import { isSyncedTable, keyOf, type SyncedTable } from '../sharing';
import { isNew } from '../unsent';
import type { StoredRow } from './rowWriter';

const KEPT = ['companies', 'categories', 'brands', 'accounts', 'products'] as const satisfies SyncedTable[];
type KeptTable = (typeof KEPT)[number];

export const isKeptIfNeeded = (table: TableName): table is KeptTable => KEPT.some((kept) => kept === table);

/**
 * The statements that move a record, and the unsent work that names it, to a new key. None when there is no such work.
 * What still names the old key is then deleted or left without a name, as for any deleted record.
 */
export async function keepForUnsentWork(
  run: SyncRun,
  exec: ErpExecutor,
  table: KeptTable,
  { key, values }: StoredRow,
): Promise<SqlStatement[]> {
  const places = PLACES[table];
  const uses = places.map(({ of, column, unsent }) => `SELECT 1 FROM ${of} WHERE ${column} = ? AND ${unsent}`);
  const used = await exec.query(
    `${uses.join(' UNION ALL ')} LIMIT 1`,
    uses.map(() => key),
  );
  if (used.length === 0) return [];

  const newKey = await nextKey(exec, table);
  const row = { ...values, [keyOf(table)]: newKey };
  // Several tills may keep the same record. The cloud takes what they send under one name as one.
  const { statements } = planPendingCreate(run, { table, key: newKey, row }, `kept-${table}-${num(values.remote_id)}`);
  return [
    // Recipes name items as foreign keys.
    { sql: 'PRAGMA defer_foreign_keys = ON' },
    {
      sql: `UPDATE ${table} SET ${keyOf(table)} = ?, remote_id = NULL, sync = 0 WHERE ${keyOf(table)} = ?`,
      params: [newKey, key],
    },
    { sql: 'UPDATE sqlite_sequence SET seq = ? WHERE name = ?', params: [newKey, table] },
    ...places.map(({ of, column, unsent }) => ({
      sql: `UPDATE ${of} SET ${column} = ? WHERE ${column} = ? AND ${unsent}`,
      params: [newKey, key],
    })),
    ...(table === 'products' ? OWN_LISTS.map((move) => ({ sql: move, params: [newKey, key] })) : []),
    ...(table === 'accounts' ? balanceWithout(key, newKey, values.a_type === A_TYPE_LOAN) : []),
    ...statements,
  ];
}

/** A column that can name the record, in rows that are sent as new ones. */
interface Place {
  of: TableName;
  column: string;
  unsent: string;
}

const PLACES = Object.fromEntries(KEPT.map((table) => [table, placesOf(table)])) as Record<KeptTable, Place[]>;

function placesOf(named: KeptTable): Place[] {
  const places: Place[] = Object.entries(NAMED).flatMap(([of, columns]) =>
    isSyncedTable(of)
      ? Object.keys(columns)
          .filter((column) => columns[column] === named)
          // The leg of a payment is sent with it, and isn't new by itself.
          .map((column) => ({ of, column, unsent: of === 'bank_go' ? 'sync = 0 AND +remote_id IS NULL' : isNew(of) }))
      : [],
  );
  if (named !== 'products') return places;
  const documents = { ...LINES, adjustments: ['adjustment_items', 'adjustment_id'] } as const;
  return Object.entries(documents).map(([document, [of, owner]]) => ({
    of,
    column: 'product_id',
    unsent: `${owner} IN (SELECT id FROM ${document} WHERE ${isSyncedTable(document) ? isNew(document) : '0'})`,
  }));
}

/** No row has had this key, so nothing else names it. */
async function nextKey(exec: ErpExecutor, table: KeptTable): Promise<number> {
  const [last] = await exec.query<{ key: number }>(
    `SELECT max((SELECT max(${keyOf(table)}) FROM ${table}), coalesce((SELECT seq FROM sqlite_sequence WHERE name = ?), 0)) AS key`,
    [table],
  );
  return num(last?.key) + 1;
}

const OWN_LISTS = [
  ...['warehouses_products', 'product_barcodes', 'product_bom_items', 'product_batches', 'product_serials'].map(
    (list) => `UPDATE ${list} SET product_id = ? WHERE product_id = ?`,
  ),
  'UPDATE product_bom_items SET raw_material_id = ? WHERE raw_material_id = ?',
];

/** The entries that stay under the old key go with the deletion. */
const balanceWithout = (key: number, newKey: number, isLoan: boolean): SqlStatement[] => [
  isLoan
    ? reckonBalance(newKey, '')
    : {
        sql: `UPDATE accounts SET a_balance = a_balance - (SELECT total(price) FROM bank_go WHERE a_id = ?) WHERE a_id = ?`,
        params: [key, newKey],
      },
];
