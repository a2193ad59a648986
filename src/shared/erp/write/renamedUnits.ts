import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { UnitRow } from '../../records/items';
import { isTypedBackwards, tellingName } from '../../rules/unitNames';
import { exactRateOfPack, rateOfPack, unitFactor, type Units, type UnitsOfItem } from '../../rules/units';
import { namesOfUnits, unitsOfShop } from './stock';

type Names = Pick<UnitRow, 'full' | 'short'>;

/** Items that have the same two units and the same rate between them. */
interface Alike extends UnitsOfItem {
  /** One of them. */
  name: string;
  count: number;
}

interface Kept {
  statements: SqlStatement[];
  /** The items whose units can't say under the new name what they say now: "Mango and 3 more". */
  contradicted?: string;
}

/**
 * "1 Pcs = 24 Ctn" is read as a carton of 24, because nobody puts cartons into a piece. Under a name that says nothing, it
 * would be a 24th of a piece. So the rates that the new name would turn round are stored the right way round with it, and
 * a pack holds what it held.
 */
export async function keepPacks(
  exec: ErpExecutor,
  unitId: number,
  renamed: Names,
  renamedBy: 'this till' | 'another till',
): Promise<Kept> {
  // The other till sends its own copy of the items.
  const isSent = renamedBy === 'this till';
  const before = await unitsOfShop(exec);
  const newName = tellingName(renamed);
  if (newName === before.nameOf(unitId)) return { statements: [] };
  const nameOf: Units['nameOf'] = (id) => (id === unitId ? newName : before.nameOf(id));

  const conversions = before.conversions.map((one) => {
    const isBackwards = ({ nameOf: called }: Pick<Units, 'nameOf'>) =>
      isTypedBackwards(one.factor, called(one.bigUnitId), called(one.smallUnitId));
    return isBackwards(before) && !isBackwards({ nameOf }) ? { ...one, factor: exactRateOfPack(one.factor) } : one;
  });
  const after: Units = { conversions, nameOf };
  // Each of two tills may have renamed one unit, and only the two names together turn a conversion round. Then no till but
  // the one that hears of the second name can tell the others what it means.
  const statements: SqlStatement[] = conversions
    .filter((one) => !before.conversions.includes(one))
    .map(({ bigUnitId, smallUnitId, factor }) => ({
      sql: 'UPDATE unit_conversions SET factor = ?, unsent = 1 WHERE big_unit_id = ? AND small_unit_id = ?',
      params: [factor, bigUnitId, smallUnitId],
    }));

  const items = await exec.query<Alike>(
    `SELECT unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate, min(name) AS name, count(*) AS count
      FROM products WHERE ? IN (unit, secondary_unit_id) AND unit <> secondary_unit_id
      GROUP BY unit, secondary_unit_id, conversion_rate`,
    [unitId],
  );
  const contradicted: Alike[] = [];
  for (const item of items) {
    const { unitId: base, secondaryUnitId: second, conversionRate: rate } = item;
    const held = unitFactor(item, second, before);
    if (isSameSize(held, unitFactor(item, second, after))) continue;
    // A rate below 1 says that the second unit is the bigger one, and nothing says the opposite against the names.
    if (held < 1) contradicted.push(item);
    else
      statements.push({
        sql: `UPDATE products SET conversion_rate = ?, updated_at = coalesce(?, updated_at)
          WHERE unit = ? AND secondary_unit_id = ? AND conversion_rate IS ?`,
        params: [rateOfPack(held), isSent ? new Date().toISOString() : null, base ?? null, second ?? null, rate],
      });
  }
  const [first] = contradicted;
  if (!first) return { statements };
  const others = contradicted.reduce((sum, { count }) => sum + count, -1);
  return { statements, contradicted: others > 0 ? `${first.name} and ${others} more` : first.name };
}

/** An item's rate, so that it means the same at a till that calls the units otherwise. */
export async function rateForAnyNames(exec: ErpExecutor, item: UnitsOfItem): Promise<number | null> {
  const { unitId, secondaryUnitId, conversionRate: rate } = item;
  if (!rate || rate <= 1 || !unitId || !secondaryUnitId) return rate;
  const nameOf = await namesOfUnits(exec, [unitId, secondaryUnitId]);
  return isTypedBackwards(rate, nameOf(unitId), nameOf(secondaryUnitId)) ? rateOfPack(rate) : rate;
}

const isSameSize = (one: number, other: number): boolean => Math.abs(one / other - 1) < 1e-9;
