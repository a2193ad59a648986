// The shop's staff and its own roles.
import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import { note } from '../../db/noted';
import { updateRow } from '../../erp/write/rowStatements';
import { FALLBACK_ROLE_ID, resolveRole } from '../../permissions/roles';
import { str } from '../../records/values';
import { HEARD, isAheadOf, joinVersions, latestHeard } from '../laterChange';
import { REMOVE_DISMISSED, forget } from '../push/staff';
import { isUnimplementedBackendRoute, type SyncRun } from '../run';
import { readPath, rowsOf, valuesOf, type Values } from './cloudRows';
import { withIds, type ListedRow } from './pager';
import { linkUnanswered, type PullEntityConfig } from './pullEntity';
import { commit, inStep, putRow, storedRows, type StoredRow } from './rowWriter';

/** The roles at another service than TAVO's own. */
export const CUSTOM_ROLES: PullEntityConfig = {
  table: 'custom_roles',
  path: '/api/roles',
  responseKey: 'roles',
  cursorFields: ['updated_at'],
  totalPagesPath: ['total_pages'],
  overrides: (_intake, { row, stored }) => ({
    local_id: stored?.values.local_id ?? null,
    permissions: jsonOf(row.permissions) ?? '{}',
    deleted: 0,
  }),
};

type StaffTable = 'shared_users' | 'custom_roles';

const LISTS = {
  custom_roles: { step: 'pullRoles', path: '/api/roles', key: 'roles', take: takeRole },
  shared_users: { step: 'pullSharedUsers', path: '/api/sync/users-changes', key: 'users', take: takeUser },
} as const;

/** Brings in the staff and their roles alone, from TAVO's own service. */
export async function pullStaff(run: SyncRun): Promise<void> {
  await pullRoster(run, 'custom_roles');
  await pullSharedUsers(run);
}

export const pullSharedUsers = (run: SyncRun): Promise<number> => pullRoster(run, 'shared_users');

/** Makes the staff or their roles here the same as in the cloud, but for later changes. Answers how many came. */
async function pullRoster(run: SyncRun, table: StaffTable): Promise<number> {
  const { step, path, key } = LISTS[table];
  try {
    const answer = await run.request(path);
    const [listed, removed, latest] = [key, 'removed', 'latest'].map((field) => readPath(answer, [field]));
    // An answer without a list doesn't say that nobody works here.
    if (!Array.isArray(listed)) return 0;
    // Where nothing tells who was removed, an edit that hasn't been sent stays.
    const isGone = ({ values, unsent }: StoredRow): boolean =>
      Array.isArray(removed) ? removed.includes(values.remote_id) : !unsent;
    return await run.inTurn(async (exec) => {
      const pulled = await takeRoster(exec, table, withIds(rowsOf(listed)), isGone);
      if (str(latest) > (await latestHeard(exec))) await commit(exec, [note(HEARD, str(latest))]);
      return pulled;
    });
  } catch (error) {
    if (!isUnimplementedBackendRoute(error)) run.failed(step, error);
    return 0;
  }
}

async function takeRoster(
  exec: ErpExecutor,
  table: StaffTable,
  roster: readonly ListedRow[],
  isGone: (missing: StoredRow) => boolean,
): Promise<number> {
  let pulled = 0;
  for (const listed of roster) if (await LISTS[table].take(exec, listed)) pulled += 1;

  const ids = new Set<unknown>(roster.map(({ id }) => id));
  const known = await storedRows(exec, table, 'remote_id IS NOT NULL');
  const missing = known.filter(({ values }) => !ids.has(values.remote_id));
  const gone = missing.filter(isGone);
  // They go up again.
  const lost = missing.filter((one) => !one.unsent && !gone.includes(one));
  // Removed here before an answer to their create came. They would have their cloud id by now if the cloud had them.
  const neverArrived = await storedRows(exec, table, 'deleted = 1 AND remote_id IS NULL');
  await commit(exec, [
    ...(table === 'custom_roles' ? gone.map(({ values }) => moveToSalesman(values.local_id)) : []),
    ...[...gone, ...neverArrived].flatMap(({ key }) => forget(table, key)),
    ...lost.map(({ key }) => updateRow(table, key, { synced_last_updated: null })),
  ]);
  return pulled;
}

/** The service does the same, also with those who come with the role later. */
const moveToSalesman = (role: SqlValue | undefined): SqlStatement => ({
  sql: 'UPDATE shared_users SET role = ?, permissions = ? WHERE role = ?',
  params: [FALLBACK_ROLE_ID, JSON.stringify(resolveRole(FALLBACK_ROLE_ID).permissions), role],
});

const rowOf = async (exec: ErpExecutor, table: StaffTable, id: number): Promise<StoredRow | undefined> =>
  (await storedRows(exec, table, 'remote_id = ?', id))[0];

async function takeRole(exec: ErpExecutor, { id, row }: ListedRow): Promise<boolean> {
  const pulled = valuesOf('custom_roles', row);
  const known = await rowOf(exec, 'custom_roles', id);
  if (!known) await linkUnanswered(exec, { table: 'custom_roles', knownBy: ['local_id'] }, id, pulled);
  const stored = known ?? (await rowOf(exec, 'custom_roles', id));
  // With its old `local_id`, the till that made the role can change it again after its books were emptied.
  const named = str(pulled.local_id);
  const isFree = named !== '' && !(await isLocalIdTaken(exec, 'custom_roles', named));
  return takeLater(exec, 'custom_roles', id, stored, {
    ...{ name: '', ...pulled, deleted: 0 },
    local_id: stored?.values.local_id ?? (isFree ? named : null),
    permissions: jsonOf(row.permissions) ?? '{}',
  });
}

async function takeUser(exec: ErpExecutor, { id, row }: ListedRow): Promise<boolean> {
  const pulled = valuesOf('shared_users', row);
  const known = await rowOf(exec, 'shared_users', id);
  const isOwn = !known && (await isOwnCreate(exec, id, pulled));
  const stored = known ?? (await rowOf(exec, 'shared_users', id));
  if (isOwn && !stored) return false;
  return takeLater(exec, 'shared_users', id, stored, {
    ...{ name: '', role: null, username: null, ...pulled, deleted: 0 },
    local_id: stored?.values.local_id ?? (await newLocalId(exec, id)),
    permissions: jsonOf(row.permissions),
    // The cloud has all of this row, also when its answer was lost.
    password: null,
  });
}

/**
 * Stores what the service lists. What was changed here later stays, and goes up: perhaps that is an older copy of the service,
 * or another one that the shop comes back to.
 */
async function takeLater(
  exec: ErpExecutor,
  table: StaffTable,
  id: number,
  stored: StoredRow | undefined,
  told: Values,
): Promise<boolean> {
  const tellsTime = Boolean(told.last_updated);
  if (stored && (stored.values.deleted === 1 || (stored.unsent && !tellsTime))) return false;
  const values = stored && tellsTime ? joinVersions(stored.values, told) : told;
  const isLater = stored !== undefined && tellsTime && isAheadOf(values, told);
  const marks = inStep(table, stored, values, id);
  if (isLater) marks.synced_last_updated = (stored.unsent && stored.values.synced_last_updated) || null;
  await commit(exec, [...putRow(table, stored, { ...values, ...marks }), ...(stored ? [] : [REMOVE_DISMISSED])]);
  return !isLater;
}

/**
 * Whether it is a new user of this till, whose answer was lost. Another till may have given their username to somebody else,
 * which only shows by the phone. While somebody is in who isn't told that, the new user waits for the owner.
 */
async function isOwnCreate(exec: ErpExecutor, id: number, pulled: Values): Promise<boolean> {
  const { username = null, phone } = pulled;
  const [own] = await storedRows(exec, 'shared_users', 'username = ? COLLATE NOCASE AND remote_id IS NULL', username);
  // Somebody who was removed here may have been hired again on another till.
  if (own?.values.deleted === 1 && str(pulled.last_updated) > str(own.values.last_updated)) return false;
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
