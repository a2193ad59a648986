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

export type SettingsCategoryKey = (typeof SETTINGS_CATS)[number]['key'];

interface SettingsToggle {
  key: ToggleKey;
  label: string;
  sub: string;
}

/** The switches of `TOGGLES` by category, with what the settings page and the settings search show of them. */
export const SETTINGS_TOGGLES: Readonly<Partial<Record<SettingsCategoryKey, readonly SettingsToggle[]>>> = {
  general: [
    { key: 'gen_sound', label: 'Enable Sound Effects', sub: 'Play a sound on saving a transaction' },
    { key: 'gen_confirm', label: 'Confirm Before Closing Unsaved Forms', sub: 'Ask before discarding unsaved changes' },
    {
      key: 'gen_analyticsOptOut',
      label: 'Disable Usage Analytics',
      sub: 'Stop sending anonymous, aggregate usage data (no personal or business details) that helps improve TAVO',
    },
  ],
  transaction: [
    { key: 'txn_negative_stock', label: 'Allow Negative Stock', sub: 'Sell items even if stock quantity is zero' },
    {
      key: 'txn_auto_round',
      label: 'Auto Round Off Total',
      sub: 'Round item prices, transaction totals, and balances to the nearest whole number, app-wide',
    },
    {
      key: 'txn_backdate',
      label: 'Allow Choosing Sale Date',
      sub: 'Show a date picker on sales so an older (or different) date can be entered instead of today',
    },
    {
      key: 'txn_due_date',
      label: 'Enable Due Date on Invoices',
      sub: 'Show a payment due date field on sale invoices',
    },
  ],
  'multi-currency': [
    { key: 'currency_enable', label: 'Enable Multi-Currency', sub: 'Bill parties in a currency other than PKR' },
  ],
};

export const labelForCategory = (key: string): string =>
  SETTINGS_CATS.find((category) => category.key === key)?.label ?? '';

export const catLabel = (key: string): string => labelForCategory(key) || key;
