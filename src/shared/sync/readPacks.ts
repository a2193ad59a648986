// Tills of earlier versions, and other services, write down the size of a pack in ways that only the names of its units explain.
import type { ErpExecutor, SqlValue } from '../db/executor';
import { settledPacks } from '../db/migrations/packs';

const COLUMNS = ['conversion_rate', 'pack_quantity', 'pack_sale_price', 'pack_cost'] as const;
type Settled = Record<(typeof COLUMNS)[number], number | null>;

/** The units are their keys here. */
const SAID = ['unit', 'secondary_unit_id', 'box_barcode', 'price', 'cost', ...COLUMNS] as const;
type Said = Partial<Record<(typeof SAID)[number], SqlValue>>;

/** What an item says of its packs, as this version stores it. If it `isLiteral`, only its prices are read. */
export async function readPacks(exec: ErpExecutor, said: Said, isLiteral = false): Promise<Settled> {
  const [settled] = await exec.query<Settled>(
    settledPacks(`SELECT 1 AS id, ${SAID.map((column) => `? AS ${column}`).join(', ')}, ? AS literal`),
    [...SAID.map((column) => said[column] ?? null), isLiteral ? 1 : 0],
  );
  const { conversion_rate = null, pack_quantity = null, pack_sale_price = null, pack_cost = null } = settled ?? {};
  return { conversion_rate, pack_quantity, pack_sale_price, pack_cost };
}
