import { PERMISSION_MODULES, type PermissionAction, type PermissionModuleKey } from '#shared/permissions/permissions';
import type { NavItem, NavKey } from '../navigation/nav';

/** The pages and sections of each module. Those that no module lists are open to everybody. */
const MODULE_PAGES: Readonly<Record<PermissionModuleKey, readonly NavKey[]>> = {
  dashboard: ['home'],
  parties: ['parties', 'party-details', 'loyalty'],
  items: ['items'],
  sale: [
    'sale',
    'sale-invoices',
    'estimate',
    'proforma',
    'payment-in',
    'sale-order',
    'delivery-challan',
    'sale-return',
    'tavo',
  ],
  purchase: ['purchase', 'purchase-bills', 'payment-out', 'expenses', 'purchase-order', 'purchase-return'],
  grow: ['grow', 'profile-manager', 'marketing', 'online-store', 'whatsapp-bot'],
  cashbank: ['cashbank', 'bank-accounts', 'cash-in-hand', 'cheques', 'loan-accounts'],
  reports: ['reports'],
  sync: ['sync', 'sync-share', 'auto-backup', 'backup-computer', 'backup-drive', 'restore-backup'],
  utilities: ['utilities', 'import-data', 'barcode-gen', 'update-bulk', 'export-data', 'verify-data', 'close-year'],
  settings: ['settings'],
};

const NAV_KEY_MODULE: ReadonlyMap<string, PermissionModuleKey> = new Map(
  PERMISSION_MODULES.flatMap(({ key }) => MODULE_PAGES[key].map((page): [string, PermissionModuleKey] => [page, key])),
);

export const moduleForNavKey = (key?: string): PermissionModuleKey | undefined => NAV_KEY_MODULE.get(key ?? '');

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
