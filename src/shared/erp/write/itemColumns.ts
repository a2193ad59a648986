import type { Row } from '../../db/rows';
import type { CustomItemFields, ItemInput } from '../../records/items';
import { num } from '../../records/values';
import { roundToCents } from '../../rules/amounts';
import { changedColumns, type ColumnsByField, type RowValues } from './rowStatements';

/** Fields that no single column holds: the code, the stock, and lists with tables of their own. */
type KeptElsewhere = 'itemCode' | 'barcode' | 'stock' | 'altBarcodes' | 'bom' | 'batches' | 'serials';

const CUSTOM_COLUMNS: ColumnsByField<Partial<CustomItemFields>, 'products'> = {
  field1: (text) => ({ cf1: text || null }),
  field2: (text) => ({ cf2: text || null }),
  field3: (text) => ({ cf3: text || null }),
};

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
  boxBarcode: (code) => ({ box_barcode: code || null }),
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
  custom: (custom) => changedColumns(CUSTOM_COLUMNS, custom ?? {}),
  image: (image) => ({ image: image || null }),
  pctCode: (code) => ({ pct_code: code || null }),
  modelNumber: (number) => ({ model_number: number || null }),
  size: (size) => ({ size: size || null }),
};

/** The columns of a stored item from which `combinedColumns` works out others. */
export type StoredPrices = Pick<
  Row<'products'>,
  'price' | 'cost' | 'pack_quantity' | 'wholesale_price' | 'min_wholesale_qty'
>;

/**
 * The columns that follow from several others. An edit may change only one of these, while another window has changed
 * the next, so they are worked out from the row that results.
 */
export function combinedColumns(changed: RowValues<'products'>, stored: StoredPrices): RowValues<'products'> {
  const result = { ...stored, ...changed };
  const has = (column: keyof typeof changed): boolean => changed[column] !== undefined;
  const combined: RowValues<'products'> = {};

  // A whole box costs as much as what is in it. An edit that changes both, or neither, has set its price by itself.
  const boxPrice = (one: unknown): number | null => roundToCents(num(one) * num(result.pack_quantity)) || null;
  if (changed.pack_sale_price && has('price') !== has('pack_quantity'))
    Object.assign(combined, { pack_sale_price: boxPrice(result.price) });
  if (changed.pack_cost && has('cost') !== has('pack_quantity'))
    Object.assign(combined, { pack_cost: boxPrice(result.cost) });

  // The wholesale price applies while both that price and its least quantity are there.
  if (has('is_wholesale_enabled') || has('wholesale_price') || has('min_wholesale_qty')) {
    const isWhole = result.wholesale_price !== null && result.min_wholesale_qty !== null;
    Object.assign(combined, { is_wholesale_enabled: isWhole && changed.is_wholesale_enabled !== 0 ? 1 : 0 });
  }
  return combined;
}
