import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { isMissing, writeJsonFile } from '#platform/files';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject, keptOf, mergeIn, type SettingsPatch } from '#shared/settings/merge';
import { withoutBadValues } from '#shared/settings/readSettings';
import type { HostSettings, KeptGroup } from '#shared/settings/settings';
import { needToRead } from '#shared/settings/settingsNeeds';
import { systemClock, type Clock } from '../clock/clock';
import type { Log } from '../log';
import { isAllowed } from '../staff/callNeeds';
import type { SignedIn } from '../staff/signedIn';
import { joinWrites } from './joinWrites';

export type Settings = ReturnType<typeof openSettings>;

/** Not everybody who may change the other settings may change these. */
const NEVER_RESET: readonly KeptGroup[] = ['backup', 'sync'];

/** The settings document. The host keeps it in memory and writes each change to `settings.json`. */
export function openSettings(dataFolder: string, log: Log, clock: Clock = systemClock) {
  const path = join(dataFolder, 'settings.json');
  let isUnread = false;
  const load = (): HostSettings => {
    const saved = readSaved(path, log);
    isUnread = saved === undefined;
    return mergeIn(structuredClone<HostSettings>(HOST_DEFAULTS), saved ?? {});
  };
  let current = load();
  const keep = async (next: HostSettings): Promise<HostSettings> => {
    current = next;
    // Keeps the unreadable file under another name. The shop's name and tax numbers may still be legible in it.
    if (isUnread && existsSync(path)) renameSync(path, `${path}.damaged`);
    isUnread = false;
    await writeJsonFile(path, next);
    return next;
  };
  const joined = joinWrites(clock, () => keep(current));
  return {
    getSettings: () => current,
    /** Merges the patch at once, and resolves with all settings when they are on disk. The windows aren't told. */
    async setSettings(patch: SettingsPatch<HostSettings>): Promise<HostSettings> {
      const before = current;
      const next = mergeIn(current, withoutBadValues(patch ?? {}));
      try {
        return await keep(next);
      } catch (error) {
        // The caller is told that nothing was saved, so no later write may save the change.
        if (current === next) current = before;
        throw error;
      }
    },
    /** The same for changes that come with every key typed: those that follow each other closely share a write. */
    setSettingsJoined(patch: SettingsPatch<HostSettings>): Promise<HostSettings> {
      current = mergeIn(current, patch);
      return joined.ask();
    },
    /** Resets everything but the backup plan and the staff, also what other host services keep in the document. */
    resetSettings(): Promise<HostSettings> {
      joined.flush();
      return keep({ ...structuredClone<HostSettings>(HOST_DEFAULTS), ...keptOf(current, NEVER_RESET) });
    },
    /** Writes waiting changes now. */
    flush: joined.flush,
    /** Takes in the file of another shop. */
    reload: () => void (current = load()),
  };
}

/** In bytes. Every window reads all groups at each change of one, and all together must fit into a backup. */
const LARGEST_GROUP = 200_000;

function assertShort(next: HostSettings, patch: SettingsPatch<HostSettings>): void {
  const changed = Object.entries(next).filter(([group]) => Object.hasOwn(patch, group));
  if (changed.some(([, value]) => Buffer.byteLength(JSON.stringify(value) ?? '') > LARGEST_GROUP))
    throw new Error('That is too long for a setting. Shorten it, then save.');
}

/** What this person's screens need. Of the staff, everybody is told who the owner is. */
async function shownTo(signedIn: Pick<SignedIn, 'rights'>, document: HostSettings): Promise<HostSettings> {
  const told = { ...document };
  for (const group of Object.keys(document))
    if (!(await isAllowed(signedIn, [needToRead(group)]))) Reflect.deleteProperty(told, group);
  const { sync } = document;
  if (!sync || told.sync) return told;
  const users = sync.users?.flatMap((user) => (user.isOwner ? [{ ...user, phone: '' }] : []));
  return { ...told, sync: { ...sync, ...(users && { users }), roles: [] } };
}

/** To be called when the host itself has changed them. */
export const tellSettings = async (
  bridge: Pick<BridgeServer, 'push'>,
  settings: Pick<Settings, 'getSettings'>,
  signedIn: Pick<SignedIn, 'rights'>,
): Promise<void> => bridge.push('settings:changed', await shownTo(signedIn, settings.getSettings()));

export function registerSettingsIpc(
  bridge: BridgeServer,
  settings: Settings,
  signedIn: Pick<SignedIn, 'rights' | 'onChange'>,
): void {
  const shown = (document: HostSettings): Promise<HostSettings> => shownTo(signedIn, document);
  const tellNow = (): Promise<void> => tellSettings(bridge, settings, signedIn);
  signedIn.onChange(() => void tellNow());
  let told: Promise<HostSettings> | undefined;
  const tellAll = (write: Promise<HostSettings>): Promise<HostSettings> => {
    // Sent after the answers to the windows that made the changes. Until a window has its answer, it applies its own
    // change on top of any document that arrives, and so would miss another window's later change of the same setting.
    const tell = (): void => void setImmediate(() => void tellNow());
    if (write !== told) write.then(tell, () => undefined);
    return (told = write);
  };
  bridge.register('settings', {
    get: () => shown(settings.getSettings()),
    set(_caller, patch) {
      assertShort(mergeIn(settings.getSettings(), patch), patch);
      return tellAll(settings.setSettingsJoined(patch)).then(shown);
    },
    reset: () => tellAll(settings.resetSettings()).then(shown),
  });
}

/** The stored document, an empty one if there is no file, or undefined if the file can't be read. */
function readSaved(path: string, log: Log): SettingsPatch<HostSettings> | undefined {
  try {
    const saved: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (isPlainObject(saved)) return withoutBadValues(saved);
    throw new Error('The file holds no settings document.');
  } catch (error) {
    if (isMissing(error)) return {};
    log.warn({ err: error }, 'settings.json is corrupted or unreadable — falling back to defaults');
    return undefined;
  }
}
