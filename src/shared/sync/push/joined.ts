// Two tills may each have made the same item or unit before they first met. The cloud makes them one, and the first
// till's figures hold. What this till had otherwise is noted, until the user has read it.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { str } from '../../records/values';
import { isPlainObject } from '../../settings/merge';
import { nth, type Answer } from './task';

const NOTED = 'sync.joined';

interface Difference {
  sent: string;
  held: string;
}

/** What a shopkeeper reads of each field. A code or name changes only if another record has it. */
const TOLD = {
  name: ({ sent, held }) => `it is now called “${held}”, as another till has a different “${sent}”`,
  code: ({ sent, held }) => `its code is now ${held}, as another item has ${sent}`,
  price: nowHeld('sale price'),
  cost: nowHeld('purchase price'),
  stock: nowHeld('stock'),
  mrp: nowHeld('MRP', 'not set'),
  mrp_disc_percent: nowHeld('discount on the MRP, in percent,', 'not set'),
  wholesale_price: nowHeld('wholesale price'),
  min_wholesale_qty: nowHeld('smallest wholesale quantity'),
  pack_quantity: nowHeld('pack size'),
  pack_sale_price: nowHeld('sale price of a box', 'not set'),
  pack_cost: nowHeld('purchase price of a box', 'not set'),
  box_barcode: nowHeld('box barcode', 'not set'),
} satisfies Record<string, (difference: Difference) => string>;

function nowHeld(called: string, nothing = '0') {
  return ({ sent, held }: Difference): string =>
    `its ${called} is now ${held || nothing}, and was ${sent} on this till`;
}

/** Takes over the code or name that the cloud gave a new row, and notes all that differs. */
export const takeDifferences =
  (table: 'products' | 'units') =>
  (row: { id: number; name: string }, answer: Answer): SqlStatement[] => {
    const differences = nth(answer.differences, 0);
    if (!isPlainObject(differences)) return [];
    const found = Object.entries(TOLD).flatMap(([field, tell]) => {
      const difference = differences[field];
      if (!isPlainObject(difference)) return [];
      const [sent, held] = [str(difference.sent), str(difference.held)];
      return [{ field, sent, held, told: tell({ sent, held }) }];
    });
    if (found.length === 0) return [];
    const line = `${row.name}: ${found.map(({ told }) => told).join('; ')}`;
    return [
      ...found
        .filter(({ field }) => field === 'name' || field === 'code')
        .map(({ field, sent, held }) => ({
          sql: `UPDATE OR IGNORE ${table} SET ${field} = ? WHERE id = ? AND ${field} = ?`,
          params: [held, row.id, sent],
        })),
      noteDifference(line),
    ];
  };

export const noteDifference = (line: string): SqlStatement => ({
  sql: `INSERT INTO app_kv (key, value) VALUES (?, json_array(?))
    ON CONFLICT (key) DO UPDATE SET value = json_insert(value, '$[#]', ?)`,
  params: [NOTED, line, line],
});

/** What the user hasn't marked as read yet, a line for each item or unit. */
export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT json_each.value AS line FROM app_kv, json_each(app_kv.value) WHERE app_kv.key = ?',
    [NOTED],
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'DELETE FROM app_kv WHERE key = ?', params: [NOTED] };
