// Another till may delete a customer to whom this one has just sold on credit, or an account into which it has just been
// paid. Who has used a record since keeps it: the debt and the money would have no name.
import type { ErpExecutor } from '../../db/executor';
import type { TableName } from '../../db/rows';
import { FORM, RECORD_TABLES, keyOf, type Part, type RecordTable } from './forms';
import type { Known } from './pack';

export async function isStillNeeded(exec: ErpExecutor, { record_table: table, key }: Known): Promise<boolean> {
  for (const { by, from, where } of usesOf(table)) {
    const sql = `SELECT 1 FROM records CROSS JOIN ${from} WHERE (records.version <> records.told) = 1 AND records.record_table = '${by}'
      AND records.version <> abs(records.told) AND row0.${keyOf(by)} = records.key AND ${where}`;
    if ((await exec.query(`${sql} LIMIT 1`, [key])).length > 0) return true;
  }
  return false;
}

/** A way in which records of one table name one of another: the tables to go through, and the condition for its key. */
interface Use {
  by: RecordTable;
  from: string;
  where: string;
}

const USES = new Map<RecordTable, Use[]>();

function usesOf(table: RecordTable): Use[] {
  const known = USES.get(table);
  if (known) return known;
  const found = RECORD_TABLES.flatMap((by) => {
    const ways = (form: Pick<Part, 'names' | 'parts'>, from: string, depth: number): Use[] => [
      ...Object.entries(form.names ?? {}).flatMap(([column, named]) =>
        named === table ? [{ by, from, where: `row${depth}.${column} = ?` }] : [],
      ),
      ...(Object.entries(form.parts ?? {}) as [TableName, Part][]).flatMap(([part, deeper]) => {
        const own = `row${depth + 1}`;
        const only = deeper.only ? ` AND ${deeper.only.replaceAll(`${part}.`, `${own}.`)}` : '';
        return ways(
          deeper,
          `${from} CROSS JOIN ${part} AS ${own} ON ${own}.${deeper.of} = row${depth}.id${only}`,
          depth + 1,
        );
      }),
    ];
    return ways(FORM[by], `${by} AS row0`, 0);
  });
  USES.set(table, found);
  return found;
}
