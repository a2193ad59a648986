// Whether a restore puts an earlier state of the present books in their place. Then the present ones hold all that the
// backup does, and all that was done since, also what no cloud service gets and what was never sent.
import type { ErpExecutor, SqlStatement } from '../db/executor';
import type { AttachedBooks } from './cloudBooks';
import { nameOfKeys, notedDevices } from './firstDevice';

const KEY = 'books.name';

/** For books that don't go on from what stood here before: they were emptied, or came out of a backup. */
export const NAME_BOOKS_ANEW: SqlStatement = {
  sql: 'INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, lower(hex(randomblob(16))))',
  params: [KEY],
};

/** Whether the attached books go on from those of the backup. */
export const areSameBooks = async (exec: ErpExecutor): Promise<boolean> =>
  (await haveSameKeys(exec)) && (await nameOf(exec, 'main')) === (await nameOf(exec, 'cloud'));

/**
 * Whether a record has the same key in both books. That isn't so for all that were on one computer: it may have held the
 * backup of another till meanwhile, or another shop.
 */
export async function haveSameKeys(exec: ErpExecutor): Promise<boolean> {
  const here = await nameOfKeys(exec);
  return here !== undefined && here === (await nameOfKeys(exec, 'cloud'));
}

/** Whether the backup was made on the computer that has the attached books. */
export async function areOfOneDevice(exec: ErpExecutor): Promise<boolean> {
  const [here, there] = [await notedDevices(exec), await notedDevices(exec, 'cloud')];
  return here !== undefined && here.present === there?.present;
}

/** Books that have been in one place since the first start have no name. */
export async function nameOf(exec: ErpExecutor, books: AttachedBooks): Promise<string | undefined> {
  const [name] = await exec.query<{ value: string }>(`SELECT value FROM ${books}.app_kv WHERE key = ?`, [KEY]);
  return name?.value;
}
