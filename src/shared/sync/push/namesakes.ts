// When two tills have each made the same thing, such as an item or a unit, the cloud answers the second create with the id
// of the first record. That is wrong when this till has the first record too, as another row: the new one would be lost.
import type { ErpExecutor } from '../../db/executor';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { codesOfItem } from '../../rules/itemCodes';
import { localIdOf } from '../ids';
import { codesInRecord } from '../itemCodes';
import { DELETED_TAVO_TYPE } from '../../erp/write/deletions';
import { str } from '../../records/values';
import { isSameName } from '../../rules/sameName';
import { takenInCloud } from '../takenInCloud';
import type { SyncedTable } from '../sharing';
import { isDeletionWaiting } from '../unsent';
import type { Fields } from './fields';
import { asDeletion } from './pendingCreates';
import { Waiting } from './references';

const BY_CODE_OR_NAME: readonly SyncedTable[] = ['products', 'brands'];
const BY_NAME: readonly SyncedTable[] = ['brands', 'units', 'categories', 'expense_categories'];
const ANSWERED_ALIKE: readonly SyncedTable[] = [...BY_CODE_OR_NAME, ...BY_NAME];

const DELETED_CATEGORY = `SELECT 1 FROM deleted_tavo WHERE sync = 0 AND +type = ${DELETED_TAVO_TYPE.expenseCategory} LIMIT 1`;

/** Whether this till has another row that the cloud may take for the new one. */
export async function isApart(
  exec: ErpExecutor,
  table: SyncedTable,
  row: Fields,
  { isRepeated }: { isRepeated: boolean },
): Promise<boolean> {
  const isSent = `(${table}.remote_id IS NOT NULL
    OR EXISTS (SELECT 1 FROM unanswered_creates WHERE record_table = '${table}' AND local_id = ${table}.id))`;
  const others = (where: string, ...params: string[]) =>
    exec.query<{ name: string }>(`SELECT name FROM ${table} WHERE ${where} AND id <> ? AND ${isSent}`, [
      ...params,
      Number(row.id),
    ]);
  // A deleted category of expenses is still in the cloud when a new one of its name is sent.
  if (table === 'expense_categories' && (await exec.query(DELETED_CATEGORY)).length > 0) return true;
  if (BY_NAME.includes(table)) return (await others('1')).some(({ name }) => isSameName(name, row.name));
  if (table !== 'products') return false;
  if ((await others('code = ? COLLATE NOCASE', str(row.code))).length > 0) return true;
  const holders = await holdersOfCodes(exec, codesOfItem(codesInRecord(row)));
  const ids = JSON.stringify(holders.map(({ id }) => id));
  const withItsCodes = await others('id IN (SELECT value FROM json_each(?))', ids);
  if (withItsCodes.some(({ name }) => isSameName(name, row.name))) return true;
  // The other one may have got its code from another till only now. No index has the names, so few rows are asked this.
  return isRepeated && (await others('name = ? COLLATE NOCASE', str(row.name))).length > 0;
}

/**
 * Throws `Waiting` while another row with the same code or name was sent and not answered: the cloud may have that one
 * under this name.
 */
export async function assertNoUnansweredNamesake(exec: ErpExecutor, table: SyncedTable, row: Fields): Promise<void> {
  if (!BY_CODE_OR_NAME.includes(table)) return;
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
  throw new Error(takenInCloud(table, asDeletion(table, row).reference ?? row.name));
}
