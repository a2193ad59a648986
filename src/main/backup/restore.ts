import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { allWritten, holdFiles, writeJsonFile } from '#platform/files';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import type { ErpExecutor } from '#shared/db/executor';
import { note, noted } from '#shared/db/noted';
import { str } from '#shared/records/values';
import { isSameName } from '#shared/rules/sameName';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject } from '#shared/settings/merge';
import { readShop, shopsPutAway } from '../shopHere';
import { closeDatabase, databasePath, getDb, initDatabase, refuseWrites } from '../db/database';
import type { ErpService } from '../erp/erpService';
import type { Log } from '../log';
import type { Settings } from '../settings/settings';
import { hasStaff } from '../staff/staffRows';
import { runInWorker } from './workerThread';
import type { ArchiveSource, Backups } from './backups';
import { fitToComputer, numberAnew, readArchivedSettings } from './fitToComputer';
import { CONFIG_FILES } from './format';
import type { ArchivedShop, Exchange } from './laterChanges';
import {
  addLaterPictures,
  carryCountersOver,
  changePrepared,
  commitPrepared,
  keepPicturesIn,
  preparationFolder,
  putPreparedInPlace,
} from './replaceShop';
import { FROM_ELSEWHERE } from './unpack';

interface Options {
  dataFolder: string;
  backups: Backups;
  settings: Settings;
  erp: Pick<ErpService, 'inTurn' | 'executor'>;
  log: Log;
  /** Whether a sale or another document is being entered in any window. */
  isSaleOpen(): boolean;
  may(): Promise<Rights>;
  /** What was entered and not saved in windows that have closed since. */
  drafts: { flush(): void; reload(): Promise<void> };
  /** Syncs once more, if anyone is signed in and the service answers soon. */
  syncBefore(): Promise<void>;
  /** Stops the sync, which would go on writing to the books. */
  endSync(reason: string): void;
  /** Whether the shop can have tills on other computers. */
  hasOtherTills: boolean;
}

/** What whoever is signed in may do. */
interface Rights {
  /** A restore changes no settings for anybody else. */
  setUp: boolean;
  /** A backup from elsewhere can hold anything. */
  doAll: boolean;
  /** Nobody else decides who works in the shop. */
  isOwner: boolean;
}

const UNTIL_RESTART = 'A backup is being restored. Nothing can be saved until TAVO has started again.';
const SALE_OPEN =
  'A sale, another document or a bulk update is still being entered in a window, or a list is being imported there. Finish or cancel it, then restore the backup.';

const backupOf = (owner: string): string =>
  `This is a backup of ${owner}'s shop, which is put away on this computer. Sign in as ${owner} to restore it.`;

/** The notice for the owner after a restore from another computer. Passwords and keys aren't in the backup. */
const NOTICE_KEY = 'backup.notice';
const ENTER_KEYS_AGAIN =
  'Passwords and keys never go into a backup. If somebody of your staff can’t sign in any more, give them a new password in Sync & Share. If the shop uses them, enter the tax key again in Settings ▸ Integration, and connect Gmail again in Settings ▸ Party ▸ Connect Gmail.';

export type Restore = (
  source: ArchiveSource,
  laterChanges?: LaterChanges,
) => Promise<{ restarting: true } | LaterChangesQuestion>;

/**
 * Replaces the shop by the one in an archive, once that has been checked and the present shop backed up. Afterwards the
 * host shows the restored books, but stores no changes until it is started again. Where the cloud holds later changes,
 * it only asks until it is told what becomes of them.
 */
export function openRestore(options: Options): Restore {
  const { dataFolder, backups, settings, erp, log, isSaleOpen, drafts, syncBefore, endSync, hasOtherTills } = options;
  let isReplaced = false;

  const refuseDuringSale = (): void => {
    if (isSaleOpen()) throw new Error(SALE_OPEN);
  };

  /** Refuses all changes, as the backup of the present shop lacks them. Answers what allows them again. */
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
    may: Rights,
  ): Promise<{ madeAt: string | undefined; archived: ArchivedShop }> => {
    if (!may.doAll && source.filePath) throw new Error(FROM_ELSEWHERE);
    const known = await backups.listBackups();
    const archive = await backups.findArchive(source);
    const into = preparationFolder(dataFolder);
    await rm(into, { recursive: true, force: true });
    // The seal covers the books. What else lies in the shop's own backups is as TAVO has put it there.
    const sealKey = may.doAll ? undefined : await backups.sealKey();
    const { dbChecksum, shop, createdAt, kind } = await runInWorker(
      'unpackShop',
      { archive, into, sealKey },
      dirname(archive),
    );
    const madeHere = source.filePath ? undefined : known.find(({ id }) => id === source.id)?.dbChecksum;
    if (madeHere && madeHere !== dbChecksum)
      throw new Error('This backup was changed after TAVO made it. Choose another one, or its file if you trust it.');
    // Whoever has put it away here must not get at its data by one of its backups.
    const other = shop && (await shopsPutAway(dataFolder)).find(({ id }) => id === shop);
    if (other) throw new Error(backupOf(other.username));
    const present = settings.getSettings().vals;
    const vals = (await readArchivedSettings(dataFolder))?.vals;
    const details = isPlainObject(vals) ? vals : {};
    const name = str(details.companyName);
    const here = await readShop(dataFolder).catch(() => undefined);
    const isFromHere =
      known.some((entry) => entry.dbChecksum === dbChecksum) || (shop !== undefined && shop === here?.id);
    const isNamed = !!name && name !== HOST_DEFAULTS.vals.companyName;
    const isPresentNamed = !!present.companyName && present.companyName !== HOST_DEFAULTS.vals.companyName;
    const isNamedAlike = isSameName(name, present.companyName);
    const isSameOwner = !!present.companyEmail && isSameName(details.companyEmail, present.companyEmail);
    const archived = {
      name,
      isFromHere,
      isNamedOtherwise: isNamed && isPresentNamed && !isNamedAlike,
      hasSameOwner: isNamed && isPresentNamed && isNamedAlike && isSameOwner,
      staysAsSet: {
        undo: !may.setUp,
        // Settings that have lost the shop's name were damaged. Those that a restore has replaced are wanted back.
        keep: !may.setUp || (isFromHere && kind !== 'pre-restore' && (isPresentNamed || !isNamed)),
      },
    };
    return { madeAt: createdAt, archived };
  };

  const exchange = (): Exchange => ({
    restored: databasePath(preparationFolder(dataFolder)),
    replaced: databasePath(dataFolder),
  });

  const replace = async (
    { isFromHere, staysAsSet }: ArchivedShop,
    { isOwner }: Rights,
    answer: LaterChanges,
    backUp: () => Promise<unknown>,
  ): Promise<void> => {
    const release = await holdChanges();
    try {
      refuseDuringSale();
      // Damaged books may not say it, nor those that were emptied.
      const areStaffHere =
        !isOwner ||
        (await readShop(dataFolder).catch(() => undefined))?.hasStaff === true ||
        (await hasStaff(erp.executor).catch(() => false));
      await fitToComputer({
        ...{ dataFolder, hasOtherTills, present: settings.getSettings(), isForeign: !isFromHere },
        ...{ hasStaff: areStaffHere, isOwner },
        staysAsSet: staysAsSet[answer],
      });
      changePrepared(dataFolder, (db) => {
        carryCountersOver(getDb, db);
        if (!isFromHere) db.prepare('INSERT OR REPLACE INTO app_kv (key, value) VALUES (?, ?)').run(NOTICE_KEY, 'due');
      });
      // This can still refuse the restore, so the present shop is only backed up afterwards.
      const { wereWhole } = await runInWorker('settleLaterChanges', {
        ...exchange(),
        answer,
        areStaffHere,
        hasOtherTills,
      });
      if (!wereWhole) await numberAnew(dataFolder);
      await backUp();
      if (answer === 'keep') await addLaterPictures(dataFolder);
      if (staysAsSet[answer]) await keepPicturesIn(dataFolder, settings.getSettings());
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

  return async (source, laterChanges) => {
    // When its turn comes, somebody else may be signed in.
    const may = await options.may();
    return backups.replaceShop(async (backUp) => {
      // If a second restore failed, it would allow changes again, with the replaced shop's settings in memory.
      if (isReplaced) throw new Error(UNTIL_RESTART);
      refuseDuringSale();
      try {
        const { madeAt, archived } = await prepare(source, may);
        if (!laterChanges) {
          await syncBefore();
          const question = await runInWorker('askAboutLaterChanges', { ...exchange(), archived });
          if (question) return { asksAbout: 'laterChanges', ...question, madeAt, hasOtherTills };
        }
        await replace(archived, may, laterChanges ?? 'undo', backUp);
      } finally {
        await rm(preparationFolder(dataFolder), { recursive: true, force: true });
      }
      // If this fails, the restart that follows completes it.
      await reopen().catch((error: unknown) => log.error({ err: error }, 'The restored shop is not in its place yet'));
      return { restarting: true };
    });
  };
}

/** The notice for the owner after a restore. It is answered once, and then removed. */
export async function takeNotice(exec: ErpExecutor): Promise<string | null> {
  const notice = await noted(exec, NOTICE_KEY);
  if (notice === null) return null;
  await exec.writeTx([note(NOTICE_KEY, null)]);
  // Whoever had the archive could have written another one into it.
  return ENTER_KEYS_AGAIN;
}
