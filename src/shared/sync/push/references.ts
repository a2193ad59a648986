import { isAny, type ErpExecutor } from '../../db/executor';
import { asDeletion } from '../linkCreate';
import { keyOf, type SyncedTable } from '../sharing';
import type { Fields } from './fields';

/** Thrown for a row that can't be sent before another one. It stays pending, and the message tells the log why. */
export class Waiting extends Error {}

/** Translates the local ids in a row into the cloud's. Sent as it is, a local id would name another record there. */
export class References {
  constructor(private readonly exec: ErpExecutor) {}

  /** The cloud's id of the row that a column names, null for a deleted one. Throws `Waiting` for one never sent. */
  async of<C extends string>(
    table: SyncedTable,
    row: Record<C, number | null>,
    column: C,
    called: string = column,
  ): Promise<number | null> {
    const localId = row[column];
    if (!localId) return localId;
    const [parent] = await this.exec.query<{ remote_id: number | null; sync: number }>(
      `SELECT remote_id, sync FROM ${table} WHERE ${keyOf(table)} = ?`,
      [localId],
    );
    if (!parent) return null;
    // An earlier version marked rows as sent without an id. None will come, so nothing waits for it.
    if (parent.remote_id === null && parent.sync === 0) throw new Waiting(`${called} ${localId} has no remote_id yet`);
    return parent.remote_id;
  }

  /** A party that is gone becomes 0, the walk-in. */
  async party<C extends string>(row: Record<C, number | null>, column: C, called?: string): Promise<number | null> {
    return row[column] === null ? null : ((await this.of('companies', row, column, called)) ?? 0);
  }

  /** The item and unit of a document's line. Without the unit's conversions the cloud would count boxes as pieces. */
  async line(line: { product_id: number; product_unit_id: number | null }) {
    const unsent = `unit_conversions WHERE ${CONVERSION_UNSENT} AND ? IN (big_unit_id, small_unit_id)`;
    if (await isAny(this.exec, unsent, [line.product_unit_id]))
      throw new Waiting(`a conversion of unit ${line.product_unit_id} has not been sent yet`);
    return {
      product_id: await this.of('products', line, 'product_id'),
      product_unit_id: await this.of('units', line, 'product_unit_id'),
    };
  }

  /** Throws `Waiting` while a deleted record still holds this number, code or name in the cloud, as after an edit. */
  async assertNameFree(table: SyncedTable, row: Fields): Promise<void> {
    const earlier = await unsentDeletionOf(this.exec, table, row);
    if (earlier) throw new Waiting(`the deletion of the earlier ${earlier.reference} has not been sent yet`);
  }
}

/** The deletion of a record under the same number, code or name that the cloud hasn't heard of. */
export async function unsentDeletionOf(exec: ErpExecutor, table: SyncedTable, row: Fields) {
  const { type, reference } = asDeletion(table, row);
  if (!type || reference === null) return undefined;
  const [deletion] = await exec.query<{ id: number }>(
    'SELECT del_id AS id FROM deleted_tavo WHERE sync = 0 AND +type = ? AND reference = ? COLLATE NOCASE LIMIT 1',
    [type, reference],
  );
  return deletion && { ...deletion, type, reference };
}

export const CONVERSION_UNSENT = 'unsent = 1 AND factor > 0';
