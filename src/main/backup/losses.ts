// What a restore takes away for good or brings back, as the user reads it before choosing what becomes of later changes.
import Database from 'better-sqlite3';
import type { ErpExecutor } from '#shared/db/executor';
import { counted } from '#shared/rules/counted';
import { heldOnlyHere } from '#shared/sync/onlyHere';
import { haveSameKeys } from '#shared/sync/sameBooks';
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
const CALLED_TABLES = Object.keys(CALLED) as (keyof typeof CALLED)[];

interface Unsent {
  /** Such as "1 sale and 2 items". */
  names: string;
  isOne: boolean;
}

/** The records of the replaced books that are neither in the backup nor in the cloud. */
async function unsentIn(exec: ErpExecutor): Promise<Unsent | undefined> {
  const hasSameKeys = await haveSameKeys(exec);
  const found: string[] = [];
  let records = 0;
  for (const table of CALLED_TABLES) {
    const isInBackup = hasSameKeys ? `${keyOf(table)} IN (SELECT ${keyOf(table)} FROM main.${table})` : '0';
    const [{ count } = { count: 0 }] = await exec.query<{ count: number }>(
      `SELECT count(*) AS count FROM cloud.${table} WHERE ${isNew(table)} AND NOT ${isInBackup}`,
    );
    if (count > 0) found.push(counted(count, CALLED[table]));
    records += count;
  }
  return records === 0 ? undefined : { names: listed(found), isOne: records === 1 };
}

/** Tells what the user loses by going back to the backup. */
export async function unsentThatGo(exec: ErpExecutor): Promise<string> {
  try {
    const unsent = await unsentIn(exec);
    if (!unsent) return '';
    const [were, them] = unsent.isOne ? ['was', 'it'] : ['were', 'them'];
    return `${unsent.names} that ${were} never sent will be gone. Only the backup that TAVO makes first still has ${them}.`;
  } catch (error) {
    if (!(error instanceof Database.SqliteError || error instanceof SyntaxError)) throw error;
    return 'Whatever was never sent is lost with the damaged books.';
  }
}

/** Tells why the later changes can't be kept yet: some are neither in the backup nor in the cloud. */
export async function unsentThatStay(exec: ErpExecutor): Promise<string> {
  const { names, isOne } = (await unsentIn(exec)) ?? { names: 'Some changes', isOne: false };
  const [has, it] = isOne ? ['has', 'it'] : ['have', 'they'];
  return `${names} on this computer ${has} not been synced yet, so ${it} can't be kept. Sync in Sync, Share & Backup, then restore the backup.`;
}

/** Nobody but the backup has heard of what it had still to send, so nobody can say that it was deleted since. */
export async function deletedThatReturns(exec: ErpExecutor): Promise<string> {
  for (const table of CALLED_TABLES)
    if ((await exec.query(`SELECT 1 FROM ${table} WHERE ${isNew(table)} LIMIT 1`)).length > 0)
      return 'What was deleted after the backup and had never been synced comes back.';
  return '';
}

/** Names what the account can't give back, as it never gets it. */
export async function laterOnlyHere(exec: ErpExecutor): Promise<string> {
  const held = await heldOnlyHere(exec);
  return held.length === 0 ? '' : `The account doesn't hold ${listed(held)}, so these stay as they were in the backup.`;
}

const listed = (names: string[]): string => new Intl.ListFormat('en-GB').format(names);
