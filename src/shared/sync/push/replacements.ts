// Some changes have no update in the protocol: a settled cheque, an edited payment, a quotation's lines. Such a row is
// deleted in the cloud and sent as a new one. These tasks only prepare that, after the deletion feed, so that no record
// comes back that another till has deleted.
import { reportDeleted } from '../linkCreate';
import type { SyncedTable } from '../sharing';
import { isEdited } from '../unsent';
import { OF_NO_DOCUMENT } from './payments';
import { dueRow, type RowTask } from './task';

export const REPLACEMENTS: readonly RowTask[] = [
  replaces('Settled Cheques', 'payments', ` AND ${OF_NO_DOCUMENT} AND +remote_id IS NOT NULL`),
  replaces('Edited Payments', 'deposits'),
  replaces('Quotation Lines', 'quotes', ' AND lines_edited = 1'),
];

function replaces(name: string, table: SyncedTable & ('payments' | 'deposits' | 'quotes'), only = ''): RowTask {
  const due = isEdited(table) + only;
  return {
    name,
    logAs: name,
    table,
    due,
    async pack(key, exec) {
      const row = await dueRow(exec, table, due, key);
      if (row?.remote_id)
        await exec.writeTx([
          { sql: `UPDATE ${table} SET sync = 0, remote_id = NULL WHERE id = ?`, params: [key] },
          ...reportDeleted(table, row, row.remote_id),
        ]);
      return null;
    },
  };
}
