import type { ErpExecutor } from '../db/executor';

/** What the cloud has no place for, in the shop's words, each with the rows that hold it. */
const ONLY_HERE = {
  'extra barcodes': 'product_barcodes',
  batches: 'product_batches',
  'serial numbers': 'product_serials',
  recipes: 'product_bom_items',
  'closed years': 'fiscal_year_closes',
  'fiscal numbers': "sales WHERE tax_authority_status <> 'not_applicable'",
};

/** Names what these books hold that no sync would bring back. */
export async function heldOnlyHere(exec: ErpExecutor): Promise<string[]> {
  const held: string[] = [];
  for (const [name, rows] of Object.entries(ONLY_HERE)) {
    if ((await exec.query(`SELECT 1 FROM ${rows} LIMIT 1`)).length > 0) held.push(name);
  }
  return held;
}
