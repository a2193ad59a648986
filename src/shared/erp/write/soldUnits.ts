import type { ErpExecutor } from '../../db/executor';
import type { LedgerLine } from '../../records/documents';
import { withoutDust } from '../../rules/amounts';
import { unitFactor } from '../../rules/units';
import { unitsForSale, type SoldInUnits } from '../../rules/unitsForSale';
import { conversionsOfShop, sizeOf } from './stock';

/** How much one moves as it is called. */
const callOf = (line: LedgerLine): string => `${sizeOf(line)} ${line.soldUnit}`;

/**
 * Lets lines say what they move: a page could sell "1 Pkt" and take four. What no unit fits is called packets. Those of a stored
 * document keep its units as they were then.
 */
export async function calledByWhatTheyMove(
  exec: ErpExecutor,
  lines: readonly LedgerLine[],
  stored: readonly LedgerLine[] = [],
): Promise<LedgerLine[]> {
  const [items, units, conversions] = await Promise.all([
    exec.query<SoldInUnits & { id: number }>(
      `SELECT id, unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate,
          pack_quantity AS packQty
        FROM products WHERE id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(lines.map(({ itemId }) => itemId))],
    ),
    exec.query<{ id: number; name: string }>('SELECT id, code AS name FROM units'),
    conversionsOfShop(exec),
  ]);
  const nameOf = (unitId: number | null): string => units.find(({ id }) => id === unitId)?.name ?? '';
  return lines.map((line) => {
    const item = items.find(({ id }) => id === line.itemId);
    const was = stored[line.storedLine ?? -1];
    if (!item || (was?.itemId === item.id && callOf(was) === callOf(line))) return line;
    const { qty, unitId, soldQty = qty, soldUnit } = line;
    const holds = unitFactor(item, unitId, conversions);
    const size = (qty * holds) / soldQty;
    const ofSize = unitsForSale(item, nameOf, conversions).filter(({ factor }) => withoutDust(factor / size) === 1);
    const unit = ofSize.find(({ short }) => short === soldUnit) ?? ofSize[0];
    return unit
      ? { ...line, soldUnit: unit.short }
      : // A unit that nothing links to the item's own moves as much as that.
        { ...line, soldQty: undefined, soldUnit: nameOf(holds === 1 ? item.unitId : unitId) };
  });
}
