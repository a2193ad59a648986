// The shop's staff and its own roles.
import { parseJson } from '#basics/parseJson';
import type { SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { DISMISSED } from '../laterChange';
import type { SyncRun } from '../run';
import { isRemoved } from '../unsent';
import { pick, type Fields } from './fields';
import {
  bulk,
  creates,
  failedChunkOf,
  notBuilt,
  nth,
  remoteIdIn,
  reports,
  succeeded,
  updates,
  type Answer,
  type Building,
  type RowTask,
} from './task';

export type StaffTable = 'shared_users' | 'custom_roles';

/** The column by which all tills and TAVO's own service know one of them. */
export const NAMED_BY = { shared_users: 'client_uid', custom_roles: 'local_id' } as const;

interface StaffList<T extends StaffTable> {
  table: T;
  /** One of them, in the names of the tasks. */
  called: 'Shared User' | 'Custom Role';
  /** The same in the paths and in the log. */
  short: 'User' | 'Role';
  record: (row: Row<T>, building: Building) => Fields;
  /** A new password, which is sent along. */
  passwordOf?: (row: Row<T>, run: SyncRun) => Promise<string | null>;
  writeBack?: (row: Row<T>) => SqlStatement[];
}

/** Deletes the row of somebody who is gone from the service, `at` that time if another till has removed them. */
export const forget = (table: StaffTable, key: number, at = ''): SqlStatement[] => [
  {
    sql: `INSERT OR REPLACE INTO app_kv (key, value)
      SELECT '${DISMISSED}' || ${NAMED_BY[table]}, max(coalesce(times ->> 'deleted', ''), ?) FROM ${table} WHERE id = ? AND ${NAMED_BY[table]} IS NOT NULL`,
    params: [at, key],
  },
  { sql: `DELETE FROM ${table} WHERE id = ?`, params: [key] },
];

/** Removals and edits go first, since they may free the user name that a new user takes. */
function staffTasks<T extends StaffTable>(list: StaffList<T>): readonly RowTask[] {
  const { table, called, short, record, passwordOf, writeBack } = list;
  /** By the times the service knows what it has later changes of, and a till an older copy of the service. */
  const versionOf = ({ last_updated, times, ...row }: Fields, { isOwnService }: Building): Fields =>
    isOwnService ? { [NAMED_BY[table]]: row[NAMED_BY[table]], last_updated, times } : {};
  const path = `${short.toLowerCase()}s`;
  const [one, several] = [called.toLowerCase(), `${called.toLowerCase()}s`];
  const accepts = (answer: Answer): boolean => succeeded(answer) && !failedChunkOf(answer);
  return [
    reports({
      name: `${called} Deletes`,
      logAs: `sync${short}Deletes`,
      notBuilt: notBuilt(`POST /api/sync/${path}-delete`, `${one} deletes`),
      table,
      due: isRemoved(table),
      route: { path: `/api/sync/${path}-delete` },
      record: (row, building) => ({ ids: [remoteIdIn(row)], ...versionOf(row, building) }),
      accepts,
      writeBack: (key) => forget(table, key),
    }),
    updates({
      name: `${called} Updates`,
      logAs: `sync${short}Updates`,
      notBuilt: notBuilt(`POST /api/sync/${path}-bulk`, `${one} updates`),
      table,
      route: bulk(path),
      record: (row, building) => ({
        ...{ sync: 1, id: remoteIdIn(row) },
        ...record(row, building),
        ...versionOf(row, building),
      }),
      async slowFields(row, run) {
        const password = await passwordOf?.(row, run);
        return password ? { password } : {};
      },
      accepts,
      writeBack,
    }),
    creates({
      name: `${called}s`,
      logAs: `sync${path}`,
      notBuilt: notBuilt(`/api/sync/${path}-bulk`, several),
      table,
      only: 'deleted = 0',
      route: bulk(path),
      record: (row, building) => ({ sync: 0, ...record(row, building), ...versionOf(row, building) }),
      slowFields: async (row, run) => (passwordOf ? { password: await passwordOf(row, run) } : {}),
      idIn: (answer) => (succeeded(answer) ? nth(answer.insertedIds, 0) : null),
      writeBack,
    }),
  ];
}

export const STAFF_TASKS: readonly RowTask[] = [
  ...staffTasks({
    table: 'shared_users',
    called: 'Shared User',
    short: 'User',
    record: (user) => ({ ...pick(user, 'name phone role username'), permissions: parseJson(user.permissions) ?? null }),
    // The column holds only a name, under which the password lies in the protected storage until the cloud has it.
    passwordOf: async ({ password }, run) => password && run.readPassword(password),
    // A password that was changed during the request has another name, and is still to be sent.
    writeBack: ({ id, password }) => [
      { sql: 'UPDATE shared_users SET password = NULL WHERE id = ? AND password = ?', params: [id, password] },
    ],
  }),
  ...staffTasks({
    table: 'custom_roles',
    called: 'Custom Role',
    short: 'Role',
    record: (role) => ({ ...pick(role, 'name description'), permissions: parseJson(role.permissions) ?? null }),
  }),
];
