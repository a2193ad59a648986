// A restore replaces the books of this computer. The cloud still holds what was changed after the backup, and so do the
// shop's other tills. Either the cloud follows the restored books, or they catch up with the cloud.
import { rm } from 'node:fs/promises';
import Database from 'better-sqlite3';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import type { ErpExecutor, SqlParams } from '#shared/db/executor';
import { linkedCloudBooks, type AttachedBooks } from '#shared/sync/cloudBooks';
import { hasSentAny } from '#shared/sync/onlyHere';
import { countPending } from '#shared/sync/push';
import { carryOver } from '#shared/sync/restored/carryOver';
import { isBehindCloud, noteAfterRestore } from '#shared/sync/restored/comparison';
import { goesOnFromBackup, nameRestoredBooks } from '#shared/sync/origins';
import { areOfOneDevice, areSameBooks, haveSameKeys } from '#shared/sync/sameBooks';
import { keepTaxReports } from '#shared/sync/restored/taxReports';
import { tryUndo, keptStaff, undoLaterChanges } from '#shared/sync/restored/undo';
import { SYNCED, type SyncedTable } from '#shared/sync/sharing';
import { openConnection } from '../db/connection';
import { deletedThatReturns, laterOnlyHere, unsentThatGo, unsentThatStay } from './losses';
import { isEmptyShop } from './pack';

/** The paths of two databases. */
export interface Exchange {
  restored: string;
  replaced: string;
}

/**
 * What to ask the user, who has to say what becomes of later changes. Null when there are none, as far as this computer
 * knows.
 */
export const askAboutLaterChanges = ({
  archived,
  ...exchange
}: Exchange & { archived?: ArchivedShop }): Promise<Pick<
  LaterChangesQuestion,
  'suggested' | 'losses' | 'otherShop' | 'whyNotKept'
> | null> =>
  withBoth(exchange, false, async (exec, { ofCloud, areSame, areWhole }) => {
    if (areWhole && archived && !isEmptyShop(exchange.replaced) && (await isOtherShop(exec, archived)))
      return { suggested: 'undo', losses: { undo: await unsentThatGo(exec), keep: '' }, otherShop: archived.name };
    if (ofCloud === 'none') return null;
    const unsent = await unsentThatGo(exec);
    const returns = areSame ? '' : await deletedThatReturns(exec);
    // On a new computer, or one with damaged books, the owner wants all that the cloud has.
    if (ofCloud === 'unknown') {
      const keep = areSame ? '' : [unsent, await laterOnlyHere(exec), returns].filter(Boolean).join(' ');
      return { suggested: 'keep', losses: { undo: unsent, keep } };
    }
    if (await isMovedHere(exec, exchange)) return null;
    const suggested = (await areOfOneDevice(exec)) ? 'undo' : 'keep';
    if (!unsent && !(await tryUndo(exec))) return null;
    const whyNotKept = areSame ? undefined : await whyNotKeptYet(exec, exchange);
    return { suggested, losses: { undo: unsent, keep: returns }, whyNotKept };
  });

/** Whose shop an archive holds, as far as its own files tell. */
export interface ArchivedShop {
  name: string;
  /** Whether it is a backup of the data on this computer. */
  isFromHere: boolean;
  isNamedOtherwise: boolean;
}

/**
 * Whether nothing ties the backup to the present shop. Each till has a data folder and keys of its own, but the tills of
 * a shop share their books at the service. A till that was never signed in has only the shop's name.
 */
async function isOtherShop(exec: ErpExecutor, { isFromHere, isNamedOtherwise }: ArchivedShop): Promise<boolean> {
  if (isFromHere || (await haveSameKeys(exec)) || (await goesOnFromBackup(exec))) return false;
  const [backup, present] = [await linkedCloudBooks(exec), await linkedCloudBooks(exec, 'cloud')];
  return backup !== null && present !== null ? backup !== present : isNamedOtherwise;
}

/**
 * Prepares the restored books for their first sync. If the present ones are the same books, only later, and the user
 * keeps the later changes, they stay: no sync could bring back all that they hold. Then the restored ones are removed.
 */
export async function settleLaterChanges({ answer, ...exchange }: Exchange & { answer: LaterChanges }): Promise<void> {
  const areKept = await withBoth(exchange, true, async (exec, { ofCloud, areSame, areWhole }) => {
    if (answer === 'keep' && areSame) return true;
    if (areWhole) await keepTaxReports(exec);
    const names = await nameRestoredBooks(exec, answer);
    await prepareForSync(exec, ofCloud, answer, exchange);
    await exec.writeTx(names);
    return false;
  });
  if (areKept) await rm(exchange.restored);
}

async function prepareForSync(
  exec: ErpExecutor,
  ofCloud: Knowledge['ofCloud'],
  answer: LaterChanges,
  exchange: Exchange,
): Promise<void> {
  const catchUp = noteAfterRestore({ kind: 'catchUp' });
  if (ofCloud === 'all' && !(await isMovedHere(exec, exchange))) {
    if (answer === 'undo')
      return undoLaterChanges(exec, { with: 'replaced', along: [noteAfterRestore({ kind: 'pullAll' })] });
    const refusal = await whyNotKeptYet(exec, exchange);
    if (refusal) throw new Error(refusal);
    await carryOver(exec);
    return exec.writeTx([...(await keptStaff(exec)), catchUp]);
  }
  const isToCompare = ofCloud === 'unknown' && answer === 'undo';
  return exec.writeTx([
    isToCompare ? noteAfterRestore({ kind: 'compare', cloudBooks: await nameOfCloudBooks(exec) }) : catchUp,
  ]);
}

/** A shop without records that has another account than the backup. There the restored books are simply new. */
const isMovedHere = async (exec: ErpExecutor, { replaced }: Exchange): Promise<boolean> =>
  (await linkedCloudBooks(exec)) !== (await linkedCloudBooks(exec, 'cloud')) && isEmptyShop(replaced);

/** The restored books would get the later changes from the cloud, which hasn't heard of all of them. */
async function whyNotKeptYet(exec: ErpExecutor, { replaced }: Exchange): Promise<string | undefined> {
  const db = new Database(replaced, { readonly: true });
  try {
    return (await countPending(executorOf(db))) > 0 ? await unsentThatStay(exec) : undefined;
  } finally {
    db.close();
  }
}

/** Damaged books may still say it. */
const nameOfCloudBooks = (exec: ErpExecutor): Promise<string | null> =>
  linkedCloudBooks(exec, 'cloud').then(
    (name) => name ?? linkedCloudBooks(exec),
    () => linkedCloudBooks(exec),
  );

interface Knowledge {
  areWhole: boolean;
  /** Whether they also hold all that the backup does and what was done since. */
  areSame: boolean;
  /**
   * What they tell of the cloud's: all that this till has heard of them, nothing because there are none, or nothing
   * although there are some. Then only the cloud itself can be asked.
   */
  ofCloud: 'all' | 'none' | 'unknown';
}

/** Opens the restored books with the replaced ones attached as `cloud`. What the work writes stays only with `saves`. */
async function withBoth<T>(
  { restored, replaced }: Exchange,
  saves: boolean,
  work: (exec: ErpExecutor, known: Knowledge) => Promise<T>,
): Promise<T> {
  const db = openConnection(restored);
  try {
    const exec = executorOf(db);
    const known = await knowledgeOf(db, exec, replaced);
    db.exec('BEGIN');
    const answer = await work(exec, known);
    db.exec(saves ? 'COMMIT' : 'ROLLBACK');
    // Only the database file is moved into its place, without its journal.
    db.pragma('wal_checkpoint(TRUNCATE)');
    return answer;
  } finally {
    db.close();
  }
}

const DAMAGED = { areWhole: false, areSame: false };

async function knowledgeOf(db: Database.Database, exec: ErpExecutor, replaced: string): Promise<Knowledge> {
  const unread = (await isShared(exec, 'main')) ? 'unknown' : 'none';
  try {
    db.prepare('ATTACH ? AS cloud').run(replaced);
    // A quick check misses an index that lacks rows, which the comparison wouldn't see then.
    if (db.pragma('cloud.integrity_check(1)', { simple: true }) !== 'ok') return { ...DAMAGED, ofCloud: unread };
    const areSame = await areSameBooks(exec);
    if (!(await isShared(exec, 'cloud'))) return { areWhole: true, areSame, ofCloud: unread };
    return { areWhole: true, areSame, ofCloud: (await isBehindCloud(exec, 'cloud')) ? 'unknown' : 'all' };
  } catch (error) {
    // Damage can also show in a note that is no JSON any more.
    if (!(error instanceof Database.SqliteError || error instanceof SyntaxError)) throw error;
    return { ...DAMAGED, ofCloud: unread };
  }
}

const isShared = async (exec: ErpExecutor, books: AttachedBooks): Promise<boolean> =>
  (await linkedCloudBooks(exec, books)) !== null ||
  (await hasSentAny(exec, Object.keys(SYNCED) as SyncedTable[], books));

/** The host's own executor refuses all writes during a restore. */
const executorOf = (db: Database.Database): ErpExecutor => ({
  query: async <R extends object>(sql: string, params: SqlParams = []) =>
    db.prepare(sql).all(...params.map((value) => value ?? null)) as R[],
  writeTx: async (statements) =>
    db.transaction(() => {
      for (const { sql, params = [] } of statements) db.prepare(sql).run(...params.map((value) => value ?? null));
    })(),
});
