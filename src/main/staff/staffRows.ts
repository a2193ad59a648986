// The tables from which the push sends the shop's staff and roles. Each function runs in a turn of the books.
import { words } from '#basics/words';
import { isAny, type ErpExecutor } from '#shared/db/executor';
import { NOW } from '#shared/db/migrations/schema';
import type { PermissionGrid } from '#shared/permissions/permissions';
import { editedRole, gridIn } from '#shared/permissions/roleEdits';
import type { CustomRoleMirror, SharedUserMirror } from '#shared/sync/status';

/** Whether the books name anybody who works in the shop, or has, or a role for them. */
export const hasStaff = (exec: ErpExecutor): Promise<boolean> =>
  isAny(exec, '(SELECT id FROM shared_users UNION ALL SELECT id FROM custom_roles)');

/**
 * SQL for an edit of a row with these columns. The push sends only what is otherwise than it `was` when the service last heard
 * of it. The time makes the row pending. Two quick edits never get the same one.
 */
const edited = (columns: string): string =>
  `last_updated = max(${NOW}, coalesce(strftime('%Y-%m-%dT%H:%M:%fZ', last_updated, '+0.001 seconds'), '')),
    was = CASE WHEN sync = 0 THEN NULL WHEN last_updated IS NOT synced_last_updated THEN was
      ELSE json_object(${words(columns).map((column) => `'${column}', ${column}`)}) END`;
const USER_EDITED = edited('name phone role username');

/** What the owner has changed here about somebody's sign-in, while the service hasn't heard of it. */
export interface UntoldChange {
  /** They were removed, or have another password. */
  isOut: boolean;
  grid: PermissionGrid;
}

/** Undefined if the service knows as much of this user as these books, or more. */
export async function untoldChangeOf(exec: ErpExecutor, remoteId: number): Promise<UntoldChange | undefined> {
  const isEdited = (table: string, column: string): string =>
    `${table}.last_updated IS NOT ${table}.synced_last_updated AND ${table}.was ->> '${column}' IS NOT ${table}.${column}`;
  const [row] = await exec.query<{ isOut: number; permissions: string | null }>(
    `SELECT member.deleted OR member.password IS NOT NULL AS isOut, coalesce(own.permissions, member.permissions) AS permissions
      FROM shared_users AS member LEFT JOIN custom_roles AS own ON own.local_id = member.role AND own.deleted = 0
      WHERE member.remote_id = ? AND (isOut OR ${isEdited('member', 'role')} OR ${isEdited('own', 'permissions')})`,
    [remoteId],
  );
  return row && { isOut: row.isOut === 1, grid: gridIn(row.permissions ?? '') };
}

/** `password` is its name in the protected storage; empty keeps the old one. A custom role's rights are the books'. */
export async function upsertLocalSharedUser(exec: ErpExecutor, user: SharedUserMirror): Promise<unknown> {
  const { localId, name, phone, role, username, password } = user;
  const permissions = (await storedRole(exec, role))?.permissions ?? user.permissions;
  return exec.writeTx([
    {
      sql: `INSERT INTO shared_users (local_id, name, phone, role, username, password, permissions, last_updated)
        VALUES (?, ?, ?, ?, ?, ?, ?, ${NOW})
        ON CONFLICT (local_id) DO UPDATE SET name = excluded.name, phone = excluded.phone, role = excluded.role,
          username = excluded.username, password = coalesce(nullif(excluded.password, ''), password),
          permissions = coalesce(excluded.permissions, permissions), ${USER_EDITED}`,
      params: [localId, name, phone, role, username, password, permissions],
    },
  ]);
}

/** Stores what was changed of a role as it `was`, also for all who hold it. Answers the role as it is now. */
export async function upsertLocalCustomRole(
  exec: ErpExecutor,
  sent: CustomRoleMirror,
  was?: CustomRoleMirror,
): Promise<CustomRoleMirror> {
  const { localId } = sent;
  const now = was && (await storedRole(exec, localId));
  const role = now ? withChanges(now, was, sent) : sent;
  const { name, description, permissions } = role;
  await exec.writeTx([
    {
      sql: `INSERT INTO custom_roles (local_id, name, description, permissions, last_updated) VALUES (?, ?, ?, ?, ${NOW})
        ON CONFLICT (local_id) DO UPDATE SET name = excluded.name, description = excluded.description,
          permissions = excluded.permissions, ${edited('name description permissions')}`,
      params: [localId, name, description, permissions],
    },
    {
      sql: `UPDATE shared_users SET permissions = ?, ${USER_EDITED} WHERE role = ? AND deleted = 0 AND permissions IS NOT ?`,
      params: [permissions, localId, permissions],
    },
  ]);
  return role;
}

async function storedRole(exec: ErpExecutor, localId: string): Promise<CustomRoleMirror | undefined> {
  const [row] = await exec.query<Omit<CustomRoleMirror, 'description'> & { description: string | null }>(
    'SELECT local_id AS localId, name, description, permissions FROM custom_roles WHERE local_id = ? AND deleted = 0',
    [localId],
  );
  return row && { ...row, description: row.description ?? '' };
}

function withChanges(now: CustomRoleMirror, was: CustomRoleMirror, sent: CustomRoleMirror): CustomRoleMirror {
  const { permissions, ...texts } = editedRole(withGrid(now), withGrid(was), withGrid(sent));
  return { ...now, ...texts, permissions: JSON.stringify(permissions) };
}

const withGrid = ({ name, description, permissions }: CustomRoleMirror) => ({
  ...{ name, description },
  permissions: gridIn(permissions),
});

// The rows stay, marked as deleted, until the cloud has removed them or is found not to have them.
export const removeLocalSharedUser = (exec: ErpExecutor, localId: string): Promise<void> =>
  exec.writeTx([{ sql: 'UPDATE shared_users SET deleted = 1, password = NULL WHERE local_id = ?', params: [localId] }]);
export const removeLocalCustomRole = (exec: ErpExecutor, localId: string): Promise<void> =>
  exec.writeTx([{ sql: 'UPDATE custom_roles SET deleted = 1 WHERE local_id = ?', params: [localId] }]);
