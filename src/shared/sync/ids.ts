// A row keeps its local key for good, and other rows refer to it by that. Only requests and answers use the cloud's id.
import type { ErpExecutor } from '../db/executor';
import type { TableName } from '../db/rows';
import { keyOf } from './sharing';

type Id = number | null | undefined;

/** An id of the cloud, sent as a number or as digits. Null for none, which 0 and the empty text also mean. */
export function cloudId(value: unknown): number | null {
  const id = typeof value === 'string' ? Number(value) : value;
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0 ? id : null;
}

/** Null for no row, for one that is gone, and for one that the cloud doesn't know yet. */
export async function remoteIdOf(exec: ErpExecutor, table: TableName, localId: Id): Promise<number | null> {
  if (!localId) return null;
  const [row] = await exec.query<{ id: number | null }>(
    `SELECT remote_id AS id FROM ${table} WHERE ${keyOf(table)} = ?`,
    [localId],
  );
  return row?.id ?? null;
}

/** Null when no row here has that id in the cloud. */
export async function localIdOf(exec: ErpExecutor, table: TableName, remoteId: Id): Promise<number | null> {
  if (!remoteId) return null;
  const [row] = await exec.query<{ id: number }>(
    `SELECT ${keyOf(table)} AS id FROM ${table} WHERE remote_id = ? LIMIT 1`,
    [remoteId],
  );
  return row?.id ?? null;
}
