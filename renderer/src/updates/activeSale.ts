let openSales = 0;

/**
 * Counts the carts and forms of this window that hold unsaved rows. While there are any in some window, no update is
 * installed. Each caller says false once for every true.
 */
export function setActiveSaleInProgress(active: boolean): void {
  const before = openSales;
  openSales = Math.max(0, openSales + (active ? 1 : -1));
  if (openSales > 0 !== before > 0) globalThis.api?.autoUpdate.reportActiveSale(openSales > 0);
}
