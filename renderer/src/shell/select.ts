import type { NavKey } from '../navigation/nav';

/** Opens a page; without a label, under the name that the navigation has for it. */
export type Select = (key: NavKey, label?: string) => void;
