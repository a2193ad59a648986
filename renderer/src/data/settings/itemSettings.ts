import { useMemo } from 'react';
import { DEFAULTS } from '#shared/settings/defaults';
import type { CheckKey, ScreenSettings } from '#shared/settings/settings';
import { setSettings, useSettings } from './settingsStore';

/** The item switches, and the key in `checks` under which each is stored. */
export const ITEM_SETTING_CHECKS = {
  itemCategory: 'it_itemCategory',
  unitManagement: 'it_itemsUnit',
  description: 'it_description',
  barcode: 'it_barcodeField',
  image: 'it_itemImage',
  boxManagement: 'it_boxManagement',
  manufacturing: 'it_manufacturingTab',
  serialTracking: 'ai_serialTracking',
  expiryTracking: 'ai_expiryTracking',
  mfgTracking: 'ai_mfgTracking',
  mrp: 'ai_mrp',
  mrpCalcSalePrice: 'ai_mrpCalcSalePrice',
  mrpBatchTracking: 'ai_mrpBatchTracking',
  wholesalePricing: 'ai_wholesalePricing',
  model: 'ai_model',
  size: 'ai_size',
  partyWiseRate: 'it_partyRate',
  updateSaleFromTxn: 'it_updateSale',
  field1: 'it_customField1',
  field2: 'it_customField2',
  field3: 'it_customField3',
} as const satisfies Record<string, CheckKey>;

/** Switches that "Invoice Settings" shows too. They are stored in `txnEntry`, so that both turn the same one. */
const ON_INVOICES = {
  lowStockDialog: 'showLowStockDialog',
  itemTax: 'itemWiseTax',
  itemDiscount: 'itemWiseDiscount',
} as const satisfies Record<string, keyof ScreenSettings['txnEntry']>;

type InvoiceSetting = keyof typeof ON_INVOICES;
export type ItemSetting = keyof typeof ITEM_SETTING_CHECKS | InvoiceSetting;
export type ItemSettings = Record<ItemSetting, boolean>;

const isOnInvoices = (setting: ItemSetting): setting is InvoiceSetting => setting in ON_INVOICES;

/** The two switches that depend on the MRP count as off while it is off. */
function itemSettingsOf({ checks, txnEntry }: Pick<ScreenSettings, 'checks' | 'txnEntry'>): ItemSettings {
  const stored = Object.fromEntries([
    ...Object.entries(ITEM_SETTING_CHECKS).map(([setting, check]) => [setting, checks[check]]),
    ...Object.entries(ON_INVOICES).map(([setting, key]) => [setting, txnEntry[key]]),
  ]) as ItemSettings;
  return stored.mrp ? stored : { ...stored, mrpCalcSalePrice: false, mrpBatchTracking: false };
}

export const DEFAULT_ITEM_SETTINGS = itemSettingsOf(DEFAULTS);

export function useItemSettings(): ItemSettings {
  const { checks, txnEntry } = useSettings();
  return useMemo(() => itemSettingsOf({ checks, txnEntry }), [checks, txnEntry]);
}

/** Turning the MRP off turns off what depends on it, too. Otherwise that would be on when the MRP comes back. */
export function setItemSetting(setting: ItemSetting, on: boolean): void {
  if (isOnInvoices(setting)) return setSettings({ txnEntry: { [ON_INVOICES[setting]]: on } });
  const alongWithMrp = setting === 'mrp' && !on && { ai_mrpCalcSalePrice: false, ai_mrpBatchTracking: false };
  setSettings({ checks: { [ITEM_SETTING_CHECKS[setting]]: on, ...alongWithMrp } });
}
