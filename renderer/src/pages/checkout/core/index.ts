// The checkout without a screen. A page makes one `createCheckout`, draws `getState()` (with `useSyncExternalStore`),
// and hands every click and key to the operation of that name. Nothing else changes a sale.
export {
  createCheckout,
  type Checkout,
  type CheckoutServices,
  type CheckoutState,
  type PlainRowFields,
  type PlainSaleFields,
} from './checkout';
export { isBoxRow, lastAddedRow, newRow, newSale, type CartDraft, type CartRow, type SalePaymentMethod } from './cart';
export { LOW_STOCK_THRESHOLD } from './prompts';
export type { SaleFigures } from './figures';
export type { CompletedSale, EnteredSale } from './completion';

/** The entries of pickers that lead to a form instead of choosing something. */
export const ADD_PARTY = '__add_party__';
export const ADD_ITEM_BARCODE = '__add_item_barcode__';
export const ADD_BANK = '__add_bank__';

// Rows of the cart are drawn with these: `getItemUnits(row.itemId)` for the unit picker, `figures.rows` for amounts and
// items.
export { BOX_UNIT_ID, getItemUnits, hasSerials, type ItemUnitOption, type RowFigures } from '#forms/bill';
export { isSrbTaxActive } from '#services/tax/integration';
