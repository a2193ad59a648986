import { join } from 'node:path';
import { holdFiles } from '#platform/files';
import { closeDatabase, getDb, refuseWrites, startDatabase } from '../db/database';
import { ErpService } from '../erp/erpService';
import { createLog } from '../log';
import { openSettings } from '../settings/settings';
import { openBackups } from './backups';
import { CONFIG_FILES } from './format';
import { putPreparedInPlace } from './replaceShop';
import { openRestore } from './restore';

/** They stay with the computer. */
const kept = new Map<string, string>();
const secrets = {
  get: async (name: string) => kept.get(name),
  set: async (name: string, value: string) => void kept.set(name, value),
};

/**
 * Starts the parts of the host that backups need, on this data folder. Only one can run at a time, as they share the
 * database connection.
 */
export async function startComputer(
  dataFolder: string,
  isSaleOpen = () => false,
  may = { setUp: true, doAll: true, isOwner: true },
) {
  const log = createLog([]);
  // A new process starts with writes allowed. Here an earlier restore may have refused them.
  refuseWrites(undefined);
  const allowFiles = await holdFiles(
    CONFIG_FILES.map((name) => join(dataFolder, name)),
    '',
  );
  allowFiles();
  await putPreparedInPlace(dataFolder);
  startDatabase(dataFolder, log);
  const settings = openSettings(dataFolder, log);
  const erp = new ErpService(getDb, { pushExcept: () => undefined, isLoadedFor: () => true }, log);
  const backups = openBackups({ dataFolder, appVersion: '1.2.3', settings, getDb, log, secrets });
  const restore = openRestore({
    dataFolder,
    backups,
    settings,
    erp,
    log,
    isSaleOpen,
    may: async () => may,
    drafts: { flush: () => undefined, reload: async () => undefined },
    syncBefore: async () => undefined,
    endSync: () => undefined,
    hasOtherTills: false,
  });
  return { settings, erp, backups, restore, db: getDb, stop: closeDatabase };
}

export type Computer = Awaited<ReturnType<typeof startComputer>>;
