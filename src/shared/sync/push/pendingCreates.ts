// Pending creates: before a new row is first sent, `unanswered_creates` gets an entry for it, which stays until its
// cloud id is known. `../linkCreate.ts` takes up the answer.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { LOAN_ENTRY_TYPE } from '../../erp/codes';
import { isLoanLeg } from '../../erp/notes';
import {
  DELETED_TAVO_SOURCE,
  DELETED_TAVO_TYPE,
  type DeletedTavoType,
  type DeletionSource,
} from '../../erp/write/deletions';
import { insertRow } from '../../erp/write/rowStatements';
import type { SyncRun } from '../run';
import { SYNCED, deletionTypeOf, keyOf, type SyncedTable } from '../sharing';
import type { Fields } from './fields';

type PendingCreate = Row<'unanswered_creates'>;

export const pendingCreateOf = async (
  exec: ErpExecutor,
  table: SyncedTable,
  key: number,
): Promise<PendingCreate | undefined> =>
  (
    await exec.query<PendingCreate>('SELECT * FROM unanswered_creates WHERE record_table = ? AND local_id = ?', [
      table,
      key,
    ])
  )[0];

interface NewRow {
  table: SyncedTable;
  key: number;
  row: Fields;
  fields?: Fields;
  keepsSnapshot?: boolean;
  replaces?: number | null;
}

export async function notePendingCreate(exec: ErpExecutor, run: SyncRun, newRow: NewRow): Promise<PendingCreate> {
  const earlier = run.knowsExtensions ? await unansweredEarlierSelf(exec, newRow) : undefined;
  const { note, statements } = planPendingCreate(run, newRow, earlier?.client_uid);
  const succeeded = earlier && {
    sql: 'DELETE FROM unanswered_creates WHERE record_table = ? AND local_id = ?',
    params: [earlier.record_table, earlier.local_id],
  };
  await exec.writeTx(succeeded ? [succeeded, ...statements] : statements);
  return note;
}

/**
 * Saving an edited sale or purchase stores a new row. If the answer to the old one was lost, the cloud may hold it
 * under an id that nobody here knows, and would refuse its number to the new one. Sent under the same `client_uid`, the
 * new row replaces the old one there.
 *
 * A new sale can also get the number of one that was deleted. If that one was an edit, its deletion is reported by the
 * id that it `replaces`, and would delete the new sale too under the same `client_uid`.
 */
async function unansweredEarlierSelf(
  exec: ErpExecutor,
  { table, key, row }: NewRow,
): Promise<PendingCreate | undefined> {
  if (table !== 'sales' && table !== 'purchases') return undefined;
  const [earlier] = await exec.query<PendingCreate>(
    `SELECT * FROM unanswered_creates WHERE record_table = ? AND NOT EXISTS (SELECT 1 FROM ${table} WHERE id = local_id)
      AND (replaced_by = ? OR reference = ? AND replaces IS NULL AND NOT EXISTS (SELECT 1 FROM ${table} WHERE id = replaced_by))
      ORDER BY replaced_by IS NOT ? LIMIT 1`,
    [table, key, asDeletion(table, row).reference, key],
  );
  return earlier;
}

export function planPendingCreate(
  { deviceId, knowsExtensions }: SyncRun,
  { table, key, row, fields, keepsSnapshot, replaces = null }: NewRow,
  inheritedUid?: string,
): { note: PendingCreate; statements: SqlStatement[] } {
  // After a restore the next new row can get a local id that was used before. Its `client_uid` must differ from the old
  // one, while a retry of the same row must keep it. So the name ends in a fingerprint of the row's content.
  const client_uid = inheritedUid ?? `${deviceId}-${key}${knowsExtensions ? `-${fingerprint([row, fields])}` : ''}`;
  const note = {
    record_table: table,
    local_id: key,
    client_uid,
    replaces,
    replaced_by: null,
    ...asDeletion(table, row),
  };
  const { changedAt } = SYNCED[table];
  const withLines = table === 'quotes' ? ', lines_edited = 0' : '';
  const snapshot = {
    sql: `UPDATE ${table} SET synced_last_updated = ${keepsSnapshot ? 'NULL' : changedAt}${withLines} WHERE ${keyOf(table)} = ?`,
    params: [key],
  };
  return { note, statements: [insertRow('unanswered_creates', note), ...(changedAt ? [snapshot] : [])] };
}

/** The type under which the row's deletion is reported, and the number, code or name that this frees in the cloud. */
export function asDeletion(table: SyncedTable, row: Fields): Pick<PendingCreate, 'deleted_as' | 'reference'> {
  const ofLoan = table === 'bank_go' && (row.type === LOAN_ENTRY_TYPE || isLoanLeg(row.notes));
  const type: DeletedTavoType | undefined = ofLoan ? DELETED_TAVO_TYPE.loanTxn : deletionTypeOf(table);
  const source: DeletionSource | null = type ? DELETED_TAVO_SOURCE[type] : null;
  const reference = source?.reference && row[source.reference];
  return { deleted_as: type ?? null, reference: typeof reference === 'string' ? reference : null };
}

/** FNV-1a of the value's JSON. */
function fingerprint(value: unknown): string {
  const text = JSON.stringify(value);
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return (hash >>> 0).toString(36);
}
