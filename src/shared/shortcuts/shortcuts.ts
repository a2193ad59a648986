import { displayAccelerator, isPageKey, isSameAccelerator } from './accelerator';

export type ShortcutCategory = 'sale' | 'navigation' | 'device' | 'system';

/** One keyboard shortcut. */
export interface ShortcutBinding {
  /** Such as "sale.new". Those of the user's own shortcuts begin with `CUSTOM_SHORTCUT_ID_PREFIX`. */
  id: string;
  label: string;
  category: ShortcutCategory;
  /** CmdOrCtrl, Alt and Shift in this order, then one key, joined by "+". */
  accelerator: string;
  /** Whether the application menu shows it. */
  menu: boolean;
  /** The page that a navigation shortcut opens. */
  navKey?: string;
  /** Whether the user has changed the key combination. Set by `mergeBindings`. */
  isCustomized?: boolean;
}

/** The content of `shortcuts.json`. */
export interface StoredShortcuts {
  /** The user's key combinations by binding id. */
  overrides: Record<string, string>;
  /** The user's own navigation shortcuts, in the order they were added. */
  custom: ShortcutBinding[];
}

export interface NewShortcut {
  label: string;
  navKey: string;
  accelerator: string;
}

export const CUSTOM_SHORTCUT_ID_PREFIX = 'navigation.custom.';

export const DEFAULT_SHORTCUTS: readonly ShortcutBinding[] = [
  { id: 'sale.new', label: 'Save Sale', category: 'sale', accelerator: 'F2', menu: true },
  { id: 'sale.void', label: 'Cancel Sale', category: 'sale', accelerator: 'F3', menu: true },
  { id: 'sale.payment', label: 'Take Payment', category: 'sale', accelerator: 'F4', menu: true },
  { id: 'sale.holdResume', label: 'Hold / Resume Sale', category: 'sale', accelerator: 'F5', menu: true },
  {
    id: 'sale.focusSearch',
    label: 'Focus Item Search / Scan Input',
    category: 'sale',
    accelerator: 'CmdOrCtrl+F',
    menu: false,
  },
  { id: 'sale.applyDiscount', label: 'Apply Discount', category: 'sale', accelerator: 'CmdOrCtrl+D', menu: true },
  { id: 'sale.focusParty', label: 'Find Party / Customer', category: 'sale', accelerator: 'Alt+C', menu: false },
  {
    id: 'sale.deleteLastRow',
    label: 'Delete Marked Item Row',
    category: 'sale',
    accelerator: 'CmdOrCtrl+Delete',
    menu: false,
  },
  {
    id: 'device.printReceipt',
    label: 'Print Last Receipt',
    category: 'device',
    accelerator: 'CmdOrCtrl+P',
    menu: true,
  },
  {
    id: 'device.openCashDrawer',
    label: 'Open Cash Drawer',
    category: 'device',
    accelerator: 'CmdOrCtrl+Alt+O',
    menu: true,
  },
  opens('home', 'Go to Home', 'Alt+1'),
  opens('parties', 'Go to Parties', 'Alt+2'),
  opens('items', 'Go to Items', 'Alt+3'),
  opens('sale', 'Go to Sale', 'Alt+4'),
  opens('purchase', 'Go to Purchase & Expense', 'Alt+5'),
  opens('grow', 'Go to Grow Your Business', 'Alt+6'),
  opens('cashbank', 'Go to Cash & Bank', 'Alt+7'),
  opens('reports', 'Go to Reports', 'Alt+8'),
  opens('sync', 'Go to Sync, Share & Backup', 'Alt+9'),
  opens('utilities', 'Go to Utilities', 'Alt+0'),
  opens('settings', 'Open Settings', 'Alt+='),
  { id: 'system.logout', label: 'Lock / Logout', category: 'system', accelerator: 'CmdOrCtrl+L', menu: true },
  { id: 'system.help', label: 'Show Shortcut Help', category: 'system', accelerator: 'F1', menu: true },
];

/** The shortcut that opens a page. */
function opens(navKey: string, label: string, accelerator: string): ShortcutBinding {
  return { id: `navigation.${navKey}`, label, category: 'navigation', accelerator, menu: true, navKey };
}

/** All shortcuts with their keys. One whose stored keys the page itself needs gets its original ones, or none. */
export function mergeBindings({ overrides, custom }: StoredShortcuts): ShortcutBinding[] {
  return [...DEFAULT_SHORTCUTS, ...custom].map((binding) => {
    const original = isPageKey(binding.accelerator) ? '' : binding.accelerator;
    const chosen = overrides[binding.id];
    return chosen && !isPageKey(chosen)
      ? { ...binding, accelerator: chosen, isCustomized: chosen !== original }
      : { ...binding, accelerator: original, isCustomized: false };
  });
}

/** Changes the key combination of a shortcut. An empty one restores the original. */
export function changeAccelerator(stored: StoredShortcuts, id: string, accelerator: unknown): StoredShortcuts {
  const bindings = mergeBindings(stored);
  if (!bindings.some((binding) => binding.id === id)) throw new Error(`Unknown shortcut id "${id}"`);
  if (!accelerator) return { ...stored, overrides: without(stored.overrides, id) };
  if (typeof accelerator !== 'string') throw new Error('accelerator must be a string, e.g. "CmdOrCtrl+N"');
  refuseKeys(
    bindings.filter((binding) => binding.id !== id),
    accelerator,
  );
  return { ...stored, overrides: { ...stored.overrides, [id]: accelerator } };
}

export const LABEL_REQUIRED = 'A label is required';

/** Adds a navigation shortcut under a new id. */
export function addShortcut(stored: StoredShortcuts, input: Partial<NewShortcut>): StoredShortcuts {
  const label = input.label?.trim();
  const navKey = input.navKey?.trim();
  const accelerator = input.accelerator?.trim();
  if (!label) throw new Error(LABEL_REQUIRED);
  if (!navKey) throw new Error('A target page is required');
  if (!accelerator) throw new Error('A key combination is required');
  refuseKeys(mergeBindings(stored), accelerator);
  const id = CUSTOM_SHORTCUT_ID_PREFIX + crypto.randomUUID();
  return {
    ...stored,
    custom: [...stored.custom, { id, label, category: 'navigation', accelerator, menu: true, navKey }],
  };
}

/** Removes one of the user's own shortcuts; the built-in ones stay. */
export function removeShortcut(stored: StoredShortcuts, id: string): StoredShortcuts {
  if (!stored.custom.some((binding) => binding.id === id))
    throw new Error(`"${id}" is not a removable custom shortcut`);
  return { overrides: without(stored.overrides, id), custom: stored.custom.filter((binding) => binding.id !== id) };
}

/** Restores the original key combination of every shortcut. */
export function resetAccelerators(stored: StoredShortcuts): StoredShortcuts {
  return { overrides: {}, custom: stored.custom };
}

/** Why the keys can't be given to one more shortcut. */
export function faultOfKeys(others: readonly ShortcutBinding[], accelerator: string): string | undefined {
  if (isPageKey(accelerator))
    return `"${displayAccelerator(accelerator)}" is needed to work by keyboard. Hold Alt with it, or choose another key.`;
  const holder = others.find((binding) => isSameAccelerator(binding.accelerator, accelerator));
  return holder && `"${displayAccelerator(accelerator)}" already exists — it's assigned to "${holder.label}"`;
}

function refuseKeys(others: readonly ShortcutBinding[], accelerator: string): void {
  const fault = faultOfKeys(others, accelerator);
  if (fault) throw new Error(fault);
}

function without(overrides: Record<string, string>, id: string): Record<string, string> {
  return Object.fromEntries(Object.entries(overrides).filter(([key]) => key !== id));
}
