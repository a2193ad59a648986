// Another till may delete whom this one has just sold on credit. Who has used a record since keeps it.
import { isAny, type ErpExecutor } from '../../db/executor';
import { keyOf } from '../sharing';
import { placesNaming, type RecordTable } from './forms';

/** `unsentIn` is SQL for the rows of a table that the service doesn't have as they are here. */
export async function isStillNeeded(
  exec: ErpExecutor,
  table: RecordTable,
  key: number | null,
  unsentIn: (by: RecordTable) => string = isUntold,
): Promise<boolean> {
  for (const { by, from, named } of placesNaming(table))
    if (await isAny(exec, `${from} WHERE ${unsentIn(by)} AND ${named} = ?`, [key])) return true;
  return false;
}

const isUntold = (by: RecordTable): string => `${by}.${keyOf(by)} IN (SELECT records.key FROM records
  WHERE (version <> told) = 1 AND record_table = '${by}')`;
