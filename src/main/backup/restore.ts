import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { allWritten, holdFiles, writeJsonFile } from '#platform/files';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import type { ErpExecutor } from '#shared/db/executor';
import { str } from '#shared/records/values';
import { isSameName } from '#shared/rules/sameName';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject } from '#shared/settings/merge';
import { withoutBadValues } from '#shared/settings/readSettings';
import { BUSINESS_DETAILS, type BusinessDetailKey, type HostSettings } from '#shared/settings/settings';
import { newSeries } from '#shared/sync/books/series';
import { readShop, shopsPutAway } from '../shopHere';
import { closeDatabase, databasePath, getDb, initDatabase, refuseWrites } from '../db/database';
import type { ErpService } from '../erp/erpService';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { runInWorker } from './workerThread';
import type { ArchiveSource, Backups } from './backups';
import { CONFIG_FILES } from './format';
import type { ArchivedShop, Exchange } from './laterChanges';
import {
  addLaterPictures,
  carryCountersOver,
  changePrepared,
  commitPrepared,
  preparationFolder,
  putPreparedInPlace,
} from './replaceShop';

interface Options {
  dataFolder: string;
  backups: Backups;
  settings: Settings;
  erp: Pick<ErpService, 'inTurn'>;
  log: Log;
  /** Whether a sale or another document is being entered in any window. */
  isSaleOpen(): boolean;
  /** What was entered and not saved in windows that have closed since. */
  drafts: { flush(): void; reload(): Promise<void> };
  /** Syncs once more, if anyone is signed in and the service answers soon. */
  syncBefore(): Promise<void>;
  /** Stops the sync, which would go on writing to the books. */
  endSync(reason: string): void;
  /** Whether the shop can have tills on other computers. */
  hasOtherTills: boolean;
}

const UNTIL_RESTART = 'A backup is being restored. Nothing can be saved until TAVO has started again.';
const SALE_OPEN =
  'A sale, another document or a bulk update is still being entered in a window, or a list is being imported there. Finish or cancel it, then restore the backup.';

const backupOf = (owner: string): string =>
  `This is a backup of ${owner}'s shop, which is put away on this computer. Sign in as ${owner} to restore it.`;

/** The notice for the owner after a restore from another computer. Passwords and keys aren't in the backup. */
const NOTICE_KEY = 'backup.notice';
const ENTER_KEYS_AGAIN =
  'Passwords and keys never go into a backup. If the shop uses them, enter the tax key again in Settings ▸ Integration, and connect Gmail again in Settings ▸ Party ▸ Connect Gmail.';

export type Restore = (
  source: ArchiveSource,
  laterChanges?: LaterChanges,
) => Promise<{ restarting: true } | LaterChangesQuestion>;

/**
 * Replaces the shop by the one in an archive. Nothing changes until the archive has been checked and the present shop
 * has been backed up. Afterwards the host shows the restored books, but stores no changes until it is started again.
 *
 * Where the cloud holds later changes, the restore needs to be told what becomes of them, and until then only asks.
 */
export function openRestore(options: Options): Restore {
  const { dataFolder, backups, settings, erp, log, isSaleOpen, drafts, syncBefore, endSync, hasOtherTills } = options;
  let isReplaced = false;

  const refuseDuringSale = (): void => {
    if (isSaleOpen()) throw new Error(SALE_OPEN);
  };

  /**
   * Refuses all changes from now on, because those made after the backup of the present shop would be lost. Answers a
   * function that allows them again.
   */
  const holdChanges = async (): Promise<() => void> => {
    settings.flush();
    drafts.flush();
    await allWritten();
    refuseWrites(UNTIL_RESTART);
    endSync('The sync was stopped, because a backup is being restored.');
    const files = CONFIG_FILES.map((name) => join(dataFolder, name));
    const releaseFiles = await holdFiles(files, UNTIL_RESTART);
    await erp.inTurn(async () => undefined);
    return () => {
      releaseFiles();
      refuseWrites(undefined);
    };
  };

  const prepare = async (
    source: ArchiveSource,
  ): Promise<{ isForeign: boolean; madeAt: string | undefined; archived: ArchivedShop }> => {
    const known = await backups.listBackups();
    const archive = await backups.findArchive(source);
    const into = preparationFolder(dataFolder);
    await rm(into, { recursive: true, force: true });
    const { dbChecksum, shop, createdAt } = await runInWorker('unpackShop', { archive, into });
    // Whoever has put it away here must not get at its data by one of its backups.
    const other = shop && (await shopsPutAway(dataFolder)).find(({ id }) => id === shop);
    if (other) throw new Error(backupOf(other.username));
    const isForeign = !known.some((entry) => entry.dbChecksum === dbChecksum);
    const present = settings.getSettings();
    const details = await fitSettings(join(into, 'settings.json'), present, isForeign, hasOtherTills);
    const name = str(details.companyName);
    const here = await readShop(dataFolder).catch(() => undefined);
    const isFromHere = !isForeign || (shop !== undefined && shop === here?.id);
    const isNamed = [name, present.vals.companyName].every((one) => one && one !== HOST_DEFAULTS.vals.companyName);
    const isNamedAlike = isSameName(name, present.vals.companyName);
    const { companyEmail } = present.vals;
    const hasSameOwner = isNamed && isNamedAlike && !!companyEmail && isSameName(details.companyEmail, companyEmail);
    const archived = { name, isFromHere, isNamedOtherwise: isNamed && !isNamedAlike, hasSameOwner };
    return { isForeign, madeAt: createdAt, archived };
  };

  const exchange = (): Exchange => ({
    restored: databasePath(preparationFolder(dataFolder)),
    replaced: databasePath(dataFolder),
  });

  const replace = async (isForeign: boolean, answer: LaterChanges, backUp: () => Promise<unknown>): Promise<void> => {
    const release = await holdChanges();
    try {
      refuseDuringSale();
      changePrepared(dataFolder, (db) => {
        carryCountersOver(getDb, db);
        if (isForeign)
          db.prepare('INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)').run(NOTICE_KEY, ENTER_KEYS_AGAIN);
      });
      // This can still refuse the restore, so the present shop is only backed up afterwards.
      const { wereWhole } = await runInWorker('settleLaterChanges', { ...exchange(), answer });
      if (!wereWhole) await numberAnew(join(preparationFolder(dataFolder), 'settings.json'));
      await backUp();
      if (answer === 'keep') await addLaterPictures(dataFolder);
      // What was never saved names items and parties of the present books.
      await writeJsonFile(join(preparationFolder(dataFolder), 'drafts.json'), []);
      await commitPrepared(dataFolder);
      isReplaced = true;
    } catch (error) {
      release();
      throw error;
    }
  };

  const reopen = (): Promise<void> =>
    erp.inTurn(async () => {
      closeDatabase();
      await putPreparedInPlace(dataFolder);
      initDatabase(dataFolder, log);
      await drafts.reload();
    });

  return (source, laterChanges) =>
    backups.replaceShop(async (backUp) => {
      // A second restore is refused. If it failed, it would allow changes again, while the settings in memory are those
      // of the replaced shop.
      if (isReplaced) throw new Error(UNTIL_RESTART);
      refuseDuringSale();
      try {
        const { isForeign, madeAt, archived } = await prepare(source);
        if (!laterChanges) {
          await syncBefore();
          const question = await runInWorker('askAboutLaterChanges', { ...exchange(), archived });
          if (question) return { asksAbout: 'laterChanges', ...question, madeAt, hasOtherTills };
        }
        await replace(isForeign, laterChanges ?? 'undo', backUp);
      } finally {
        await rm(preparationFolder(dataFolder), { recursive: true, force: true });
      }
      // If this fails, the restart that follows completes it.
      await reopen().catch((error: unknown) => log.error({ err: error }, 'The restored shop is not in its place yet'));
      return { restarting: true };
    });
}

/**
 * Adapts the settings of an archive to this computer, and leaves out the values that the program can't use. Answers what
 * they say of the shop.
 */
async function fitSettings(
  path: string,
  present: HostSettings,
  isForeign: boolean,
  hasOtherTills: boolean,
): Promise<Partial<Record<BusinessDetailKey, unknown>>> {
  if (!existsSync(path)) return {};
  const stored = parsed(await readFile(path, 'utf8'));
  if (!isPlainObject(stored)) return {};
  // The sync reads from its beginning again, whichever books it finds.
  const { syncCursors: _, ...settings } = withoutBadValues(stored);
  const { vals, sync } = settings;
  const ownBackup = present.backup ?? {};
  const backup = isPlainObject(settings.backup) ? settings.backup : {};
  const isFolderThere = typeof backup.folder === 'string' && existsSync(backup.folder);
  const fitted: Record<string, unknown> = {
    ...settings,
    backup: {
      ...backup,
      ...(backup.folder !== undefined && !isFolderThere && { folder: ownBackup.folder }),
      // When this computer last backed up doesn't depend on which shop it holds. By the archive's time, a backup would
      // be overdue at once.
      lastBackupAt: ownBackup.lastBackupAt ?? null,
      lastBackupResult: ownBackup.lastBackupResult ?? null,
    },
    // Whether this computer syncs, and who works in the shop, is no matter of its books. The other computer may still number
    // its documents.
    sync: isForeign
      ? {
          ...(isPlainObject(sync) && sync),
          enabled: present.sync?.enabled,
          series: present.sync?.series ?? (hasOtherTills ? newSeries() : undefined),
          till: present.sync?.till,
        }
      : present.sync,
  };
  // Marks the shop's details as not yet sent to the account. Otherwise the next sign-in would overwrite them with those
  // of the account.
  if (isPlainObject(vals)) {
    const { unsentDetails = [], ...own } = present.vals;
    const isUnsent = (key: BusinessDetailKey) =>
      vals[key] && (isForeign || vals[key] !== own[key] || unsentDetails.includes(key));
    const unsent = BUSINESS_DETAILS.filter(isUnsent);
    fitted.vals = { ...vals, unsentDetails: unsent.length > 0 ? unsent : undefined };
  }
  await writeJsonFile(path, fitted);
  return isPlainObject(vals) ? vals : {};
}

/** Damaged books can't say which numbers are on receipts, so the next ones get other letters. */
async function numberAnew(path: string): Promise<void> {
  const stored = existsSync(path) && parsed(await readFile(path, 'utf8'));
  if (!isPlainObject(stored)) return;
  const sync = isPlainObject(stored.sync) ? stored.sync : {};
  await writeJsonFile(path, { ...stored, sync: { ...sync, series: newSeries() } });
}

/** Undefined for damaged settings, which stay as they are: the program can start with them. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The notice for the owner after a restore. It is answered once, and then removed. */
export async function takeNotice(exec: ErpExecutor): Promise<string | null> {
  const [notice] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [NOTICE_KEY]);
  if (notice) await exec.writeTx([{ sql: 'DELETE FROM app_kv WHERE key = ?', params: [NOTICE_KEY] }]);
  return notice?.value ?? null;
}
