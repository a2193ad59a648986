// What no cloud service gets, taken over from the books that a restore replaces. The records that it belongs to may come
// back only with the next pull, so it waits in `app_kv` under their cloud ids.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { linkToCloudBooks, linkedCloudBooks } from '../cloudBooks';
import { ITEM_LISTS as LISTS, TAX_COLUMNS } from '../onlyHere';
import { WAITING_FOR_PULL as PREFIX } from '../sharing';
import { goesOnFromBackup } from '../origins';

type List = keyof typeof LISTS;
const LIST_NAMES = Object.keys(LISTS) as List[];

/** Notes what the attached books hold, and stores what belongs to records that the restored ones have. */
export async function carryOver(exec: ErpExecutor): Promise<void> {
  const [own, theirs] = [await linkedCloudBooks(exec), await linkedCloudBooks(exec, 'cloud')];
  if (own === null) await linkToCloudBooks(exec, theirs, async () => undefined);
  // The ids of another service name other records.
  else if (own !== theirs) return;
  // A list that is empty now was emptied by hand, unless the books were filled from the cloud, which has no such lists.
  const join = (await goesOnFromBackup(exec)) ? 'LEFT JOIN' : 'JOIN';
  await exec.writeTx([NOTE_TAX_NUMBERS, ...LIST_NAMES.map((list) => noteList(list, join)), ADD_CLOSED_YEARS]);
  await storeCarriedOver(exec);
}

/** Runs after every pull. */
export async function storeCarriedOver(exec: ErpExecutor): Promise<void> {
  const waiting = await exec.query('SELECT 1 FROM app_kv WHERE key GLOB ? LIMIT 1', [`${PREFIX}*`]);
  if (waiting.length > 0) await exec.writeTx([...STORE_TAX_NUMBERS, ...LIST_NAMES.flatMap(storeList)]);
}

const NOTE_TAX_NUMBERS: SqlStatement = {
  sql: `INSERT OR REPLACE INTO app_kv (key, value)
    SELECT '${PREFIX}sales.' || remote_id, json_array(${TAX_COLUMNS}) FROM cloud.sales AS later
    WHERE remote_id IS NOT NULL AND tax_authority_status <> 'not_applicable' AND NOT EXISTS (
      SELECT 1 FROM main.sales AS own WHERE own.remote_id = later.remote_id
        AND ${TAX_COLUMNS.map((column) => `own.${column} IS later.${column}`).join(' AND ')})`,
};

const noteList = (list: List, join: string): SqlStatement => {
  const fields = LISTS[list].map((column) => {
    const value =
      column === 'raw_material_id'
        ? '(SELECT remote_id FROM cloud.products AS material WHERE material.id = line.raw_material_id)'
        : `line.${column}`;
    return `'${column}', ${value}`;
  });
  return {
    sql: `INSERT OR REPLACE INTO app_kv (key, value)
      SELECT '${PREFIX}${list}.' || item.remote_id, json_group_array(json_object(${fields})) FILTER (WHERE line.id IS NOT NULL)
      FROM cloud.products AS item ${join} cloud.${list} AS line ON line.product_id = item.id
      WHERE item.remote_id IS NOT NULL GROUP BY item.id`,
  };
};

/** The last one that was closed is in force. */
const ADD_CLOSED_YEARS: SqlStatement = {
  sql: `INSERT INTO fiscal_year_closes (period_start, period_end, closed_at)
    SELECT period_start, period_end, closed_at FROM cloud.fiscal_year_closes
    WHERE closed_at > coalesce((SELECT max(closed_at) FROM main.fiscal_year_closes), '') ORDER BY id`,
};

/** The notes whose record is here, with its key. */
const arrived = (table: 'sales' | List): string => {
  const owner = table === 'sales' ? 'sales' : 'products';
  const prefix = `${PREFIX}${table}.`;
  return `(SELECT note.key, note.value, owner.id AS owner_id FROM app_kv AS note
    CROSS JOIN ${owner} AS owner ON owner.remote_id = CAST(substr(note.key, ${prefix.length + 1}) AS INTEGER)
    WHERE note.key GLOB '${prefix}*'${table === 'product_bom_items' ? ` AND NOT EXISTS (${MISSING_MATERIAL})` : ''})`;
};

const MATERIAL = "(SELECT id FROM products WHERE remote_id = line.value ->> 'raw_material_id')";
const MISSING_MATERIAL = `SELECT 1 FROM json_each(note.value) AS line
  WHERE line.value ->> 'raw_material_id' IS NOT NULL AND ${MATERIAL} IS NULL`;

const forget = (table: 'sales' | List): SqlStatement => ({
  sql: `DELETE FROM app_kv WHERE key IN (SELECT key FROM ${arrived(table)})`,
});

const STORE_TAX_NUMBERS: readonly SqlStatement[] = [
  {
    sql: `UPDATE sales SET ${TAX_COLUMNS.map((column, at) => `${column} = note.value ->> ${at}`)}
      FROM app_kv AS note WHERE note.key GLOB '${PREFIX}sales.*'
        AND sales.remote_id = CAST(substr(note.key, ${`${PREFIX}sales.`.length + 1}) AS INTEGER)`,
  },
  forget('sales'),
];

function storeList(list: List): SqlStatement[] {
  const values = LISTS[list].map((column) => (column === 'raw_material_id' ? MATERIAL : `line.value ->> '${column}'`));
  return [
    { sql: `DELETE FROM ${list} WHERE product_id IN (SELECT owner_id FROM ${arrived(list)})` },
    {
      sql: `INSERT INTO ${list} (product_id, ${LISTS[list]}) SELECT note.owner_id, ${values}
        FROM ${arrived(list)} AS note, json_each(note.value) AS line`,
    },
    forget(list),
  ];
}
