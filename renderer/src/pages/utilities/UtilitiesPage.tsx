import type { NavKey } from '#data/navigation/nav';

/** The pages of the section "Utilities". */
export function UtilitiesPage(_props: { utilKey: NavKey; title: string }) {
  return null;
}
