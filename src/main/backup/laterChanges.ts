// A restore replaces the books of this computer. The shop's other tills still hold what was changed after the backup. Either
// all go back to it, or the restored books catch up.
import { rm } from 'node:fs/promises';
import Database from 'better-sqlite3';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import { isAny, type ErpExecutor } from '#shared/db/executor';
import { counted } from '#shared/rules/counted';
import {
  BRING_BACK_UNDONE,
  DOUBT_EDITED,
  EDITED_APART,
  FORGET_DELETED,
  LEAVE_ROOM,
  RECOGNISE_EARLIER,
  UNDONE_BY_RESTORE,
  goBack,
  goBackLater,
  hasHeard,
  keepLater,
  laterIn,
  yieldIfEarlier,
} from '#shared/sync/books/restored';
import { tellGone } from '#shared/sync/books/differences';
import { FORGET_MARK } from '#shared/sync/books/exchange';
import { RECOGNISE_FORMER_NAMES } from '#shared/sync/books/formerNames';
import { noteCopied } from '#shared/sync/books/merge';
import { KEEP_SALE_NUMBERS } from '#shared/sync/books/printedNumbers';
import { keepTaxReports } from '#shared/sync/books/taxReports';
import { STAFF_AS_NEW, STAFF_NOTES, haveSameCloudBooks, linkedCloudBooks } from '#shared/sync/cloudBooks';
import { hasSentAny } from '#shared/sync/onlyHere';
import { markRestoredRows } from '#shared/sync/restoredRows';
import { SYNCED, type SyncedTable } from '#shared/sync/sharing';
import { openConnection } from '../db/connection';
import { createExecutor } from '../db/executor';
import { FORGET_NAME } from '../db/booksName';
import { IS_SALE, isEmptyShop } from './pack';

/** The paths of two databases. */
export interface Exchange {
  restored: string;
  replaced: string;
}

/** Whose shop an archive holds, as far as its own files tell. */
export interface ArchivedShop {
  name: string;
  /** Whether it is a backup of the data on this computer. */
  isFromHere: boolean;
  isNamedOtherwise: boolean;
  /** Whether shop and owner are called as here, by which a shop is known on a new computer. */
  hasSameOwner: boolean;
  /** After which answers the present settings stay. */
  staysAsSet: Record<LaterChanges, boolean>;
}

/** What to ask the user about later changes, or null when this computer knows of none. */
export const askAboutLaterChanges = ({
  archived,
  ...exchange
}: Exchange & { archived: ArchivedShop }): Promise<Pick<
  LaterChangesQuestion,
  'suggested' | 'losses' | 'sales' | 'isMoreToCome' | 'otherShop'
> | null> =>
  withBoth(exchange, async (exec, replaced) => {
    const keep = archived.staysAsSet.keep ? '' : 'The settings will be those of the backup.';
    const backupIsShared = await isShared(exec);
    const backedUp = await countSales(exec);
    if (!replaced) {
      const losses = { undo: 'Whatever was never sent is lost with the damaged books.', keep };
      const sales = { undo: backedUp, keep: backedUp };
      return backupIsShared ? { suggested: 'keep', losses, sales, isMoreToCome: true } : null;
    }
    await exec.writeTx([BRING_BACK_UNDONE]);
    const found = {
      losses: { undo: await unsentThatGo(exec), keep },
      sales: { undo: backedUp, keep: await countSalesOfBoth(exec) },
    };
    if (!isEmptyShop(exchange.replaced) && (await isOtherShop(exec, replaced, archived)))
      return { suggested: 'undo', ...found, otherShop: archived.name };
    const isInformed = await isShared(replaced);
    if (!isInformed && backupIsShared) return { suggested: 'keep', ...found, isMoreToCome: true };
    // What is deleted, and the backup doesn't know either, changes nothing: a restore leaves such notes.
    const isNews = 'NOT (gone AND uid NOT IN (SELECT uid FROM main.records))';
    const isAnyLater = isInformed && (await isAny(exec, `${laterIn('replaced')} AND ${isNews}`));
    // Whoever wants back what a restore has undone doesn't mean to lose what was sold since. Nor does a backup from before
    // this till shared its books say what the others had by then.
    const goesBack =
      archived.isFromHere && (await haveSameCloudBooks(exec, replaced)) && !(await isAny(exec, UNDONE_BY_RESTORE));
    return isAnyLater ? { suggested: goesBack ? 'undo' : 'keep', ...found } : null;
  });

const countSales = async (exec: ErpExecutor, books = 'main', andOnly = '1'): Promise<number> => {
  const sql = `SELECT count(*) AS count FROM ${books}.sales AS held WHERE ${IS_SALE} AND ${andOnly}`;
  return (await exec.query<{ count: number }>(sql))[0]?.count ?? 0;
};

/** How many there are once the later version of each record holds. */
async function countSalesOfBoth(exec: ErpExecutor): Promise<number> {
  const unlessIn = (others: string, isLater: string, books: string) => `NOT EXISTS (
    SELECT 1 FROM ${books}.records AS own JOIN ${others}.records AS theirs USING (uid)
      WHERE own.record_table = 'sales' AND own.key = held.id AND theirs.version ${isLater} own.version)`;
  const kept = await countSales(exec, 'main', unlessIn('replaced', '>', 'main'));
  return kept + (await countSales(exec, 'replaced', unlessIn('main', '>=', 'replaced')));
}

/** Whether the backup is of another shop, by the books at the service, or without any by the shop's name. */
async function isOtherShop(
  exec: ErpExecutor,
  replaced: ErpExecutor,
  { isFromHere, isNamedOtherwise, hasSameOwner }: ArchivedShop,
): Promise<boolean> {
  if (isFromHere || hasSameOwner || (await isAny(exec, 'main.records JOIN replaced.records USING (uid)'))) return false;
  const [backup, present] = [await linkedCloudBooks(exec), await linkedCloudBooks(replaced)];
  return backup !== null && present !== null ? backup !== present : isNamedOtherwise;
}

/**
 * Prepares the restored books for their first sync. If the user keeps the later changes, and the present ones hold all that
 * the backup does, they stay. Then the restored ones are removed. Answers whether the present ones can still be read.
 */
export async function settleLaterChanges({
  answer,
  areStaffHere,
  hasOtherTills,
  ...exchange
}: Exchange & { answer: LaterChanges; areStaffHere: boolean; hasOtherTills: boolean }): Promise<{
  wereWhole: boolean;
}> {
  const { areKept, wereWhole } = await withBoth(exchange, async (exec, replaced) => {
    await exec.writeTx(LEAVE_ROOM);
    const isInformed = replaced !== undefined && ((await isShared(replaced)) || !(await isShared(exec)));
    const isSameService = replaced && (await haveSameCloudBooks(exec, replaced));
    const isEarlier = answer === 'keep' && (await yieldIfEarlier(exec));
    if (answer === 'keep' && replaced) await exec.writeTx([BRING_BACK_UNDONE]);
    const isAnyNews = async () => (await isAny(exec, laterIn('main'))) || isAny(exec, EDITED_APART);
    if (answer === 'keep' && isInformed && !(await isAnyNews())) return { areKept: true, wereWhole: true };
    if (answer === 'keep') await exec.writeTx([DOUBT_EDITED]);
    if (replaced) await keepTaxReports(exec);
    if (replaced) await exec.writeTx([KEEP_SALE_NUMBERS]);
    const gone = isInformed && answer === 'undo' && hasOtherTills ? (await whatGoes(exec)).names : '';
    if (isInformed && answer === 'undo') await goBack(exec);
    else if (answer === 'undo') await compareLater(exec, replaced);
    else if (replaced && (await isAny(exec, 'replaced.records'))) await keepLater(exec, replaced);
    if (gone) await exec.writeTx([tellGone(gone)]);
    if (areStaffHere || (replaced && isSameService)) await keepStaff(exec, replaced !== undefined);
    else if (isInformed) await exec.writeTx(STAFF_AS_NEW);
    if (!isInformed && answer === 'keep') await exec.writeTx([FORGET_DELETED]);
    if (replaced && (await linkedCloudBooks(replaced)) === null && (await isSent(replaced)))
      await exec.writeTx(markRestoredRows());
    await exec.writeTx([FORGET_NAME, ...(isEarlier ? [FORGET_MARK] : [])]);
    await noteCopied(exec);
    return { areKept: false, wereWhole: replaced !== undefined };
  });
  if (areKept) await rm(exchange.restored);
  return { wereWhole };
}

/** Only the service can say what the shop has. It is named by the present books, or else by the backup. */
async function compareLater(exec: ErpExecutor, replaced: ErpExecutor | undefined): Promise<void> {
  const cloudBooks = (replaced && (await linkedCloudBooks(replaced))) ?? (await linkedCloudBooks(exec));
  if (cloudBooks !== null) await exec.writeTx(goBackLater(cloudBooks));
}

/**
 * Who works in the shop, and what they may do, comes from a backup only where nobody works yet. A dismissed salesman doesn't
 * come back with an old one, and whoever may restore backups can't make himself more in one that he has changed.
 */
async function keepStaff(exec: ErpExecutor, areReadable: boolean): Promise<void> {
  // From damaged books nobody can take them. The service has them.
  if (!areReadable)
    return exec.writeTx(['DELETE FROM shared_users', 'DELETE FROM custom_roles'].map((sql) => ({ sql })));
  for (const table of ['shared_users', 'custom_roles']) {
    const columns = await exec.query<{ name: string }>(`SELECT name FROM pragma_table_info('${table}')`);
    const all = columns.map(({ name }) => name).join(', ');
    await exec.writeTx([
      { sql: `DELETE FROM main.${table}` },
      { sql: `INSERT INTO main.${table} (${all}) SELECT ${all} FROM replaced.${table}` },
    ]);
  }
  const ofStaff = `key > '${STAFF_NOTES}' AND key < '${STAFF_NOTES}~'`;
  await exec.writeTx([
    { sql: `DELETE FROM main.app_kv WHERE ${ofStaff}` },
    { sql: `INSERT INTO main.app_kv (key, value) SELECT key, value FROM replaced.app_kv WHERE ${ofStaff}` },
  ]);
}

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

/** Tells what the user loses by going back to the backup: no service has it. */
async function unsentThatGo(exec: ErpExecutor): Promise<string> {
  const { records, names } = await whatGoes(exec, 'told = 0 AND remote_id IS NULL');
  if (records === 0) return '';
  const [were, them] = records === 1 ? ['was', 'it'] : ['were', 'them'];
  return `${names} that ${were} never sent will be gone. Only the backup that TAVO makes first still has ${them}.`;
}

/** What the present books have and the backup hasn't, and how many records that are. */
async function whatGoes(exec: ErpExecutor, andOnly = '1'): Promise<{ records: number; names: string }> {
  const found: string[] = [];
  let records = 0;
  for (const [table, called] of Object.entries(CALLED)) {
    const [{ count } = { count: 0 }] = await exec.query<{ count: number }>(
      `SELECT count(*) AS count FROM replaced.records AS own CROSS JOIN replaced.${table} AS held ON held.id = own.key
        WHERE record_table = '${table}' AND ${andOnly} AND uid NOT IN (SELECT uid FROM main.records)`,
    );
    if (count > 0) found.push(counted(count, called));
    records += count;
  }
  return { records, names: new Intl.ListFormat('en-GB').format(found) };
}

/** Opens the restored books, with the replaced ones attached as `replaced`, and those by themselves if whole. */
async function withBoth<T>(
  { restored, replaced }: Exchange,
  work: (exec: ErpExecutor, replaced: ErpExecutor | undefined) => Promise<T>,
): Promise<T> {
  const db = openConnection(restored);
  const present = openWhole(replaced);
  try {
    if (present) db.prepare('ATTACH ? AS replaced').run(replaced);
    db.exec('BEGIN');
    if (present) db.exec(RECOGNISE_EARLIER + RECOGNISE_FORMER_NAMES);
    const answer = await work(executorOf(db), present && executorOf(present));
    db.exec('COMMIT');
    // Only the database file is moved into its place, without its journal.
    db.pragma('wal_checkpoint(TRUNCATE)');
    return answer;
  } finally {
    present?.close();
    db.close();
  }
}

function openWhole(path: string): Database.Database | undefined {
  const db = new Database(path, { readonly: true });
  try {
    // A quick check misses an index that lacks rows, which the comparison wouldn't see then.
    if (db.pragma('integrity_check(1)', { simple: true }) === 'ok') return db;
  } catch (error) {
    if (!(error instanceof Database.SqliteError)) throw error;
  }
  db.close();
  return undefined;
}

const isShared = async (exec: ErpExecutor): Promise<boolean> => (await hasHeard(exec)) || (await isSent(exec));

/** Whether any service has given rows ids of its own. */
const isSent = (exec: ErpExecutor): Promise<boolean> => hasSentAny(exec, Object.keys(SYNCED) as SyncedTable[]);

const executorOf = (db: Database.Database): ErpExecutor =>
  createExecutor(
    () => db,
    () => {},
  );
