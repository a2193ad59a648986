/*
 * Ties each settings switch to its page and its wording, and turns category keys into the labels
 * on screen. `SETTINGS_CATS` fixes the category keys and their order, and `SettingsCategoryKey` is
 * derived from it. `togglesOf` picks the switches of one page out of a table keyed by `ToggleKey`.
 * Nothing here holds a switch's value.
 */
import type { ToggleKey } from '#shared/settings/settings';

/** The categories of the settings screen, in the order of its list. */
export const SETTINGS_CATS = [
  { key: 'general', label: 'General' },
  { key: 'transaction', label: 'Transaction' },
  { key: 'print', label: 'Print' },
  { key: 'hardware', label: 'Hardware' },
  { key: 'taxes', label: 'Taxes' },
  { key: 'tax-integration', label: 'Integration' },
  { key: 'txn-message', label: 'Transaction Message' },
  { key: 'party', label: 'Party' },
  { key: 'item', label: 'Item' },
  { key: 'multi-currency', label: 'Multi-Currency' },
  { key: 'shortcuts', label: 'Keyboard Shortcuts' },
] as const;

/**
 * Works only because the list is `as const`: without it `key` would widen to `string` and a
 * misspelt category would compile.
 */
export type SettingsCategoryKey = (typeof SETTINGS_CATS)[number]['key'];

/**
 * The texts of one switch. The `Record` below needs one for each `ToggleKey`, so a new key without
 * an entry fails to compile.
 */
interface SettingsToggle {
  /** The settings page that shows the switch. That of `multi-currency` is a page of its own, which shows none. */
  category: 'general' | 'transaction' | 'multi-currency';
  label: string;
  sub: string;
}

/** What the settings pages and the settings search show of each switch of `TOGGLES`, in the order of the pages. */
const SETTINGS_TOGGLES: Readonly<Record<ToggleKey, SettingsToggle>> = {
  gen_sound: {
    category: 'general',
    label: 'Enable Sound Effects',
    sub: 'Play a sound on saving a transaction',
  },
  gen_confirm: {
    category: 'general',
    label: 'Confirm Before Closing Unsaved Forms',
    sub: 'Ask before discarding unsaved changes',
  },
  gen_analyticsOptOut: {
    category: 'general',
    label: 'Disable Usage Analytics',
    sub: 'Stop sending anonymous, aggregate usage data (no personal or business details) that helps improve TAVO',
  },
  txn_negative_stock: {
    category: 'transaction',
    label: 'Allow Negative Stock',
    sub: 'Sell items even if stock quantity is zero',
  },
  txn_auto_round: {
    category: 'transaction',
    label: 'Auto Round Off Total',
    sub: 'Round item prices, transaction totals, and balances to the nearest whole number, app-wide',
  },
  txn_backdate: {
    category: 'transaction',
    label: 'Allow Choosing Sale Date',
    sub: 'Show a date picker on sales so an older (or different) date can be entered instead of today',
  },
  txn_due_date: {
    category: 'transaction',
    label: 'Enable Due Date on Invoices',
    sub: 'Show a payment due date field on sale invoices',
  },
  currency_enable: {
    category: 'multi-currency',
    label: 'Enable Multi-Currency',
    sub: 'Bill parties in a currency other than PKR',
  },
};

/**
 * Keeps the order of the table, since `Object.keys` returns such string keys as they were written.
 * `general` gives its three switches, while `taxes`, which no entry names, gives an empty array.
 */
export const togglesOf = (category: SettingsCategoryKey) =>
  (Object.keys(SETTINGS_TOGGLES) as ToggleKey[])
    .map((key) => ({ key, ...SETTINGS_TOGGLES[key] }))
    .filter((toggle) => toggle.category === category);

/**
 * Takes any string, and answers an unknown key with an empty string instead of throwing.
 */
export const labelForCategory = (key: string): string =>
  SETTINGS_CATS.find((category) => category.key === key)?.label ?? '';

/**
 * Needs `||`, not `??`, because an unknown key comes back as an empty string. `tax-integration`
 * gives `Integration`; a key outside the list is shown as it is.
 */
export const catLabel = (key: string): string => labelForCategory(key) || key;
