import { MAIN_NAV, SETTINGS_NAV_ITEM } from '../navigation/nav';

const LABELS: ReadonlyMap<string, string> = new Map(
  [...MAIN_NAV.flatMap((entry) => [entry, ...(entry.submenu ?? [])]), SETTINGS_NAV_ITEM].map(({ key, label }) => [key, label]),
);

/** What the navigation calls a page; empty for one that isn't in it. */
export const findLabel = (key: string): string => LABELS.get(key) ?? '';
