import { createContext, useContext, useSyncExternalStore } from 'react';
import type { Checkout, CheckoutState } from './core';

export const CheckoutContext = createContext<Checkout | null>(null);

export function useCheckout(): Checkout {
  const checkout = useContext(CheckoutContext);
  if (!checkout) throw new Error('There is no checkout around this view.');
  return checkout;
}

/**
 * A part of what the checkout shows. The view is drawn again only when that part changes, so `pick` makes nothing new.
 */
export function useSale<Part>(pick: (state: CheckoutState) => Part): Part {
  const { subscribe, getState } = useCheckout();
  return useSyncExternalStore(subscribe, () => pick(getState()));
}
