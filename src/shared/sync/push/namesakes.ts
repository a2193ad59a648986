// When an item code or brand name is known to the cloud, it answers a create with the id of the existing record. That
// is right when two tills have each made the same item. It is wrong when this till has the existing record too, as
// another row: the new one would be lost.
import type { ErpExecutor } from '../../db/executor';
import { localIdOf } from '../ids';
import { takenInCloud } from '../takenInCloud';
import type { SyncedTable } from '../sharing';
import { isDeletionWaiting } from '../unsent';
import type { Fields } from './fields';
import { asDeletion } from './pendingCreates';
import { Waiting } from './references';

const ANSWERED_ALIKE: readonly SyncedTable[] = ['products', 'brands'];

/**
 * Throws `Waiting` while another row with the same code or name was sent and not answered: the cloud may have that one
 * under this name.
 */
export async function assertNoUnansweredNamesake(exec: ErpExecutor, table: SyncedTable, row: Fields): Promise<void> {
  if (!ANSWERED_ALIKE.includes(table)) return;
  const { reference } = asDeletion(table, row);
  const namesakes = await exec.query(
    `SELECT 1 FROM unanswered_creates WHERE reference = ? AND +record_table = ?
      AND EXISTS (SELECT 1 FROM ${table} WHERE id = local_id)`,
    [reference, table],
  );
  if (namesakes.length > 0) throw new Waiting(`the earlier ${reference} has no remote_id yet`);
}

/** Fails when the answered id belongs to another row here, or to one that was deleted here. */
export async function assertOwnId(exec: ErpExecutor, table: SyncedTable, row: Fields, remoteId: number): Promise<void> {
  if (!ANSWERED_ALIKE.includes(table)) return;
  const holder = await localIdOf(exec, table, remoteId);
  if (holder === null ? !(await isDeletionWaiting(exec, table, remoteId)) : holder === row.id) return;
  throw new Error(takenInCloud(table, asDeletion(table, row).reference));
}
