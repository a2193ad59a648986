// The shop's staff and its own roles.
import type { SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { SyncRun } from '../run';
import { isRemoved } from '../unsent';
import { pick } from './fields';
import {
  bulk,
  creates,
  failedChunkOf,
  notBuilt,
  nth,
  reports,
  succeeded,
  updates,
  type Answer,
  type RowTask,
} from './task';

type User = Row<'shared_users'>;

const accepts = (answer: Answer): boolean => succeeded(answer) && !failedChunkOf(answer);
const idIn = (answer: Answer): unknown => (succeeded(answer) ? nth(answer.insertedIds, 0) : null);

function parsed(permissions: string | null): unknown {
  try {
    return JSON.parse(permissions ?? 'null');
  } catch {
    return null;
  }
}

const userRecord = (user: User) => ({
  ...pick(user, 'name phone role username'),
  permissions: parsed(user.permissions),
});

/** The column holds only a name, under which the password lies in the protected storage until the cloud has it. */
const passwordOf = async ({ password }: User, run: SyncRun): Promise<string | null> =>
  password && run.readPassword(password);

/** A password that was changed during the request has another name, and is still to be sent. */
const forgetPassword = ({ id, password }: User): SqlStatement[] => [
  { sql: 'UPDATE shared_users SET password = NULL WHERE id = ? AND password = ?', params: [id, password] },
];

/**
 * Notes that a row was sent. If it is removed before its cloud id is known, the host keeps it until then, or until the next
 * pull shows that the cloud never got it.
 */
const noted = (task: RowTask): RowTask => ({
  ...task,
  async pack(key, exec, run) {
    const request = await task.pack(key, exec, run);
    const sql = 'INSERT OR IGNORE INTO unanswered_creates (record_table, local_id, client_uid) VALUES (?, ?, ?)';
    if (request) await exec.writeTx([{ sql, params: [task.table, key, ''] }]);
    return request;
  },
});

const SHARED_USERS = creates({
  name: 'Shared Users',
  logAs: 'syncusers',
  notBuilt: notBuilt('/api/sync/users-bulk', 'shared users'),
  table: 'shared_users',
  only: 'deleted = 0',
  route: bulk('users'),
  record: (user) => ({ sync: 0, ...userRecord(user) }),
  slowFields: async (user, run) => ({ password: await passwordOf(user, run) }),
  idIn,
  writeBack: forgetPassword,
});

const SHARED_USER_UPDATES = updates({
  name: 'Shared User Updates',
  logAs: 'syncUserUpdates',
  notBuilt: notBuilt('POST /api/sync/users-bulk', 'shared user updates'),
  table: 'shared_users',
  route: bulk('users'),
  record: (user) => ({ sync: 1, id: user.remote_id, ...userRecord(user) }),
  async slowFields(user, run) {
    const password = await passwordOf(user, run);
    return password ? { password } : {};
  },
  accepts,
  writeBack: forgetPassword,
});

const SHARED_USER_DELETES = reports({
  name: 'Shared User Deletes',
  logAs: 'syncUserDeletes',
  notBuilt: notBuilt('POST /api/sync/users-delete', 'shared user deletes'),
  table: 'shared_users',
  due: isRemoved('shared_users'),
  route: { path: '/api/sync/users-delete', envelope: 'ids' },
  record: (user) => user.remote_id,
  accepts,
  writeBack: (key) => [{ sql: 'DELETE FROM shared_users WHERE id = ?', params: [key] }],
});

const roleRecord = (role: Row<'custom_roles'>) => ({
  ...pick(role, 'name description local_id'),
  permissions: parsed(role.permissions),
});

const CUSTOM_ROLES = creates({
  name: 'Custom Roles',
  logAs: 'syncroles',
  notBuilt: notBuilt('/api/sync/roles-bulk', 'custom roles'),
  table: 'custom_roles',
  only: 'deleted = 0',
  route: bulk('roles'),
  record: (role) => ({ sync: 0, ...roleRecord(role) }),
  idIn,
});

const CUSTOM_ROLE_UPDATES = updates({
  name: 'Custom Role Updates',
  logAs: 'syncRoleUpdates',
  notBuilt: notBuilt('POST /api/sync/roles-bulk', 'custom role updates'),
  table: 'custom_roles',
  route: bulk('roles'),
  record: (role) => ({ sync: 1, id: role.remote_id, ...roleRecord(role) }),
  accepts,
});

const CUSTOM_ROLE_DELETES = reports({
  name: 'Custom Role Deletes',
  logAs: 'syncRoleDeletes',
  notBuilt: notBuilt('POST /api/sync/roles-delete', 'custom role deletes'),
  table: 'custom_roles',
  due: isRemoved('custom_roles'),
  route: { path: '/api/sync/roles-delete', envelope: 'ids' },
  record: (role) => role.remote_id,
  accepts,
  writeBack: (key) => [{ sql: 'DELETE FROM custom_roles WHERE id = ?', params: [key] }],
});

/** Removals and edits go first, since they may free the user name that a new user takes. */
export const STAFF_TASKS: readonly RowTask[] = [
  SHARED_USER_DELETES,
  SHARED_USER_UPDATES,
  noted(SHARED_USERS),
  CUSTOM_ROLE_DELETES,
  CUSTOM_ROLE_UPDATES,
  noted(CUSTOM_ROLES),
];
