import type { NavKey } from '#data/navigation/nav';

/** Opens a page; without a label, under the name that the navigation has for it. */
export type Select = (key: NavKey, label?: string) => void;
