import { PERMISSION_MODULES, type PermissionAction, type PermissionModuleKey } from '#shared/permissions/permissions';
import { findParentCategoryKey, type NavItem } from '../navigation/nav';

/**
 * The module that a page, a document kind or a section belongs to: each section of the navigation has one of its own, and so has
 * each page outside of them. Those without one are open to everybody.
 */
export function moduleForNavKey(key: string): PermissionModuleKey | undefined {
  const section = findParentCategoryKey(key) ?? key;
  return PERMISSION_MODULES.find((module) => module.key === (section === 'home' ? 'dashboard' : section))?.key;
}

type Can = (module: PermissionModuleKey, action: PermissionAction) => boolean;

/** Whether a page is of any use to the user. The checkout makes sales, and doesn't show the ones that were made. */
export function mayOpen(key: string, can: Can): boolean {
  const module = moduleForNavKey(key);
  return !module || (can(module, 'view') && (key !== 'tavo' || can(module, 'add')));
}

/** The navigation without the pages that the user may not open, and without sections that have no page left. */
export function filterNavTree(nav: readonly NavItem[], can: Can): NavItem[] {
  const open = ({ key }: NavItem): boolean => mayOpen(key, can);
  return nav.flatMap((entry) => {
    if (!entry.submenu?.length) return open(entry) ? [entry] : [];
    const submenu = entry.submenu.filter(open);
    return submenu.length > 0 ? [{ ...entry, submenu }] : [];
  });
}
