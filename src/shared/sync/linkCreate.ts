// Gives a row that was sent its cloud id. That may come with the answer, with the answer to a retry, or only with a pull
// that lists the row's `client_uid`. Whenever it comes, a row that was edited since it was first sent is then due as an
// edit, and one that was deleted is reported as deleted.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import type { Row } from '../db/rows';
import { DELETED_TAVO_TYPE } from '../erp/write/deletions';
import { insertRow } from '../erp/write/rowStatements';
import { localIdOf } from './ids';
import { keyOf, type SyncedTable } from './sharing';
import { markLegsSent } from './unsent';

/** The state of a row that this till had sent. */
type OwnRow = { kind: 'linked'; localId: number } | { kind: 'deleted' };

interface Answered {
  writeBack?: readonly SqlStatement[] | undefined;
  /** Another till has made the same, and the cloud made one record of the two. */
  isShared?: boolean;
}

/**
 * Stores the cloud id of the row that was sent under `clientUid`. Answers null, and writes nothing, when no row of this
 * till waits for one under that name. The pull calls this for each row, before it looks for the local one.
 */
export async function linkCreate(
  exec: ErpExecutor,
  table: SyncedTable,
  clientUid: unknown,
  remoteId: number,
  { writeBack = [], isShared = false }: Answered = {},
): Promise<OwnRow | null> {
  if (typeof clientUid !== 'string') return null;
  const [sent] = await exec.query<Row<'unanswered_creates'>>(
    'SELECT * FROM unanswered_creates WHERE client_uid = ? AND +record_table = ?',
    [clientUid, table],
  );
  if (!sent) return null;
  const localId = sent.local_id;
  const answered = {
    sql: 'DELETE FROM unanswered_creates WHERE record_table = ? AND local_id = ?',
    params: [table, localId],
  };
  const stored = await exec.query(`SELECT 1 FROM ${table} WHERE ${keyOf(table)} = ?`, [localId]);
  if (stored.length > 0) {
    const replaced = sent.replaces === null ? [] : markReplaced(sent);
    await exec.writeTx([answered, ...markCreated(table, localId, remoteId), ...replaced, ...writeBack]);
    return { kind: 'linked', localId };
  }
  // The cloud answers an item code or brand name that it knows with the id of the first record. So another row here may
  // have this id already.
  const successor = await localIdOf(exec, table, remoteId);
  // Whoever deleted their own new record didn't mean the other till's, which the next pull brings.
  const isOwn = successor === null && !isShared;
  await exec.writeTx([answered, ...(isOwn ? reportDeleted(sent, remoteId) : [])]);
  return successor === null ? { kind: 'deleted' } : { kind: 'linked', localId: successor };
}

/**
 * Whether an edited sale or purchase waits to be sent under the `client_uid` of its version before the edit. What the
 * cloud lists under that name may still be the old version, so only the answer to a push can link the two.
 */
export async function isEarlierSelf(exec: ErpExecutor, table: SyncedTable, clientUid: unknown): Promise<boolean> {
  if (typeof clientUid !== 'string' || (table !== 'sales' && table !== 'purchases')) return false;
  const [heir] = await exec.query<{ id: number }>(
    `SELECT id FROM unanswered_creates CROSS JOIN ${table} ON id = local_id WHERE client_uid = ? AND +record_table = ?`,
    [clientUid, table],
  );
  // A `client_uid` that was made for this very row ends in its key, or in its key and a fingerprint.
  return heir !== undefined && !clientUid.split('-').slice(-2).includes(String(heir.id));
}

const markCreated = (table: SyncedTable, localId: number, remoteId: number): SqlStatement[] => [
  { sql: `UPDATE ${table} SET sync = 1, remote_id = ? WHERE ${keyOf(table)} = ?`, params: [remoteId, localId] },
  ...(table === 'sales' ? [{ sql: 'UPDATE payments SET sync = 1 WHERE sale_id = ?', params: [localId] }] : []),
  ...(table === 'units' ? [markConversionsUnsent(localId)] : []),
  ...markLegsSent(table, localId),
];

/** The cloud has deleted what an edited record replaces. Of a sale or purchase that is noted since it was edited. */
const markReplaced = ({
  record_table,
  deleted_as: type,
  local_id: replaced_by,
  replaces: del_id,
}: Row<'unanswered_creates'>): SqlStatement[] => [
  ...(record_table === 'sales' || record_table === 'purchases' || type === null || del_id === null
    ? []
    : [insertRow('deleted_tavo', { user_id: SYNC_USER, del_id, type, sync: 1, replaced_by })]),
  {
    sql: 'UPDATE deleted_tavo SET sync = 1 WHERE sync = 0 AND +type = ? AND replaced_by = ?',
    params: [type, replaced_by],
  },
];

/** A unit that is new to the cloud has no conversions there. */
const markConversionsUnsent = (unitId: number): SqlStatement => ({
  sql: 'UPDATE unit_conversions SET unsent = 1 WHERE ? IN (big_unit_id, small_unit_id)',
  params: [unitId],
});

/** The user who is named for a deletion that the sync itself makes. */
export const SYNC_USER = 1;

/** Has the cloud's copy of a record deleted at the next push. */
export function reportDeleted(
  record: Pick<Row<'unanswered_creates'>, 'local_id' | 'deleted_as' | 'reference' | 'replaced_by'>,
  remoteId: number,
): SqlStatement[] {
  const { local_id, deleted_as: type, reference, replaced_by } = record;
  if (type === null) return [];
  const report = insertRow('deleted_tavo', { user_id: SYNC_USER, del_id: remoteId, type, reference, replaced_by });
  return type === DELETED_TAVO_TYPE.product
    ? [insertRow('product_deletes', { product_id: local_id, remote_product_id: remoteId }), report]
    : [report];
}
