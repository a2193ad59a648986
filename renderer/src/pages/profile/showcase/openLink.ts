import { openExternal } from '#services/files';

/** Many a till has no program for a phone link. Nothing is claimed here, so nothing is said when none opens. */
export const openLink = (url: string): void => void openExternal(url).catch(() => undefined);
