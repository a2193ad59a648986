// On a phone or in a browser, a shop's settings are stored here while another shop is signed in on the device.
import { openPersistence, type ScreenPatch } from './settingsPersistence';
import { saveSettings } from './settingsStore';
import { openVault } from './vault';

/** The copy includes the secrets, so it is stored in the protected storage. */
const nameFor = (shop: string): string => `keptSettings.${shop}`;

/** Stores a copy of the settings. Rejects if they can't be read or the copy can't be stored. */
export async function keepSettingsOf(shop: string): Promise<void> {
  const stored = await openPersistence().getSettings();
  const document: ScreenPatch = {
    ...stored,
    // The landing page was chosen for the shop that signs in now, not for the one whose settings are copied.
    onboarding: { ...stored?.onboarding, landingKey: null },
    // When the shop returns, its data is pulled from the cloud from the beginning.
    webSyncCursors: undefined,
  };
  await openVault().set(nameFor(shop), JSON.stringify(document));
}

/** Merges the shop's copy, if there is one, into the settings and deletes it. */
export async function bringSettingsBack(shop: string): Promise<void> {
  const kept = (await openVault().load())[nameFor(shop)];
  if (kept === undefined) return;
  const document: ScreenPatch = JSON.parse(kept);
  await saveSettings(document);
  await openVault().set(nameFor(shop), null);
}
