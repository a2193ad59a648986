// What follows once the cloud has stored a new row and told its id.
import { isAny, type ErpExecutor, type SqlStatement } from '../db/executor';
import { LOAN_ENTRY_TYPE } from '../erp/codes';
import { isLoanLeg } from '../erp/notes';
import {
  DELETED_TAVO_SOURCE,
  DELETED_TAVO_TYPE,
  type DeletedTavoType,
  type DeletionSource,
} from '../erp/write/deletions';
import { insertRow } from '../erp/write/rowStatements';
import { num, str } from '../records/values';
import { clearParts } from './books/take';
import { localIdOf } from './ids';
import { SYNCED, deletionTypeOf, keyOf, type SyncedTable } from './sharing';
import { takenInCloud } from './takenInCloud';
import { markLegsSent } from './unsent';

type Fields = Readonly<Record<string, unknown>>;

interface Answered {
  writeBack?: readonly SqlStatement[] | undefined;
  /** The row is due as an edit at once. */
  editFollows?: boolean | undefined;
}

/** Stores the cloud id of a new row. What was edited or deleted since `row` was sent is due as such. */
export async function linkCreate(
  exec: ErpExecutor,
  table: SyncedTable,
  row: Fields,
  remoteId: number,
  { writeBack = [], editFollows }: Answered = {},
): Promise<void> {
  const { changedAt } = SYNCED[table];
  const key = num(row[keyOf(table)]);
  const holder = await localIdOf(exec, table, remoteId);
  const copy = holder === null || holder === key ? [] : removeCopy(table, holder, row);
  if (!(await isAny(exec, `${table} WHERE ${keyOf(table)} = ?`, [key])))
    return exec.writeTx([...copy, ...reportDeleted(table, row, remoteId)]);
  const marks = {
    sql: `UPDATE ${table} SET sync = 1, remote_id = ?${changedAt ? ', synced_last_updated = ?' : ''} WHERE ${keyOf(table)} = ?`,
    params: [remoteId, ...(changedAt ? [editFollows ? null : str(row[changedAt]) || null] : []), key],
  };
  await exec.writeTx([...copy, marks, ...markPartsSent(table, key), ...writeBack]);
}

/**
 * A sale whose answer was lost came down with the next pull like another till's, which moves no stock and no balance
 * here. Now the cloud has recognised it. Of anything else, the cloud took the new row for another one.
 */
function removeCopy(table: SyncedTable, key: number, row: Fields): SqlStatement[] {
  if (table !== 'sales' && table !== 'purchases')
    throw new Error(takenInCloud(table, asDeletion(table, row).reference ?? row.name));
  return [...clearParts(table, key), { sql: `DELETE FROM ${table} WHERE id = ?`, params: [key] }];
}

function markPartsSent(table: SyncedTable, key: number): SqlStatement[] {
  const also: Partial<Record<SyncedTable, string>> = {
    sales: 'UPDATE payments SET sync = 1 WHERE sale_id = ?',
    // A unit that is new to the cloud has no conversions there.
    units: 'UPDATE unit_conversions SET unsent = 1 WHERE ? IN (big_unit_id, small_unit_id)',
  };
  const sql = also[table];
  return [...(sql ? [{ sql, params: [key] }] : []), ...markLegsSent(table, key)];
}

/** The user who is named for a deletion that the sync itself makes. */
export const SYNC_USER = 1;

/** Has the cloud's copy of a row deleted at the next push. */
export function reportDeleted(table: SyncedTable, row: Fields, remoteId: number): SqlStatement[] {
  const { type, reference } = asDeletion(table, row);
  if (!type) return [];
  const report = insertRow('deleted_tavo', { user_id: SYNC_USER, del_id: remoteId, type, reference });
  return type === DELETED_TAVO_TYPE.product
    ? [insertRow('product_deletes', { product_id: num(row.id), remote_product_id: remoteId }), report]
    : [report];
}

/** The type under which a row's deletion is reported, and the number, code or name that this frees in the cloud. */
export function asDeletion(
  table: SyncedTable,
  row: Fields,
): { type: DeletedTavoType | undefined; reference: string | null } {
  const ofLoan = table === 'bank_go' && (row.type === LOAN_ENTRY_TYPE || isLoanLeg(row.notes));
  const type = ofLoan ? DELETED_TAVO_TYPE.loanTxn : deletionTypeOf(table);
  const source: DeletionSource | null = type ? DELETED_TAVO_SOURCE[type] : null;
  return { type, reference: source?.reference ? str(row[source.reference]) || null : null };
}
