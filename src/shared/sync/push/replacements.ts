// Some changes have no update in the protocol: a settled cheque, an edited payment in or out, a quotation's lines.
// Such a row is replaced, as an edited sale is: the cloud's copy is deleted, and the row is sent as a new one. These
// tasks only prepare that and send nothing. They run after the deletion feed, so that a record which another till has
// deleted is not created again.
import type { SqlStatement } from '../../db/executor';
import type { Row, TableName } from '../../db/rows';
import { reportDeleted } from '../linkCreate';
import { asFirstDevice } from '../firstDevice';
import type { SyncRun } from '../run';
import { isEdited } from '../unsent';
import { planPendingCreate } from './pendingCreates';
import { OF_NO_DOCUMENT } from './payments';
import { dueRow, type RowTask } from './task';

const CHANGES = [
  { name: 'Settled Cheques', table: 'payments', only: `${OF_NO_DOCUMENT} AND +remote_id IS NOT NULL` },
  { name: 'Edited Payments', table: 'deposits', only: 'only_shares_moved = 0' },
  { name: 'Quotation Lines', table: 'quotes', only: 'lines_edited = 1' },
] as const;

const IS_GONE = CHANGES.map(
  ({ table }) => `(record_table = '${table}' AND NOT EXISTS (SELECT 1 FROM ${table} WHERE id = local_id))`,
).join(' OR ');

export const REPLACEMENTS: readonly RowTask[] = [
  ...CHANGES.map(({ name, table, only }) =>
    prepares(name, table, `${isEdited(table)} AND ${only}`, (row, key, run) => {
      // A service with the protocol extensions is told which record the new one replaces, and does both at once. So no
      // till ever sees neither, or both.
      const replaces = run.knowsExtensions ? row.remote_id : null;
      const { note, statements } = planPendingCreate(run, { table, key, row, replaces });
      return [
        { sql: `UPDATE ${table} SET sync = 0, remote_id = NULL WHERE id = ?`, params: [key] },
        ...statements,
        ...(replaces === null && row.remote_id !== null ? reportDeleted(note, row.remote_id) : []),
      ];
    }),
  ),
  // The row was deleted here before it could replace the cloud's copy. That copy has to be deleted all the same.
  prepares('Dropped Replacements', 'unanswered_creates', `replaces IS NOT NULL AND (${IS_GONE})`, (note, key) => [
    ...(note.replaces === null ? [] : reportDeleted(note, note.replaces)),
    { sql: 'UPDATE unanswered_creates SET replaces = NULL WHERE rowid = ?', params: [key] },
  ]),
];

function prepares<T extends TableName>(
  name: string,
  table: T,
  due: string,
  plan: (row: Row<T>, key: number, run: SyncRun) => SqlStatement[],
): RowTask {
  return {
    name,
    logAs: name,
    table,
    due,
    async pack(key, exec, run) {
      const row = await dueRow(exec, table, due, key);
      if (row) await exec.writeTx(plan(row, key, await asFirstDevice(exec, run, table, key)));
      return null;
    },
  };
}
