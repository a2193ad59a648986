// The checkout without a screen. A page calls `createCheckout` once, draws its state with `useBill`, and calls one of
// its operations for every click and key. Nothing else changes a sale.
export { createCheckout, type Checkout, type CheckoutServices } from './checkout';
export { newSale, type CartDraft } from './cart';
export { figuresOf } from './figures';
export { takeOpenSale } from './openSale';
