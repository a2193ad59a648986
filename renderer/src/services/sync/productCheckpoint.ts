import { inStorage } from '#device/inStorage';

/** Where other programs on this page's origin look for the time of the last product update. */
const STORAGE_KEY = 'last_updated';

/** Keeps a copy of the sync engine's product checkpoint until the function that it answers is called. */
export function followProductCheckpoint(): () => void {
  const end = globalThis.api?.sync.onChanged(({ productUpdateCheckpoint }) => {
    if (productUpdateCheckpoint) inStorage((storage) => storage.setItem(STORAGE_KEY, productUpdateCheckpoint));
  });
  return end ?? (() => undefined);
}
