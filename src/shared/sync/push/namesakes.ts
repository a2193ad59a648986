// The cloud answers a known item code or brand name with its first id. That is right when two tills have each made the
// same item. It is wrong when this till knows the first one as another, which would swallow the new one.
import type { ErpExecutor } from '../../db/executor';
import { localIdOf } from '../ids';
import { takenInCloud } from '../takenInCloud';
import { isDeletionWaiting, type SyncedTable } from '../unsent';
import type { Fields } from './fields';
import { asDeletion } from './pendingCreates';
import { Waiting } from './references';

const ANSWERED_ALIKE: readonly SyncedTable[] = ['products', 'brands'];

/** A row that was never sent waits while another went under its name without an answer: the cloud may know that so. */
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

/** Refuses an id that belongs to another row here, or to one that was deleted here. */
export async function assertOwnId(exec: ErpExecutor, table: SyncedTable, row: Fields, remoteId: number): Promise<void> {
  if (!ANSWERED_ALIKE.includes(table)) return;
  const holder = await localIdOf(exec, table, remoteId);
  if (holder === null ? !(await isDeletionWaiting(exec, table, remoteId)) : holder === row.id) return;
  throw new Error(takenInCloud(table, asDeletion(table, row).reference));
}
