import { getSettings, saveSettings } from '#data/settings/settingsStore';
import type { StoredImageRef } from '#shared/images/storedImageRef';
import { base64In } from '../files/dataUrl';
import type { PickedFile } from '../files/pickFiles';
import { shrinkPicture } from '../files/shrinkPicture';
import { PRINTED_SIDE, resolveStoredImage, saveStoredImage } from '../files/storedImages';

/** The shop's own pictures that this window has printed. None of their files ever changes. */
const printed = new Map<StoredImageRef, string>();

/** The address of the shop's logo or signature. One stored as a whole photo is shrunk once, or it slows receipts. */
export async function resolveShopPicture(reference: StoredImageRef): Promise<string | null> {
  const known = printed.get(reference);
  if (known) return known;
  const address = await resolveStoredImage(reference);
  if (!address?.startsWith('data:')) return address;
  const file: PickedFile = { base64Data: base64In(address) };
  const smaller = await shrinkPicture(file, PRINTED_SIDE).catch(() => file);
  const shown = smaller === file ? address : `data:image/${smaller.format};base64,${smaller.base64Data}`;
  printed.set(reference, shown);
  // When it can't be stored, the next window shrinks the picture again.
  if (smaller !== file) replaceStored(reference, smaller).catch(() => undefined);
  return shown;
}

/** Puts the smaller picture wherever the settings name the large one. */
async function replaceStored(large: StoredImageRef, smaller: PickedFile): Promise<void> {
  const reference = (await saveStoredImage(smaller, 'logo')) ?? large;
  const { vals, print } = getSettings();
  await saveSettings({
    vals: {
      ...(vals.companyLogo === large && { companyLogo: reference }),
      ...(vals.companySignature === large && { companySignature: reference }),
    },
    print: {
      ...(print.companyLogo === large && { companyLogo: reference }),
      ...(print.signature === large && { signature: reference }),
    },
  });
}
