// What a restore marks for a service with ids of its own. The replaced books, attached as `replaced`, have those.
import type { SqlStatement } from '../db/executor';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE, quietly, type DeletionSource } from '../erp/write/deletions';
import { SYNC_USER } from './linkCreate';
import { SYNCED, deletionTypeOf, keyOf, type SyncedTable } from './sharing';
import { LOAN_SETTLEMENT_PENDING } from './unsent';

/** Runs once the versions of the restored records are settled. */
export function markRestoredRows(): SqlStatement[] {
  const tables = (Object.keys(SYNCED) as SyncedTable[]).filter((table) => !SYNCED[table].keepsRemoved);
  // None of this is an edit.
  return quietly(
    [
      'DELETE FROM main.deleted_tavo',
      `INSERT INTO main.deleted_tavo (user_id, del_id, type, sync, reference)
      SELECT user_id, del_id, type, sync, reference FROM replaced.deleted_tavo`,
      'DELETE FROM main.product_deletes',
      `INSERT INTO main.product_deletes (product_id, remote_product_id, type, sync)
      SELECT product_id, remote_product_id, type, sync FROM replaced.product_deletes`,
      ...tables.flatMap(markRows),
      ...PARTS.flatMap(markParts),
    ].map((sql) => ({ sql })),
  );
}

/** Rows that the service has in another form are due as edits. Those that have no edits go as new ones. */
function markRows(table: SyncedTable): string[] {
  const { changedAt } = SYNCED[table];
  const key = keyOf(table);
  const isSame = 'own.version = theirs.version';
  const both = `main.records AS own CROSS JOIN replaced.records AS theirs ON theirs.uid = own.uid AND NOT own.gone AND NOT theirs.gone
    ${changedAt ? '' : `AND ${isSame}`}`;
  const isRecord = `record_table = '${table}'`;
  return [
    `UPDATE main.${table} SET sync = 0, remote_id = NULL${changedAt ? `, synced_last_updated = ${changedAt}` : ''}
      WHERE ${key} IN (SELECT key FROM main.records WHERE ${isRecord})`,
    `UPDATE main.${table} SET sync = known.sync, remote_id = known.remote_id
        ${changedAt ? `, synced_last_updated = iif(${isSame}, known.synced_last_updated, '')` : ''}
        ${table === 'quotes' ? `, lines_edited = iif(${isSame}, known.lines_edited, 1)` : ''}
      FROM ${both} CROSS JOIN replaced.${table} AS known ON known.${key} = theirs.key
      WHERE own.${isRecord} AND own.key = ${table}.${key}`,
    ...reportDeleted(
      table,
      `remote_id IS NOT NULL AND ${key} IN (SELECT key FROM replaced.records WHERE ${isRecord})
      AND ${key} NOT IN (SELECT theirs.key FROM ${both} WHERE own.${isRecord})`,
    ),
  ];
}

/** Rows that are sent by themselves, though they belong to a record. */
const PARTS = [
  { table: 'payments', of: 'sale_id', owner: 'sales', only: '1' },
  { table: 'payments', of: 'purchase_id', owner: 'purchases', only: '1' },
  { table: 'bank_go', of: 'item_id', owner: 'bank_go', only: LOAN_SETTLEMENT_PENDING },
] as const;

/** Those of a record that is the same in both books stand in the same order there. */
function markParts({ table, of, owner, only }: (typeof PARTS)[number]): string[] {
  const partsIn = (
    books: string,
  ) => `(SELECT ${table}.*, uid, version, row_number() OVER (PARTITION BY uid ORDER BY id) AS place
    FROM ${books}.${table} CROSS JOIN ${books}.records ON record_table = '${owner}' AND records.key = ${table}.${of} WHERE ${only})`;
  return [
    `UPDATE main.${table} SET sync = 0, remote_id = NULL WHERE id IN (SELECT id FROM ${partsIn('main')})`,
    `UPDATE main.${table} SET sync = known.sync, remote_id = known.remote_id
        ${table === 'payments' ? ', synced_last_updated = known.synced_last_updated' : ''}
      FROM ${partsIn('main')} AS own JOIN ${partsIn('replaced')} AS known USING (uid, version, place) WHERE own.id = ${table}.id`,
  ];
}

/** The service keeps units and adjustments for ever. */
function reportDeleted(table: SyncedTable, where: string): string[] {
  const type = deletionTypeOf(table);
  if (!type) return [];
  const source: DeletionSource | null = DELETED_TAVO_SOURCE[type];
  const ownType =
    table === 'bank_go' ? `iif(type = 0 OR ${LOAN_SETTLEMENT_PENDING}, ${DELETED_TAVO_TYPE.loanTxn}, ${type})` : type;
  const rows = `FROM replaced.${table} WHERE ${where}`;
  return [
    `INSERT INTO main.deleted_tavo (user_id, del_id, type, reference)
      SELECT ${SYNC_USER}, remote_id, ${ownType}, ${source?.reference ?? 'NULL'} ${rows}`,
    ...(table === 'products'
      ? [`INSERT INTO main.product_deletes (product_id, remote_product_id) SELECT id, remote_id ${rows}`]
      : []),
  ];
}
