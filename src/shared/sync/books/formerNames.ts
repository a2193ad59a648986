// What two tills have each made before they met goes by the name of one of them. All tills remember the other one, as backups from
// before still have it.
import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import type { RecordTable } from './forms';

/** In `app_kv`, before a former name: the present one. */
const NOTE = 'sync.formerName.';
const IS_NOTE = `key > '${NOTE}' AND key < '${NOTE.slice(0, -1)}/'`;

/** SQL for how a record is called now that `name` may once have stood for. */
export const presentName = (name: string): string =>
  `coalesce((SELECT value FROM app_kv WHERE key = '${NOTE}' || (${name})), ${name})`;

/** The row of a table goes by this name from now on. */
export const nameAnew = (table: RecordTable, key: number, uid: string): SqlStatement[] => [
  {
    sql: `INSERT OR REPLACE INTO app_kv (key, value) SELECT '${NOTE}' || uid, ? FROM records
      WHERE record_table = ? AND key = ? AND uid <> ?`,
    params: [uid, table, key, uid],
  },
  { sql: 'DELETE FROM records WHERE record_table = ? AND key = ? AND uid <> ?', params: [table, key, uid] },
];

/** Those of each record that has any, as its till tells them to the others. */
export async function formerNamesOf(exec: ErpExecutor, uids: readonly string[]): Promise<Map<string, string>> {
  const found = await exec.query<{ uid: string; names: string }>(
    `SELECT value AS uid, json_group_array(substr(key, ${NOTE.length + 1})) AS names FROM app_kv
      WHERE ${IS_NOTE} AND value IN (SELECT value FROM json_each(?)) GROUP BY value`,
    [JSON.stringify(uids)],
  );
  return new Map(found.map(({ uid, names }) => [uid, names]));
}

export const noteFormerNames = (uid: string, names: SqlValue): SqlStatement => ({
  sql: `INSERT OR REPLACE INTO app_kv (key, value) SELECT '${NOTE}' || value, ? FROM json_each(?)`,
  params: [uid, names],
});

/** Gives the records of a backup the names that they have in the books that it replaces. */
export const RECOGNISE_FORMER_NAMES = `
INSERT OR REPLACE INTO main.app_kv (key, value) SELECT key, value FROM replaced.app_kv WHERE ${IS_NOTE};
UPDATE OR IGNORE main.records SET uid = present.value FROM replaced.app_kv AS present
WHERE ${IS_NOTE.replaceAll('key', 'present.key')} AND records.uid = substr(present.key, ${NOTE.length + 1});`;
