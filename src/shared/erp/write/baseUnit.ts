import type { ErpExecutor } from '../../db/executor';
import type { ItemChanges, ItemRow } from '../../records/items';
import { formerUnitHolds } from '../../rules/units';
import { HAS_OTHER_TILLS_KEY } from './series';
import { conversionsOfShop } from './stock';

/**
 * Refuses another base unit for an item that was bought or sold, if the shop knows how many of the old one it makes:
 * 113 pieces would become 113 boxes. Any other change only names the same count rightly, as from pieces to kilos. Another till that
 * knows the item may have sold it since.
 */
export async function assertBaseUnitFits(exec: ErpExecutor, changes: ItemChanges, stored: ItemRow): Promise<void> {
  const { id, name, unitId: before } = stored;
  const { unitId: after } = changes;
  if (!before || !after || before === after) return;
  if (formerUnitHolds(stored, { ...stored, ...changes }, await conversionsOfShop(exec)) === 1) return;
  const [used] = await exec.query<{ here: number }>(
    `SELECT 1 AS here FROM sale_items WHERE product_id = ? UNION ALL SELECT 1 FROM purchase_items WHERE product_id = ?
      UNION ALL SELECT 0 FROM records JOIN app_kv ON app_kv.key = '${HAS_OTHER_TILLS_KEY}'
        WHERE record_table = 'products' AND records.key = ? AND told <> 0 LIMIT 1`,
    [id, id, id],
  );
  if (!used) return;
  const units = await exec.query<{ id: number; name: string }>('SELECT id, name FROM units WHERE id IN (?, ?)', [
    before,
    after,
  ]);
  const [old, other] = [before, after].map((unit) => units.find(({ id }) => id === unit)?.name);
  throw new Error(
    `${name} ${used.here ? 'has' : 'may have'} been bought or sold in ${old}${used.here ? '' : ' on another till'}, and its stock counts in ${old}. Keep ${old} as its base unit, and choose ${other} as its secondary unit.`,
  );
}
