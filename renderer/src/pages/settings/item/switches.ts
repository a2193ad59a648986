/*
 * Describes the switches of the item settings as data, which ItemSettings hands to Checks to draw.
 * Four keys are written out here, and the others come from ITEM_SETTING_CHECKS, so those names are
 * shared with the item settings data. The lists are separate because another setting stands
 * between them on the card.
 */
import { ITEM_SETTING_CHECKS } from '#data/settings/itemSettings';
import type { Check } from '../parts/switches';

/**
 * The words of a row hold related terms that its label lacks, such as "inventory" for Stock
 * Maintenance.
 */
export const ITEM_CHECKS: readonly Check[] = [
  {
    key: 'it_enableItem',
    label: 'Enable Item',
    words: 'products goods catalogue',
    info: 'Turn item tracking on for this business',
  },
  {
    key: 'it_barcode',
    label: 'Barcode Scan',
    words: 'scanner camera code reader',
    info: 'Scan barcodes to add items to a transaction',
  },
  {
    key: 'it_stock',
    label: 'Stock Maintenance',
    words: 'inventory quantity on hand tracking',
    info: 'Track available quantity per item',
  },
  {
    key: ITEM_SETTING_CHECKS.manufacturing,
    label: 'Manufacturing',
    words: 'bill of materials bom recipe assembly',
    info: 'Show the Manufacturing tab on the item form for recording raw materials and Bill of Materials cost',
  },
  {
    key: ITEM_SETTING_CHECKS.unitManagement,
    label: 'Items Unit',
    words: 'measure piece kg box',
    info: 'Track items by unit (pcs, kg, box, etc.)',
  },
  {
    key: 'it_defaultUnit',
    label: 'Default Unit',
    words: 'measure piece kg preset',
    info: 'Pre-fill a default unit on new items',
  },
  {
    key: ITEM_SETTING_CHECKS.itemCategory,
    label: 'Item Category',
    words: 'group kind of product',
    info: 'Group items into categories',
  },
];

/**
 * Kept as a list, even with one row, because Checks takes rows.
 */
export const DESCRIPTION: readonly Check[] = [
  {
    key: ITEM_SETTING_CHECKS.description,
    label: 'Description',
    words: 'item details note text',
    info: 'Add a free-text description field to items',
    changeText: true,
  },
];
