// A new row's `client_uid` begins with the id of the device that made it. After a backup was restored on another
// device, the first one may have sent some of the rows since, or may still send them. Both must use the same
// `client_uid`, or the cloud would store those rows twice.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import type { TableName } from '../db/rows';
import type { AttachedBooks } from './cloudBooks';
import type { SyncRun } from './run';
import { SYNCED, editTimeOf, keyOf, type SyncedTable } from './sharing';

const KEY = 'sync.devices';

interface Devices {
  /** The one that these books are on. */
  present: string;
  /**
   * Names the books in which the present device gives out keys. Only books with the same name have a record under the
   * same key. Missing in books of an earlier version, which are named by their device alone.
   */
  keys?: string | undefined;
  /** The devices that the books were on before, oldest first. */
  former: FormerDevice[];
}

interface FormerDevice {
  deviceId: string;
  /** The highest key of every table at that time. */
  lastKeys: LastKeys;
  /** The latest edit in every table at that time. Missing where the present device goes on under another name. */
  lastEdits?: Partial<Record<SyncedTable, string | null>>;
}

/** The highest key of each table at some time. */
export type LastKeys = Partial<Record<TableName, number | null>>;

/**
 * Runs at every start, before anything is stored. Until then, all rows were made on the device that is noted in the
 * books.
 */
export async function noteDevice(exec: ErpExecutor, deviceId: string): Promise<void> {
  const noted = await notedDevices(exec);
  if (noted?.present === deviceId) return;
  const former = noted ? [...noted.former, await formerDevice(exec, noted.present)] : [];
  await exec.writeTx([noteOf({ present: deviceId, keys: nameNow(deviceId), former })]);
}

/** The same run, with the id of the device that made this row. */
export async function asFirstDevice(exec: ErpExecutor, run: SyncRun, table: TableName, key: number): Promise<SyncRun> {
  const first = (await notedDevices(exec))?.former.find(({ lastKeys }) => key <= (lastKeys[table] ?? 0));
  return first ? { ...run, deviceId: first.deviceId } : run;
}

/**
 * The device that made the latest edit of a row. The first one may be in use still, and edit its own copy of the row. Under
 * one name the cloud would take both edits for those of one till.
 */
export async function editorOf(
  exec: ErpExecutor,
  run: Pick<SyncRun, 'deviceId'>,
  table: SyncedTable,
  key: number,
  editedAt: string,
): Promise<string> {
  const noted = await notedDevices(exec);
  const later = noted?.former.findLast(({ lastKeys }) => key <= (lastKeys[table] ?? 0));
  const isLater = later?.lastEdits && editedAt > (later.lastEdits[table] ?? '');
  return noted && isLater ? noted.present : run.deviceId;
}

async function formerDevice(exec: ErpExecutor, deviceId: string): Promise<FormerDevice> {
  const columns = (Object.keys(SYNCED) as SyncedTable[]).flatMap((table) => {
    const time = editTimeOf(table);
    return time ? [`(SELECT max(${time}) FROM ${table}) AS ${table}`] : [];
  });
  const [lastEdits = {}] = await exec.query<NonNullable<FormerDevice['lastEdits']>>(`SELECT ${columns.join(', ')}`);
  return { deviceId, lastKeys: await lastKeysIn(exec), lastEdits };
}

/**
 * Has every row that these tables hold now sent under a name that the cloud has never heard. It would take a record
 * under its old one to be deleted already, and an edit to be a repeated one.
 */
export async function nameRowsAnew(exec: ErpExecutor, tables: readonly SyncedTable[]): Promise<SqlStatement> {
  const { present, keys } = (await notedDevices(exec)) ?? { present: '' };
  return noteOf({ present, keys, former: [{ deviceId: nameNow(present), lastKeys: await lastKeysIn(exec, tables) }] });
}

const nameNow = (deviceId: string): string => `${deviceId}.${Date.now().toString(36)}`;

const noteOf = (devices: Devices): SqlStatement => ({
  sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)',
  params: [KEY, JSON.stringify(devices)],
});

/**
 * Names the books in which a key stands for one record, now and ever after. A shop's own backups have its name, those of
 * any other computer have another.
 */
export async function nameOfKeys(exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<string | undefined> {
  const noted = await notedDevices(exec, books);
  return noted?.keys ?? noted?.present;
}

export async function notedDevices(exec: ErpExecutor, books: AttachedBooks = 'main'): Promise<Devices | undefined> {
  const [noted] = await exec.query<{ value: string }>(`SELECT value FROM ${books}.app_kv WHERE key = ?`, [KEY]);
  return noted && (JSON.parse(noted.value) as Devices);
}

export async function lastKeysIn(
  exec: ErpExecutor,
  tables = Object.keys(SYNCED) as readonly SyncedTable[],
): Promise<LastKeys> {
  const columns = tables.map((table) => `(SELECT max(${keyOf(table)}) FROM ${table}) AS ${table}`);
  const [lastKeys = {}] = await exec.query<LastKeys>(`SELECT ${columns}`);
  return lastKeys;
}
