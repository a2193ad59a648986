// The checkout without a screen. A page makes one `createCheckout`, draws `getState()` (with `useSyncExternalStore`),
// and hands every click and key to the operation of that name. Nothing else changes a sale.
export { createCheckout, type Checkout, type CheckoutServices } from './checkout';
