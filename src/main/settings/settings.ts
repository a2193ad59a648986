import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { BridgeServer } from '#bridge/server';
import { isMissing, writeJsonFile } from '#platform/files';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { isPlainObject, mergeIn, type SettingsPatch } from '#shared/settings/merge';
import type { HostSettings } from '#shared/settings/settings';
import type { Log } from '../log';

/** The one settings document, held in memory while the host runs. */
export interface Settings {
  getSettings(): HostSettings;
  /** Merges the patch at once, and resolves with the whole document when it is on disk. Tells no window. */
  setSettings(patch: SettingsPatch<HostSettings>): Promise<HostSettings>;
  /** Back to the defaults; what other services keep in the document goes too. */
  resetSettings(): Promise<HostSettings>;
}

export function openSettings(dataFolder: string, log: Log): Settings {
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
  return {
    getSettings: () => current,
    setSettings: (patch) => keep(mergeIn(current, patch)),
    resetSettings: () => keep(structuredClone<HostSettings>(HOST_DEFAULTS)),
  };
}

export function registerSettingsIpc(bridge: BridgeServer, settings: Settings): void {
  const tellAll = async (change: Promise<HostSettings>): Promise<HostSettings> => {
    const document = await change;
    bridge.push('settings:changed', document);
    return document;
  };
  bridge.register('settings', {
    get: () => settings.getSettings(),
    set: (_caller, patch) => tellAll(settings.setSettings(patch)),
    reset: () => tellAll(settings.resetSettings()),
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
