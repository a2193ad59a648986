// The tables from which the push sends the shop's staff and roles. Each function runs in a turn of the books.
import { isAny, type ErpExecutor, type SqlStatement, type SqlValue } from '#shared/db/executor';
import { insertRow, updateRow } from '#shared/erp/write/rowStatements';
import type { PermissionGrid } from '#shared/permissions/permissions';
import { editedRole, gridIn } from '#shared/permissions/roleEdits';
import { str } from '#shared/records/values';
import { joinVersions, nameOfHired, timeOfChange } from '#shared/sync/laterChange';
import type { ChangeTimes } from '#shared/sync/ownRole';
import type { CustomRoleMirror, SharedUserMirror } from '#shared/sync/status';

/** Whether the books name anybody who works in the shop, or has, or a role for them. */
export const hasStaff = (exec: ErpExecutor): Promise<boolean> =>
  isAny(exec, '(SELECT id FROM shared_users UNION ALL SELECT id FROM custom_roles)');

/**
 * Stores what was entered, and notes when each field was changed. Two quick edits never get the same time, as a row is pending while
 * its own is another one than the service was told.
 */
async function edit(
  exec: ErpExecutor,
  table: 'shared_users' | 'custom_roles',
  localId: string,
  entered: Readonly<Record<string, SqlValue>>,
): Promise<SqlStatement> {
  const [stored] = await exec.query<Record<string, SqlValue>>(`SELECT * FROM ${table} WHERE local_id = ?`, [localId]);
  const changes = Object.entries(entered).filter(([field, value]) => value !== stored?.[field]);
  const last_updated = await timeOfChange(exec);
  const { times } = joinVersions<SqlValue>(stored ?? {}, { ...Object.fromEntries(changes), last_updated });
  const row = { ...entered, times, last_updated };
  return stored ? updateRow(table, Number(stored.id), row) : insertRow(table, { local_id: localId, ...row });
}

/** What the owner has changed here about somebody's sign-in, while the service hasn't heard of it. */
export interface UntoldChange {
  /** They were removed, or have another password. */
  isOut: boolean;
  grid: PermissionGrid;
}

/** Undefined if the service knows as much of this user as these books, or more. `told` is when it was changed there. */
export async function untoldChangeOf(
  exec: ErpExecutor,
  remoteId: number,
  told?: ChangeTimes | null,
): Promise<UntoldChange | undefined> {
  const isLater = (table: string, column: string): string =>
    `coalesce(${table}.times ->> '${column}', ${table}.last_updated) > max(coalesce(${table}.synced_last_updated, ''), ?)`;
  const [row] = await exec.query<{ isOut: number; permissions: string | null }>(
    `SELECT member.deleted OR (member.password IS NOT NULL AND ${isLater('member', 'password')}) AS isOut,
        coalesce(own.permissions, member.permissions) AS permissions
      FROM shared_users AS member LEFT JOIN custom_roles AS own ON own.local_id = member.role AND own.deleted = 0
      WHERE member.remote_id = ? AND (isOut OR ${isLater('member', 'role')} OR ${isLater('own', 'permissions')})`,
    [str(told?.login), remoteId, str(told?.role), str(told?.rights)],
  );
  return row && { isOut: row.isOut === 1, grid: gridIn(row.permissions ?? '') };
}

/** What was entered by a password that the owner has replaced, and no service has heard of, doesn't hold. */
export const forgetUntold = (exec: ErpExecutor): Promise<void> =>
  exec.writeTx([
    ...['shared_users', 'custom_roles'].flatMap((table) => [
      { sql: `DELETE FROM ${table} WHERE remote_id IS NULL` },
      // So all that the service tells of them is later.
      { sql: `UPDATE ${table} SET deleted = 0, times = NULL, last_updated = coalesce(synced_last_updated, '')` },
    ]),
    { sql: 'UPDATE shared_users SET password = NULL' },
  ]);

/** `password` is its name in the protected storage; empty keeps the old one. A custom role's rights are the books'. */
export async function upsertLocalSharedUser(exec: ErpExecutor, user: SharedUserMirror): Promise<unknown> {
  const { localId, name, phone, role, username, password } = user;
  const permissions = (await storedRole(exec, role))?.permissions ?? user.permissions;
  const entered = { name, phone, role, username, ...(password && { password }), ...(permissions && { permissions }) };
  return exec.writeTx([await edit(exec, 'shared_users', localId, entered), await hire(exec, user)]);
}

/** Notes of a new user when they were hired, and gives them their name. Somebody may have it whose username was changed since. */
async function hire(exec: ErpExecutor, { localId, username, phone }: SharedUserMirror): Promise<SqlStatement> {
  const name = nameOfHired(username, phone);
  const isTaken = await isAny(exec, 'shared_users WHERE client_uid = ? AND deleted = 0', [name]);
  return {
    sql: `UPDATE shared_users SET client_uid = ?, times = json_set(times, '$.deleted', last_updated)
      WHERE local_id = ? AND client_uid IS NULL AND remote_id IS NULL`,
    params: [isTaken ? `${name}.${localId}` : name, localId],
  };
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
  const holders = await exec.query<{ local_id: string }>(
    'SELECT local_id FROM shared_users WHERE role = ? AND deleted = 0 AND permissions IS NOT ?',
    [localId, permissions],
  );
  const statements = [await edit(exec, 'custom_roles', localId, { name, description, permissions })];
  for (const { local_id } of holders) statements.push(await edit(exec, 'shared_users', local_id, { permissions }));
  await exec.writeTx(statements);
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

/** The row stays, marked as deleted, until the cloud has removed it or is found not to have it. */
const remover =
  (table: 'shared_users' | 'custom_roles', also = '') =>
  async (exec: ErpExecutor, localId: string): Promise<void> => {
    const now = await timeOfChange(exec);
    const sql = `UPDATE ${table} SET deleted = 1, ${also} last_updated = ?, times = json_set(coalesce(times, '{}'), '$.deleted', ?)
      WHERE local_id = ?`;
    await exec.writeTx([{ sql, params: [now, now, localId] }]);
  };
export const removeLocalSharedUser = remover('shared_users', 'password = NULL,');
export const removeLocalCustomRole = remover('custom_roles');
