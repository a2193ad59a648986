import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { Computed, insertRow, updateRow } from '../../erp/write/rowStatements';
import { num } from '../../records/values';
import { takenInCloud } from '../takenInCloud';
import { SYNCED, isSyncedTable, keyOf } from '../sharing';
import { hasUnsentWork, isDeletionWaiting } from '../unsent';
import type { Values } from './cloudRows';

/** A pulled row's code, name or reference belongs to a row here that is another one in the cloud. */
export class PulledRowConflictError extends Error {
  constructor(table: TableName, column: string, value: SqlValue | undefined, remoteId: number, holder: StoredRow) {
    super(takenInCloud(table, value), {
      cause: `${table} ${column} "${value}" (server id ${remoteId}) already belongs to local ${table} ${holder.key} linked to server id ${holder.values.remote_id}`,
    });
  }
}

/** A row as it is stored here. */
export interface StoredRow {
  key: number;
  values: Values;
  /** It has changes that haven't been sent. The cloud's copy would undo them. */
  unsent: boolean;
}

/** The key of a stored row, or SQL that finds the key of one inserted in the same transaction. */
export type RowKey = number | Computed;

/** The rows that meet a condition, oldest first. */
export async function storedRows(
  exec: ErpExecutor,
  table: TableName,
  where: string,
  ...params: SqlValue[]
): Promise<StoredRow[]> {
  const key = keyOf(table);
  const unsent = isSyncedTable(table) ? hasUnsentWork(table) : '0';
  const rows = await exec.query<Values>(
    `SELECT *, ${unsent} AS has_unsent_work FROM ${table} WHERE ${where} ORDER BY +${key}`,
    params,
  );
  return rows.map((values) => ({ key: num(values[key]), values, unsent: values.has_unsent_work === 1 }));
}

/** The row here for a pulled record. `deleted` when it was deleted here, and that hasn't been sent yet. */
export async function localCopyOf(
  exec: ErpExecutor,
  table: TableName,
  id: number,
): Promise<StoredRow | 'deleted' | undefined> {
  const [stored] = await storedRows(exec, table, 'remote_id = ?', id);
  return stored ?? (isSyncedTable(table) && (await isDeletionWaiting(exec, table, id)) ? 'deleted' : undefined);
}

export const keyFor = (table: TableName, stored: StoredRow | undefined, remoteId: number): RowKey =>
  stored?.key ?? new Computed(`SELECT ${keyOf(table)} FROM ${table} WHERE remote_id = ?`, [remoteId]);

/** The columns that mark a row with these values as in step with the cloud's record of that id. */
export function inStep(
  table: TableName,
  stored: StoredRow | undefined,
  values: Values,
  remoteId: number | null,
): Values {
  if (!isSyncedTable(table)) return { remote_id: remoteId };
  const marks = { remote_id: remoteId, sync: 1 };
  const { changedAt } = SYNCED[table];
  if (!changedAt) return marks;
  const time = values[changedAt] ?? (stored ? (stored.values[changedAt] ?? null) : new Date().toISOString());
  return { ...marks, [changedAt]: time, synced_last_updated: time };
}

/** Inserts a row, or sets those columns of the stored one that differ. No statement when none does. */
export function putRow(
  table: TableName,
  stored: StoredRow | undefined,
  values: Readonly<Record<string, SqlValue | Computed>>,
): SqlStatement[] {
  const changes = Object.entries(values).filter(([column, value]) => !stored || !same(stored.values[column], value));
  if (changes.length === 0) return [];
  const changed = Object.fromEntries(changes);
  return [stored ? updateRow(table, stored.key, changed) : insertRow(table, changed)];
}

/** A number may come as text, which its column turns into a number. */
const same = (stored: SqlValue | undefined, value: SqlValue | Computed): boolean =>
  stored === value ||
  (typeof stored === 'number' && typeof value === 'string' && value !== '' && Number(value) === stored);

/** Leaves out nulls in columns that the protocol doesn't carry, where they say nothing. */
export const withoutNulls = (values: Values, columns: readonly string[] = []): Values =>
  Object.fromEntries(Object.entries(values).filter(([column, value]) => value !== null || !columns.includes(column)));

export const deleteRow = (table: TableName, key: number): SqlStatement => ({
  sql: `DELETE FROM ${table} WHERE ${keyOf(table)} = ?`,
  params: [key],
});

/** Runs the statements in one transaction, if there are any. */
export async function commit(exec: ErpExecutor, statements: readonly SqlStatement[]): Promise<void> {
  if (statements.length > 0) await exec.writeTx(statements);
}
