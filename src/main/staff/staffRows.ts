// The tables from which the push sends the shop's staff and roles. Each function runs in a turn of the books.
import type { ErpExecutor, SqlStatement } from '#shared/db/executor';
import type { CustomRoleMirror, SharedUserMirror } from '#shared/sync/status';

type StaffTable = 'shared_users' | 'custom_roles';

/** The time of an edit, which makes the row pending. Two quick edits never get the same one. */
const NOW = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";
const EDITED = `last_updated = max(${NOW}, coalesce(strftime('%Y-%m-%dT%H:%M:%fZ', last_updated, '+0.001 seconds'), ''))`;

/** `password` is its name in the protected storage; empty keeps the one that the row has. */
export function upsertLocalSharedUser(exec: ErpExecutor, user: SharedUserMirror): Promise<unknown> {
  const { localId, name, phone, role, username, password, permissions } = user;
  return exec.writeTx([
    {
      sql: `INSERT INTO shared_users (local_id, name, phone, role, username, password, permissions, last_updated)
        VALUES (?, ?, ?, ?, ?, ?, ?, ${NOW})
        ON CONFLICT (local_id) DO UPDATE SET name = excluded.name, phone = excluded.phone, role = excluded.role,
          username = excluded.username, password = coalesce(nullif(excluded.password, ''), password),
          permissions = coalesce(excluded.permissions, permissions), ${EDITED}`,
      params: [localId, name, phone, role, username, password, permissions],
    },
  ]);
}

/** Users sign in with the rights in their own row, so a change of a role is copied to all who hold it. */
export function upsertLocalCustomRole(exec: ErpExecutor, role: CustomRoleMirror): Promise<unknown> {
  const { localId, name, description, permissions } = role;
  return exec.writeTx([
    {
      sql: `INSERT INTO custom_roles (local_id, name, description, permissions, last_updated) VALUES (?, ?, ?, ?, ${NOW})
        ON CONFLICT (local_id) DO UPDATE SET name = excluded.name, description = excluded.description,
          permissions = excluded.permissions, ${EDITED}`,
      params: [localId, name, description, permissions],
    },
    {
      sql: `UPDATE shared_users SET permissions = ?, ${EDITED} WHERE role = ? AND deleted = 0 AND permissions IS NOT ?`,
      params: [permissions, localId, permissions],
    },
  ]);
}

export const removeLocalSharedUser = (exec: ErpExecutor, localId: string): Promise<unknown> =>
  exec.writeTx([
    ...removal('shared_users', localId),
    { sql: 'UPDATE shared_users SET password = NULL WHERE local_id = ?', params: [localId] },
  ]);

export const removeLocalCustomRole = (exec: ErpExecutor, localId: string): Promise<unknown> =>
  exec.writeTx(removal('custom_roles', localId));

/**
 * A row that may be in the cloud stays, marked as deleted, until the cloud has removed it. That includes one whose
 * create was never answered.
 */
const removal = (table: StaffTable, localId: string): SqlStatement[] => [
  {
    sql: `DELETE FROM ${table} WHERE local_id = ? AND remote_id IS NULL
      AND id NOT IN (SELECT sent.local_id FROM unanswered_creates AS sent WHERE record_table = ?)`,
    params: [localId, table],
  },
  { sql: `UPDATE ${table} SET deleted = 1 WHERE local_id = ?`, params: [localId] },
];
