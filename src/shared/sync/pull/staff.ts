// The shop's staff and its own roles.
import type { ErpExecutor } from '../../db/executor';
import { str } from '../../records/values';
import { REMOVE_DISMISSED, forget } from '../push/staff';
import { isUnimplementedBackendRoute, type SyncRun } from '../run';
import { readPath, rowsOf, valuesOf, type Values } from './cloudRows';
import { withIds, type ListedRow } from './pager';
import { linkUnanswered, pullEntity, type PullEntityConfig } from './pullEntity';
import { commit, inStep, putRow, storedRows, type StoredRow } from './rowWriter';

export const CUSTOM_ROLES: PullEntityConfig = {
  table: 'custom_roles',
  path: '/api/roles',
  responseKey: 'roles',
  cursorFields: ['updated_at'],
  totalPagesPath: ['total_pages'],
  knownBy: ['local_id'],
  async overrides({ exec }, { row, values, stored }) {
    if (stored && (await isSentAgain(exec, 'custom_roles', stored, values))) return null;
    // With its old `local_id`, the till that made the role can change it again after its books were emptied.
    const named = str(row.local_id);
    const isFree = named !== '' && !(await isLocalIdTaken(exec, 'custom_roles', named));
    return {
      local_id: stored?.values.local_id ?? (isFree ? named : null),
      permissions: jsonOf(row.permissions) ?? '{}',
      deleted: 0,
    };
  },
};

/**
 * Whether a row is later than what the service lists, and so goes up again: that is an older copy of itself, or another service
 * that the shop comes back to. Only TAVO's own tells the time.
 */
async function isSentAgain(
  exec: ErpExecutor,
  table: 'shared_users' | 'custom_roles',
  { key, values }: StoredRow,
  { last_updated }: Values,
): Promise<boolean> {
  const isLater = str(last_updated) !== '' && str(values.last_updated) > str(last_updated);
  if (isLater)
    await commit(exec, [
      { sql: `UPDATE ${table} SET synced_last_updated = NULL, was = NULL WHERE id = ?`, params: [key] },
    ]);
  return isLater;
}

/** Brings in the staff and their roles alone. */
export async function pullStaff(run: SyncRun): Promise<void> {
  await pullEntity(run, CUSTOM_ROLES);
  await pullSharedUsers(run);
}

/** Makes the staff here the same as in the cloud, but for unsent changes. Answers how many users came. */
export async function pullSharedUsers(run: SyncRun): Promise<number> {
  try {
    const answer = await run.request('/api/sync/users-changes');
    const [users, removed] = ['users', 'removed'].map((list) => readPath(answer, [list]));
    // An answer without a list doesn't say that nobody works here.
    if (!Array.isArray(users)) return 0;
    const wasRemoved = (id: unknown): boolean => !Array.isArray(removed) || removed.includes(id);
    return await run.inTurn((exec) => takeRoster(exec, withIds(rowsOf(users)), wasRemoved));
  } catch (error) {
    if (!isUnimplementedBackendRoute(error)) run.failed('pullSharedUsers', error);
    return 0;
  }
}

async function takeRoster(
  exec: ErpExecutor,
  roster: readonly ListedRow[],
  wasRemoved: (id: unknown) => boolean,
): Promise<number> {
  let pulled = 0;
  for (const listed of roster) if (await takeUser(exec, listed)) pulled += 1;

  const ids = new Set<unknown>(roster.map(({ id }) => id));
  const known = await storedRows(exec, 'shared_users', 'remote_id IS NOT NULL');
  const missing = known.filter(({ values, unsent }) => !unsent && !ids.has(values.remote_id));
  const gone = missing.filter(({ values }) => wasRemoved(values.remote_id));
  // They go up again.
  const lost = missing.filter((one) => !gone.includes(one));
  // Removed here before an answer to their create came. They would have their cloud id by now if the cloud had them.
  const neverArrived = await storedRows(exec, 'shared_users', 'deleted = 1 AND remote_id IS NULL');
  await commit(exec, [
    ...[...gone, ...neverArrived].flatMap(({ key }) => forget('shared_users', key)),
    ...lost.map(({ key }) => ({
      sql: `UPDATE shared_users SET last_updated = '', synced_last_updated = NULL, was = NULL WHERE id = ?`,
      params: [key],
    })),
  ]);
  return pulled;
}

async function takeUser(exec: ErpExecutor, { id, row }: ListedRow): Promise<boolean> {
  const pulled = valuesOf('shared_users', row);
  const find = async () => (await storedRows(exec, 'shared_users', 'remote_id = ?', id))[0];
  const known = await find();
  const isOwn = !known && (await isOwnCreate(exec, id, pulled));
  const stored = isOwn ? await find() : known;
  // Without a time of change, it was only to go up again, and another till has been faster.
  if (stored ? stored.unsent && stored.values.last_updated !== '' : isOwn) return false;
  if (stored && (await isSentAgain(exec, 'shared_users', stored, pulled))) return false;
  const { name = '', role = null, username = null } = pulled;
  const phone = pulled.phone ?? stored?.values.phone ?? null;
  const values = {
    local_id: stored?.values.local_id ?? (await newLocalId(exec, id)),
    ...{ name, phone, role, username },
    permissions: jsonOf(row.permissions),
    // The cloud has all of this row, also when its answer was lost.
    password: null,
  };
  await commit(exec, [
    ...putRow('shared_users', stored, { ...values, ...inStep('shared_users', stored, pulled, id) }),
    ...(stored ? [] : [REMOVE_DISMISSED]),
  ]);
  return true;
}

/**
 * Whether it is a new user of this till, whose answer was lost. Another till may have given their username to somebody else,
 * which only shows by the phone. While somebody is in who isn't told that, the new user waits for the owner.
 */
async function isOwnCreate(exec: ErpExecutor, id: number, pulled: Values): Promise<boolean> {
  const { username = null, phone } = pulled;
  const [own] = await storedRows(exec, 'shared_users', 'username = ? COLLATE NOCASE AND remote_id IS NULL', username);
  if (!own || phone === undefined) return own !== undefined;
  // Each new user has a phone. A till that comes from another service was perhaps never told it, as only staff were in there.
  const isUntold = own.values.phone === null || phone === null;
  const knownBy = isUntold ? ['username'] : ['username', 'phone'];
  return linkUnanswered(exec, { table: 'shared_users', knownBy }, id, pulled);
}

/** Books that were synced with another service may have a user with this id. */
async function newLocalId(exec: ErpExecutor, remoteId: number): Promise<string> {
  let localId = `u_remote_${remoteId}`;
  while (await isLocalIdTaken(exec, 'shared_users', localId)) localId += '_';
  return localId;
}

const isLocalIdTaken = async (exec: ErpExecutor, table: 'shared_users' | 'custom_roles', localId: string) =>
  (await storedRows(exec, table, 'local_id = ?', localId)).length > 0;

function jsonOf(permissions: unknown): string | null {
  if (permissions === undefined || permissions === null) return null;
  return typeof permissions === 'string' ? permissions : JSON.stringify(permissions);
}
