import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { DELETED_TAVO_SOURCE, DELETED_TAVO_TYPE, buildDeletedTavoRecord } from './deletions';

/** Deletes one record and notes that for the cloud. What belongs to the record is its own area's to clear. */
export async function deleteRecord(
  exec: ErpExecutor,
  kind: keyof typeof DELETED_TAVO_TYPE,
  id: number,
  createdBy: number,
): Promise<SqlStatement[]> {
  const type = DELETED_TAVO_TYPE[kind];
  const { table, key } = DELETED_TAVO_SOURCE[type] ?? { table: 'unit_conversions', key: 'id' };
  return [{ sql: `DELETE FROM ${table} WHERE ${key} = ?`, params: [id] }, await buildDeletedTavoRecord(exec, type, id, createdBy)];
}
