// The tax authority mustn't hear of a sale twice. So a restore notes what the replaced books say of it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { note } from '../../db/noted';
import { TAX_COLUMNS } from '../onlyHere';
import type { SharedRecord } from './pack';

/** In `app_kv`, before the name of the sale. */
const REPORTED = 'tax.reported.';
const IS_NOTE = `key > '${REPORTED}' AND key < 'tax.reported/'`;

/** Gives the restored sales the fiscal numbers that the books attached as `replaced` know. */
export async function keepTaxReports(exec: ErpExecutor): Promise<void> {
  await exec.writeTx([
    { sql: `INSERT OR REPLACE INTO main.app_kv (key, value) SELECT key, value FROM replaced.app_kv WHERE ${IS_NOTE}` },
    {
      sql: `INSERT OR REPLACE INTO main.app_kv (key, value) SELECT '${REPORTED}' || uid, json_array(${TAX_COLUMNS.join(', ')})
        FROM replaced.sales CROSS JOIN replaced.records AS later ON record_table = 'sales' AND later.key = sales.id
        WHERE tax_authority_status = 'synced'
          AND version IS NOT (SELECT version FROM main.records AS known WHERE known.uid = later.uid)`,
    },
    STORE_REPORTS,
  ]);
}

/** The same with one record that only the service has so. */
export const keepTaxReport = ({ uid, table, body }: SharedRecord): SqlStatement[] =>
  table === 'sales' && body?.tax_authority_status === 'synced'
    ? [note(REPORTED + uid, JSON.stringify(TAX_COLUMNS.map((column) => body[column] ?? null))), STORE_REPORTS]
    : [];

const STORE_REPORTS: SqlStatement = {
  sql: `UPDATE main.sales SET ${TAX_COLUMNS.map((column, at) => `${column} = report.value ->> ${at}`).join(', ')}
    FROM main.app_kv AS report CROSS JOIN main.records ON uid = substr(report.key, ${REPORTED.length + 1})
    WHERE report.${IS_NOTE.replace('AND key', 'AND report.key')} AND record_table = 'sales' AND records.key = sales.id
      AND tax_authority_status <> 'synced'`,
};
