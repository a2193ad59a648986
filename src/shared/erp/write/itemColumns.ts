/*
 * Translates the fields of an item form into columns of `products`, one small function for each
 * field. `changedColumns` applies them to the fields that an edit or a price update brings, so a
 * single change can be stored without naming the other columns. Many of the functions also settle
 * how an empty value is stored.
 */
import type { CustomItemFields, ItemInput } from '../../records/items';
import { num } from '../../records/values';
import { asScanned } from '../../rules/itemCodes';
import { changedColumns, type ColumnsByField } from './rowStatements';

/** Fields that no single column holds: the code, the stock, and lists with tables of their own. */
type KeptElsewhere = 'itemCode' | 'barcode' | 'stock' | 'altBarcodes' | 'bom' | 'batches' | 'serials';

/**
 * An emptied custom field is stored as null, not as empty text.
 */
const CUSTOM_COLUMNS: ColumnsByField<Partial<CustomItemFields>, 'products'> = {
  field1: (text) => ({ cf1: text || null }),
  field2: (text) => ({ cf2: text || null }),
  field3: (text) => ({ cf3: text || null }),
};

/**
 * The type asks for a function for each field of `ItemInput` outside `KeptElsewhere`, so a new
 * field doesn't compile until it gets one here or is listed there.
 */
export const ITEM_COLUMNS: ColumnsByField<Omit<ItemInput, KeptElsewhere>, 'products'> = {
  name: (name) => ({ name }),
  kind: (kind) => ({ type: kind === 'service' ? 'service' : 'standard' }),
  categoryId: (category_id) => ({ category_id }),
  brandId: (brand) => ({ brand }),
  unitId: (unit) => ({ unit }),
  saleUnitId: (sale_unit) => ({ sale_unit }),
  purchaseUnitId: (purchase_unit) => ({ purchase_unit }),
  secondaryUnitId: (secondary_unit_id) => ({ secondary_unit_id }),
  conversionRate: (conversion_rate) => ({ conversion_rate }),
  salePrice: (price) => ({ price: num(price) }),
  purchasePrice: (cost) => ({ cost: num(cost) }),
  // Brought into the form a scanner gives, so that a typed code and a scanned one match; a blank
  // one becomes null.
  boxBarcode: (code) => ({ box_barcode: asScanned(code ?? '') || null }),
  barcodeSymbology: (symbology) => ({ barcode_symbology: symbology || 'code128' }),
  packQty: (pack_quantity) => ({ pack_quantity }),
  boxPrice: (pack_sale_price) => ({ pack_sale_price }),
  packCost: (pack_cost) => ({ pack_cost }),
  mrp: (mrp) => ({ mrp }),
  mrpDiscPercent: (mrp_disc_percent) => ({ mrp_disc_percent }),
  isWholesaleEnabled: (isEnabled) => ({ is_wholesale_enabled: isEnabled ? 1 : 0 }),
  wholesalePrice: (wholesale_price) => ({ wholesale_price }),
  minWholesaleQty: (min_wholesale_qty) => ({ min_wholesale_qty }),
  expiryDate: (date) => ({ expiry_date: date || null }),
  mfgDate: (date) => ({ mfg_date: date || null }),
  description: (text) => ({ product_details: text || null }),
  // One field that fills up to three columns, through a map of its own.
  custom: (custom) => changedColumns(CUSTOM_COLUMNS, custom ?? {}),
  image: (image) => ({ image: image || null }),
  pctCode: (code) => ({ pct_code: code || null }),
  modelNumber: (number) => ({ model_number: number || null }),
  size: (size) => ({ size: size || null }),
};
