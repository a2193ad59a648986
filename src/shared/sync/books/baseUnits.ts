// One till may change the unit in which an item is counted, while another moves it for the first time. What is in the shared books
// counts in the unit that the service knows. So whoever comes second says in the new unit what was moved in the former one.
import { isAny, type ErpExecutor, type SqlStatement, type SqlValue } from '../../db/executor';
import { conversionsOfShop, type FormerMove } from '../../erp/write/stock';
import { num, str } from '../../records/values';
import { formerUnitHolds, type UnitsOfItem } from '../../rules/units';
import { tellCounted } from './differences';
import { MOVEMENTS } from './figures';
import type { RecordTable } from './forms';
import { IS_DUE, UNASKED, rowsIn, type Body } from './pack';

/** Goes before an item that another till counts in another unit: what nobody has heard of yet was moved in the one it has here. */
export async function recountUnsent(
  exec: ErpExecutor,
  item: number,
  { unit, secondary_unit_id, conversion_rate }: Record<string, SqlValue>,
): Promise<SqlStatement[]> {
  const after = { unitId: num(unit), secondaryUnitId: num(secondary_unit_id), conversionRate: num(conversion_rate) };
  const [before] = await exec.query<UnitsOfItem & { uid: string }>(
    `SELECT uid, ${UNITS} FROM products JOIN records ON record_table = 'products' AND key = id WHERE id = ?`,
    [item],
  );
  if (!before?.unitId || before.unitId === after.unitId) return [];
  const holds = formerUnitHolds(before, after, await conversionsOfShop(exec));
  if (holds === 1) return [];
  const UNSENT = `${IS_DUE} AND version <> abs(told)`;
  const counts = `adjustment_items AS line JOIN adjustments ON adjustments.id = adjustment_id
    JOIN records ON record_table = 'adjustments' AND key = adjustment_id WHERE ${UNSENT} AND is_count = 1 AND product_id = ?`;
  if (await isAny(exec, counts, [item])) await tellCounted(exec, [before.uid]);
  return [
    ...Object.entries(MOVEMENTS).flatMap(([table, { lines, of, counted }]) => {
      const unsent = `(SELECT key FROM records WHERE ${UNSENT} AND record_table = '${table}')`;
      return [
        {
          sql: `UPDATE ${lines} SET ${counted} = coalesce(${counted}, quantity) * ? WHERE product_id = ? AND ${of} IN ${unsent}`,
          params: [holds, item],
        },
        {
          sql: `UPDATE records SET version = ${UNASKED} WHERE ${UNSENT} AND record_table = '${table}'
            AND key IN (SELECT ${of} FROM ${lines} WHERE product_id = ?)`,
          params: [item],
        },
      ];
    }),
    {
      sql: `UPDATE records SET former = (SELECT json_group_array(
          json_set(value, '$[1]', (value ->> 1) * iif(value ->> 0 = ?, ?, 1))) FROM json_each(former))
        WHERE ${UNSENT} AND former IS NOT NULL`,
      params: [before.uid, holds],
    },
  ];
}

/** What another till has moved, in the units that items have had here since. The same body if there are none. */
export async function inUnitsHere(exec: ErpExecutor, table: RecordTable, body: Body): Promise<Body> {
  const moved = MOVEMENTS[table];
  if (!moved) return body;
  const { lines, counted } = moved;
  const holds = await changedHere(
    exec,
    rowsIn(body[lines]).map((line) => str(line.product_id)),
  );
  if (holds.size === 0) return body;
  if (body.is_count) await tellCounted(exec, [...holds.keys()]);
  const recounted = rowsIn(body[lines]).map((line) => {
    const inOne = holds.get(str(line.product_id));
    return inOne ? { ...line, [counted]: num(line[counted] ?? line.quantity) * inOne } : line;
  });
  return { ...body, [lines]: recounted };
}

/** The same for what a bill had moved before it was corrected or deleted. */
export async function formerInUnitsHere(exec: ErpExecutor, former: string): Promise<string> {
  const moves = JSON.parse(former) as FormerMove[];
  const holds = await changedHere(
    exec,
    moves.map(([item]) => item),
  );
  return JSON.stringify(moves.map(([item, added, ...when]) => [item, added * (holds.get(item) ?? 1), ...when]));
}

const UNITS = 'unit AS unitId, secondary_unit_id AS secondaryUnitId, conversion_rate AS conversionRate';

/** The items whose unit this till has changed, where the service doesn't know it yet: how many of the new one a former one makes. */
async function changedHere(exec: ErpExecutor, items: readonly string[]): Promise<ReadonlyMap<string, number>> {
  const toldKey = (column: string) =>
    `(SELECT unit.key FROM records AS unit WHERE unit.uid = records.base ->> '$.told.${column}')`;
  const changed = await exec.query<
    UnitsOfItem & { uid: string; unit: number; second: number | null; rate: number | null }
  >(
    `SELECT uid, ${UNITS}, ${toldKey('unit')} AS unit, ${toldKey('secondary_unit_id')} AS second,
        base ->> '$.told.conversion_rate' AS rate
      FROM records CROSS JOIN products ON id = key
      WHERE uid IN (SELECT value FROM json_each(?)) AND gone = 0 AND version <> told AND products.unit <> ${toldKey('unit')}`,
    [JSON.stringify(items)],
  );
  if (changed.length === 0) return new Map();
  const conversions = await conversionsOfShop(exec);
  return new Map(
    changed
      .map(({ uid, unit, second, rate, ...after }) => {
        const before = { unitId: unit, secondaryUnitId: second, conversionRate: rate };
        return [uid, formerUnitHolds(before, after, conversions)] as const;
      })
      .filter(([, holds]) => holds !== 1),
  );
}
