import { saveSettings } from '#data/settings/settingsStore';
import { notify, notifyFailure } from '#kit';
import { pickStoredImage } from '#services/files';

/** Lets the owner choose a picture for printed documents, in place of the business profile's. */
export async function pickAndStore(key: 'companyLogo' | 'signature', label: string): Promise<void> {
  try {
    const reference = await pickStoredImage(key);
    if (!reference) return;
    await saveSettings({ print: { [key]: reference } });
    notify(`${label} updated`);
  } catch (error) {
    notifyFailure(error, `Could not load ${label.toLowerCase()}`);
  }
}
