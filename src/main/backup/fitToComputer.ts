// Which settings a restored shop has. Only a new computer takes from the backup what belongs to the computer.
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isThere, readJsonFile, writeJsonFile } from '#platform/files';
import { isPlainObject } from '#shared/settings/merge';
import { withoutBadValues } from '#shared/settings/readSettings';
import { BUSINESS_DETAILS, type BusinessDetailKey, type HostSettings } from '#shared/settings/settings';
import { newSeries } from '#shared/sync/books/series';
import { CONFIG_FILES } from './format';
import { preparationFolder } from './replaceShop';

interface Fitting {
  dataFolder: string;
  present: HostSettings;
  /** Whether all settings stay, with printers, reminders and shortcuts. */
  staysAsSet: boolean;
  /** Whether the owner restores it. Nobody else may have TAVO remind of anything. */
  isOwner: boolean;
  /** Whether the backup was made on another computer. */
  isForeign: boolean;
  hasOtherTills: boolean;
  /** Whether anybody works in the shop here. Then neither staff nor roles come from the backup. */
  hasStaff: boolean;
}

const settingsPath = (dataFolder: string): string => join(preparationFolder(dataFolder), 'settings.json');

/** The settings in the unpacked backup. Undefined if it has none that can be read. */
export async function readArchivedSettings(dataFolder: string): Promise<Record<string, unknown> | undefined> {
  const stored = await readJsonFile(settingsPath(dataFolder)).catch(() => undefined);
  return isPlainObject(stored) ? withoutBadValues(stored) : undefined;
}

/** Makes the unpacked configuration files those that the restored shop is to have on this computer. */
export async function fitToComputer(fitting: Fitting): Promise<void> {
  const { dataFolder, present, staysAsSet, isOwner } = fitting;
  // Printers and shortcuts were set up for this computer; only the reminders go with the books.
  for (const name of CONFIG_FILES.filter((one) => one !== 'settings.json')) {
    const own = await readJsonFile(join(dataFolder, name)).catch(() => undefined);
    const isWanted = name === 'reminders.json' ? isOwner : own === undefined;
    if (staysAsSet || !isWanted) await rm(join(preparationFolder(dataFolder), name), { force: true });
  }
  const archived = staysAsSet ? undefined : await readArchivedSettings(dataFolder);
  const fitted = archived
    ? { ...archived, ...(await ownGroups(archived, fitting)) }
    : { ...present, sync: syncHere(present.sync, fitting) };
  // The sync reads from its beginning again, whichever books it finds.
  await writeJsonFile(settingsPath(dataFolder), { ...fitted, syncCursors: undefined });
}

/** The groups that aren't taken from the backup as they are. */
async function ownGroups(
  { vals, sync, backup, hardware }: Record<string, unknown>,
  fitting: Fitting,
): Promise<Record<string, unknown>> {
  const { present, isForeign } = fitting;
  return {
    backup: isForeign ? await backupPlan(isPlainObject(backup) ? backup : {}, present.backup) : present.backup,
    hardware: isForeign && !present.hardware.defaultPrinterName ? hardware : present.hardware,
    sync: syncHere(sync, fitting),
    ...(isPlainObject(vals) && { vals: withUnsentDetails(vals, present, isForeign) }),
  };
}

/**
 * Whether this computer syncs, and who works in the shop, is no matter of its books. The other computer may still number its
 * documents.
 */
const syncHere = (sync: unknown, { present, isForeign, hasOtherTills, hasStaff }: Fitting): unknown =>
  isForeign
    ? {
        ...(isPlainObject(sync) && sync),
        ...(hasStaff && { users: present.sync?.users, roles: present.sync?.roles }),
        enabled: present.sync?.enabled,
        series: present.sync?.series ?? (hasOtherTills ? newSeries() : undefined),
        till: present.sync?.till,
      }
    : present.sync;

/** What was chosen here holds. A folder that comes with the backup has no copy of this computer yet, so one is due. */
async function backupPlan(
  archived: Record<string, unknown>,
  own: HostSettings['backup'] = {},
): Promise<Record<string, unknown>> {
  const { folder, ...plan } = archived;
  const comes = !own.folder && typeof folder === 'string' && (await isThere(folder));
  const [lastBackupAt, lastBackupResult] = comes
    ? [null, null]
    : [own.lastBackupAt ?? null, own.lastBackupResult ?? null];
  return { ...plan, ...own, ...(comes && { folder }), lastBackupAt, lastBackupResult };
}

/** Marks the shop's details as not sent yet, or the next sign-in would overwrite them. */
function withUnsentDetails(vals: Record<string, unknown>, present: HostSettings, isForeign: boolean): object {
  const { unsentDetails = [], ...own } = present.vals;
  const isUnsent = (key: BusinessDetailKey) =>
    vals[key] && (isForeign || vals[key] !== own[key] || unsentDetails.includes(key));
  const unsent = BUSINESS_DETAILS.filter(isUnsent);
  return { ...vals, unsentDetails: unsent.length > 0 ? unsent : undefined };
}

/** Damaged books can't say which numbers are on receipts, so the next ones get other letters. */
export async function numberAnew(dataFolder: string): Promise<void> {
  const settings = (await readArchivedSettings(dataFolder)) ?? {};
  const sync = isPlainObject(settings.sync) ? settings.sync : {};
  await writeJsonFile(settingsPath(dataFolder), { ...settings, sync: { ...sync, series: newSeries() } });
}
