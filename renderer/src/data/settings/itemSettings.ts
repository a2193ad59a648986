import { useMemo } from 'react';
import { DEFAULTS } from '#shared/settings/defaults';
import type { CheckKey, ScreenSettings } from '#shared/settings/settings';
import { setSettings, useSettings } from './settingsStore';

/** The switches of items, and the check that each is stored as. */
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
  lowStockDialog: 'it_lowstock',
  itemTax: 'it_itemTax',
  itemDiscount: 'it_itemDiscount',
  field1: 'it_customField1',
  field2: 'it_customField2',
  field3: 'it_customField3',
} as const satisfies Record<string, CheckKey>;

export type ItemSetting = keyof typeof ITEM_SETTING_CHECKS;
export type ItemSettings = Record<ItemSetting, boolean>;

/** What hangs on the MRP counts as off without it. */
function itemSettingsOf(checks: ScreenSettings['checks']): ItemSettings {
  const entries = Object.entries(ITEM_SETTING_CHECKS).map(([setting, check]) => [setting, checks[check] === true]);
  const stored = Object.fromEntries(entries) as ItemSettings;
  return stored.mrp ? stored : { ...stored, mrpCalcSalePrice: false, mrpBatchTracking: false };
}

export const DEFAULT_ITEM_SETTINGS = itemSettingsOf(DEFAULTS.checks);

export function useItemSettings(): ItemSettings {
  const { checks } = useSettings();
  return useMemo(() => itemSettingsOf(checks), [checks]);
}

/** Switching the MRP off takes its two switches along, so that they are off when it comes back. */
export function setItemSetting(setting: ItemSetting, on: boolean): void {
  const alongWithMrp = setting === 'mrp' && !on && { ai_mrpCalcSalePrice: false, ai_mrpBatchTracking: false };
  setSettings({ checks: { [ITEM_SETTING_CHECKS[setting]]: on, ...alongWithMrp } });
}
