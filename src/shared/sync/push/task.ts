// The tasks of the push, and the three ways to make one: `creates`, `updates` and `reports`.
import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import type { Row, TableName } from '../../db/rows';
import { isPlainObject } from '../../settings/merge';
import { cloudId } from '../ids';
import { linkCreate } from '../linkCreate';
import type { RequestOptions, SyncRun } from '../run';
import { SYNCED, keyOf, type SyncedTable } from '../sharing';
import { isEdited, isNew, markLegsSent } from '../unsent';
import type { Fields } from './fields';
import { References } from './references';

interface Due {
  name: string;
  table: TableName;
  /** The rows that this task has to send. No row meets the conditions of two tasks. */
  due: string;
}

interface Texts {
  /** Its name in the log, unless that is the plain one: "syncbrands". */
  logAs: string;
  /** The name that the log gives a row that waits. */
  noun?: string;
  /** With this warning a 404 ends the page. Without, it is a failure like any other. */
  notBuilt?: string;
}

export interface RowTask extends Due, Texts {
  /** One request for a page, not one for each row. */
  wholePage?: boolean;
  /** Builds a row's request in a turn, null when there is none. Throws `Waiting` when another row has to go first. */
  pack(key: number, exec: ErpExecutor, run: SyncRun): Promise<RowRequest | null>;
}

/** Its rows go together, as one list. */
export interface ListTask extends Due {
  push(run: SyncRun): Promise<void>;
}

export type PushTask = RowTask | ListTask;

export interface Route {
  path: string;
  method?: RequestOptions['method'];
  /** The key under which the body lists the records. Without one, the record is the body. */
  envelope?: string;
}

export type Answer = Readonly<Record<string, unknown>>;

/** The request for one row, and what to do with its answer. */
export interface RowRequest {
  /** As it was read for this request. */
  row: Fields;
  route: Route;
  /** Called outside any turn. */
  record(): Promise<unknown>;
  /** Stores what the answer says of the row, in a turn of the books' queue, and tells whether the cloud accepted it. */
  settle(exec: ErpExecutor, answer: Answer, position: number): Promise<boolean>;
}

/** What `record` gets besides the row, in the turn that read the row. */
export interface Building {
  exec: ErpExecutor;
  refs: References;
  isOwnService: boolean;
}

interface Spec<T extends TableName> extends Partial<Texts> {
  name: string;
  table: T;
  /** Unless it is the bulk route of the table. */
  route?: Route | ((row: Row<T>) => Route);
  /** Narrows the rows down, where several tasks share a table. */
  only?: string;
  /** Fields that need a file or a secret to be read. The till would wait for that in a turn, so it is done outside. */
  slowFields?: (row: Row<T>, run: SyncRun) => Promise<Fields>;
  /** What else is stored when the cloud has accepted the row. `row` is as it was sent. */
  writeBack?: (row: Row<T>, answer: Answer, run: SyncRun) => SqlStatement[];
}

interface CreateSpec<T extends SyncedTable> extends Spec<T> {
  record: (row: Row<T>, building: Building) => Fields | Promise<Fields>;
  wholePage?: boolean;
  /** Goes up under a `client_uid`. By that the cloud knows a create that is repeated because its answer was lost. */
  isNamed?: true;
  /** A create lacks some fields, so a row that was edited before it was sent goes once more, as an update. */
  editFollows?: true;
  /** Finds the new cloud id in answers that don't have it in `inserted_ids`. */
  idIn?: (answer: Answer, position: number) => unknown;
}

/** Sends the rows that the cloud doesn't know, and keeps the ids that it gives them. */
export function creates<T extends SyncedTable>(spec: CreateSpec<T>): RowTask {
  const { table, isNamed, editFollows, idIn = insertedId } = spec;
  return rowTask(spec, isNew(table), async (row, key, building, run) => {
    await building.refs.assertNameFree(table, row);
    const record = await spec.record(row, building);
    return {
      record: isNamed ? { ...record, client_uid: `${run.deviceId}-${key}` } : record,
      async settle(exec, answer, position) {
        const id = cloudId(idIn(answer, position));
        if (id === null) return false;
        await linkCreate(exec, table, row, id, { editFollows, writeBack: spec.writeBack?.(row, answer, run) });
        return true;
      },
    };
  });
}

interface UpdateSpec<T extends SyncedTable> extends Spec<T> {
  record: (row: Row<T>, building: Building) => Fields | Promise<Fields>;
  accepts?: (answer: Answer) => boolean;
}

/** Sends the rows that were edited. One that is edited again meanwhile differs from the snapshot, and stays due. */
export function updates<T extends SyncedTable>(spec: UpdateSpec<T>): RowTask {
  const { table, accepts = succeeded } = spec;
  return rowTask(spec, isEdited(table), async (row, key, building, run) => {
    await building.refs.assertNameFree(table, row);
    return {
      record: await spec.record(row, building),
      async settle(exec, answer) {
        if (!accepts(answer)) return false;
        const writeBack = spec.writeBack?.(row, answer, run) ?? [];
        await exec.writeTx([markSent(table, key, row), ...markLegsSent(table, key), ...writeBack]);
        return true;
      },
    };
  });
}

export const remoteIdIn = ({ remote_id }: Fields): number => Number(remote_id);

/** Sends the edited rows of a list, each whole and with its cloud id. `called` is one of them: "Company". */
export function editsOf<T extends SyncedTable>(called: string, table: T, record: UpdateSpec<T>['record']): RowTask {
  return updates({
    name: `${called} Updates`,
    logAs: `sync${called.replace(' ', '')}Updates`,
    notBuilt: notBuilt(`POST /api/sync/${table.replaceAll('_', '-')}-bulk`, `${called.toLowerCase()} updates`),
    table,
    record: async (row, building) => ({ ...(await record(row, building)), id: remoteIdIn(row) }),
  });
}

function markSent(table: SyncedTable, key: number, row: Readonly<Record<string, unknown>>): SqlStatement {
  const { changedAt } = SYNCED[table];
  const where = `WHERE ${keyOf(table)} = ?`;
  if (!changedAt) return { sql: `UPDATE ${table} SET sync = 1 ${where}`, params: [key] };
  const time = row[changedAt];
  const snapshot: SqlValue = typeof time === 'string' ? time : null;
  return { sql: `UPDATE ${table} SET synced_last_updated = ? ${where}`, params: [snapshot, key] };
}

interface ReportSpec<T extends TableName> extends Omit<Spec<T>, 'writeBack'> {
  due: string;
  record: (row: Row<T>, building: Building) => Fields | number | null;
  accepts?: (answer: Answer) => boolean;
  /** Makes the row due no longer. */
  writeBack: (key: number, answer: Answer) => SqlStatement[];
}

/** Reports each row that meets a condition, such as a deletion. */
export function reports<T extends TableName>({ writeBack, ...spec }: ReportSpec<T>): RowTask {
  const { accepts = succeeded } = spec;
  return rowTask(spec, spec.due, async (row, key, building) => ({
    record: spec.record(row, building),
    async settle(exec, answer) {
      if (!accepts(answer)) return false;
      await exec.writeTx(writeBack(key, answer));
      return true;
    },
  }));
}

type Packed = { record: Fields | number | null } & Pick<RowRequest, 'settle'>;

function rowTask<T extends TableName>(
  spec: Spec<T> & Pick<RowTask, 'wholePage'>,
  condition: string,
  pack: (row: Row<T>, key: number, building: Building, run: SyncRun) => Promise<Packed>,
): RowTask {
  const { name, table, noun, notBuilt, wholePage, slowFields } = spec;
  const { logAs = `sync${name.toLowerCase()}`, route = bulk(table.replaceAll('_', '-')) } = spec;
  const due = spec.only ? `${condition} AND ${spec.only}` : condition;
  return {
    ...{ name, table, due, logAs, noun, notBuilt, wholePage },
    async pack(key, exec, run) {
      const row = await dueRow(exec, table, due, key);
      if (!row) return null;
      const { record, settle } = await pack(
        row,
        key,
        { exec, refs: new References(exec), isOwnService: run.isOwnService },
        run,
      );
      return {
        row,
        route: typeof route === 'function' ? route(row) : route,
        record: async () =>
          slowFields && typeof record === 'object' ? { ...record, ...(await slowFields(row, run)) } : record,
        settle,
      };
    },
  };
}

export async function dueRow<T extends TableName>(
  exec: ErpExecutor,
  table: T,
  due: string,
  key: number,
): Promise<Row<T> | undefined> {
  return (await exec.query<Row<T>>(`SELECT * FROM ${table} WHERE ${keyColumnOf(table)} = ? AND ${due}`, [key]))[0];
}

/** SQLite knows every table's key by this name, also where none is declared. */
export const keyColumnOf = (table: TableName): string => `${table}.rowid`;

export const succeeded = (answer: Answer): boolean => answer.success === true;

/** The error for the one record that was sent. An answer marked as a success can have one too. */
export const failedChunkOf = ({ failedChunks }: Answer): Answer | undefined =>
  Array.isArray(failedChunks) ? failedChunks.filter(isPlainObject).find(({ index }) => index === 0) : undefined;

/** An element of what should be a list. */
export const nth = (list: unknown, position: number): unknown => (Array.isArray(list) ? list[position] : undefined);

const insertedId = (answer: Answer, position: number): unknown =>
  succeeded(answer) ? nth(answer.inserted_ids, position) : null;

export const bulk = (list: string, envelope = list.replaceAll('-', '_')): Route => ({
  path: `/api/sync/${list}-bulk`,
  envelope,
});

export const notBuilt = (route: string, skipped: string): string =>
  `${route} isn't implemented on the backend yet (404), skipping ${skipped} for now`;
