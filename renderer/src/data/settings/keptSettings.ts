// Where there is no host to copy a shop's data, its settings wait here while another shop has the device.
import { openPersistence, type ScreenPatch } from './settingsPersistence';
import { saveSettings } from './settingsStore';
import { openVault } from './vault';

/** Not beside the plain settings: the copy holds the secrets too. */
const nameFor = (shop: string): string => `keptSettings.${shop}`;

/** Keeps a copy of the stored settings. It fails if they can't be read or the copy can't be stored. */
export async function keepSettingsOf(shop: string): Promise<void> {
  const stored = await openPersistence().getSettings();
  const document: ScreenPatch = {
    ...stored,
    // The newcomer's first page is set before their shop has its own settings.
    onboarding: { ...stored?.onboarding, landingKey: null },
    // The next time the shop's data comes from the cloud from its beginning.
    webSyncCursors: undefined,
  };
  await openVault().set(nameFor(shop), JSON.stringify(document));
}

/** Lays the shop's copy over the settings, if there is one. */
export async function bringSettingsBack(shop: string): Promise<void> {
  const kept = (await openVault().load())[nameFor(shop)];
  if (kept === undefined) return;
  const document: ScreenPatch = JSON.parse(kept);
  await saveSettings(document);
  await openVault().set(nameFor(shop), null);
}
