import { onHostRestarted } from '../host/connection';

let openSales = 0;
let following: (() => void) | undefined;

/**
 * Counts the carts and forms of this window that hold unsaved rows. While there are any in some window, no update is
 * installed. Each caller says false once for every true.
 */
export function setActiveSaleInProgress(active: boolean): void {
  const before = openSales;
  openSales = Math.max(0, openSales + (active ? 1 : -1));
  if (openSales > 0 !== before > 0) report();
  // Another run of the host knows nothing of the sale that is open here.
  following ??= onHostRestarted(() => openSales > 0 && report());
}

const report = (): void => globalThis.api?.autoUpdate.reportActiveSale(openSales > 0);
