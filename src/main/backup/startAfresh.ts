import { mkdir, rm } from 'node:fs/promises';
import { newSeries } from '#shared/sync/books/series';
import { bringUpToDate, refuseWrites } from '../db/database';
import type { Settings } from '../settings/settings';
import type { Backups } from './backups';
import { carryCountersOver, changePrepared, commitPrepared, preparationFolder } from './replaceShop';

interface Options {
  dataFolder: string;
  backups: Pick<Backups, 'replaceShop'>;
  settings: Pick<Settings, 'setSettings'>;
}

const WHOLE =
  'The books on this computer are whole, so they stay. Start TAVO again. If something is missing in them, restore a backup.';

/** Gives a damaged shop without any backup empty books at the next start. The damaged ones become a backup. */
export function startAfresh({ dataFolder, backups, settings }: Options): Promise<void> {
  return backups.replaceShop(async (backUp) => {
    const folder = preparationFolder(dataFolder);
    await rm(folder, { recursive: true, force: true });
    try {
      if (!(await backUp()).isDamaged) throw new Error(WHOLE);
      await mkdir(folder);
      changePrepared(dataFolder, (db) => {
        bringUpToDate(db, { info: () => undefined, warn: () => undefined });
        // The cloud may know rows by any of the numbers that the damaged books have used.
        carryCountersOver(undefined, db);
      });
      // The next sync brings back what the cloud has. The last numbers are unknown, so the next get other letters.
      await settings.setSettings({ syncCursors: undefined, sync: { series: newSeries() } });
      await commitPrepared(dataFolder);
      // Nor may another shop come in, as the empty books would take the place of its own.
      refuseWrites('TAVO starts again with empty books. Nothing can be saved until then.');
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  });
}
