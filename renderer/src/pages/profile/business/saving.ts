import { saveSettings } from '#data/settings/settingsStore';
import { notifyFailure, notifyWhenFailed } from '#kit/dialogs/runAction';
import { notify, notifyWhenDone } from '#kit/toasts/notify';
import { withUnsentNoted } from '#services/account';
import { updateBusinessBiller } from '#services/account/biller';
import { pickStoredImage } from '#services/files';
import type { SettingsVals } from '#shared/settings/settings';
import { valsOf, type ProfileDraft } from './profile';

/** Stores values of the profile, and says `done` or why it isn't. Answers whether they are stored. */
export const saveVals = (vals: Partial<SettingsVals>, done: string): Promise<boolean> =>
  notifyWhenDone(notifyWhenFailed(saveSettings({ vals }), { title: 'Could not save the settings' }), done);

/** Stores the profile on this device. It is sent to the account in the background. */
export async function saveProfile(draft: ProfileDraft): Promise<boolean> {
  if (!(await saveVals(withUnsentNoted(valsOf(draft)), 'Business profile saved'))) return false;
  updateBusinessBiller(draft).catch(() =>
    notify({ title: 'Saved on this device, but could not update your account details online.', intent: 'warning' }),
  );
  return true;
}

const PICTURES = {
  logo: { key: 'companyLogo', done: 'Logo updated' },
  signature: { key: 'companySignature', done: 'Signature updated' },
} as const;

/** Lets the user choose a picture, and stores it as the shop's. */
export async function uploadPicture(category: keyof typeof PICTURES): Promise<void> {
  const { key, done } = PICTURES[category];
  try {
    const reference = await pickStoredImage(category);
    if (reference) await saveVals({ [key]: reference }, done);
  } catch (thrown) {
    notifyFailure(thrown, 'Could not load image');
  }
}
