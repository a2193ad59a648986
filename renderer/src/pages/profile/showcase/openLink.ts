import { openExternal } from '#services/files';

/** Opens a phone or web link. Many tills have no program for phone links, so nothing is shown when it fails. */
export const openLink = (url: string): void => void openExternal(url).catch(() => undefined);
