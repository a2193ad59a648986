// The shop's staff and its own roles.
import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import { note, noted } from '../../db/noted';
import { updateRow } from '../../erp/write/rowStatements';
import { FALLBACK_ROLE_ID, resolveRole } from '../../permissions/roles';
import { str } from '../../records/values';
import { CLOCK, DISMISSED, changedAt, isAheadOf, joinVersions, nameOfHired, timeOfChange } from '../laterChange';
import { NAMED_BY, forget, type StaffTable } from '../push/staff';
import { isUnimplementedBackendRoute, type SyncRun } from '../run';
import { readPath, rowsOf, valuesOf, type Values } from './cloudRows';
import { withIds, type ListedRow } from './pager';
import type { PullEntityConfig } from './pullEntity';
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
    permissions: jsonOf(row.permissions ?? {}),
    deleted: 0,
  }),
};

const LISTS = {
  custom_roles: { step: 'pullRoles', path: '/api/roles', key: 'roles' },
  shared_users: { step: 'pullSharedUsers', path: '/api/sync/users-changes', key: 'users' },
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
    const [listed, removed, now] = [key, 'removed', 'now'].map((field) => readPath(answer, [field]));
    // An answer without a list doesn't say that nobody works here.
    if (!Array.isArray(listed)) return 0;
    /** When somebody was removed who is missing in the list. Undefined if they weren't. */
    const whenRemoved = ({ values, unsent }: StoredRow): string | undefined => {
      // Where nothing tells who was removed, an edit that hasn't been sent stays, but nobody whom the cloud never had.
      if (!Array.isArray(removed)) return unsent && values.remote_id ? undefined : '';
      const at = str(readPath(answer, ['removed_at', String(values.remote_id)]));
      const isHiredSince = at !== '' && at < changedAt(values, 'deleted');
      return removed.includes(values.remote_id) && !isHiredSince ? at : undefined;
    };
    return await run.inTurn(async (exec) => {
      if (typeof now === 'number') await setClock(exec, now - Date.now());
      return takeRoster(exec, table, withIds(rowsOf(listed)), whenRemoved);
    });
  } catch (error) {
    if (!isUnimplementedBackendRoute(error)) run.failed(step, error);
    return 0;
  }
}

/** An answer takes a moment, which doesn't count. */
async function setClock(exec: ErpExecutor, ahead: number): Promise<void> {
  if (Math.abs(ahead - Number(await noted(exec, CLOCK))) > 1000) await exec.writeTx([note(CLOCK, String(ahead))]);
}

async function takeRoster(
  exec: ErpExecutor,
  table: StaffTable,
  roster: readonly ListedRow[],
  whenRemoved: (missing: StoredRow) => string | undefined,
): Promise<number> {
  let pulled = 0;
  for (const listed of roster) if (await takeLater(exec, table, listed)) pulled += 1;

  const ids = new Set<unknown>(roster.map(({ id }) => id));
  const known = await storedRows(exec, table, 'remote_id IS NOT NULL OR deleted = 1');
  const statements = known
    .filter(({ values }) => !ids.has(values.remote_id))
    .flatMap((missing) => {
      const at = whenRemoved(missing);
      // They go up again.
      if (at === undefined) return missing.unsent ? [] : [updateRow(table, missing.key, { synced_last_updated: null })];
      const moved = table === 'custom_roles' ? [moveToSalesman(missing.values.local_id)] : [];
      return [...moved, ...forget(table, missing.key, at)];
    });
  await commit(exec, statements);
  return pulled;
}

/** The service does the same, also with those who come with the role later. */
const moveToSalesman = (role: SqlValue | undefined): SqlStatement => ({
  sql: 'UPDATE shared_users SET role = ?, permissions = ? WHERE role = ?',
  params: [FALLBACK_ROLE_ID, JSON.stringify(resolveRole(FALLBACK_ROLE_ID).permissions), role],
});

/** What a row has that is told nothing else. The cloud has the password, also when the answer to it was lost. */
const PLAIN = {
  custom_roles: { name: '', permissions: '{}' },
  shared_users: { name: '', role: null, username: null, permissions: null, password: null },
} as const;

/**
 * Stores what the service lists. What was changed here later stays, and goes up: perhaps that is an older copy of the service,
 * or another one that the shop comes back to.
 */
async function takeLater(exec: ErpExecutor, table: StaffTable, { id, row }: ListedRow): Promise<boolean> {
  const pulled = valuesOf(table, row);
  // Another service gives no names.
  const name = str(pulled[NAMED_BY[table]]) || nameOfHired(str(pulled.username), str(pulled.phone));
  const known = await storedRows(exec, table, `remote_id = ? OR ${NAMED_BY[table]} = ?`, id, name);
  const tellsTime = Boolean(pulled.last_updated);
  // Somebody who was removed here may have been hired again. TAVO's own service takes them for one person.
  const isStored = ({ values }: StoredRow): boolean => (tellsTime ? !values.deleted : values.remote_id === id);
  const stored = known.find(isStored) ?? known[0];
  if (stored && !tellsTime && (stored.values.deleted === 1 || stored.unsent)) {
    // If the answer to a create was lost, it is due as an edit from now on.
    await commit(exec, putRow(table, stored, { remote_id: id, sync: 1 }));
    return false;
  }
  const told: Values = {
    ...{ ...PLAIN[table], ...pulled, deleted: 0 },
    ...(row.permissions ? { permissions: jsonOf(row.permissions) } : {}),
    local_id: stored?.values.local_id ?? (str(pulled.local_id) || (await newLocalId(exec, id))),
  };
  let values: Values = stored && tellsTime ? joinVersions(stored.values, told) : told;
  const dismissed = await noted(exec, DISMISSED + name);
  // An older copy of the service has brought them back.
  if (!stored && tellsTime && dismissed !== null && dismissed >= changedAt(told, 'deleted'))
    values = joinVersions<SqlValue>(told, { deleted: 1, last_updated: await timeOfChange(exec) });
  const isLater = tellsTime && isAheadOf(values, told);
  const marks = inStep(table, stored, values, id);
  if (table === 'shared_users') marks.client_uid = name;
  if (isLater) marks.synced_last_updated = (stored?.unsent && stored.values.synced_last_updated) || null;
  await commit(exec, putRow(table, stored, { ...values, ...marks }));
  return !isLater;
}

/** Books that were synced with another service may have a user with this id. */
async function newLocalId(exec: ErpExecutor, remoteId: number): Promise<string> {
  let localId = `u_remote_${remoteId}`;
  while ((await storedRows(exec, 'shared_users', 'local_id = ?', localId)).length > 0) localId += '_';
  return localId;
}

const jsonOf = (permissions: unknown): string =>
  typeof permissions === 'string' ? permissions : JSON.stringify(permissions);
