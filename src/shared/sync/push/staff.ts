// The shop's staff and its own roles.
import { parseJson } from '#basics/parseJson';
import type { SqlStatement } from '../../db/executor';
import { NOW } from '../../db/migrations/schema';
import type { Row } from '../../db/rows';
import { CLOUD_BOOKS_KEY } from '../../erp/write/stock';
import { LEFT, STAFF_NOTES } from '../cloudBooks';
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

interface StaffList<T extends 'shared_users' | 'custom_roles'> {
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

/** How the keys in `app_kv` begin that say who was removed, and when. */
const DISMISSED = `${STAFF_NOTES}dismissed.`;
const BOOKS = `(SELECT value FROM app_kv WHERE key = '${CLOUD_BOOKS_KEY}')`;
/** SQL for such keys: the name, and at TAVO's own service the id, which another one may give again. */
const BY_NAME = `'${DISMISSED}name.' || lower(username)`;
const BY_ID = `'${DISMISSED}' || ${BOOKS} || '.' || remote_id`;

/** Deletes the row of somebody who is gone from the service. An older copy of it may still have them, or a former service. */
export const forget = (table: 'shared_users' | 'custom_roles', key: number): SqlStatement[] => [
  ...(table === 'shared_users' ? [BY_NAME, BY_ID] : []).map((name) => ({
    sql: `INSERT OR REPLACE INTO app_kv (key, value) SELECT ${name}, max(${NOW}, last_updated) FROM shared_users WHERE id = ? AND ${name} IS NOT NULL`,
    params: [key],
  })),
  { sql: `DELETE FROM ${table} WHERE id = ?`, params: [key] },
];

/** Whoever was removed before is removed once more: at a service to which the shop has come back, if nobody has edited them since. */
export const REMOVE_DISMISSED: SqlStatement = {
  sql: `UPDATE shared_users SET deleted = 1 WHERE deleted = 0 AND (EXISTS (SELECT 1 FROM app_kv WHERE key = ${BY_ID})
    OR EXISTS (SELECT 1 FROM app_kv AS gone JOIN app_kv AS away ON away.key = '${LEFT}' || ${BOOKS} AND away.value < gone.value
      WHERE gone.key = ${BY_NAME} AND gone.value >= last_updated))`,
};

/** By it the service knows what it has later changes of, and a till an older copy of the service. */
const timesOf = ({ last_updated, times }: Row<'shared_users' | 'custom_roles'>, { isOwnService }: Building): Fields =>
  isOwnService ? { last_updated, times } : {};

/** Removals and edits go first, since they may free the user name that a new user takes. */
function staffTasks<T extends 'shared_users' | 'custom_roles'>(list: StaffList<T>): readonly RowTask[] {
  const { table, called, short, record, passwordOf, writeBack } = list;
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
      record: (row, building) => ({ ids: [remoteIdIn(row)], ...timesOf(row, building) }),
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
        ...timesOf(row, building),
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
      record: (row, building) => ({ sync: 0, ...record(row, building), ...timesOf(row, building) }),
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
    record: (role, { isOwnService }) => ({
      ...pick(role, 'name description'),
      // By that the users of the role name it.
      ...(isOwnService && { local_id: role.local_id }),
      permissions: parseJson(role.permissions) ?? null,
    }),
  }),
];
