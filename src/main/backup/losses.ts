// What a restore takes away for good, as the user reads it before choosing what becomes of later changes.
import Database from 'better-sqlite3';
import type { ErpExecutor } from '#shared/db/executor';
import { counted } from '#shared/rules/counted';
import { heldOnlyHere } from '#shared/sync/onlyHere';
import { haveSameKeys } from '#shared/sync/restored/sameBooks';
import { keyOf, type SyncedTable } from '#shared/sync/sharing';
import { isNew } from '#shared/sync/unsent';

/** What the user misses if it goes, in the shop's words. */
const CALLED = {
  sales: 'sale',
  purchases: 'purchase',
  deposits: 'payment',
  expenses: 'expense',
  quotes: 'other document',
  products: 'item',
  companies: 'party',
} as const satisfies Partial<Record<SyncedTable, string>>;

/** Names the records of the replaced books that are neither in the backup nor in the cloud. */
export async function unsentThatGo(exec: ErpExecutor): Promise<string> {
  try {
    const hasSameKeys = await haveSameKeys(exec);
    const found: string[] = [];
    let records = 0;
    for (const table of Object.keys(CALLED) as (keyof typeof CALLED)[]) {
      const isInBackup = hasSameKeys ? `${keyOf(table)} IN (SELECT ${keyOf(table)} FROM main.${table})` : '0';
      const [{ count } = { count: 0 }] = await exec.query<{ count: number }>(
        `SELECT count(*) AS count FROM cloud.${table} WHERE ${isNew(table)} AND NOT ${isInBackup}`,
      );
      if (count > 0) found.push(counted(count, CALLED[table]));
      records += count;
    }
    if (records === 0) return '';
    return `${listed(found)} that ${records === 1 ? 'was' : 'were'} never sent will be gone. Only the backup that TAVO makes first still has ${records === 1 ? 'it' : 'them'}.`;
  } catch (error) {
    if (!(error instanceof Database.SqliteError || error instanceof SyntaxError)) throw error;
    return 'Whatever was never sent is lost with the damaged books.';
  }
}

/** Names what the account can't give back, as it never gets it. */
export async function laterOnlyHere(exec: ErpExecutor): Promise<string> {
  const held = await heldOnlyHere(exec);
  return held.length === 0 ? '' : `The account doesn't hold ${listed(held)}, so these stay as they were in the backup.`;
}

const listed = (names: string[]): string => new Intl.ListFormat('en-GB').format(names);
