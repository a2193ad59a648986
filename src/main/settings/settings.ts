import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { isMissing, writeJsonFile } from '#platform/files';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject, keptOf, mergeIn, type SettingsPatch } from '#shared/settings/merge';
import type { HostSettings, KeptGroup } from '#shared/settings/settings';
import { systemClock, type Clock } from '../clock/clock';
import type { Log } from '../log';
import { joinWrites } from './joinWrites';

/** The one settings document, held in memory while the host runs. */
export interface Settings {
  getSettings(): HostSettings;
  /** Merges the patch at once, and resolves with the whole document when it is on disk. Tells no window. */
  setSettings(patch: SettingsPatch<HostSettings>): Promise<HostSettings>;
  /** The same for what somebody types: changes that follow each other closely share one write, and one promise. */
  setSettingsJoined(patch: SettingsPatch<HostSettings>): Promise<HostSettings>;
  /** Back to the defaults; what other services keep in the document goes too, but for the `kept` groups. */
  resetSettings(kept?: readonly KeptGroup[]): Promise<HostSettings>;
  /** Starts the write that joined changes wait for. */
  flush(): void;
}

export function openSettings(dataFolder: string, log: Log, clock: Clock = systemClock): Settings {
  const path = join(dataFolder, 'settings.json');
  const saved = readSaved(path, log);
  let isUnread = saved === undefined;
  let current: HostSettings = mergeIn(structuredClone<HostSettings>(HOST_DEFAULTS), saved ?? {});
  const keep = async (next: HostSettings): Promise<HostSettings> => {
    current = next;
    // Somebody may still read the shop's name and its tax numbers from it.
    if (isUnread && existsSync(path)) renameSync(path, `${path}.damaged`);
    isUnread = false;
    await writeJsonFile(path, next);
    return next;
  };
  const joined = joinWrites(clock, () => keep(current));
  return {
    getSettings: () => current,
    async setSettings(patch) {
      const before = current;
      const next = mergeIn(current, patch);
      try {
        return await keep(next);
      } catch (error) {
        // The caller hears that nothing was saved, so nothing may go on with it, nor save it later.
        if (current === next) current = before;
        throw error;
      }
    },
    setSettingsJoined(patch) {
      current = mergeIn(current, patch);
      return joined.ask();
    },
    resetSettings(kept = []) {
      joined.flush();
      return keep({ ...structuredClone<HostSettings>(HOST_DEFAULTS), ...keptOf(current, kept) });
    },
    flush: joined.flush,
  };
}

export function registerSettingsIpc(bridge: BridgeServer, settings: Settings): void {
  let told: Promise<HostSettings> | undefined;
  const tellAll = (write: Promise<HostSettings>): Promise<HostSettings> => {
    // After the answers: a page lays its own changes over what it hears until then, and so would miss another's.
    const tell = (): void => void setImmediate(() => bridge.push('settings:changed', settings.getSettings()));
    if (write !== told) write.then(tell, () => undefined);
    return (told = write);
  };
  bridge.register('settings', {
    get: () => settings.getSettings(),
    set: (_caller, patch) => tellAll(settings.setSettingsJoined(patch)),
    reset: (_caller, kept) => tellAll(settings.resetSettings(kept)),
  });
}

/** Nothing when there is a file that can't be read. */
function readSaved(path: string, log: Log): SettingsPatch<HostSettings> | undefined {
  try {
    const saved: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (isPlainObject(saved)) return saved;
    throw new Error('The file holds no settings document.');
  } catch (error) {
    if (isMissing(error)) return {};
    log.warn({ err: error }, 'settings.json is corrupted or unreadable — falling back to defaults');
    return undefined;
  }
}
