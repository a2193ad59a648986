// Another till may delete a customer to whom this one has just sold on credit, or an account into which it has just been
// paid. Who has used a record since keeps it: the debt and the money would have no name.
import type { ErpExecutor } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { FORM, RECORD_TABLES, keyOf, type Part, type RecordTable } from './forms';
import type { Known } from './pack';

export async function isStillNeeded(exec: ErpExecutor, { record_table: table, key }: Known): Promise<boolean> {
  // No page would show the expenses of a category that is gone.
  if (table === 'expense_categories' && (await isAny(exec, 'SELECT 1 FROM expenses WHERE category_id = ?', key))) return true;
  for (const sql of usesOf(table)) if (await isAny(exec, sql, key)) return true;
  return false;
}

const isAny = async (exec: ErpExecutor, sql: string, key: number | null): Promise<boolean> =>
  (await exec.query(`${sql} LIMIT 1`, [key])).length > 0;

const USES = new Map<RecordTable, string[]>();

/** Queries for the records that name one of this table, and that no other till has heard of. */
function usesOf(table: RecordTable): string[] {
  const known = USES.get(table);
  if (known) return known;
  const found = RECORD_TABLES.flatMap((by) => {
    const unsent = `SELECT 1 FROM records CROSS JOIN ${by} AS row0 ON row0.${keyOf(by)} = records.key`;
    const where = `WHERE (records.version <> records.told) = 1 AND records.record_table = '${by}' AND records.version <> abs(records.told)`;
    const ways = (form: Pick<Part, 'names' | 'parts'>, from: string, depth: number): string[] => [
      ...Object.entries(form.names ?? {}).flatMap(([column, named]) =>
        named === table ? [`${from} ${where} AND row${depth}.${column} = ?`] : [],
      ),
      ...(Object.entries(form.parts ?? {}) as [TableName, Part][]).flatMap(([part, deeper]) => {
        const own = `row${depth + 1}`;
        const only = deeper.only ? ` AND ${deeper.only.replaceAll(`${part}.`, `${own}.`)}` : '';
        return ways(deeper, `${from} CROSS JOIN ${part} AS ${own} ON ${own}.${deeper.of} = row${depth}.id${only}`, depth + 1);
      }),
    ];
    return ways(FORM[by], unsent, 0);
  });
  USES.set(table, found);
  return found;
}
