import type { NAV_ICONS } from './icons';

/** An entry with a `submenu` is a section: in the navigation it only opens its list. */
export interface NavItem {
  key: NavKey;
  label: string;
  iconKey?: keyof typeof NAV_ICONS;
  submenu?: readonly NavItem[];
  /**
   * Shows a "+" after the label: the user can add records on that page. Entries of a section use `plus`, top-level
   * pages `hasPlus`.
   */
  plus?: true;
  hasPlus?: true;
}

/** Opens a page. The label is the page's name on the control that was used. */
export type Navigate = (key: NavKey, label: string) => void;

const TREE = [
  { key: 'home', label: 'Home', iconKey: 'home' },
  {
    key: 'parties',
    label: 'Parties',
    iconKey: 'people',
    submenu: [
      { key: 'party-details', label: 'Party Details', plus: true },
      { key: 'loyalty', label: 'Loyalty Points' },
    ],
  },
  { key: 'items', label: 'Items', iconKey: 'bag', hasPlus: true },
  {
    key: 'sale',
    label: 'Sale',
    iconKey: 'receipt',
    submenu: [
      { key: 'sale-invoices', label: 'Sale Invoices', plus: true },
      { key: 'estimate', label: 'Estimate/ Quotation', plus: true },
      { key: 'proforma', label: 'Proforma Invoice', plus: true },
      { key: 'payment-in', label: 'Payment-In', plus: true },
      { key: 'sale-order', label: 'Sale Order', plus: true },
      { key: 'delivery-challan', label: 'Delivery Challan', plus: true },
      { key: 'sale-return', label: 'Sale Return/ Credit Note', plus: true },
      { key: 'tavo', label: 'TAVO' },
    ],
  },
  {
    key: 'purchase',
    label: 'Purchase & Expense',
    iconKey: 'cart',
    submenu: [
      { key: 'purchase-bills', label: 'Purchase Bills', plus: true },
      { key: 'payment-out', label: 'Payment-Out', plus: true },
      { key: 'expenses', label: 'Expenses', plus: true },
      { key: 'purchase-order', label: 'Purchase Order', plus: true },
      { key: 'purchase-return', label: 'Purchase Return/ Dr. Note', plus: true },
    ],
  },
  {
    key: 'grow',
    label: 'Grow Your Business',
    iconKey: 'trend',
    submenu: [
      { key: 'profile-manager', label: 'Business Profile Manager' },
      { key: 'marketing', label: 'Marketing Tools' },
      { key: 'online-store', label: 'Online Store' },
      { key: 'whatsapp-bot', label: 'WhatsApp Bot' },
    ],
  },
  {
    key: 'cashbank',
    label: 'Cash & Bank',
    iconKey: 'bank',
    submenu: [
      { key: 'bank-accounts', label: 'Bank Accounts', plus: true },
      { key: 'cash-in-hand', label: 'Cash In Hand', plus: true },
      { key: 'cheques', label: 'Cheques' },
      { key: 'loan-accounts', label: 'Loan Accounts', plus: true },
    ],
  },
  { key: 'reports', label: 'Reports', iconKey: 'bars' },
  {
    key: 'sync',
    label: 'Sync, Share & Backup',
    iconKey: 'sync',
    submenu: [
      { key: 'sync-share', label: 'Sync & Share' },
      { key: 'auto-backup', label: 'Auto Backup' },
      { key: 'backup-computer', label: 'Backup To Computer' },
      { key: 'backup-drive', label: 'Backup To Drive' },
      { key: 'restore-backup', label: 'Restore Backup' },
    ],
  },
  {
    key: 'utilities',
    label: 'Utilities',
    iconKey: 'wrench',
    submenu: [
      { key: 'import-data', label: 'Import Data' },
      { key: 'barcode-gen', label: 'Barcode Generator' },
      { key: 'update-bulk', label: 'Update Items In Bulk' },
      { key: 'export-data', label: 'Export Data' },
      { key: 'verify-data', label: 'Verify My Data' },
      { key: 'close-year', label: 'Close Financial Year' },
    ],
  },
  { key: 'tickets', label: 'Support Tickets', iconKey: 'help' },
] as const;

type TopEntry = (typeof TREE)[number];
type SubEntry = Extract<TopEntry, { submenu: unknown }>['submenu'][number];

/** The key of a section or a page. The profile and the settings aren't part of the tree. */
export type NavKey = TopEntry['key'] | SubEntry['key'] | 'settings' | 'profile';

/** The navigation of the main window. */
export const MAIN_NAV: readonly NavItem[] = TREE;

export const SETTINGS_NAV_ITEM: NavItem = { key: 'settings', label: 'Settings', iconKey: 'gear' };

/** The bar at the foot of a phone's screen. */
export const BOTTOM_TABS: readonly (NavItem & { iconKey: keyof typeof NAV_ICONS })[] = [
  { key: 'home', label: 'Home', iconKey: 'home' },
  { key: 'parties', label: 'Parties', iconKey: 'people' },
  { key: 'sale', label: 'Sale', iconKey: 'receipt' },
  { key: 'purchase', label: 'Purchase', iconKey: 'cart' },
  { key: 'reports', label: 'Reports', iconKey: 'bars' },
];

/** The page that a section opens. */
const CATEGORY_DEFAULT = {
  parties: 'party-details',
  sale: 'sale-invoices',
  purchase: 'purchase-bills',
  cashbank: 'bank-accounts',
  grow: 'profile-manager',
  sync: 'sync-share',
  utilities: 'import-data',
} as const;

type SectionKey = keyof typeof CATEGORY_DEFAULT;
export type PageKey = Exclude<NavKey, SectionKey>;

const isSection = (key: NavKey): key is SectionKey => key in CATEGORY_DEFAULT;

/** The page that a key opens: for a section its first one. */
export const pageFor = (key: NavKey): PageKey => (isSection(key) ? CATEGORY_DEFAULT[key] : key);

const ALL_KEYS: ReadonlySet<string> = new Set<NavKey>([
  ...MAIN_NAV.flatMap((entry) => [entry.key, ...(entry.submenu ?? []).map((sub) => sub.key)]),
  'settings',
  'profile',
]);

/** Whether a text is the key of a section or page. For keys from stored settings or other windows. */
export const isNavKey = (key: string): key is NavKey => ALL_KEYS.has(key);

/** The section that holds a page. */
export const findParentCategoryKey = (key: string): NavKey | undefined =>
  MAIN_NAV.find((entry) => entry.submenu?.some((sub) => sub.key === key))?.key;

const LABELS: ReadonlyMap<string, string> = new Map(
  [...MAIN_NAV.flatMap((entry) => [entry, ...(entry.submenu ?? [])]), SETTINGS_NAV_ITEM].map(({ key, label }) => [
    key,
    label,
  ]),
);

/** The label of a page or section; empty for a key that the navigation doesn't show. */
export const findLabel = (key: string): string => LABELS.get(key) ?? '';

/** Everything that a navigation shortcut can open, sections and pages alike. */
export function getAllNavTargets(): { key: NavKey; label: string }[] {
  return [...MAIN_NAV, SETTINGS_NAV_ITEM].flatMap(({ key, label, submenu = [] }) => [
    { key, label },
    ...submenu.map((sub) => ({ key: sub.key, label: `${label} › ${sub.label}` })),
  ]);
}
