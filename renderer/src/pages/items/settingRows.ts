/*
 * Describes the switches of the item settings as plain data, divided over three screens. A row
 * ties a setting's key to its label and optional tooltip. The order of the rows carries meaning,
 * because a group heading sits on the first row of its group. The custom screen is derived from
 * the shared list of custom fields, so it follows that list without a change here.
 */
import type { ItemSetting } from '#data/settings/itemSettings';
import { CUSTOM_FIELDS, CUSTOM_LABELS } from '#shared/records/items';

/** One switch of the drawer. */
export interface SettingRow {
  /**
   * Typed as a setting's key, so a misspelt key does not compile.
   */
  setting: ItemSetting;
  label: string;
  /** The lines of its tooltip. */
  tip?: readonly string[];
  /**
   * A title for the tooltip's lines. Of the rows below, only the MRP switch has one.
   */
  tipHeading?: string;
  /** The heading above this switch, if a group begins with it. */
  group?: string;
  /** Shown only while the MRP is switched on, and indented under it. */
  needsMrp?: boolean;
}

/**
 * These names are also the keys of the record of screens, which must be complete: a name added
 * here does not compile until its screen is described.
 */
export type SettingsScreen = 'root' | 'custom' | 'more';

/**
 * Used as a tooltip line of its own for the MRP switch, and at the end of a line for the sale
 * price calculation, so it has to remain a whole sentence.
 */
const ON_INVOICES = 'The MRP and Discount will also appear on your invoices.';
/**
 * Shared by the model and size switches, so that both make the same promise about where the field
 * appears.
 */
const ON_SALE_ROWS = 'Shown on sale rows and printed on the invoice/receipt when set.';
/**
 * Follows the sentence about the button in the tips for the expiry and manufacturing dates. "It"
 * refers to the date named there, so each of those sentences has to end on its date.
 */
const ON_RECEIPT = "It's shown during sale and printed on the receipt.";

/**
 * On the "more" screen, the rows from the MRP switch down to the one before "Item wise Tax" fall
 * under "MRP/Price", since no other row between them starts a group. A row put above the MRP
 * switch would stay outside that heading. The rows with needsMrp have to follow the MRP switch
 * directly, as they are shown indented under it. The calculation the tips describe works like
 * this: an MRP of 100 with 10% off gives a sale price of 90.
 */
export const SETTINGS_SCREENS: Record<SettingsScreen, { title: string; rows: readonly SettingRow[] }> = {
  root: {
    title: 'Item Settings',
    rows: [
      { setting: 'itemCategory', label: 'Item Category' },
      { setting: 'description', label: 'Description' },
      { setting: 'barcode', label: 'Barcode Field', tip: ['Show the Barcode / SKU field on the item form'] },
      { setting: 'image', label: 'Item Image', tip: ['Show the image picker on the item form'] },
    ],
  },
  custom: {
    title: 'Item Custom Fields',
    rows: CUSTOM_FIELDS.map((setting) => ({ setting, label: CUSTOM_LABELS[setting] })),
  },
  more: {
    title: 'More Settings',
    rows: [
      {
        setting: 'manufacturing',
        label: 'Manufacturing',
        tip: ['Show the Manufacturing tab on the item form for recording raw materials and Bill of Materials cost'],
      },
      {
        setting: 'serialTracking',
        label: 'Serial No. Tracking',
        tip: [
          "Show a Serial No button on the Stock tab to add one serial number per unit. When selling, you'll be asked to pick which serial number is going out — it's printed on the receipt.",
        ],
      },
      {
        setting: 'expiryTracking',
        label: 'Expiry Date Tracking',
        tip: [`Show an Exp button on the Stock tab to set the item's expiry date. ${ON_RECEIPT}`],
      },
      {
        setting: 'mfgTracking',
        label: 'Manufacturing Date Tracking',
        tip: [`Show a Mfg button on the Stock tab to set the item's manufacturing date. ${ON_RECEIPT}`],
      },
      {
        setting: 'lowStockDialog',
        label: 'Show Low Stock Dialog',
        tip: ['Warn when selling below the low-stock threshold'],
      },
      {
        group: 'MRP/Price',
        setting: 'mrp',
        label: 'MRP',
        tipHeading: 'What is this?',
        tip: [
          'Your Sale Price will be calculated as:',
          'MRP - discount on MRP = sale price.',
          ON_INVOICES,
          "You can add batches with different MRP's & that MRP will be used for calculating sale price.",
        ],
      },
      {
        setting: 'mrpCalcSalePrice',
        label: 'Calculate Sale Price From MRP & Disc.',
        needsMrp: true,
        tip: [`Sale Price = MRP - discount on MRP. ${ON_INVOICES}`],
      },
      {
        setting: 'mrpBatchTracking',
        label: 'Use MRP for Batch Tracking',
        needsMrp: true,
        tip: ["Add batches with different MRP's — that MRP will be used for calculating sale price"],
      },
      {
        setting: 'wholesalePricing',
        label: 'Wholesale Price',
        tip: [
          "Show the Wholesale Price section on the item form. Once a sale line's quantity reaches an item's Min. Wholesale Qty, POS applies its Wholesale Price instead of the regular Sale Price.",
        ],
      },
      { setting: 'model', label: 'Model', tip: [`Show a Model Number field on the item form. ${ON_SALE_ROWS}`] },
      { setting: 'size', label: 'Size', tip: [`Show a Size field on the item form. ${ON_SALE_ROWS}`] },
      {
        setting: 'partyWiseRate',
        label: 'Party Wise Item Rate',
        tip: ["Remember and re-apply each party's own last-sold price per item on sale documents"],
      },
      {
        setting: 'updateSaleFromTxn',
        label: 'Update Sale Price from Transaction',
        tip: ["Auto-update an item's sale price after each sale invoice"],
      },
      {
        group: 'Tax & Discount',
        setting: 'itemTax',
        label: 'Item wise Tax',
        tip: ['Apply a specific tax rate per item'],
      },
      { setting: 'itemDiscount', label: 'Item wise Discount', tip: ['Apply a specific discount per item'] },
    ],
  },
};
