import type { Rights } from '#data/rights/rights';
import { MAIN_NAV, type NavItem, type NavKey } from '#data/navigation/nav';

interface QuickAddGroup {
  title: string;
  items: readonly Pick<NavItem, 'key' | 'label'>[];
}

const section = (wanted: NavKey): QuickAddGroup => {
  const { label = '', submenu = [] } = MAIN_NAV.find(({ key }) => key === wanted) ?? {};
  return { title: label, items: submenu };
};

const QUICK_ADD_GROUPS: readonly QuickAddGroup[] = [
  section('sale'),
  section('purchase'),
  {
    title: 'Parties & Items',
    items: [
      { key: 'party-details', label: 'Party Details' },
      { key: 'items', label: 'Item' },
    ],
  },
];

/** The pages on which the user may add records, by group. A role may add where it can't open the page. */
export const quickAddGroups = (canForNavKey: Rights['canForNavKey']): QuickAddGroup[] =>
  QUICK_ADD_GROUPS.map(({ title, items }) => ({
    title,
    items: items.filter(({ key }) => canForNavKey(key, 'add') && canForNavKey(key)),
  })).filter(({ items }) => items.length > 0);
